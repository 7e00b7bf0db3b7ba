#include "ravolt/base/SymbolText.h"

#include "ECommon/EPrice.h"
#include "ECommon/StreamData.h"
#include "client/include/Formula.h"
#include "client/include/MapSymbol.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/Preferences.h"

#include <algorithm>

bool IsOptionSymbol(const std::string& text) { return text.starts_with("O:"); }

std::string SplitSymbolPrefix(const std::string& text, std::string& prefix) {
    prefix.clear();
    const size_t colon = text.find(':');
    if (colon == std::string::npos || IsOptionSymbol(text) || text.find(' ') < colon) return text; // "ES H2:M2" is a spread
    if (text.find_first_of(" (") != std::string::npos && IsFormula(text.c_str())) return text;     // each of its symbols has its own
    prefix = text.substr(0, colon);
    return prefix.empty() ? text : text.substr(colon + 1);
}

std::string GetSymbolPrefix(const std::string& text) {
    std::string prefix;
    SplitSymbolPrefix(text, prefix);
    return prefix.empty() ? text : prefix;
}

std::string GetSymbolWithoutPrefix(const std::string& text) {
    std::string prefix;
    return SplitSymbolPrefix(text, prefix);
}

bool IsSameSymbol(const std::string& a, const std::string& b) {
    std::string exchangeOfA, exchangeOfB;
    const std::string symbolA = SplitSymbolPrefix(a, exchangeOfA), symbolB = SplitSymbolPrefix(b, exchangeOfB);
    return CompareNoCase(symbolA, symbolB) == 0
           && (exchangeOfA.empty() || exchangeOfB.empty() || CompareNoCase(exchangeOfA, exchangeOfB) == 0);
}

std::string IndexPrefixToDollar(const std::string& text) {
    std::string prefix;
    const std::string symbol = SplitSymbolPrefix(text, prefix);
    return prefix == "INDEX" && !symbol.starts_with('$') ? "$" + symbol : symbol;
}

std::string MappedSymbol(const std::string& text) {
    const MapSymbol_FindTagOrChain map(text.c_str(), Prefs().SymbolMapping());
    return map ? map.getOutFront() : text;
}

// Each data service has its own name for that exchange.
bool IsNasdaqSymbol(const std::string& text) { return text.starts_with("NASDAQ:") || text.starts_with("NASD:"); }

bool IsShareSymbol(const std::string& text) {
    if (IsOptionSymbol(text) || text.starts_with("INDEX:")) return false;
    const std::string name = GetSymbolWithoutPrefix(text); // of "1 / NYSE:XYZ" all of it
    return !name.empty() && std::ranges::all_of(name, [](char c) { return IsLetter(c) || c == '.'; });
}

// Its price moves in the last decimal, also when that is a zero.
std::string WithCurrencyDecimals(std::string price, const std::string& symbol, uint8_t priceType) {
    const size_t point = price.find('.');
    if (!symbol.ends_with("-FX") || priceType < kPriceDecimal3 || priceType > kPriceDecimal4 || point == std::string::npos) return price;
    const size_t wanted = point + 1 + priceType - kPriceDecimal1 + 1;
    if (price.size() < wanted) price.append(wanted - price.size(), '0');
    return price;
}

bool NamesPosition(const std::string& text) {
    const std::string symbol = Upper(GetSymbolWithoutPrefix(text));
    const size_t mark = symbol.rfind('#');
    const bool isNumbered =
        mark != symbol.npos && symbol.ends_with('F') && symbol.find_first_not_of("0123456789", mark + 1) == symbol.size() - 1;
    return symbol.find('!') != symbol.npos || isNumbered || (symbol.starts_with('%') && symbol.find(';') != symbol.npos);
}

std::string CapitalizeFirst(std::string text) {
    if (!text.empty()) text[0] = ToUpper(text[0]);
    return text;
}

void COptionExpirationData::SetFromCode(const std::string& code) {
    SetDefault();
    for (size_t i = 0; i < std::min(code.size(), m_flags.size()); ++i) m_flags[i] = code[i] == '1';
}

std::string COptionExpirationData::GetCode() const {
    std::string code;
    for (size_t i = 0; i < m_flags.size(); ++i) code += m_flags[i] ? '1' : '0';
    return code;
}

void COptionExpirationData::Save(StreamData& stream) const { stream.PutString(GetCode()); }

void COptionExpirationData::Load(StreamData& stream) {
    const std::string code = stream.GetString();
    m_flags.reset();
    for (size_t i = 0; i < std::min(code.size(), m_flags.size()); ++i) m_flags[i] = code[i] == '1';
}
