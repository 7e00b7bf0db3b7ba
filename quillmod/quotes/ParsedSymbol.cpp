#include "quillmod/include/ParsedSymbol.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>

static constexpr size_t kLongestSymbol = 127;
static constexpr std::string_view kOptionMonths = "ABCDEFGHIJKLMNOPQRSTUVWX";

namespace {

enum Class : uint8_t {
    kDigit = 1,
    kLetter = 2,
    kUnderscore = 4,
    kAt = 8,
    kNameClass = kDigit | kLetter,
    kWordClass = kNameClass | kUnderscore
};

constexpr std::array<uint8_t, 256> kClasses = [] {
    std::array<uint8_t, 256> classes{};
    for (int c = '0'; c <= '9'; ++c) classes[size_t(c)] = kDigit;
    for (int c = 'A'; c <= 'Z'; ++c) classes[size_t(c)] = classes[size_t(c + 32)] = kLetter;
    classes['_'] = kUnderscore;
    classes['@'] = kAt;
    return classes;
}();

// How many characters of these classes the text begins with.
size_t Run(std::string_view text, int classes) {
    size_t count = 0;
    while (count < text.size() && kClasses[uint8_t(text[count])] & classes) ++count;
    return count;
}
bool IsAll(std::string_view text, int classes) { return !text.empty() && Run(text, classes) == text.size(); }

// Nothing, or "-NYSE".
bool ReadExchange(std::string_view ending, std::string& exchange) {
    if (ending.empty()) return true;
    if (ending[0] != '-' || !IsAll(ending.substr(1), kWordClass)) return false;
    exchange = ending.substr(1);
    return true;
}

// Nothing, "-CME", "=2" or "-CME=2".
bool ReadExchangeAndSuffix(std::string_view ending, std::string& exchange, std::string& suffix) {
    const size_t equals = std::min(ending.find('='), ending.size());
    const std::string_view first = ending.substr(0, equals), second = ending.substr(equals);
    if (!first.empty() && (first[0] != '-' || !IsAll(first.substr(1), kNameClass))) return false;
    if (!second.empty() && !IsAll(second.substr(1), kNameClass)) return false;
    exchange = first.empty() ? first : first.substr(1);
    suffix = second.empty() ? second : second.substr(1);
    return true;
}

// Up to 199, as the positions of continuous contracts are counted.
bool IsPosition(std::string_view digits) { return digits.size() == 1 || digits.size() == 2 || (digits.size() == 3 && digits[0] == '1'); }

struct Input {
    std::string_view text;
    std::string_view root;     // with an "@" only for currencies
    std::string_view contract; // what follows the root and a blank
};

// What follows the root of an index or a listing. One character that means nothing is passed over.
bool ReadListing(std::string_view ending, ParsedSymbol& out) {
    PlainParts parts;
    bool fits = false;
    if (!ending.empty() && std::string_view("./\\").find(ending[0]) != std::string_view::npos) {
        const size_t length = Run(ending.substr(1), kWordClass) + 1;
        fits = length > 1 && ReadExchange(ending.substr(length), parts.exchange);
        if (fits) parts.qualifier = ending.substr(0, length);
    }
    fits = fits || (!ending.empty() && ReadExchange(ending.substr(1), parts.exchange)) || ReadExchange(ending, parts.exchange);
    out.second = parts.exchange;
    out.parts = std::move(parts);
    return fits;
}

bool ReadIndex(const Input& in, ParsedSymbol& out) {
    if (!in.text.starts_with('$')) return false;
    const size_t length = Run(in.text.substr(1), kWordClass) + 1;
    out.kind = kSymbolIndex;
    out.root = in.text.substr(0, length);
    return length > 1 && ReadListing(in.text.substr(length), out);
}

bool ReadPlain(const Input& in, ParsedSymbol& out) {
    out.kind = kSymbolPlain;
    return !in.root.empty() && ReadListing(in.text.substr(in.root.size()), out);
}

// USDCHF says itself in which order its currencies stand. Beside a currency alone stands the dollar.
void NamePair(ForexParts& parts) {
    // These stand in front of the dollar, all others behind it.
    static constexpr std::string_view kFirst[] = {"AUD", "BMD", "CLF", "EUR", "FJD", "GBP", "GIP", "MTL", "NZD", "TOP", "WST"};
    if (parts.currency.size() == 6) parts.first = parts.currency.substr(0, 3), parts.second = parts.currency.substr(3);
    if (parts.currency.size() != 3) return;
    parts.first = parts.currency, parts.second = "USD";
    if (std::none_of(std::begin(kFirst), std::end(kFirst), [&](std::string_view name) { return CompareNoCase(name, parts.first) == 0; }))
        std::swap(parts.first, parts.second);
}

bool ReadForex(const Input& in, ParsedSymbol& out) { // A0-FX
    const std::string_view text = in.contract;
    if (text.size() < 5 || std::string_view("A|WMYNZ").find(text[0]) == std::string_view::npos) return false;
    const std::string_view number = text.substr(1, text.size() - 4), type = text.substr(text.size() - 3);
    if (!IsAll(number, kDigit) || !IsPosition(number) || (type != "-FX" && type != "-PM")) return false;
    ForexParts parts;
    const size_t at = in.root.find('@');
    parts.currency = in.root.substr(0, at);
    if (at != in.root.npos) parts.source = in.root.substr(at + 1);
    if (parts.currency.empty() || (at != in.root.npos && parts.source.empty())) return false;
    parts.letter = text[0];
    parts.number = ParseInt(number);
    parts.type = type.substr(1);
    NamePair(parts);
    out.kind = kSymbolForex;
    out.root = parts.currency;
    out.second = parts.type;
    out.parts = std::move(parts);
    return true;
}

bool ReadCode(const Input& in, ParsedSymbol& out) { // TEXT-PX
    static constexpr std::string_view kCodes[] = {"PX", "CI", "BA", "FI", "MM", "GB", "CE", "CL"};
    const std::string_view text = in.contract;
    if (text.size() < 4 || text[text.size() - 3] != '-' || !IsAll(text.substr(0, text.size() - 3), kNameClass)) return false;
    const std::string_view code = text.substr(text.size() - 2);
    if (std::find(std::begin(kCodes), std::end(kCodes), code) == std::end(kCodes)) return false;
    out.kind = kSymbolCode;
    out.second = code;
    out.parts = CodeParts{std::string(text.substr(0, text.size() - 3)), std::string(code)};
    return true;
}

int MonthNamed(std::string_view text) { return MonthOfUpperName(text.substr(0, 3)); }

bool IsStrike(std::string_view text) { // also 87.5
    return text.find_first_not_of("0123456789.") == text.npos && std::ranges::count(text, '.') < 2 && ParseDouble(text) >= 0.000001;
}

bool ReadNamedOption(const Input& in, ParsedSymbol& out) { // JAN100C
    const std::string_view text = in.contract;
    const int month = MonthNamed(text);
    if (!month || text.size() < 5 || (text.back() != 'C' && text.back() != 'P')) return false;
    const std::string_view strike = text.substr(3, text.size() - 4);
    if (!IsStrike(strike)) return false;
    out.kind = kSymbolOption;
    out.parts = OptionParts{month, text.back() == 'P' ? kPut : kCall, 0, float(ParseDouble(strike)), 0};
    return true;
}

int SideOf(char letter) { return OptionSideOf(letter) == 'P' ? kPut : kCall; }

bool ReadDatedOption(const Input& in, ParsedSymbol& out) { // O:IBM 08A100.5, and anything behind it
    if (!in.text.starts_with("O:")) return false;
    const std::string_view text = in.text.substr(2);
    const size_t mark = text.starts_with('$'); // of an index
    const size_t root = mark + Run(text.substr(mark), kWordClass), year = Run(text.substr(std::min(root + 1, text.size())), kDigit);
    const size_t letter = root + 1 + year;
    if (root == mark || !year || letter + 1 >= text.size() || text[root] != ' ') return false;
    const int month = OptionMonthOf(text[letter]);
    std::string_view strike = text.substr(letter + 1);
    size_t length = Run(strike, kDigit);
    if (!month || !length) return false;
    if (const size_t decimals = strike.substr(length).starts_with('.') ? Run(strike.substr(length + 1), kDigit) : 0) length += decimals + 1;
    out.kind = kSymbolDatedOption;
    out.root = text.substr(0, root);
    out.parts =
        OptionParts{month, SideOf(text[letter]), 0, float(ParseDouble(strike.substr(0, length))), ParseInt(text.substr(root + 1, year))};
    return true;
}

bool ReadLetterOption(const Input& in, ParsedSymbol& out) { // AB
    const std::string_view text = in.contract;
    const int month = text.size() == 2 ? OptionMonthOf(text[0]) : 0;
    if (!month || text[1] < 'A' || text[1] > 'Z') return false;
    out.kind = kSymbolOption;
    out.parts = OptionParts{month, SideOf(text[0]), text[1], 0, 0};
    return true;
}

bool ReadChain(const Input& in, ParsedSymbol& out) { // *F, *FO, *S, 5!, #NAME
    const std::string_view text = in.contract;
    ChainParts parts;
    size_t length = 0;
    if (text.starts_with('*')) {
        length = text.starts_with("*FO") ? 3 : text.starts_with("*F") || text.starts_with("*S") ? 2 : 0;
        out.kind = kSymbolChain;
    } else if (text.starts_with('#')) {
        length = Run(text.substr(1), kLetter) + 1;
        out.kind = kSymbolListName;
    } else if (text.size() > 1 && text[1] == '!' && Run(text, kDigit) == 1) {
        length = 2;
        out.kind = kSymbolListNumber;
    }
    if (length < 2 || !ReadExchangeAndSuffix(text.substr(length), parts.exchange, parts.suffix)) return false;
    parts.name = out.kind == kSymbolListNumber ? text.substr(0, 1) : text.substr(1, length - 1);
    out.second = parts.exchange;
    out.parts = std::move(parts);
    return true;
}

bool ReadContinuous(const Input& in, ParsedSymbol& out) { // C1, M1-LME
    static constexpr std::string_view kExchangesOfPeriods[] = {"FX", "LME", "LMP", "MM", "BA", "GB", "PX", "CL", "CE"};
    const std::string_view text = in.contract;
    if (std::string_view("A|DWMYLCT").find(text[0]) == std::string_view::npos) return false;
    const std::string_view number = text.substr(1, Run(text.substr(1), kDigit));
    ContinuousParts parts{"", text[0], ParseInt(number)};
    if (!IsPosition(number) || !ReadExchange(text.substr(number.size() + 1), parts.exchange)) return false;
    const bool hasExchange = !parts.exchange.empty();
    switch (parts.letter) {
    case 'A':
    case 'C':
        if (parts.number != 0 && hasExchange) return false;
        break;
    case 'M':
    case 'W':
    case 'Y':
        if (std::find(std::begin(kExchangesOfPeriods), std::end(kExchangesOfPeriods), parts.exchange) == std::end(kExchangesOfPeriods))
            return false;
        break;
    case 'T':
        if (parts.number != 1) return false;
        [[fallthrough]];
    default:
        if (!hasExchange) return false;
    }
    out.kind = kSymbolContinuous;
    out.second = parts.exchange;
    out.parts = std::move(parts);
    return true;
}

// Z8, Z2008, 8Z or 2008Z. Digits behind the letter may be the year's or a day's: the longest year that lets the rest fit wins.
template <class Fits> bool ReadMonthAndYear(std::string_view text, FuturesParts& parts, Fits fits) {
    const bool letterFirst = Run(text, kDigit) == 0;
    const size_t digits = Run(text.substr(letterFirst), kDigit);
    for (const size_t length : {4, 2, 1}) {
        if (length > digits || (!letterFirst && length != digits) || text.size() <= length) continue;
        parts.month = FuturesMonthOf(text[letterFirst ? 0 : length]);
        parts.year = ParseInt(text.substr(letterFirst, length));
        parts.yearDigits = int(length);
        if (parts.month && fits(text.substr(length + 1))) return true;
    }
    return false;
}

// A day, one character that means nothing, or neither stands before the rest.
template <class Fits> bool ReadDay(std::string_view text, FuturesParts& parts, Fits fits) {
    for (const size_t length : {2, 1}) {
        if (Run(text, kDigit) < length) continue;
        parts.day = ParseInt(text.substr(0, length));
        if (fits(text.substr(length))) return true;
    }
    parts.day = 0;
    return (!text.empty() && fits(text.substr(1))) || fits(text);
}

bool TakeFuture(int kind, FuturesParts& parts, ParsedSymbol& out) {
    out.kind = kind;
    out.second = parts.exchange;
    out.parts = std::move(parts);
    return true;
}

bool ReadSpread(const Input& in, ParsedSymbol& out) { // Z8:H9:M9
    if (in.contract.find(':') == std::string_view::npos) return false;
    FuturesParts parts;
    const bool fits = ReadMonthAndYear(in.contract, parts, [&](std::string_view rest) {
        if (rest.starts_with("IS") || rest.starts_with("BF") || rest.starts_with("CF")) rest.remove_prefix(2);
        parts.legs.clear();
        while (rest.starts_with(':')) {
            const size_t length = Run(rest.substr(1), kNameClass);
            if (!length) return false;
            parts.legs.emplace_back(rest.substr(1, length));
            rest.remove_prefix(length + 1);
        }
        return !parts.legs.empty() && ReadExchange(rest, parts.exchange);
    });
    return fits && TakeFuture(kSymbolSpread, parts, out);
}

bool ReadFuture(const Input& in, ParsedSymbol& out) { // Z8, 8Z15, Z8-CME=1
    FuturesParts parts;
    const bool fits = ReadMonthAndYear(in.contract, parts, [&](std::string_view rest) {
        return ReadDay(rest, parts, [&](std::string_view ending) { return ReadExchangeAndSuffix(ending, parts.exchange, parts.suffix); });
    });
    return fits && TakeFuture(kSymbolFuture, parts, out);
}

bool ReadFutureOption(const Input& in, ParsedSymbol& out) { // Z8C1200
    FuturesParts parts;
    const auto readStrike = [&](std::string_view text) {
        if (!text.starts_with('P') && !text.starts_with('C')) return false;
        parts.side = text[0] == 'P' ? kPut : kCall;
        text.remove_prefix(1);
        size_t length = Run(text, kDigit);
        if (!length) return false;
        if (text.substr(length).starts_with('.')) length += 1 + Run(text.substr(length + 1), kDigit);
        parts.strike = float(ParseDouble(text.substr(0, length)));
        return ReadExchangeAndSuffix(text.substr(length), parts.exchange, parts.suffix) && (parts.exchange.empty() || parts.suffix.empty());
    };
    const bool fits = ReadMonthAndYear(in.contract, parts, [&](std::string_view rest) { return ReadDay(rest, parts, readStrike); });
    return fits && TakeFuture(kSymbolFutureOption, parts, out);
}

struct Form {
    int number;
    enum { kWhole, kContract, kCurrency } start; // a contract needs a root and a blank in front
    bool (*read)(const Input& in, ParsedSymbol& out);
};
constexpr Form kForms[] = {
    // the first that fits wins
    {1, Form::kWhole, ReadIndex},           {2, Form::kWhole, ReadPlain},          {7, Form::kCurrency, ReadForex},
    {8, Form::kContract, ReadCode},         {4, Form::kContract, ReadNamedOption}, {3, Form::kWhole, ReadDatedOption},
    {4, Form::kContract, ReadLetterOption}, {5, Form::kContract, ReadChain},       {5, Form::kContract, ReadContinuous},
    {5, Form::kContract, ReadSpread},       {5, Form::kContract, ReadFuture},      {6, Form::kContract, ReadFutureOption},
};

std::chrono::year_month_day Today() { return std::chrono::floor<std::chrono::days>(std::chrono::sys_seconds{std::chrono::seconds{Now()}}); }

} // namespace

std::optional<ParsedSymbol> ParseSymbol(std::string_view text, int form) {
    if (text.empty() || text.size() > kLongestSymbol) return {};
    Input in;
    in.text = text.substr(0, text.find_first_of("\r\n"));
    in.root = in.text.substr(0, Run(in.text, kWordClass | kAt));
    if (in.text.substr(in.root.size()).starts_with(' ')) in.contract = in.text.substr(in.root.size() + 1);
    const bool hasContract = !in.root.empty() && !in.contract.empty(), hasPlainRoot = in.root.find('@') == in.root.npos;

    std::optional<ParsedSymbol> out;
    for (const Form& each : kForms) {
        if ((form && form != each.number) || (each.start != Form::kWhole && !hasContract)
            || (each.start == Form::kContract && !hasPlainRoot))
            continue;
        out.emplace();
        out->root = in.root;
        if (!each.read(in, *out)) continue;
        out->text = text;
        return out;
    }
    return {};
}

int OptionMonthOf(char letter) {
    const size_t at = kOptionMonths.find(letter);
    return at == kOptionMonths.npos ? 0 : int(at % 12) + 1;
}
char OptionSideOf(char letter) {
    const size_t at = kOptionMonths.find(letter);
    return at == kOptionMonths.npos ? '\0' : at < 12 ? 'C' : 'P';
}

int ResolveYear(int month, int year) {
    if (month < 1 || month > 12 || year < 0 || year > 99) return year;
    const auto today = Today();
    const int now = int(today.year());
    if (year > 9) return now - now % 100 + year;
    const bool over = year < now % 10 || (year == now % 10 && month < int(unsigned(today.month())));
    return now - now % 10 + year + (over ? 10 : 0);
}

int FuturesParts::GetYear() const {
    const int now = yearDigits == 2 ? int(Today().year()) : 0; // "05" is no single digit
    return yearDigits == 2 ? now - now % 100 + year : ResolveYear(month, year);
}

bool IsFuturesSymbolExpired(std::string_view text) {
    const std::optional<ParsedSymbol> symbol = ParseSymbol(text);
    const FuturesParts* const parts = symbol ? symbol->GetFuturesParts() : nullptr;
    if (!parts) return false;
    using namespace std::chrono;
    const year_month month = year{parts->GetYear()} / std::chrono::month{unsigned(parts->month)};
    const sys_days expiry = parts->day ? sys_days{month / 1} + days{parts->day - 1} : sys_days{month / last};
    return sys_seconds{seconds{Now()}} >= expiry;
}

bool IsParsedOptionSymbol(std::string_view text) {
    // Every history request asks. Few symbols have what all these options have: the start, or the letter before the strike.
    const auto opensStrike = [](char letter, char next) { return (letter == 'C' || letter == 'P') && IsDigit(next); };
    if (!text.starts_with("O:") && std::ranges::adjacent_find(text, opensStrike) == text.end()) return false;
    const std::optional<ParsedSymbol> symbol = ParseSymbol(text);
    return symbol && (symbol->kind == kSymbolDatedOption || symbol->kind == kSymbolFutureOption);
}

bool IsOptionName(std::string_view text) {
    const size_t blank = text.find(' ');
    const std::string_view contract = blank == text.npos ? std::string_view() : text.substr(blank + 1);
    if (contract.size() < 5 || !MonthNamed(contract) || (contract.back() != 'C' && contract.back() != 'P')) return false;
    const std::string_view strike = contract.substr(3, contract.size() - 4);
    return IsStrike(strike);
}

// A name that would mean another option has a root of its own: "IBM_17 JAN100C", with cents of the strike "IBM_17_30 JAN91C".
// Takes such a number off.
static std::optional<int> TakeRootNumber(std::string_view& root) {
    constexpr size_t kPart = 3;
    if (root.size() <= kPart || root[root.size() - kPart] != '_' || !AllDigits(root.substr(root.size() - kPart + 1))) return {};
    const int number = ParseInt(root.substr(root.size() - kPart + 1));
    root.remove_suffix(kPart);
    return number;
}

std::string StockOfOption(std::string_view text) {
    if (IsOptionName(text)) { // the parser knows no "$INDU JUN12300C"
        std::string_view root = text.substr(0, text.find(' '));
        while (TakeRootNumber(root)) {}
        return std::string(root);
    }
    const std::optional<ParsedSymbol> symbol = ParseSymbol(text);
    return symbol && symbol->GetOptionParts() ? symbol->root : "";
}

int YearOfNextOption(int month) {
    using namespace std::chrono;
    constexpr hours kNewYork{5}; // behind UTC
    const sys_days today = floor<days>(sys_seconds{seconds{Now()}} - kNewYork);
    const year now = year_month_day{today}.year();
    return int(now) + (sys_days{now / month / Friday[3]} < today);
}

std::string DatedOption(std::string_view root, int year, int month, double strike, OptionSide side) {
    return Format("O:%s %02d%c%g", root, year % 100, kOptionMonths[size_t(month - 1 + (side == kPut ? kMonthsPerYear : 0))], strike);
}

std::string DatedOptionOf(std::string_view name) {
    if (!IsOptionName(name)) return std::string(name);
    const size_t blank = name.find(' ');
    const int month = MonthNamed(name.substr(blank + 1));
    double strike = ParseDouble(name.substr(blank + 4));
    std::string_view root = name.substr(0, blank);
    const std::optional<int> last = TakeRootNumber(root), first = TakeRootNumber(root);
    if (first)
        strike = std::floor(strike) + *last / 100.;
    else if (std::fmod(strike, 5) == 2) // the halves may go without their fraction
        strike += 0.5;
    const int year = first ? *first : last ? *last : YearOfNextOption(month);
    return DatedOption(root, year, month, strike, name.back() == 'P' ? kPut : kCall);
}
