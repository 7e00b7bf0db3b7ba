#include "market/rules/Company.h"

#include "market/rules/TradingDay.h"
#include "platform/core/include/Calendar.h"

#include <cmath>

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
    int days = 0;
    for (int past = TradingDayBefore(day); past >= day - kDaysOfYear; past = TradingDayBefore(past)) {
        TradingDay session(stock, past);
        const int64_t close = splitSince(past) ? (session.ClosingPrice() + 1) / 2 : session.ClosingPrice();
        yearHigh = days ? std::max(yearHigh, close) : close;
        yearLow = days ? std::min(yearLow, close) : close;
        if (++days <= kAverageDays) averageVolume += session.ExpectedVolume() * (splitSince(past) ? 2 : 1);
    }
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
