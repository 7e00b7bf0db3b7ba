#include "market/rules/Listings.h"

#include "market/rules/ChainRule.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstring>
#include <utility>

namespace {

constexpr std::string_view kCallMonths = "ABCDEFGHIJKL", kPutMonths = "MNOPQRSTUVWX";

struct KnownSymbol {
    std::string_view symbol;
    int base;  // in units
    int speed; // 0: as its draws say
    const char* name;
    std::optional<Kind> kind; // where the symbol's form doesn't tell it
};
constexpr KnownSymbol kKnown[] = {
    {"XYZ", 5000, 0, "XYZ Common Stock"},
    {"IBM", 10500, 0, "IBM Common Stock"},
    {"MSFT", 4200, 0, "MSFT Common Stock"},
    {"ABC", 2000, 0, "ABC Common Stock"},
    {"BUSY", 7500, 0, "BUSY Common Stock"},
    {"WIDE", 20000, 2, "WIDE Common Stock"},
    {"$INDU", 1234500, 5, "Industrial Index"},
    {"$IRX", 500, 1, "13-Week Bill Index"},
    {"SAMPX", 2500, 2, "Sample Mutual Fund", Kind::MutualFund},
    {"CASXX", 450, 1, "Sample Money Fund", Kind::MoneyFund},
};
constexpr const char* kMarketList[] = {"XYZ", "IBM", "MSFT", "ABC", "SPL", "CXA", "AAA", "BBB", "CCC", "DDD", "EEE", "FFF"};

constexpr std::string_view kFrontMonth = "#F"; // "ES #F" is another name of "ES 1!"
constexpr std::string_view kNightRoot = "NGT", kBondRoot = "BND";
constexpr int kBondPrice = 130;

// Roots that have fewer contracts than one a month.
constexpr struct { std::string_view root, months; } kFutureCycles[] = {{"ES", "HMUZ"}, {kNightRoot, "HMUZ"}, {kBondRoot, "HMUZ"}};

int Number(std::string_view text) {
    int value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

std::optional<double> Strike(std::string_view text) {
    double value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    if (text.empty() || !IsDigit(text[0]) || error != std::errc() || end != text.data() + text.size() || value <= 0 || value > 1e6)
        return {};
    return value;
}

std::string StrikeText(double strike) {
    char text[32];
    return {text, std::to_chars(text, text + sizeof text, strike).ptr};
}

// One digit is the next year that ends in it, this one while the month is not over.
int ResolveYear(std::string_view digits, int month, int today) {
    const int year = Number(digits);
    const Date now = DateOfDay(today);
    if (digits.size() == 4) return year;
    if (digits.size() == 2) return year < 90 ? 2000 + year : 1900 + year;
    const int candidate = now.year - now.year % 10 + year;
    return candidate < now.year || (candidate == now.year && month < now.month) ? candidate + 10 : candidate;
}

// The next month of that name whose contract has not ended.
Contract NextContract(int month, int today) {
    const int year = DateOfDay(today).year;
    const Contract contract = MonthlyContract(year, month);
    return contract.expiry >= today ? contract : MonthlyContract(year + 1, month);
}

std::string FutureCode(const Contract& contract) { return {kFuturesMonthLetters[contract.month - 1], char('0' + contract.year % 10)}; }

// "U6", "6U", "U2016", "16U15": month letter and year in either order, and after "16U" a day. What follows stays in `code`.
std::optional<Contract> TakeContract(std::string_view& code, int today) {
    const auto digits = [&](size_t from) {
        size_t n = 0;
        while (from + n < code.size() && n < 4 && IsDigit(code[from + n])) ++n;
        return n == 3 ? size_t(2) : n;
    };
    size_t year = 0, length, letter, end;
    if (!code.empty() && IsDigit(code[0])) {
        length = digits(0);
        letter = length;
        end = length + 1;
    } else {
        year = 1;
        letter = 0;
        length = digits(1);
        end = length + 1;
    }
    if (!length || letter >= code.size()) return {};
    const size_t month = kFuturesMonthLetters.find(code[letter]);
    if (month == std::string_view::npos) return {};
    const int number = int(month) + 1;
    const Contract contract = MonthlyContract(ResolveYear(code.substr(year, length), number, today), number);
    if (letter) { // a day of the month may follow
        size_t day = 0;
        while (day < 2 && end + day < code.size() && IsDigit(code[end + day])) ++day;
        end += day;
    }
    code.remove_prefix(end);
    return contract;
}

bool IsClass(std::string_view text) { return text == "A" || text == "B"; }

// Behind a stroke or point stands a kind of shares, as in "ABC/PA" and "ABC.B". "IBM/GE" is a ratio that wants blanks, and "IBM.W" a slip
// for "IBM,W".
bool IsPlain(std::string_view text) {
    if (const size_t mark = text.find_first_of("/."); mark != text.npos) {
        const std::string_view kind = text.substr(mark + 1);
        const bool isSeries = kind.size() == 2 && kind[0] == 'P' && IsUpper(kind[1]);
        const bool isKnown = IsClass(kind) || (text[mark] == '/' && (kind == "P" || kind == "W" || isSeries));
        if (!isKnown) return false;
    }
    return !text.empty() && std::all_of(text.begin(), text.end(), [](char c) { return IsUpper(c) || IsDigit(c) || c == '.' || c == '/'; });
}

// "IBM-LSE", "BRK-B". "IBM-MSFT" and "KO-T" are differences that want blanks, and no stocks.
bool IsEnding(std::string_view text) { return text.size() == 1 ? IsClass(text) : !text.empty() && ExchangeWithEnding(text).ending == text; }

// "$NG1" names whatever stock gains most, and "$NL1" one that loses: they have no prices of their own.
bool IsRank(std::string_view symbol) {
    return symbol.size() == 4 && symbol[0] == '$' && std::string_view("ANOP").find(symbol[1]) != std::string_view::npos
           && std::string_view("GLV").find(symbol[2]) != std::string_view::npos && IsDigit(symbol[3]);
}

bool IsPlainOrIndex(std::string_view root) { return IsPlain(root.starts_with('$') ? root.substr(1) : root); }

// Daily bars are asked for with a whole strike, so the halves have to do without their fraction.
double MeantStrike(double written) { return std::fmod(written, 5) == 2 ? written + 0.5 : written; }

// "IBM_17" and "IBM_17_30": the root under which a name with month and whole strike tells one option for good.
struct OwnRoot {
    std::string_view stock;
    int year = 0;
    std::optional<int> cents; // of the strike, where MeantStrike would get them wrong
};

std::optional<OwnRoot> ReadOwnRoot(std::string_view root) {
    const auto takeNumber = [&]() -> std::optional<int> {
        const size_t mark = root.rfind('_');
        if (mark == root.npos || mark + 3 != root.size() || !AllDigits(root.substr(mark + 1))) return {};
        return Number(std::exchange(root, root.substr(0, mark)).substr(mark + 1));
    };
    const std::optional<int> last = takeNumber(), first = takeNumber();
    if (!last || !IsPlainOrIndex(root)) return {};
    return OwnRoot{root, 2000 + first.value_or(*last), first ? last : std::nullopt};
}

std::string OwnRootOf(const Listing& option) {
    const auto twoDigits = [](int number) { return std::string{'_', char('0' + number / 10 % 10), char('0' + number % 10)}; };
    const double whole = std::floor(option.strike);
    const std::string root = option.root + twoDigits(option.contract.year);
    return MeantStrike(whole) == option.strike ? root : root + twoDigits(int(std::lround((option.strike - whole) * 100)));
}

std::string NameWithMonth(const std::string& root, const Listing& option, double strike) {
    return root + ' ' + std::string(UpperMonthName(option.contract.month)) + StrikeText(strike) + option.side;
}

std::string LongName(const Listing& option) {
    const int year = option.contract.year;
    const char month = (option.side == 'C' ? kCallMonths : kPutMonths)[size_t(option.contract.month - 1)];
    return "O:" + option.root + std::string{' ', char('0' + year / 10 % 10), char('0' + year % 10), month} + StrikeText(option.strike);
}

std::vector<Contract> OptionMonths(const ChainRule& rule, int today) {
    std::vector<Contract> months = OpenContracts("", today, rule.months);
    const Date date = DateOfDay(today);
    const int inAYear = NumberOfDay(today) + 10000;
    for (int year = date.year + 1; std::ssize(months) < rule.months + rule.leaps; ++year)
        if (const Contract january = MonthlyContract(year, 1); NumberOfDay(january.expiry) > inAYear) months.push_back(january);
    return months;
}

} // namespace

Contract MonthlyContract(int year, int month) { return {year, month, NthWeekday(year, month, 4, 3)}; }

std::vector<Contract> OpenContracts(std::string_view root, int today, int count) {
    std::string_view months = kFuturesMonthLetters;
    for (const auto& cycle : kFutureCycles)
        if (cycle.root == root) months = cycle.months;
    std::vector<Contract> found;
    const Date date = DateOfDay(today);
    for (int i = 0; int(found.size()) < count; ++i) {
        const int month = (date.month - 1 + i) % 12 + 1;
        if (months.find(kFuturesMonthLetters[month - 1]) == std::string_view::npos) continue;
        const Contract contract = MonthlyContract(date.year + (date.month - 1 + i) / 12, month);
        if (contract.expiry >= today) found.push_back(contract);
    }
    return found;
}

std::span<const char* const> Listings::Known() { return kMarketList; }

Listing Listings::Root(std::string_view symbol) const {
    Listing found{.symbol = std::string(symbol), .root = std::string(symbol)};
    const size_t dash = symbol.rfind('-');
    found.exchange = dash == std::string_view::npos ? &Exchanges()[0] : &ExchangeWithEnding(symbol.substr(dash + 1));
    const Draws own(m_seed, symbol), common(m_seed);
    found.price = {own, common, found.exchange, int64_t(1000 + own(1, 0) % 19000), int(5 + own(2, 0) % 5)};
    found.trades = own;
    found.name = found.symbol + " Common Stock";
    if (symbol[0] == '$') {
        found.kind = Kind::Index;
        if (found.exchange == &Exchanges()[0]) found.exchange = &IndexExchange();
        found.price.own = found.trades = common;
        found.price.news = false;
        found.price.speed = 5;
        found.name = found.symbol.substr(1) + " Index";
    }
    for (const KnownSymbol& known : kKnown) {
        if (known.symbol != symbol) continue;
        found.price.base = known.base;
        if (known.speed) found.price.speed = known.speed;
        found.name = known.name;
        found.kind = known.kind.value_or(found.kind);
    }
    if (symbol == "BUSY") found.exchange = &NasdaqExchange();
    if (symbol == "SPL") found.price.splitDay = DayOfDate(2012, 6, 4);
    found.corrected = symbol.starts_with("CX");
    return found;
}

Listing Listings::Future(std::string_view root, std::string_view ending, Contract contract) const {
    Listing found = Root(std::string(root) + std::string(ending));
    found.kind = Kind::Future;
    if (!*found.exchange->ending) found.exchange = &FuturesExchange();
    if (found.root == kNightRoot) found.exchange = found.price.exchange = &NightExchange();
    if (found.root == kBondRoot) {
        found.in32nds = true;
        found.price.base = int64_t(kBondPrice / found.Unit());
        found.price.speed = 2;
    }
    found.contract = contract;
    found.symbol = std::string(root) + ' ' + FutureCode(contract) + std::string(ending);
    found.trades = Draws(m_seed, found.symbol);
    found.name = std::string(root) + ' ' + std::string(UpperMonthName(contract.month)) + ' ' + std::to_string(contract.year);
    return found;
}

std::optional<Listing> Listings::Position(std::string_view root, std::string_view ending, int position, int64_t now) const {
    if (position < 1 || position > 99) return {};
    const int today = Root(std::string(root) + std::string(ending)).exchange->DayAt(now);
    Listing found = Future(root, ending, OpenContracts(root, today, position).back());
    found.alias = std::string(root) + ' ' + std::to_string(position) + '!' + std::string(ending);
    return found;
}

double Listings::MiddleStrike(const Listing& underlying, int64_t now) const {
    const Date today = DateOfDay(underlying.exchange->DayAt(now));
    int first = DayOfDate(today.year, today.month, 1);
    if (const int split = underlying.price.splitDay; split <= underlying.exchange->DayAt(now)) first = std::max(first, split);
    PriceDay line(underlying.price, first);
    const double step = ChainRuleOf(underlying.root).step;
    return std::max(35.0, std::round(double(PriceOf(underlying, line, first, 0)) * underlying.Unit() / step) * step);
}

Listing Listings::Option(const Listing& underlying, Contract contract, char side, double strike, int64_t now) const {
    Listing found = underlying;
    found.contract = contract;
    found.side = side;
    found.strike = strike;
    const int split = underlying.price.splitDay;
    found.oldStrike = split && split <= underlying.exchange->DayAt(now) ? 2 * strike : strike;
    if (underlying.kind == Kind::Future) {
        found.kind = Kind::FutureOption;
        const size_t dash = underlying.symbol.find('-');
        found.symbol = underlying.symbol.substr(0, dash) + side + StrikeText(strike);
        if (dash != std::string::npos) found.symbol += underlying.symbol.substr(dash);
    } else {
        found.kind = Kind::Option;
        const char month = (side == 'C' ? kCallMonths : kPutMonths)[contract.month - 1];
        const double step = std::fmod(strike, 100);
        const bool even = std::fmod(strike, 5) == 0;
        // 5 to 100 are A to T, the halves 7.5 to 32.5 U to Z; other strikes have no letter and are named in full.
        if (even || (std::fmod(strike - 2.5, 5) == 0 && step >= 7.5 && step <= 32.5)) {
            const char letter = even ? char('A' + (int(step) / 5 + 19) % 20) : char('U' + int((step - 7.5) / 5));
            found.symbol = underlying.symbol + ' ' + month + letter;
        } else {
            found.symbol = underlying.symbol + ' ' + std::string(UpperMonthName(contract.month)) + StrikeText(strike) + side;
        }
    }
    // In a long chain many options have the same letters, and a month comes in several years.
    const bool dated = ChainRuleOf(found.root).longNames;
    const std::string month = std::string(UpperMonthName(contract.month)) + (dated ? std::to_string(contract.year).substr(2) : "");
    found.trades = Draws(m_seed, dated ? LongName(found) : found.symbol);
    found.corrected = false;
    found.name = underlying.symbol + ' ' + month + ' ' + StrikeText(strike) + (side == 'C' ? " Call" : " Put");
    return found;
}

std::optional<Listing> Listings::FindContract(std::string_view root, std::string_view code, std::string_view ending, int64_t now) const {
    const std::optional<OwnRoot> own = ReadOwnRoot(root);
    const bool isNamedOption = code.size() > 4 && MonthOfUpperName(code.substr(0, 3)) && (code.back() == 'C' || code.back() == 'P');
    const bool fits = own || (isNamedOption ? IsPlainOrIndex(root) : IsPlain(root)); // all other contracts are none of an index
    if (!fits || root.starts_with("ZZ") || code.empty()) return {};
    const std::string whole = std::string(root) + std::string(ending);
    const int today = Root(whole).exchange->DayAt(now);

    if (code.back() == '!' && AllDigits(code.substr(0, code.size() - 1))) return Position(root, ending, Number(code), now);
    if (code == kFrontMonth) return Position(root, ending, 1, now);

    if (code.size() == 2 && IsUpper(code[0]) && code[0] <= 'X' && IsUpper(code[1])) { // IBM AT
        const bool call = code[0] <= 'L';
        const int month = code[0] - (call ? 'A' : 'M') + 1;
        const Listing underlying = Root(whole);
        const double middle = MiddleStrike(underlying, now), step = code[1] <= 'T' ? (code[1] - 'A' + 1) * 5 : 7.5 + (code[1] - 'U') * 5;
        const double strike = step + std::max(0.0, std::round((middle - step) / 100)) * 100;
        return Option(underlying, NextContract(month, today), call ? 'C' : 'P', strike, now);
    }
    if (isNamedOption) { // IBM JAN100C
        const auto strike = Strike(code.substr(3, code.size() - 4));
        if (!strike) return {};
        const int month = MonthOfUpperName(code.substr(0, 3));
        if (!own) return Option(Root(whole), NextContract(month, today), code.back(), MeantStrike(*strike), now);
        const double meant = own->cents ? (std::floor(*strike) * 100 + *own->cents) / 100 : MeantStrike(*strike);
        return Option(Root(own->stock), MonthlyContract(own->year, month), code.back(), meant, now);
    }

    const auto contract = TakeContract(code, today);
    if (!contract) return {};
    Listing future = Future(root, ending, *contract);
    if (code.empty()) return future;
    if (code[0] == 'C' || code[0] == 'P') { // ES U6C1200
        const auto strike = Strike(code.substr(1));
        if (!strike) return {};
        return Option(future, *contract, code[0], *strike, now);
    }
    for (std::string_view type : {"IS", "BF", "CF"})
        if (code.starts_with(type)) code.remove_prefix(2);
    if (code[0] != ':') return {};
    code.remove_prefix(1); // ES U6:Z6; further legs don't change the price
    std::string_view leg = code.substr(0, code.find(':'));
    const auto second = TakeContract(leg, today);
    if (!second || !leg.empty()) return {};
    future.kind = Kind::Spread;
    future.second = *second;
    future.symbol = std::string(root) + ' ' + FutureCode(*contract) + ':' + FutureCode(*second) + std::string(ending);
    future.trades = Draws(m_seed, future.symbol);
    future.name = std::string(root) + " Spread";
    return future;
}

std::optional<Listing> Listings::Find(std::string_view symbol, int64_t now) const {
    if (symbol.size() > 63) return {};
    if (symbol.starts_with('%')) { // the contract that is current now
        const std::string contract = Convert(symbol, now);
        auto found = contract.empty() ? std::nullopt : Find(contract, now);
        if (found) found->alias = symbol;
        return found;
    }
    if (symbol.empty() || symbol.starts_with("ZZ") || IsRank(symbol)) return {};

    if (symbol.ends_with("-FX") || symbol.ends_with("-PM")) {
        const std::string_view pair = symbol.substr(0, symbol.find_first_of(" -@")), name = symbol.substr(0, symbol.rfind('-'));
        if (!IsPlain(pair) || name.find_first_of("-*/+(),") != name.npos) return {}; // a formula is no currency
        Listing found = Root(symbol);
        found.kind = Kind::Forex;
        found.exchange = found.price.exchange = &ForexExchange();
        found.price.speed = 2;
        found.price.news = false;
        found.name = std::string(pair) + " Currency";
        return found;
    }
    if (symbol == "$TIME") {
        Listing found = Root(symbol);
        found.kind = Kind::Clock;
        found.name = "Market Time";
        return found;
    }
    if (symbol.starts_with("O:")) { // O:IBM 08A100
        const size_t blank = symbol.find(' ');
        const std::string_view root = symbol.substr(2, blank - 2), code = blank == std::string_view::npos ? "" : symbol.substr(blank + 1);
        if (!IsPlainOrIndex(root) || root.starts_with("ZZ") || code.size() < 4 || !IsDigit(code[0]) || !IsDigit(code[1]) || code[2] < 'A'
            || code[2] > 'X')
            return {};
        const bool call = code[2] <= 'L';
        const auto strike = Strike(code.substr(3));
        if (!strike) return {};
        return Option(Root(root), MonthlyContract(2000 + Number(code.substr(0, 2)), code[2] - (call ? 'A' : 'M') + 1), call ? 'C' : 'P',
                      *strike, now);
    }

    // A dash brings the exchange or a share's class, an equals sign the place of trading or a kind of session.
    std::string_view rest = symbol, suffix, ending;
    if (const size_t at = rest.find('='); at != std::string_view::npos) suffix = rest.substr(at + 1), rest = rest.substr(0, at);
    if (const size_t at = rest.find('-'); at != std::string_view::npos) ending = rest.substr(at), rest = rest.substr(0, at);
    if (symbol.ends_with('=') || (!ending.empty() && !IsEnding(ending.substr(1)))) return {};
    if (const size_t blank = rest.find(' '); blank != std::string_view::npos)
        return FindContract(rest.substr(0, blank), rest.substr(blank + 1), ending, now);
    if (!IsPlainOrIndex(rest)) return {};

    Listing found = Root(std::string(rest) + std::string(ending));
    if (suffix.empty()) return found;
    if (found.kind != Kind::Stock || suffix.size() != 1) return {};
    for (size_t i = 0; i < found.exchange->venues.size(); ++i) {
        if (found.exchange->venues[i].letter != suffix[0]) continue;
        found.kind = Kind::Regional;
        found.venue = int(i);
        found.symbol = std::string(symbol);
        return found;
    }
    return {};
}

std::optional<Listing> Listings::Successor(std::string_view name, const Listing& held, int64_t now) const {
    if (!held.IsContract()) return {};
    std::optional<Listing> found = Find(name, now);
    const auto contract = [](const Listing& listing) { return std::tuple(listing.contract.expiry, listing.strike, listing.oldStrike); };
    if (found && contract(*found) == contract(held)) found.reset();
    return found;
}

std::vector<ChainRow> Listings::Chain(std::string_view kind, std::string_view symbol, int64_t now) const {
    std::vector<ChainRow> rows;
    std::string_view root = symbol, ending;
    if (const size_t at = root.find('-'); at != std::string_view::npos) ending = root.substr(at), root = root.substr(0, at);
    std::string_view code;
    if (const size_t at = root.find(' '); at != std::string_view::npos) code = root.substr(at + 1), root = root.substr(0, at);
    const ChainRule& rule = kind == "O" && ending.empty() ? ChainRuleOf(root) : kUsualChain;
    if ((!IsPlain(root) && rule.root.empty()) || root.starts_with("ZZ") || root.size() + ending.size() > 32) return rows;
    const std::string whole = std::string(root) + std::string(ending);
    const int today = Root(whole).exchange->DayAt(now);

    const auto add = [&](const Listing& listing, const std::string& underlying) {
        ChainRow row{rule.longNames ? LongName(listing) : listing.symbol,
                     underlying,
                     NumberOfDay(listing.contract.expiry),
                     listing.strike,
                     listing.side,
                     OpenInterest(listing, today),
                     {}};
        if (listing.IsOption()) row.code = listing.side == 'C' ? "OCA000" : "OPA000"; // option, side, class
        rows.push_back(std::move(row));
    };
    const auto strikes = [&](const Listing& underlying, const Contract& contract) {
        const double middle = MiddleStrike(underlying, now);
        for (int i = -rule.strikes / 2; i < (rule.strikes + 1) / 2; ++i)
            for (char side : {'C', 'P'}) add(Option(underlying, contract, side, middle + rule.step * i, now), underlying.symbol);
    };

    if (kind == "O") {
        if (!ending.empty()) return rows; // options have no names for stocks of other exchanges
        const Listing stock = Root(whole);
        for (const Contract& contract : OptionMonths(rule, today)) strikes(stock, contract);
    } else if (kind == "F") {
        for (const Contract& contract : OpenContracts(root, today, 8)) add(Future(root, ending, contract), whole);
    } else if (kind == "FO") {
        if (const auto contract = TakeContract(code, today))
            strikes(Future(root, ending, *contract), *contract);
        else
            for (const Contract& next : OpenContracts(root, today, 2)) strikes(Future(root, ending, next), next);
    } else if (kind == "S") {
        const std::vector<Contract> contracts = OpenContracts(root, today, 5);
        for (size_t i = 0; i + 1 < contracts.size(); ++i)
            if (const auto spread = FindContract(root, FutureCode(contracts[i]) + ':' + FutureCode(contracts[i + 1]), ending, now))
                add(*spread, whole);
    } else if (kind == "R") {
        for (const Venue& venue : Root(whole).exchange->venues)
            rows.push_back({whole + '=' + venue.letter, venue.name, 0, 0, 0, 0, std::string(1, venue.letter)});
    }
    return rows;
}

std::string Listings::Convert(std::string_view text, int64_t now) const {
    if (text.starts_with("L2S_")) text.remove_prefix(4);
    if (text.starts_with('%')) {
        // "%ES;5e": the contract from which one rolls 5 days before it ends, "%ES;2m": 2 days before its month begins.
        const size_t end = text.find(';');
        std::string_view name = text.substr(1, end - 1), options = end == std::string_view::npos ? "" : text.substr(end + 1);
        std::string_view root = name.substr(0, name.find_first_of(" -")), ending;
        if (const size_t dash = name.find('-'); dash != std::string_view::npos) ending = name.substr(dash);
        if (!IsPlain(root) || root.starts_with("ZZ")) return {};
        const int today = Root(std::string(root) + std::string(ending)).exchange->DayAt(now);
        int days = 0;
        char rule = 0;
        while (!options.empty() && !rule) {
            const std::string_view option = options.substr(0, options.find(';'));
            options.remove_prefix(std::min(options.size(), option.size() + 1));
            if (option.find_first_of("eE") != std::string_view::npos)
                rule = 'e';
            else if (option.find_first_of("mM") != std::string_view::npos)
                rule = 'm';
            if (rule) days = std::clamp(Number(option), 0, 365);
        }
        for (const Contract& contract : OpenContracts(root, today, 20)) {
            const int roll = (rule == 'm' ? DayOfDate(contract.year, contract.month, 1) : contract.expiry) - days;
            if (rule ? roll > today : contract.expiry >= today) return Future(root, ending, contract).symbol;
        }
        return {};
    }
    const auto found = Find(text, now);
    if (!found) return {};
    if (!found->alias.empty()) return found->symbol;
    if (found->kind != Kind::Option) return {};
    if (found->symbol == text) return NameWithMonth(found->root, *found, found->strike);
    const auto leadsBack = [&](const std::string& name) {
        const auto other = Find(name, now);
        return other && other->strike == found->strike && other->contract.expiry == found->contract.expiry;
    };
    if (leadsBack(found->symbol) && leadsBack(NameWithMonth(found->root, *found, std::floor(found->strike)))) return found->symbol;
    return NameWithMonth(OwnRootOf(*found), *found, found->strike);
}
