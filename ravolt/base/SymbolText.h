// Texts of symbols: their exchange prefix, options and their expirations.
#pragma once
#include <bitset>
#include <cstdint>
#include <string>

class StreamData;

bool IsOptionSymbol(const std::string& text);                                // begins with "O:"
std::string SplitSymbolPrefix(const std::string& text, std::string& prefix); // answers the symbol; options are never split
std::string GetSymbolPrefix(const std::string& text);                        // the text itself when it has none
std::string GetSymbolWithoutPrefix(const std::string& text);
bool IsSameSymbol(const std::string& a, const std::string& b); // in any case of letters; one without its exchange fits any
std::string IndexPrefixToDollar(const std::string& text);      // INDEX:SPX is $SPX
std::string MappedSymbol(const std::string& text);             // as the preferences want composite symbols named; most stay as they are
bool IsNasdaqSymbol(const std::string& text);
bool IsShareSymbol(const std::string& text); // options, indices, futures, currencies and formulas are written otherwise
std::string WithCurrencyDecimals(std::string price, const std::string& symbol, uint8_t priceType); // 1.0850; of others it stays as it is
bool NamesPosition(const std::string& text); // such as "ES 1!", "ES #F" or "%ES;1e": another contract from each roll on
std::string CapitalizeFirst(std::string text);

// Which expirations of options are shown: 0 all leaps, 1 all listed, 2 to 13 the months, 14 and 15 the closest two.
class COptionExpirationData {
public:
    std::bitset<20> m_flags{0xC000};
    void SetDefault() { m_flags = 0xC000; }
    void SetFromCode(const std::string& code); // one character a flag
    std::string GetCode() const;
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);
    bool operator==(const COptionExpirationData&) const = default;
};
