#include "ravolt/frame/SymbolMap.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/OptionSymbols.h"
#include "ravolt/base/Profile.h"

// All windows show these titles, and exported montages hold nothing else.
static std::string SymbolOfTitle(const std::string& text) {
    constexpr size_t kWords = 4;
    std::vector<std::string> words = Split(Upper(text), ' ', false);
    if (words.size() != kWords || (words[3] != "CALL" && words[3] != "PUT")) return text;
    words[1].erase(0, words[1].find_first_not_of("0123456789")); // some titles tell the day
    OptionContract option = ParseOptionTitle(Format("%s %s %s", words[0], words[1], words[2]));
    option.call = words[3] == "CALL";
    return option.IsKnown() ? DatedOption(option) : text;
}

std::string CSymbolMap::Translate(std::string text) const {
    text = WithPlainLetters(std::move(text));
    const auto found = m_names.find(Upper(text));
    return found == m_names.end() ? SymbolOfTitle(text) : found->second;
}

void CSymbolMap::Load(StreamData& stream) {
    stream.OpenBlock();
    m_names.clear();
    for (int32_t count = stream.GetLong(); count > 0 && stream.BytesLeft(); --count) {
        const std::string name = stream.GetString();
        m_names[name] = stream.GetString();
    }
    stream.CloseBlock();
}

void CSymbolMap::LoadFile() {
    StreamData stream;
    if (stream.Open(PathJoin(GetUserFolder(), "UserSymbolMap.dat"), false)) Load(stream);
}
