#include "client/refdata/MExchangeCodes.h"

#include "client/refdata/Symbology.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {

constexpr ExchangeCodeRow kExchanges[] = {
    {0, "NULL", "NULL", 0, 1},
    {1, "NYSE", "New York Stock Exchange", 13, 2},
    {2, "NASDAQ", "Nasdaq", 11, 2},
    {3, "AMEX", "American Stock Exchange", 1, 2},
    {4, "OPRA", "Options Pricing Authority", 14, 2},
    {5, "BB", "Nasdaq BB", 11, 2},
    {6, "INDEX", "Index", 0, 2},
    {7, "CBOT", "Chicago Board of Trade", 4, 2, 37},
    {8, "CME", "Chicago Mercantile Exchange", 5, 2},
    {9, "KCBT", "Kansas City Board of Trade", 7, 2},
    {10, "MACE", "Mid America Commodity Exchange", 8, 2},
    {11, "COMEX", "COMEX", 6, 2},
    {12, "CEC", "CEC", 18, 3},
    {13, "EOD", "End-Of-Day Data", 10, 2},
    {14, "NYMEX", "New York Mercantile Exchange", 12, 2},
    {15, "ASE", "Alberta", 2, 3},
    {16, "ME", "Montreal Stock Exchange", 9, 3},
    {17, "TSE", "Toronto Stock Exchange", 15, 3},
    {18, "WCE", "Winnipeg Commodity Exchange", 17, 3},
    {19, "CDNX", "Canadian Venture Exchange", 16, 3},
    {20, "NYFE", "New York Futures Exchange", 20, 2},
    {21, "MOE", "Montreal Options", 9, 3},
    {22, "WGE", "Winnipeg Grain Exchange", 22, 3},
    {23, "CANOTC", "Canadian OTC", 3, 3},
    {24, "OTCF", "OTC : Foreign", 3, 1},
    {25, "TOE", "Toronto Options Exchange", 15, 3},
    {26, "VOE", "Vancouver Options Exchange", 16, 3},
    {27, "MUTUAL", "Mutual Fund", 11, 1},
    {28, "MONEY", "Money Market", 11, 2},
    {29, "NYSEBND", "NYSE Bonds", 13, 2},
    {30, "RV", "Vistrel", 0, 1},
    {31, "OTI", "Optimark", 0, 1},
    {32, "RVS", "RV Stats", 0, 1},
    {33, "ISLD", "Island", 0, 2},
    {34, "GARBAN", "Garban", 0, 4},
    {35, "MC", "Madrid", 23, 4},
    {36, "CME", "Chicago Mercantile Exchange", 24, 2, 255, "CME1"},
    {37, "EXG_37", "EXG_37", 0, 1},
    {38, "PHLX", "Philadelphia Stock Exchange", 30, 2},
    {39, "EXG_39", "EXG_39", 0, 1},
    {40, "RASE", "RV Alberta", 2, 3},
    {41, "RMSE", "Montreal Stock Exchange (RV)", 9, 3},
    {42, "RTSE", "Toronto Stock exchange (RV)", 15, 3},
    {43, "RWCE", "Winnipeg Commodity Exchange (RV)", 17, 3},
    {44, "RVSE", "Vancouver Stock Exchange (RV)", 16, 3},
    {45, "RCANOTC", "Canadian OTC (RV)", 3, 3},
    {46, "EXG_46", "EXG_46", 0, 1},
    {47, "EXG_47", "EXG_47", 0, 1},
    {48, "EXG_48", "EXG_48", 0, 1},
    {49, "EXG_49", "EXG_49", 0, 1},
    {50, "RMOE", "Montreal Options Exchange (RV)", 21, 3},
    {51, "RWGE", "Winnipeg Grain Exchange (RV)", 22, 3},
    {52, "RTOE", "Toronto Options Exchange (RV)", 15, 3},
    {53, "RVSE", "Vancouver Options Exchange (RV)", 16, 3},
    {54, "DIAG", "Diagnostics", 13, 2, 0},
    {55, "ZENT", "Zentrik", 13, 2},
    {58, "COLON$$", "COLON$$", 13, 2},
    {126, "TILDE$$", "TILDE$$", 13, 2},
};

constexpr uint16_t kLastCode = 253;

// Codes become the first character of a symbol; these three have a meaning of their own there, so no exchange may get them.
// The colon and the tilde stand in the table above, the equals sign is kept free when the codes come to it.
constexpr char kEqualSign = '=';

} // namespace

std::span<const ExchangeCodeRow> BuiltInExchanges() { return kExchanges; }

const ExchangeCodeRow* FindBuiltInExchange(uint16_t code) {
    static const auto rows = [] {
        std::array<const ExchangeCodeRow*, 256> all{};
        for (const ExchangeCodeRow& row : kExchanges) all[row.code] = &row;
        return all;
    }();
    return code < rows.size() ? rows[code] : nullptr;
}

MExchangeCodes::MExchangeCodes() {
    for (const ExchangeCodeRow& row : kExchanges) { // of two with one name the later one is found by it
        MExchangeCodeItem* item = Place(row.code, row.abbreviation);
        item->secondCode = row.secondCode;
        item->longName = row.longName;
        item->region = row.region;
        item->number1 = row.number1;
        if (row.secondAbbreviation) item->secondAbbreviation = row.secondAbbreviation;
    }
}

MExchangeCodeItem* MExchangeCodes::Place(uint16_t code, const char* name) {
    auto item = std::make_unique<MExchangeCodeItem>();
    item->m_wSymbolCode = item->secondCode = code;
    item->abbreviation = item->secondAbbreviation = item->longName = name;
    m_names[Upper(name)] = item.get();
    return (m_items[code] = std::move(item)).get();
}

const MExchangeCodeItem* MExchangeCodes::FindByName(std::string_view name) const {
    const CSingleLock lock(m_section);
    const auto found = m_names.find(Upper(name));
    return found == m_names.end() ? nullptr : found->second;
}

const MExchangeCodeItem* MExchangeCodes::FindByCode(uint16_t code) const {
    const CSingleLock lock(m_section);
    return code < m_items.size() ? m_items[code].get() : nullptr;
}

uint16_t MExchangeCodes::ExgCodeFromExgName(const char* name) const {
    const MExchangeCodeItem* item = FindByName(name);
    return E_ASSERT(item) ? item->m_wSymbolCode : kUnknownExchange;
}

std::string MExchangeCodes::ExgCodeToAbbr(uint16_t code) const {
    const MExchangeCodeItem* item = FindByCode(code);
    return item ? item->abbreviation : "";
}

uint16_t MExchangeCodes::GetRegion(uint16_t code) const {
    const MExchangeCodeItem* item = FindByCode(code);
    return item ? item->region : uint16_t(0);
}

uint16_t MExchangeCodes::IndexOfCode(uint16_t code) const { return FindByCode(code) ? code : uint16_t(0); }

uint16_t MExchangeCodes::GetExgCode(const char* internalSymbol) const { return internalSymbol ? uint8_t(*internalSymbol) : uint8_t(0); }

uint16_t MExchangeCodes::EnsureExchangePresence(const char* name, uint16_t number1, uint16_t number2) {
    const CSingleLock lock(m_section);
    if (const MExchangeCodeItem* known = FindByName(name)) return known->m_wSymbolCode;
    while (m_nNext <= kLastCode && m_items[m_nNext]) ++m_nNext;
    if (m_nNext == kEqualSign) {
        Place(m_nNext, "EQUAL$$")->region = 2;
        ++m_nNext;
    }
    if (m_nNext > kLastCode) return kUnknownExchange;
    MExchangeCodeItem* item = Place(m_nNext, name);
    item->number1 = number1;
    item->number2 = number2;
    return item->m_wSymbolCode;
}

bool MExchangeCodes::UserSymbolToInternalSymbol(const char* user, std::string& internal) {
    const std::string_view text = user;
    const size_t colon = Symbology::FindPrefixColon(text);
    if (colon == 0 || colon == text.npos) return false;
    const std::string name(text.substr(0, colon));
    const CSingleLock lock(m_section);
    EnsureExchangePresence(name.c_str(), 14, 100);
    const MExchangeCodeItem* item = FindByName(name);
    if (!item || !item->m_wSymbolCode) return false; // the code 0 would end the symbol
    internal = char(item->m_wSymbolCode);
    internal += text.substr(colon + 1);
    return true;
}

std::string MExchangeCodes::InternalSymbolToUserSymbol(const char* internal) const {
    if (!internal || !*internal) return "";
    return ExgCodeToAbbr(GetExgCode(internal)) + ":" + (internal + 1);
}

void MExchangeCodes::ToStringArray(std::vector<std::string>& lines) const {
    const CSingleLock lock(m_section);
    lines.emplace_back("\n\nEXCHANGE CODES\n--------------\n");
    for (size_t i = 0; i < m_items.size(); ++i)
        lines.push_back(Format("%03d %7s '%9s'  ", i, Symbology::CharToText(uint8_t(i)), m_items[i] ? m_items[i]->abbreviation : "(NULL!)")
                        + (i % 5 == 4 ? "\r\n" : "   "));
    lines.emplace_back("\r\n");
}
