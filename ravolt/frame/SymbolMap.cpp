#include "ravolt/frame/SymbolMap.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Profile.h"

std::string CSymbolMap::Translate(std::string text) const {
    text = WithPlainLetters(std::move(text));
    const auto found = m_names.find(Upper(text));
    return found == m_names.end() ? text : found->second;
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
