#include "daskel/base/Symbols.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Exchanges.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr size_t npos = std::string_view::npos;
constexpr size_t kLongestSymbol = 256;

bool ContainsAny(std::string_view text, std::initializer_list<std::string_view> parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return Contains(text, part); });
}

std::string DashPart(std::string_view symbol) {
    const std::string_view suffix = GetExchangeSuffix(symbol);
    return suffix.empty() ? "" : '-' + std::string(suffix);
}

std::string_view WithoutSuffixes(std::string_view symbol) {
    symbol = Before(symbol, '=');
    return GetExchangeSuffix(symbol).empty() ? symbol : symbol.substr(0, symbol.rfind('-'));
}

std::string_view WildcardOf(int recordKind) {
    switch (recordKind) {
    case kStockList: return "=*";
    case kFutureList: return " *F";
    case kFutureOptionList:
    case kCurrencyOptionList: return " *FO";
    case kStockOptionList: return " *";
    case kSpreadList: return " *S";
    case kIndexOptionList:
    case kOtherOptionList: return " *O";
    default: return "";
    }
}

std::string Wildcard(std::string_view symbol, std::string_view mark) {
    // A dash with one letter belongs to the stock's own name: "BRK-B".
    const std::string_view root = mark.starts_with('=') ? WithoutSuffixes(symbol) : GetSymbolRoot(symbol);
    return mark.empty() ? "" : std::string(root).append(mark).append(DashPart(symbol));
}

size_t StrikeCodePlace(std::string_view symbol) {
    const std::string_view word = GetSecondWord(symbol);
    const bool coded = Before(word, '=').size() == 2 && IsUpper(word[0]) && (IsUpper(word[1]) || word[1] == '@');
    return coded ? symbol.size() - word.size() + 1 : npos;
}

size_t MonthLetterPlace(std::string_view contract) {
    constexpr size_t kLongestContract = 31, kPlacesTried = 3;
    const std::string_view word = After(contract, ' ');
    const size_t at = word.substr(0, kPlacesTried).find_first_of(kFuturesMonthLetters);
    return contract.size() > kLongestContract || at == npos ? npos : contract.size() - word.size() + at;
}

std::string_view LeadingDigits(std::string_view text) { return text.substr(0, text.find_first_not_of("0123456789")); }

} // namespace

std::string CanonicalSymbol(std::string_view text) {
    std::string symbol;
    for (char c : Trim(text)) {
        if (c == '\t') c = ' ';
        if (c != ' ' || !symbol.ends_with(' ')) symbol += c;
    }
    return symbol;
}

std::string NormalizeSymbol(std::string_view text) {
    if (text.starts_with("101,")) return std::string(text);
    std::string symbol = Upper(CanonicalSymbol(text));
    const bool bare = symbol == "$" || symbol == "PASS_" || symbol == "DAILY_" || symbol == "TICK_";
    return bare || GetSymbolKind(symbol) == kNoSymbol ? "" : symbol;
}

bool IsNormalSymbol(std::string_view text) {
    char before = ' ';
    for (const char c : text) {
        if (c < ' ' || c > '~' || IsLower(c) || (c == ' ' && before == ' ')) return false;
        before = c;
    }
    return before != ' ' && before != '_' && before != '$' && text.size() <= kLongestSymbol;
}

std::string_view GetSymbolWord(std::string_view text, bool last) {
    const size_t first = text.find_first_not_of(' ');
    if (first == npos) return {};
    text = text.substr(first, text.find_last_not_of(' ') + 1 - first);
    return last ? text.substr(text.rfind(' ') + 1) : Before(text, ' ');
}

std::string_view GetSecondWord(std::string_view text) {
    const size_t at = text.find_first_not_of(' ', text.find(' '));
    return at == npos ? std::string_view() : text.substr(at);
}

std::string_view GetSymbolRoot(std::string_view symbol) {
    if (symbol.starts_with("O:")) symbol.remove_prefix(2);
    return symbol.substr(0, symbol.find_first_of(" =-"));
}

std::string_view GetExchangeSuffix(std::string_view symbol) {
    const size_t dash = symbol.rfind('-');
    const std::string_view suffix = dash == npos ? std::string_view() : Before(symbol.substr(dash + 1), '=');
    return suffix.size() < 2 ? std::string_view() : suffix;
}

char GetRegionalSuffix(std::string_view symbol) {
    const std::string_view rest = After(symbol, '=');
    return rest.empty() ? '\0' : rest[0];
}

char GetStrikeCode(std::string_view symbol) {
    const size_t at = StrikeCodePlace(symbol);
    return at == npos ? '\0' : symbol[at];
}

std::string MaskStrikeCode(std::string_view symbol) {
    const size_t at = StrikeCodePlace(symbol);
    return at == npos ? std::string(symbol) : std::string(symbol.substr(0, at)) + '@';
}

std::string MakeRootSymbol(std::string_view symbol) {
    switch (GetSymbolKind(symbol)) {
    case kStockOption:
    case kIndexOption:
    case kOtherOption: return std::string(GetSymbolRoot(symbol));
    case kFuture:
    case kFutureOption:
    case kSpread: return Format("%s *%s", Before(symbol, ' '), GetSecondWord(WithoutSuffixes(symbol)));
    case kWildcardChain:
    case kFilteredChain: return Trim(Before(symbol, '('));
    case kAllList:
    case kListRequest:
    case kMessageName:
    case kPassThrough:
    case kCommandWord:
    case kNoSymbol: return "";
    default: return std::string(symbol);
    }
}

std::string MakeSuffixedChainWildcard(std::string_view symbol, int recordKind) { return Wildcard(symbol, WildcardOf(recordKind)); }

std::string MakeChainWildcard(std::string_view symbol, int recordKind, int form) {
    if (form != 2) return MakeSuffixedChainWildcard(symbol, recordKind);
    if (recordKind == kStockOptionList) return Wildcard(symbol, WildcardOf(kOtherOptionList));
    return recordKind == kIndexOptionList || recordKind == kOtherOptionList ? Wildcard(symbol, WildcardOf(kStockOptionList)) : "";
}

std::string MakeChainListSymbol(char exchange, std::string_view symbol, int recordKind) {
    const std::string dashPart = DashPart(symbol);
    const std::string_view mark = WildcardOf(recordKind);
    if (!dashPart.empty() && mark.starts_with(' ') && mark != " *O") return std::string(mark.substr(1)) + dashPart;
    return std::string(GetAllListNameForExchange(exchange));
}

bool AcceptsDerivedForms(std::string_view symbol, int recordKind) {
    if (recordKind != kFutureList && recordKind != kFutureOptionList && recordKind != kSpreadList) return true;
    const std::string_view word = After(symbol, ' ');
    if (symbol.starts_with(' ') || word.empty() || !GetExchangeSuffix(symbol).empty()) return true;
    if (word[0] == 'A') return recordKind != kFutureOptionList;
    return word[0] == '#' || IsDigit(word[0]) || FuturesMonthOf(word[0]);
}

int GetMonthFromText(std::string_view text) {
    const std::string upper = Upper(text);
    for (int month = 1; month <= kMonthsPerYear; ++month)
        if (Contains(upper, UpperMonthName(month))) return month;
    return 0;
}

int GetYearAfterMonth(std::string_view text) {
    constexpr size_t kYearDigits = 4;
    const std::string_view name = UpperMonthName(GetMonthFromText(text));
    if (name.empty()) return 0;
    const int year = ParseInt(text.substr(Upper(text).find(name) + name.size(), kYearDigits));
    return year >= 1990 && year <= 2100 ? year : 0;
}

char GetCodeLetterOfText(std::string_view contract) {
    const size_t at = MonthLetterPlace(contract);
    return at == npos ? '\0' : contract[at];
}

int GetNumberOfText(std::string_view contract) {
    const size_t at = MonthLetterPlace(contract);
    if (at == npos) return 1;
    std::string_view digits = LeadingDigits(After(contract, ' '));
    if (digits.empty()) digits = LeadingDigits(contract.substr(at + 1));
    std::tm today;
    if (digits.empty() || !LocalTime(Now(), today)) return 1;
    const int number = ParseInt(digits), thisYear = today.tm_year + 1900;
    if (digits.size() > 1) return 2000 + number % 100;
    return thisYear + (number - thisYear % 10 + 10) % 10;
}

char MapOptionCodeLetter(char letter, int recordKind) {
    const bool option = recordKind == kStockOptionList || recordKind == kIndexOptionList || recordKind == kOtherOptionList;
    return option || !FuturesMonthOf(letter) ? letter : char('A' + FuturesMonthOf(letter) - 1);
}

std::string MonthCodeToText(char letter, int symbolKind) {
    if (!IsOptionKind(symbolKind)) return std::string(UpperMonthName(FuturesMonthOf(letter)));
    return letter >= 'A' && letter <= 'X' ? std::string(UpperMonthName((letter - 'A') % kMonthsPerYear + 1)) : "";
}

std::optional<OptionSymbol> ParseOptionSymbol(std::string_view symbol) {
    constexpr size_t kLongestRoot = 15;
    const std::string_view root = Before(symbol, ' '), series = After(symbol, ' ');
    if (root.empty() || root.size() > kLongestRoot || series.size() < 4 || !IsDigit(series[0]) || !IsUpper(series[2])) return {};
    OptionSymbol option{.root = std::string(root), .year = 2000 + ParseInt(series), .monthCode = series[2]};
    option.call = option.monthCode <= 'L' || option.monthCode == 'Y';
    option.strike = ParseDouble(series.substr(3));
    if (const char exchange = GetRegionalSuffix(series); IsDigit(exchange)) option.exchangeDigit = exchange - '0';
    option.rootWithSuffix = option.root;
    if (const size_t dash = Before(series, '=').find('-'); dash != npos) option.rootWithSuffix += Before(series.substr(dash), '=');
    return option;
}

bool IsCountedSymbol(std::string_view symbol) {
    const std::string& ping = Options().GetPingSymbol();
    if (symbol.starts_with("ALL_") || (!ping.empty() && Contains(symbol, ping))) return false;
    return !ContainsAny(symbol, {"LIST_", "MESSAGE_", "VESKCOMMAND_", "$DK", "REQUEST_", "$PLAYBACK", "$TIME"});
}

bool IsOrdinarySymbol(std::string_view symbol) { return !symbol.starts_with("ALL_") && !ContainsAny(symbol, {"LIST_", "PASS_"}); }

int CheckSymbolRights(std::string_view symbol, int level) {
    switch (level) {
    case 1: return IsOrdinarySymbol(symbol) || ContainsAny(symbol, {"ALL_FILE", "LIST_FILE"});
    case 2:
        if (IsOrdinarySymbol(symbol)) return 1;
        return ContainsAny(symbol, {"_NEWSSTORY", "_NEWSALERT", "_GAINER", "_SPORT", "_FILE", "PASS_", "_PASS", "*", "_HEADLINE"}) ? 2 : 0;
    case 3: return 3;
    default: return 0;
    }
}

std::span<const std::string_view> InternalSymbolTable() {
    // clang-format off
    static constexpr std::string_view kSymbols[] = {
        "VESKCOMMAND_U", "VESKCOMMAND_IDS", "VESKCOMMAND_PERFORM", "VESKCOMMAND_GLOBALS", "VESKCOMMAND_REMOTE", "VESKCOMMAND_NP",
        "VESKCOMMAND_TP", "VESKCOMMAND_OP", "VESKCOMMAND_NPU", "VESKCOMMAND_TPU", "VESKCOMMAND_OPU", "VESKCOMMAND_HP", "VESKCOMMAND_HPU",
        "VESKCOMMAND_CLOSE", "VESKCOMMAND_AMCLOSE", "VESKCOMMAND_INFO", "VESKCOMMAND_OPT", "VESKCOMMAND_SYM", "VESKCOMMAND_SET",
        "$DKCIDR_", "VESKCOMMAND_DEFAULT", "ALL_TICK", "$DKSYMCNT", "$DKCONCNT", "$PLAYBACK", "VESKCOMMAND_HIDE"};
    // clang-format on
    return kSymbols;
}

std::string_view SnapshotRequestForm(std::string_view request) {
    constexpr std::string_view kCommand = "VESKCOMMAND_SNAP(";
    const size_t at = request.find(kCommand);
    if (at == npos) return {};
    const std::string_view rest = request.substr(at + kCommand.size());
    return rest.substr(0, rest.rfind(')'));
}

std::string RequestableFileRule(std::string_view text) {
    if (!Contains(Upper(text), ".TAB") && !Contains(text, "ZAZIRIZ.TXT")) return "";
    const std::string_view name = text.substr(text.find_last_of("/\\") + 1);
    const bool plain = std::ranges::all_of(name, [](char c) { return IsLetter(c) || IsDigit(c) || Contains(".-_", c); });
    return plain && !Contains(name, "..") ? std::string(name) : "";
}

std::string AppendBracedList(std::string_view symbol, const std::vector<std::string>& items) {
    std::string text(symbol);
    if (!Options().bracedList || items.empty()) return text;
    char mark = '{';
    for (const std::string& item : items) {
        text += mark + item;
        mark = '|';
    }
    return text + '}';
}

std::vector<std::string> SplitBracedList(std::string& symbol) {
    const size_t brace = symbol.find('{');
    if (!Options().bracedList || brace == npos || brace == 0) return {};
    const std::string list(Before(After(symbol, '{'), '}'));
    symbol.resize(brace);
    return list.empty() ? std::vector<std::string>() : Split(list, '|');
}
