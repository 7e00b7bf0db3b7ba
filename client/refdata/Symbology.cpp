#include "client/refdata/Symbology.h"

#include "client/refdata/RefData.h"

#include "ECommon/Globals.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>

namespace Symbology {
namespace {

MExchangeCodes* SessionTable() { // null: the built-in table rules
    const CGlobals& globals = Globals();
    return globals.m_LogonSettings.UseZentrik && globals.m_bEnableNewExchangeCodes ? &TheRefData().exchanges : nullptr;
}

bool IsPlain(const char* symbol) { return *symbol >= 'A' && *symbol <= 'Z'; }

// Codes from 128 on take two bytes, the first one marked by its high bit.
uint16_t ReadCode(const char*& symbol) {
    const uint8_t first = uint8_t(*symbol++);
    if (first < 0x80 || !*symbol) return first;
    return uint16_t((first & 0x7F) << 8 | uint8_t(*symbol++));
}

const ExchangeCodeRow* FindRow(std::string_view name, bool withNone) {
    for (const ExchangeCodeRow& row : BuiltInExchanges().subspan(withNone ? 0 : 1))
        if (CompareNoCase(row.abbreviation, name) == 0) return &row;
    return nullptr;
}

} // namespace

bool UserSymbolToInternalSymbol(const char* user, std::string& internal, int exchangeLength) {
    if (MExchangeCodes* table = SessionTable()) return table->UserSymbolToInternalSymbol(user, internal);
    if (!E_ASSERT(exchangeLength >= 0)) return false;
    const std::string_view text = user;
    const size_t colon = FindPrefixColon(text);
    const size_t length = std::min(exchangeLength ? size_t(exchangeLength) : colon, text.size());
    const ExchangeCodeRow* row = FindRow(text.substr(0, length), false);
    if (!row) return false;
    internal = char(row->code);
    internal += text.substr(std::min(length + 1, text.size()));
    return true;
}

std::string InternalSymbolToUserSymbol(const char* internal) {
    if (const MExchangeCodes* table = SessionTable()) return table->InternalSymbolToUserSymbol(internal);
    if (!internal || !*internal) return "";
    if (IsPlain(internal)) return PlainSymbolToUserSymbol(internal);
    const uint16_t code = ReadCode(internal);
    const ExchangeCodeRow* row = code ? FindBuiltInExchange(code) : nullptr;
    return std::string(row ? row->abbreviation : "") + ":" + internal;
}

std::string PlainSymbolToUserSymbol(const char* plain) {
    const std::string_view text = plain;
    if (text.starts_with('E') && text.size() < 6) return "." + std::string(text.substr(1));
    if (!IsPlain(plain) || *plain > 'M') return "";
    if (*plain < 'M') return std::string(text.substr(1));
    static constexpr struct {
        char mark;
        const char* prefix;
    } kPrefixes[] = {{'A', "ASE:"},    {'G', "WCE:"}, {'I', "BB:"},  {'K', "BB:"},   {'M', "ME:"},  {'N', "ME:"},
                     {'O', "CANOTC:"}, {'T', "TSE:"}, {'U', "TSE:"}, {'V', "CDNX:"}, {'W', "CDNX:"}};
    for (const auto& [mark, prefix] : kPrefixes)
        if (plain[1] == mark) return prefix + std::string(text.substr(2));
    return "";
}

uint16_t ExgCodeFromExgName(const char* name) {
    if (const MExchangeCodes* table = SessionTable()) return table->ExgCodeFromExgName(name);
    const ExchangeCodeRow* row = FindRow(name, true);
    return row ? row->code : kUnknownExchange;
}

std::string ExgCodeToName(uint16_t code) {
    if (const MExchangeCodes* table = SessionTable()) return table->ExgCodeToAbbr(code);
    const ExchangeCodeRow* row = FindBuiltInExchange(code);
    return row ? row->abbreviation : "NULL";
}

std::string ExgCodeToAbbr(uint16_t code) {
    if (const MExchangeCodes* table = SessionTable()) return table->ExgCodeToAbbr(code);
    const uint16_t index = codeToIndex(code);
    return index ? BuiltInExchanges()[index].abbreviation : "";
}

uint16_t GetExgCode(const char* internal) {
    if (const MExchangeCodes* table = SessionTable()) return table->GetExgCode(internal);
    return internal && *internal && !IsPlain(internal) ? ReadCode(internal) : uint16_t(0);
}

uint16_t GetRegion(uint16_t code) {
    if (const MExchangeCodes* table = SessionTable()) return table->GetRegion(code);
    const ExchangeCodeRow* row = code ? FindBuiltInExchange(code) : nullptr;
    return row ? row->region : uint16_t(0);
}

uint16_t codeToIndex(uint16_t code) {
    if (const MExchangeCodes* table = SessionTable()) return table->IndexOfCode(code);
    if (!E_ASSERT(code < 256)) return 0;
    const ExchangeCodeRow* row = FindBuiltInExchange(code);
    return row ? uint16_t(row - BuiltInExchanges().data()) : uint16_t(0);
}

uint16_t EnsureExchangePresence(const char* name, uint16_t number1, uint16_t number2) {
    if (MExchangeCodes* table = SessionTable()) return table->EnsureExchangePresence(name, number1, number2);
    return ExgCodeFromExgName(name);
}

// The operands of a formula stand behind one another with commas, and only the first can give the text its prefix.
size_t FindPrefixColon(std::string_view text) {
    const size_t colon = text.find(':');
    return text.starts_with("O:") || text.find_first_of(" ,") < colon ? text.npos : colon;
}

void SplitExchangeAndSymbol(const std::string& text, std::string& exchange, std::string& symbol) {
    const size_t colon = FindPrefixColon(text);
    const bool split = colon != text.npos && colon > 0;
    const std::string whole = text; // an output may be the input
    exchange = split ? whole.substr(0, colon) : "";
    symbol = split ? whole.substr(colon + 1) : whole;
}

bool HasTextBeforeExchange(const std::string& text, const std::string& exchange) {
    constexpr size_t kShortest = 3; // OTCBB is another name of BB
    std::string prefix, symbol;
    SplitExchangeAndSymbol(text, prefix, symbol);
    return exchange.size() >= kShortest && prefix.size() > exchange.size() && EndsWithNoCase(prefix, exchange) >= 0
           && !FindRow(prefix, true);
}

int EndsWithNoCase(const std::string& text, const std::string& suffix) {
    if (text.size() < suffix.size()) return -1;
    const size_t at = text.size() - suffix.size();
    return CompareNoCase(std::string_view(text).substr(at), suffix) == 0 ? int(at) : -1;
}

std::string CharToText(uint8_t character) {
    return character < 32 || character >= 128 ? Format("'0x%02X'", character) : Format("'%c'", character);
}

std::string InternalSymbolToText(const char* internal) {
    if (!internal) return "(NULL)";
    const uint8_t code = uint8_t(*internal);
    return Format("<%s(%s):>%s", ExgCodeToName(code), CharToText(code), *internal ? internal + 1 : "");
}

std::string OfficialSymbolToText(const char* official) {
    if (!official) return "(NULL)";
    if (*official == '=') return "=" + InternalSymbolToText(official + 1);
    return Format("ERROR: expected '=', saw %s", CharToText(uint8_t(*official)));
}

} // namespace Symbology
