#include "ravolt/quotes/Position.h"

#include "quillmod/include/ParsedSymbol.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/SymbolText.h"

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

Money SizeOf(Money amount) { return amount < 0 ? -amount : amount; }

std::optional<double> Percent(Money part, Money whole) { return whole ? std::optional(double(part) / double(whole) * 100) : std::nullopt; }

} // namespace

int UsualMultiplier(const std::string& symbol) {
    constexpr int kSharesOfOption = 100;
    return StockOfOption(GetSymbolWithoutPrefix(symbol)).empty() ? 1 : kSharesOfOption;
}

bool Position::IsHeld() const { return std::abs(shares) >= kSmallestPosition; }

double ToNearestCent(Money amount) {
    constexpr int kCent = 10000;
    return double((amount + (amount < 0 ? -kCent : kCent) / 2) / kCent) / 100;
}

bool IsMoneyField(FieldId field) {
    constexpr FieldId kMoney[] = {Field::Profit, Field::ProfitPercent, Field::ProfitToday, Field::Commission,
                                  Field::Value,  Field::Cost,          Field::Risk,        Field::RiskPercent};
    return std::ranges::find(kMoney, field) != std::end(kMoney);
}

void Totals::Add(const Totals& other, int times) {
    for (const auto member : {&Totals::profit, &Totals::profitToday, &Totals::value, &Totals::cost, &Totals::risk, &Totals::commission,
                              &Totals::valueSize, &Totals::costSize, &Totals::shares})
        this->*member += other.*member * times;
    volume += other.volume * times;
    unfollowedVolumes += other.unfollowedVolumes * times;
    unfollowedValues += other.unfollowedValues * times;
    for (const auto& [currency, rows] : other.rowsIn) rowsIn[currency] += rows * times;
}

std::string Totals::CurrenciesText() const {
    std::string text;
    int count = 0;
    for (const auto& [currency, rows] : rowsIn)
        if (rows > 0 && currency) text += (count++ ? " + " : "") + Frame().GetCurrencyName(int(currency));
    return count > 1 ? text : "";
}

std::optional<double> Totals::Get(FieldId field) const {
    if (IsMoneyField(field) && !CurrenciesText().empty()) return std::nullopt;
    switch (field) {
    case Snap::Volume: return double(volume);
    case Field::Shares: return double(shares) / kMillionths;
    case Field::Profit: return ToNearestCent(profit);
    case Field::ProfitToday: return ToNearestCent(profitToday);
    case Field::Value: return ToNearestCent(value);
    case Field::Cost: return ToNearestCent(cost);
    case Field::Risk: return risk ? std::optional(ToNearestCent(risk)) : std::nullopt; // without a stop it isn't known
    case Field::Commission: return commission ? std::optional(ToNearestCent(commission)) : std::nullopt;
    case Field::ProfitPercent: return Percent(profit, costSize).value_or(0);
    case Field::RiskPercent: return risk ? Percent(risk, valueSize) : std::nullopt;
    default: return std::nullopt;
    }
}

PositionFigures::PositionFigures(const Position& position, double price, std::optional<double> previousClose, bool enteredToday)
    : knowsToday(enteredToday || previousClose) {
    const auto worth = [&](long double each) { return ToMoney(each * position.shares * position.multiplier); };
    amounts.shares = ToMoney(position.shares);
    amounts.commission = ToMoney(position.commission);
    amounts.value = worth(price);
    amounts.cost = worth(position.basis.value_or(0)) + amounts.commission;
    amounts.valueSize = SizeOf(amounts.value);
    amounts.costSize = SizeOf(amounts.cost);
    amounts.profit = amounts.value - amounts.cost;
    if (enteredToday)
        amounts.profitToday = amounts.profit;
    else if (previousClose)
        amounts.profitToday = worth((long double)price - *previousClose);
    profitPercent = Percent(amounts.profit, amounts.costSize);
    if (!position.stop) return;
    riskPoints = price - *position.stop;
    amounts.risk = worth((long double)price - *position.stop) + amounts.commission;
    riskPercent = Percent(amounts.risk, amounts.valueSize);
}
