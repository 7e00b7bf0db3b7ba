#include "market/rules/Company.h"

#include "market/rules/TradingDay.h"
#include "platform/core/include/Calendar.h"

#include <cmath>
#include <vector>

namespace {

constexpr int kDaysOfYear = 52 * 7, kAverageDays = 20;
constexpr uint64_t kLastingDraws = 70, kQuarterDraws = 71;

double Cents(double value) { return std::round(value * 100) / 100; }
double Between(uint64_t draw, double low, double high) { return low + (high - low) * double(draw % 1000) / 1000; }

int LastQuarterEnd(int day) {
    const Date date = DateOfDay(day);
    return DayOfDate(date.year, (date.month - 1) / 3 * 3 + 1, 0);
}

} // namespace

// Thousands of stocks are opened at once, so no past day is worked out trade by trade.
Company::Company(const Listing& stock, int day) : reportDay(LastQuarterEnd(day - kDaysToReport)) {
    const int splitDay = stock.price.splitDay;
    const auto splitSince = [&](int past) { return past < splitDay && splitDay <= day; };
    for (int days = 0, past = TradingDayBefore(day); days < kAverageDays; ++days, past = TradingDayBefore(past))
        averageVolume += TradingDay(stock, past).ExpectedVolume() * (splitSince(past) ? 2 : 1);
    averageVolume /= kAverageDays;

    // What kind of company it is never changes; each report varies that a little, around the price of its day.
    uint64_t lastingCount = 0, quarterCount = uint64_t(reportDay) * 16;
    const auto lasting = [&](double low, double high) { return Between(stock.price.own(kLastingDraws, lastingCount++), low, high); };
    const auto quarter = [&](double low, double high) { return Between(stock.price.own(kQuarterDraws, quarterCount++), low, high); };
    const double price = double(PriceDay(stock.price, reportDay).At(0)) * stock.Unit() / (splitSince(reportDay) ? 2 : 1);

    shares = int32_t(lasting(60000, 900000)) * 1000 / (day < splitDay ? 2 : 1);
    beta = Cents(stock.price.speed / 7.0 * lasting(0.85, 1.15));
    const double priceEarnings = lasting(9, 28);
    earnings = std::max(Cents(price / priceEarnings * quarter(0.95, 1.05)), 0.01);
    annualDividend = 4 * Cents(earnings * lasting(0.1, 0.6) / 4);
    cashFlow = Cents(earnings * lasting(1.1, 1.8));
    bookValue = Cents(earnings / lasting(0.08, 0.28));
    returnOnEquity = Cents(100 * earnings / bookValue);
    longDebtToEquity = Cents(lasting(0.1, 1.4));
    returnOnAssets = Cents(returnOnEquity / (1.4 + longDebtToEquity));
    currentRatio = Cents(lasting(0.9, 2.8));
    revenueGrowth = Cents(quarter(-4, 16));
    earningsGrowth = Cents(revenueGrowth + quarter(-5, 7));
}

YearRange::YearRange(const Listing& stock, int day) {
    std::vector<TradingDay> sessions;
    sessions.reserve(kDaysOfYear);
    for (int past = TradingDayBefore(day); past >= day - kDaysOfYear; past = TradingDayBefore(past)) sessions.emplace_back(stock, past);
    const auto ratio = [&](const TradingDay& past) { return past.Day() < stock.price.splitDay && stock.price.splitDay <= day ? 2 : 1; };
    const auto adjusted = [&](const TradingDay& past, int64_t price) { return (price + ratio(past) - 1) / ratio(past); };

    // The closes come first: against their range most days need no closer look.
    high = INT64_MIN;
    low = INT64_MAX;
    for (TradingDay& past : sessions) {
        const int64_t close = adjusted(past, past.ClosingPrice());
        high = std::max(high, close - 1); // it may have been corrected
        low = std::min(low, close);
    }
    for (TradingDay& past : sessions) {
        high = adjusted(past, past.Peak(1, high * ratio(past)));
        low = adjusted(past, past.Peak(-1, low * ratio(past)));
    }
}
