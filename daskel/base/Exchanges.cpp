#include "daskel/base/Exchanges.h"

#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"

namespace {

// clang-format off
constexpr ExchangeEntry kExchanges[] = {
    {"NYSE", 'N', 1, "ALL_NYSE", kStock,  "New York Stock Exchange"},
    {"NASD", 'Q', 12, "ALL_NASD", kStock,  "Nasdaq"},
    {"PSE",  'P', 1, "",         kStock,  "Pacific Exchange"},
    {"BOS",  'B', 1, "",         kStock,  "Boston Stock Exchange"},
    {"TSX",  'T', 2, "ALL_TC",   kStock,  "Toronto Stock Exchange"},
    {"CDNX", 'V', 3, "ALL_VC",   kStock,  "TSX Venture Exchange"},
    {"LSE",  'L', 4, "ALL_LSE",  kStock,  "London Stock Exchange"},
    {"EUN2", 'F', 5, "",         kStock,  "Euronext Paris"},
    {"FSE",  'G', 6, "",         kStock,  "Frankfurt Stock Exchange"},
    {"TSE",  'J', 7, "",         kStock,  "Tokyo Stock Exchange"},
    {"CME",  'M', 8, "ALL_CME",  kFuture, "Chicago Mercantile Exchange"},
    {"FX",   'X', 9, "ALL_FX",   kFuture, "Foreign Exchange"},
};

// The service of a composite also opens its exchange.
constexpr struct { char letter, exchange; int number; } kComposites[] = {{'*', 'N', 60}, {'+', 'A', 61}, {',', 'O', 62}};

// Longer endings stand before those with which they end.
constexpr struct ListRow { std::string_view ending; ListType type; SymbolKind kind; } kLists[] = {
    {"_STOCK",          ListType::Stocks,            kStock},
    {"_FUTURE",         ListType::Futures,           kFuture},
    {"_FUTUREOPTION",   ListType::FutureOptions,     kFutureOption},
    {"_CURRENCYOPTION", ListType::CurrencyOptions,   kCurrencyOption},
    {"_INDICE",         ListType::Indices,           kIndex},
    {"_MUTUAL",         ListType::MutualFunds,       kMutualFund},
    {"_MONEY",          ListType::MoneyFunds,        kMoneyFund},
    {"_STOCKOPTION",    ListType::StockOptions,      kStockOption},
    {"_SPORT",          ListType::Sport,             kNoSymbol},
    {"_HEADLINE",       ListType::Headlines,         kHeadline},
    {"_FILE",           ListType::Files,             kNoSymbol},
    {"_GAINER",         ListType::Gainers,           kGainer},
    {"_NEWSALERT",      ListType::NewsAlerts,        kNewsAlert},
    {"_PASS",           ListType::Pass,              kNoSymbol},
    {"_NEWSSTORY",      ListType::NewsStories,       kNoSymbol},
    {"*FO",             ListType::FutureOptionChain, kFutureOption},
    {"*F",              ListType::FutureChain,       kFuture},
    {"*S",              ListType::SpreadChain,       kSpread},
    {"*O",              ListType::OtherOptionChain,  kOtherOption},
    {"=*",              ListType::RegionalChain,     kStock},
    {"*",               ListType::OptionChain,       kStockOption},
};
// clang-format on

// By record kind.
// clang-format off
constexpr std::string_view kAllLists[] = {
    "ALL_STOCK", "ALL_FUTURE", "ALL_FUTUREOPTION", "ALL_CURRENCYOPTION", "ALL_INDICE", "ALL_MUTUAL", "ALL_MONEY", "ALL_STOCKOPTION",
    "ALL_SPORT", "ALL_HEADLINE", "ALL_FILE", "ALL_GAINER", "ALL_NEWSALERT", "ALL_PASS", "ALL_NYSE", "ALL_AMEX",
    "ALL_NASD", "ALL_CME", "ALL_COMX", "ALL_CBT", "ALL_KCBT", "ALL_NYME", "ALL_MIDA", "ALL_CEC",
    "ALL_TC", "ALL_VC", "ALL_MC", "ALL_AC", "ALL_LF", "ALL_MA", "ALL_LM", "ALL_LC",
    "ALL_IP", "ALL_SI", "ALL_ATA", "ALL_FX", "ALL_GB", "ALL_TS", "ALL_TG", "ALL_TO",
    "ALL_SA", "ALL_SM", "ALL_SZ", "ALL_SH", "ALL_MX", "ALL_OC", "ALL_HK", "ALL_FX",
    "ALL_GB", "ALL_LSE", "ALL_WCE", "ALL_DTB", "ALL_NEWSSTORY", "ALL_BOND", "ALL_ZB", "ALL_TICK",
    "ALL_CLOSE", "ALL_OTHER", "ALL_1C", "ALL_NQ", "ALL_CIDR", "ALL_SPREAD", "ALL_QUESTION"};
// clang-format on

constexpr size_t kFlagsPerGroup = 8, kServiceTextSize = 89, kMostListParts = 4;
constexpr size_t kMaskSize = 14, kBitsPerMaskCharacter = 6;
constexpr int kListNames = 64;

const ExchangeEntry* FindByLetter(char letter) {
    const auto entry = std::ranges::find(kExchanges, letter, &ExchangeEntry::letter);
    return entry == std::end(kExchanges) ? nullptr : entry;
}

// By its name, or by the word of its list.
const ExchangeEntry* FindByWord(std::string_view word) {
    for (const ExchangeEntry& entry : kExchanges)
        if (!word.empty() && (entry.name == word || After(entry.allName, '_') == word)) return &entry;
    return nullptr;
}

std::vector<ExchangeCode> s_codes;

char LetterIn(const ExchangeCode& code, ExchangeTable table) { return table == ExchangeTable::Listing ? code.listingLetter : code.letter; }

// Without items, options, filter and dash part.
std::string_view BareName(std::string_view name) {
    name = name.substr(0, name.find_first_of("{[("));
    if (const std::string_view suffix = GetExchangeSuffix(name); !suffix.empty()) name = name.substr(0, name.rfind('-'));
    return name.substr(0, name.find_last_not_of(' ') + 1);
}

std::string_view WithoutListPrefix(std::string_view name) {
    return name.starts_with("LIST_") || name.starts_with("ALL_") ? After(name, '_') : name;
}

ListRow Classify(std::string_view name) {
    const std::string_view bare = BareName(name);
    const std::string firstWord = '_' + std::string(Before(WithoutListPrefix(bare), '_')); // exchange letters may follow it
    for (const ListRow& row : kLists) {
        if (!bare.ends_with(row.ending) && (firstWord != row.ending || bare == WithoutListPrefix(bare))) continue;
        if (row.type == ListType::OtherOptionChain && Contains(Before(name, '('), '-'))
            return {"", ListType::IndexOptionChain, kIndexOption};
        return row;
    }
    if (const ExchangeEntry* entry = FindByWord(WithoutListPrefix(bare))) return {"", ListType::Exchange, entry->symbolKind};
    return {"", ListType::None, kNoSymbol};
}

bool HasFlag(int number, std::string_view flags1, std::string_view flags2) {
    return ReadServiceBits(number > kServicesPerText ? flags2 : flags1, (number - 1) % kServicesPerText);
}

} // namespace

std::span<const ExchangeEntry> ExchangeEntries() { return kExchanges; }

void SetExchangeCodes(std::vector<ExchangeCode> codes) { s_codes = std::move(codes); }

std::string_view GetExchangeName(char letter, ExchangeTable table) {
    static constexpr auto kLetters = [] {
        std::array<char, 256> all{};
        for (size_t i = 0; i < all.size(); ++i) all[i] = char(i);
        return all;
    }();
    if (letter == 0 || letter == ' ') return {};
    for (const auto& code : s_codes)
        if (LetterIn(code, table) == letter) return code.name;
    const ExchangeEntry* entry = FindByLetter(letter);
    return entry ? entry->name : std::string_view(&kLetters[uint8_t(letter)], 1);
}

char ExchangeNameToCode(std::string_view name, ExchangeTable table) {
    if (name.size() == 1) return name[0];
    for (const auto& code : s_codes)
        if (code.name == name) return LetterIn(code, table);
    const auto entry = std::ranges::find(kExchanges, name, &ExchangeEntry::name);
    return entry == std::end(kExchanges) ? ' ' : entry->letter;
}

std::string_view GetAllListNameForExchange(char letter) {
    const ExchangeEntry* entry = FindByLetter(letter);
    return entry ? entry->allName : "";
}

std::optional<int> GetExchangeServiceNumber(char letter) {
    if (const ExchangeEntry* entry = FindByLetter(letter)) return entry->number;
    for (const auto& composite : kComposites)
        if (composite.letter == letter) return composite.number;
    return {};
}

bool HasExchangeEntitlement(char letter, std::string_view serviceFlags1, std::string_view serviceFlags2) {
    if (const auto number = GetExchangeServiceNumber(letter); number && HasFlag(*number, serviceFlags1, serviceFlags2)) return true;
    return std::ranges::any_of(kComposites, [&](const auto& composite) {
        return composite.exchange == letter && HasFlag(composite.number, serviceFlags1, serviceFlags2);
    });
}

ListType GetListType(std::string_view name) { return Classify(name).type; }

SymbolKind GetListTypeSymbolKind(std::string_view name) { return Classify(name).kind; }

bool ListExchanges::Accepts(char exchange) const {
    if (letter) return exchange == letter;
    return parts.empty() || std::ranges::any_of(parts, [&](const std::string& part) { return ExchangeNameToCode(part) == exchange; });
}

ListExchanges GetListExgFromName(std::string_view name) {
    const std::string_view words = WithoutListPrefix(BareName(name));
    if (const ExchangeEntry* entry = FindByWord(words)) return {.letter = entry->letter};
    if (Contains(words, '*')) return {};
    return {.parts = SplitToArray(After(words, '_'), '_', kMostListParts)};
}

std::string_view GetAllListName(int recordKind) {
    return recordKind >= 0 && recordKind < std::ssize(kAllLists) ? kAllLists[recordKind] : std::string_view();
}

std::string GetNewsCategoryMask(std::string_view name) {
    if (name == GetAllListName(kNewsAlertList)) return "@@@@@P@@@@@@@@";
    std::string mask(kMaskSize, '@');
    for (size_t kind = 0; kind < kListNames && !name.empty(); ++kind) {
        if (GetAllListName(int(kind)) != name) continue;
        mask[kind / kBitsPerMaskCharacter] |= char(1 << kind % kBitsPerMaskCharacter);
        break;
    }
    return mask;
}

bool CheckServiceFlagsText(std::string_view text) {
    if (text.size() != kServiceTextSize) return text.empty();
    for (size_t i = 0; i < text.size(); ++i)
        if (!Contains(i % (kFlagsPerGroup + 1) == kFlagsPerGroup ? " " : "01", text[i])) return false;
    return true;
}

uint32_t ReadServiceBits(std::string_view text, int start, int count) {
    if (start < 0 || start + count > kServicesPerText) return 0;
    uint32_t value = 0;
    int place = 0;
    for (const char flag : text) {
        if (flag != '0' && flag != '1') continue;
        if (place >= start) value = value << 1 | (flag == '1');
        if (++place == start + count) break;
    }
    return value;
}

const std::string& AllServicesText() {
    static const std::string text = "11111111 11111111 11111111 11111111 11111111 11111111 11111111 11111111 11111111 11111111";
    return text;
}
