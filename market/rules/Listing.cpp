#include "market/rules/Listing.h"

#include "market/rules/ChainRule.h"
#include "platform/core/include/Calendar.h"

#include <algorithm>
#include <cmath>

constexpr int kFutureLife = 730; // days
constexpr int kBondUnits = 32;

char Listing::Letter() const {
    switch (kind) {
    case Kind::Index:
    case Kind::Clock: return 'A';
    case Kind::MutualFund: return 'K';
    case Kind::MoneyFund: return 'L';
    case Kind::Forex: // whoever takes them for shares rounds them to cents
    case Kind::Future: return 'H';
    case Kind::Spread: return 'Y';
    case Kind::Option: return 'G';
    case Kind::FutureOption: return 'I';
    default: return 'B';
    }
}

char Listing::UnitCode() const {
    if (in32nds) return 'k';
    return kind == Kind::Clock ? 'E' : kind == Kind::Forex ? 'o' : 'm';
}

double Listing::Unit() const {
    if (in32nds) return 1.0 / kBondUnits;
    return kind == Kind::Clock ? 1 : kind == Kind::Forex ? 0.0001 : 0.01;
}

int Listing::ValueStep() const {
    switch (kind) {
    case Kind::Clock: return 10;
    case Kind::Index: return 15;
    case Kind::MutualFund:
    case Kind::MoneyFund: return 60;
    default: return 0;
    }
}

int Listing::FirstDay() const {
    if (!IsContract()) return kFirstDay;
    const ChainRule& rule = ChainRuleOf(root);
    const int optionLife = contract.month == 1 ? rule.januaryLife : rule.life;
    return std::max(kFirstDay, contract.expiry - (IsOption() ? optionLife : kFutureLife));
}
int Listing::LastDay() const { return IsContract() ? contract.expiry : INT32_MAX; }

// European, a quarter of the price as yearly swing, 5 % interest.
static double OptionValue(double price, double strike, double years, char side) {
    constexpr double rate = 0.05, swing = 0.25;
    const double discounted = strike * std::exp(-rate * years);
    if (years <= 0 || price <= 0) return std::max(0.0, side == 'C' ? price - strike : strike - price);
    const auto normal = [](double x) { return std::erfc(-x / std::sqrt(2.0)) / 2; };
    const double width = swing * std::sqrt(years), d = std::log(price / discounted) / width + width / 2;
    const double call = price * normal(d) - discounted * normal(d - width);
    return side == 'C' ? call : call - price + discounted;
}

int64_t PreviousClose(const Listing& listing, int day, int64_t lastOfDayBefore) {
    return day == listing.price.splitDay ? (lastOfDayBefore + 1) / 2 : lastOfDayBefore;
}

int OpenInterest(const Listing& listing, int day) {
    return listing.IsContract() ? int(10000 + listing.trades(40, uint64_t(day)) % 5000) : 0;
}

int64_t PriceOf(const Listing& listing, PriceDay& line, int day, int second) {
    const int64_t price = line.At(second);
    if (!listing.IsContract()) return price;
    const Date date = DateOfDay(day);
    const auto carried = [&](const Contract& contract) { // dearer the longer it runs
        const int months = (contract.year - date.year) * 12 + contract.month - date.month;
        return FloorDiv(price * (1000 + 2 * months), 1000);
    };
    if (listing.kind == Kind::Future) return carried(listing.contract);
    if (listing.kind == Kind::Spread) return carried(listing.contract) - carried(listing.second);
    const int64_t underlying = listing.kind == Kind::FutureOption ? carried(listing.contract) : price;
    const double years = ((listing.contract.expiry - day) * double(kSecondsPerDay) + listing.exchange->close - second)
                         / (kDaysPerYear * double(kSecondsPerDay));
    const double perPoint = std::round(1 / listing.Unit()), strike = day < listing.price.splitDay ? listing.oldStrike : listing.strike;
    return std::max<int64_t>(1, std::llround(OptionValue(double(underlying) / perPoint, strike, years, listing.side) * perPoint));
}
