#include "ravolt/quotes/Position.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kMillionths = 1e6;
constexpr double kSmallestPosition = 0.0001;

// Files and users can give any number, or none.
Money ToMoney(long double amount) {
    constexpr long double kLargest = 1e24L;
    return std::isnan(amount) ? 0 : Money(std::round(std::clamp(amount, -kLargest, kLargest) * kMillionths));
}

std::optional<double> Percent(Money part, Money whole) { return whole ? std::optional(double(part) / double(whole) * 100) : std::nullopt; }

} // namespace

bool Position::IsHeld() const { return std::abs(shares) >= kSmallestPosition; }

bool Position::IsOfToday() const { return date != ETime() && ToDisplayTime(date).IsToday(); }

void Position::Rebase(uint8_t type) {
    if (type == kPriceUndefined || type == priceType) return;
    if (priceType != kPriceUndefined)
        for (int32_t* price : {&basis, &stop}) ConvertPrice(priceType, type, *price, true);
    priceType = type;
}

double ToNearestCent(Money amount) {
    constexpr int kCent = 10000;
    return double((amount + (amount < 0 ? -kCent : kCent) / 2) / kCent) / 100;
}

void Totals::Add(const Totals& other, int times) {
    for (const auto member : {&Totals::profit, &Totals::profitToday, &Totals::value, &Totals::cost, &Totals::risk, &Totals::commission,
                              &Totals::signedCost, &Totals::shares})
        this->*member += other.*member * times;
    volume += other.volume * times;
}

std::optional<double> Totals::Get(FieldId field) const {
    switch (field) {
    case Snap::Volume: return double(volume);
    case Field::Shares: return double(shares) / kMillionths;
    case Field::Profit: return ToNearestCent(profit);
    case Field::ProfitToday: return ToNearestCent(profitToday);
    case Field::Value: return ToNearestCent(value);
    case Field::Cost: return ToNearestCent(cost);
    case Field::Risk: return ToNearestCent(risk);
    case Field::Commission: return commission ? std::optional(ToNearestCent(commission)) : std::nullopt;
    case Field::ProfitPercent: return Percent(profit, signedCost).value_or(0);
    case Field::RiskPercent: return Percent(risk, value).value_or(0);
    default: return std::nullopt;
    }
}

Totals Totals::OfEntry(const Position& position) {
    if (!position.IsHeld()) return {};
    return {.commission = ToMoney(position.commission), .shares = ToMoney(position.shares)};
}

void PositionFigures::Compute(const Position& position, int32_t price, std::optional<int32_t> previousClose, bool enteredToday) {
    const long double unit = PriceTypeFactor(position.priceType);
    const auto worth = [&](int64_t units) { return ToMoney(unit * units * position.shares * position.multiplier); };
    const int side = position.shares < 0 ? -1 : 1;

    amounts = Totals::OfEntry(position);
    amounts.value = worth(price);
    amounts.cost = worth(position.basis) + amounts.commission;
    amounts.signedCost = amounts.cost * side;
    amounts.profit = amounts.value - amounts.cost;
    amounts.profitToday = enteredToday || !previousClose ? amounts.profit : worth(int64_t(price) - *previousClose);
    profitPercent = Percent(amounts.profit, amounts.signedCost).value_or(profitPercent);
    if (!position.stop) return;
    riskPoints = Int64PriceToDouble(int64_t(price) - position.stop, position.priceType);
    amounts.risk = worth(int64_t(price) - position.stop) + amounts.commission;
    riskPercent = Percent(amounts.risk, amounts.value).value_or(riskPercent);
}
