// What follows from the ranges of bars: average true range, directional movement, choppiness and volatility.
#include "ECommon/EPrice.h"
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

void AverageTrueRanges(const Pass& pass, const double* high, const double* low, const double* close, Index length, double* out) {
    ExponentialAverage average(length, pass.LastValue(out));
    double before = kNoValue;
    for (Index i = pass.Rewind(1, high, low, close); i < pass.size; ++i) {
        if (!Has(high[i], low[i], close[i])) continue;
        if (Has(before)) out[i] = average.Add(TrueRange(high[i], low[i], before).Size());
        before = close[i];
    }
}

namespace {

void AverageTrueRange(Pass& pass) {
    const auto [high, low, close] = pass.Inputs<3>();
    AverageTrueRanges(pass, high, low, close, pass.arguments.Whole("length"), pass.outputs[0].data());
}

const IndicatorEntry s_atr({
    .type = OP_ATR,
    .meaning = "The exponential average of the true range: from low to high, widened to the previous close. The textbook smooths more, by "
               "1 / length.",
    .arguments = {Length(), Offset()},
    .inputs = {{"High"}, {"Low"}, {"Close"}},
    .outputs = {{"ATR", Title("offset", "ATR({length},{offset})", "ATR({length})")}},
    .standsForClose = "ATR",
    .sourceField = "Open",
    .title = "ATR ({input}) Len:{length}, Off:{offset}",
    .lookback = [](const Arguments& given) { return ExponentialAverage::ValuesToSettle(given.Whole("length")) + 1; },
    .formula = AverageTrueRange,
});

void DirectionalMovement(Pass& pass) {
    const auto [high, low, close] = pass.Inputs<3>();
    const auto [adx, plusDi, minusDi, rangeSum] = pass.Outputs<4>();
    const Index length = pass.arguments.Whole("length"), smoothing = pass.arguments.Whole("smoothing");
    const double share = 1 / double(smoothing);
    WilderSum ranges(length), rises(length), falls(length), strengths(smoothing);
    const Index last = pass.LastWith(adx);
    if (last >= 0) {
        ranges.Resume(rangeSum[last]);
        rises.Resume(plusDi[last] * rangeSum[last] / 100);
        falls.Resume(minusDi[last] * rangeSum[last] / 100);
        strengths.Resume(adx[last] * double(smoothing));
    }
    Index newest = last;
    for (Index i = last + 1; i < pass.size; ++i) {
        if (!Has(high[i], low[i], close[i])) continue;
        const Index before = std::exchange(newest, i);
        if (before < 0) continue;
        const double range = TrueRange(high[i], low[i], close[before]).Size();
        if (range <= 0) continue;
        const double up = std::max(high[i] - high[before], 0.0), down = std::max(low[before] - low[i], 0.0);
        const bool upward = Reaches(up, down); // only the larger move counts
        const double rise = up * double(upward), fall = down * double(!upward);
        const double total = ranges.Add(range), plus = rises.Add(rise), minus = falls.Add(fall);
        if (!ranges.IsFull()) continue;
        const double percent = 100 / total;
        rangeSum[i] = total;
        plusDi[i] = plus * percent;
        minusDi[i] = minus * percent;
        const double strength = strengths.Add(plus + minus > 0 ? std::abs(plus - minus) / (plus + minus) * 100 : 0);
        if (strengths.IsFull()) adx[i] = strength * share;
    }
}

// The slower of its two averages settles last, and a little later than it would alone.
Index DirectionalLookback(const Arguments& given) {
    const Index length = given.Whole("length"), smoothing = given.Whole("smoothing");
    return WilderSum::ValuesToSettle(std::max(length, smoothing)) + length + smoothing + 1;
}

const IndicatorEntry s_adx({
    .type = OP_ADX,
    .meaning = "+DI and -DI are the rises of the highs and the falls of the lows, in percent of the true range. ADX is the smoothed "
               "difference of the two, in percent of their sum.",
    .arguments = {Length(), Length("smoothing")},
    .inputs = {kHighOrClose, kLowOrClose, kLastOrClose},
    .outputs = {"ADX", "+DI", "-DI", {"TR", nullptr}},
    .priceType = kPriceDecimal2,
    .title = "ADX ({input}) {length} {smoothing}",
    .lookback = DirectionalLookback,
    .formula = DirectionalMovement,
});

void Choppiness(Pass& pass) {
    const auto [high, low, close] = pass.Inputs<3>();
    const auto [trueRange, trueHigh, trueLow, chop] = pass.Outputs<4>();
    const Index length = pass.arguments.Whole("length");
    const double scale = 100 / std::log(double(length));
    WindowSum way(pass, length);
    WindowRange window(pass, length);
    double before = kNoValue;
    for (Index i = pass.Rewind(length, high, low, close); i < pass.size; ++i) {
        if (!Has(high[i], low[i], close[i])) continue;
        const double closeBefore = std::exchange(before, close[i]);
        if (!Has(closeBefore)) continue;
        const TrueRange range(high[i], low[i], closeBefore);
        trueRange[i] = range.Size();
        trueHigh[i] = range.high;
        trueLow[i] = range.low;
        way.Add(range.Size());
        window.Add(range.high, range.low);
        if (!window.IsFull()) continue;
        const double span = window.High() - window.Low();
        chop[i] = span > 0 ? std::log(way.Sum() / span) * scale : 0;
    }
}

const IndicatorEntry s_chop({
    .type = OP_CHOP,
    .meaning = "log(the sum of the true ranges / their common range) / log(length), in percent: high while the price goes sideways.",
    .arguments = {Length()},
    .inputs = {kHighOrClose, kLowOrClose, kLastOrClose},
    .outputs = {{"TR", nullptr}, {"TrueHigh", nullptr}, {"TrueLow", nullptr}, {"Chop", "CHOP({length})"}},
    .priceType = Indicator::kMillionths,
    .title = "Choppiness ({input}) Len:{length}",
    .formula = Choppiness,
});

constexpr Index kVolatilityBars = 15; // whatever the length

void Volatility(Pass& pass) {
    constexpr double kDaysPerYear = 253, kHighest = 2.99;
    const auto [high, low, close] = pass.Inputs<3>();
    const auto [out] = pass.Outputs<1>();
    const double factor = 0.6 * std::sqrt(kDaysPerYear / kVolatilityBars) / 2;
    WindowRange closes(pass, kVolatilityBars), bars(pass, kVolatilityBars);
    Index unbroken = 0;
    for (Index i = pass.RewindRecords(kVolatilityBars - 1); i < pass.size; ++i) {
        unbroken = Has(close[i]) ? unbroken + 1 : 0;
        closes.Add(close[i], close[i]);
        bars.Add(Has(high[i]) ? high[i] : close[i], Has(low[i]) ? low[i] : close[i]);
        if (unbroken < kVolatilityBars) continue;
        const double ofCloses = closes.High() / closes.Low(), ofBars = bars.High() / bars.Low();
        if (Has(ofCloses, ofBars) && ofCloses >= 0 && ofBars >= 0) out[i] = std::clamp(std::log(ofCloses * ofBars) * factor, 0.0, kHighest);
    }
}

const IndicatorEntry s_volatility({
    .type = OP_VOLAEVM,
    .meaning = "The yearly volatility by the highest and lowest prices of the last 15 bars, whatever the length.",
    .arguments = {Length()},
    .inputs = {kHighOrClose, kLowOrClose, {"Close"}},
    .outputs = {{"VOLAEVM", "VOLA({length})"}, {"HAVG", nullptr}, {"LAVG", nullptr}}, // the last two stay empty
    .priceType = kPriceDecimal2,
    .title = "Volatility ({input}) Len:{length}",
    .lookback = [](const Arguments& given) { return std::max(given.Whole("length"), kVolatilityBars); },
    .formula = Volatility,
});

} // namespace
