#include "client/refdata/OfficialSymbols.h"

#include "client/refdata/MExchangeCodes.h"
#include "client/refdata/Symbology.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "quillmod/include/ParsedSymbol.h"

EMapStrToStr::EMapStrToStr(const char* defaultValue) { SetString("", defaultValue); }

uint32_t EMapStrToStr::SetString(const char* key, const char* value) {
    const CSingleLock lock(m_section);
    const uint32_t number = m_keys.Add(key);
    if (!number && *key) {
        E_LOG("Setting 0 string!\n");
        return 0;
    }
    if (number >= m_values.size()) m_values.resize(number + 1);
    m_values[number] = value ? m_texts.Get(m_texts.Add(value)) : nullptr;
    return number;
}

const char* EMapStrToStr::GetString(const char* key) const {
    const CSingleLock lock(m_section);
    const uint32_t number = m_keys.Find(key);
    return GetStringByNumber(number);
}

const char* EMapStrToStr::GetStringByNumber(uint32_t number) const {
    const CSingleLock lock(m_section);
    return number < m_values.size() ? m_values[number] : nullptr;
}

uint32_t EMapStrToStr::FindKey(const char* key, bool add) { return m_keys.FindOrAdd(key, add); }

std::string EMapStrToStr::GetKeyByNumber(uint32_t number) const {
    const CSingleLock lock(m_section);
    return m_keys.GetString(number);
}

uint32_t EMapStrToStr::GetCount() const { return m_keys.GetCount(); }

void EMapStrToStr::Clear() {
    const CSingleLock lock(m_section);
    m_keys.Empty();
    m_values.resize(1);
}

// <base>.STR: the highest number, then for each number from 1 on a length byte (0: no value) and the value.
bool EMapStrToStr::Save(const std::string& base) {
    const CSingleLock lock(m_section);
    m_keys.SetFile(base + ".KEY");
    if (!m_keys.Save()) return false;
    const uint32_t count = m_keys.GetCount();
    ByteWriter out;
    out.U32(count - 1);
    for (uint32_t number = 1; number < count; ++number) {
        const char* value = GetStringByNumber(number);
        std::string_view text = value && IsSaved(value) ? value : "";
        if (!E_ASSERT(text.size() <= UINT8_MAX)) text = {};
        out.U8(uint8_t(text.size()));
        out.Write(text.data(), text.size());
    }
    return WriteWholeFile(base + ".STR", {reinterpret_cast<const char*>(out.Data()), out.Size()});
}

bool EMapStrToStr::Load(const std::string& base) {
    const CSingleLock lock(m_section);
    Clear();
    const int error = ReadFiles(base);
    if (error < 0) return true;
    E_LOG("EMSS:L:%d\n", error);
    Clear();
    return false;
}

int EMapStrToStr::ReadFiles(const std::string& base) {
    m_keys.SetFile(base + ".KEY");
    if (!FileExists(base + ".KEY") || !m_keys.Load()) return 0;
    std::string bytes;
    if (!ReadWholeFile(base + ".STR", bytes)) return 1;
    ByteReader in(bytes);
    const uint32_t count = in.U32();
    if (in.bad) return 2;
    if (count > in.Left()) return 3;
    m_values.resize(size_t(count) + 1);
    for (uint32_t number = 1; number <= count; ++number) {
        const std::span<const uint8_t> value = in.Take(in.U8());
        if (in.bad) return 3;
        if (!value.empty()) m_values[number] = m_texts.Get(m_texts.Add({reinterpret_cast<const char*>(value.data()), value.size()}));
    }
    return m_keys.GetCount() == count + 1 ? -1 : 4;
}

uint32_t MyMapOfficialSymbols::SetString(const char* key, const char* official) {
    if (official && *official != '=')
        ReportCheck(__FILE__, __LINE__, __func__, "MyMapOfficialSymbols::SetString received str not beginning with '='");
    return EMapStrToStr::SetString(key, official);
}

bool MyMapOfficialSymbols::IsSaved(const char* official) const {
    return *official == '=' && FindBuiltInExchange(Symbology::GetExgCode(official + 1));
}

void MyMapOfficialSymbols::ForgetOptions() {
    for (uint32_t number = 1; number < GetCount(); ++number) {
        const std::string key = GetKeyByNumber(number);
        const char* official = GetStringByNumber(number);
        const bool isOwnName = official && *official && key.ends_with(official + 2); // behind "=" and the code of the exchange
        if (official && !isOwnName && (IsOptionName(key) || IsParsedOptionSymbol(key))) SetString(key.c_str(), nullptr);
    }
}

void MyMapOfficialSymbols::Dump(std::vector<std::string>& lines) const {
    lines.emplace_back("\n\nMAP OF OFFICIAL SYMBOLS\n-----------------------\n");
    for (uint32_t number = 1; number < GetCount(); ++number) {
        const char* official = GetStringByNumber(number);
        lines.push_back(Format("  %d '%s' '%s' '%s' \n", number, GetKeyByNumber(number), official ? official : "null",
                               official ? Symbology::InternalSymbolToText(official + (*official == '=')) : "null"));
    }
}

uint32_t MyMapOfficialSymbolToDelay::Get(const char* symbol) const {
    if (!symbol || !*symbol) return 0;
    if (const uint32_t arkwell = m_arkwell.Get(symbol)) return arkwell;
    const uint32_t zentrik = m_zentrik.Get(symbol);
    return zentrik ? zentrik | kLocalServiceFlag : 0;
}

void MyMapOfficialSymbolToDelay::Set(const char* symbol, uint32_t value, bool fromServer) {
    if (!E_ASSERT(symbol && *symbol != '=') || !*symbol) return;
    const bool local = value & kLocalServiceFlag;
    if (local && fromServer)
        AfxMessageBox("Arkwell symbol had Zentrik mask set");
    else
        (local ? m_zentrik : m_arkwell).Set(symbol, value & ~kLocalServiceFlag);
}

void MyMapOfficialSymbolToDelay::Clear() {
    m_arkwell.RemoveAll();
    m_zentrik.RemoveAll();
}

std::string MyMapSessionInfo::Get(const std::string& officialSymbol) const {
    const CSingleLock lock(m_section);
    const auto found = m_items.find(officialSymbol);
    return std::string(found == m_items.end() ? "" : found->second);
}

void MyMapSessionInfo::Set(const std::string& officialSymbol, const std::string& sessions) {
    const CSingleLock lock(m_section);
    m_items[officialSymbol] = *m_texts.insert(sessions).first;
}
