// Oscillators between fixed bounds: RSI, Williams %R, and the stochastics of prices, of the RSI and of the on-balance volume.
#include "ECommon/EPrice.h"
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

namespace {

// Writes three columns, beginning with output `first`.
void RelativeStrengths(const Pass& pass, Index length, size_t first) {
    const auto [close] = pass.Inputs<1>();
    const auto [rsi, averageGain, averageLoss] = pass.Outputs<3>(first);
    const double share = 1 / double(length);
    WilderSum gains(length), losses(length);
    double before = kNoValue;
    const Index last = pass.LastWith(rsi);
    if (last >= 0) {
        gains.Resume(averageGain[last]);
        losses.Resume(averageLoss[last]);
        before = close[last];
    }
    for (Index i = last + 1; i < pass.size; ++i) {
        if (!Has(close[i])) continue;
        const double change = (close[i] - std::exchange(before, close[i])) * share;
        if (!Has(change)) continue;
        const bool smoothed = gains.IsFull(); // the plain averages of the first changes are not shown
        const double gain = gains.Add((std::abs(change) + change) / 2), loss = losses.Add((std::abs(change) - change) / 2);
        if (!smoothed) continue;
        averageGain[i] = gain;
        averageLoss[i] = loss;
        rsi[i] = gain + loss > 0 ? gain / (gain + loss) * 100 : 50;
    }
}

Index RelativeStrengthLookback(const Arguments& given) { return WilderSum::ValuesToSettle(given.Whole("length")) + 1; }

const IndicatorEntry s_rsi({
    .type = OP_RSI,
    .meaning = "The average gain in percent of average gain and average loss together.",
    .arguments = {Length()},
    .inputs = {{"Close"}},
    .outputs = {{"RSI", "RSI({length})"}, {"HAVG", nullptr}, {"LAVG", nullptr}},
    .priceType = kPriceDecimal2,
    .title = "RSI ({input}) Len:{length}",
    .lookback = RelativeStrengthLookback,
    .formula = [](Pass& pass) { RelativeStrengths(pass, pass.arguments.Whole("length"), 0); },
});

// The lookback counts records, with or without values; the two averages count values.
void Stochastic(const Pass& pass, const double* high, const double* low, const double* close) {
    const auto [raw, percentK, percentD] = pass.Outputs<3>();
    const Index length = pass.arguments.Whole("k");
    WindowRange window(pass, length);
    WindowSum slowing(pass, pass.arguments.Whole("slowing")), signal(pass, std::max<Index>(pass.arguments.Whole("d"), 1));
    slowing.Resume(pass, raw);
    signal.Resume(pass, percentK);
    for (Index i = pass.RewindRecords(length - 1); i < pass.size; ++i) {
        if (!Has(high[i], low[i], close[i])) {
            window.Add(high[i], Has(high[i]) ? low[i] : kNoValue);
            continue;
        }
        window.Add(std::max(high[i], close[i]), std::min(low[i], close[i]));
        if (i < pass.from) continue;
        const double lowest = window.Low(), span = window.High() - lowest;
        raw[i] = IsNegligible(span, lowest) ? 100 : (close[i] - lowest) / span * 100;
        slowing.Add(raw[i]);
        percentK[i] = slowing.Mean();
        signal.Add(percentK[i]);
        percentD[i] = signal.Mean();
    }
}

constexpr size_t kBehindStochastic = 3; // the first hidden output

void OfPrices(Pass& pass) {
    const auto [high, low, close] = pass.Inputs<3>();
    Stochastic(pass, high, low, close);
}

void OfRelativeStrength(Pass& pass) {
    const auto [rsi] = pass.Outputs<1>(kBehindStochastic);
    RelativeStrengths(pass, pass.arguments.Whole("length"), kBehindStochastic);
    Stochastic(pass, rsi, rsi, rsi);
}

void OfOnBalanceVolume(Pass& pass) {
    const auto [close, volume] = pass.Inputs<2>();
    const auto [balance] = pass.Outputs<1>(kBehindStochastic);
    OnBalanceVolumes(pass, close, volume, balance);
    Stochastic(pass, balance, balance, balance);
}

Index StochasticLookback(const Arguments& given) {
    return given.Whole("k") + given.Whole("slowing") + std::max<Index>(given.Whole("d"), 1);
}

constexpr ArgumentRule kPercentD{.name = "d", .kind = ArgumentRule::Whole, .most = kLongestLength};
constexpr ArgumentRule kSlowing = RaisedLength("slowing", 1, ArgumentRule::Optional);

const IndicatorEntry s_stochastic({
    .type = OP_STOC,
    .meaning = "%K is where the close stands between the lowest low (0) and the highest high (100) of the last bars, %D its mean.",
    .arguments = {Length("k"), kPercentD, kSlowing},
    .inputs = {kHighOrClose, kLowOrClose, {"Close"}},
    .outputs = {{"Raw", nullptr}, {"StocK", "%K"}, {"StocD", "%D"}},
    .priceType = kPriceDecimal2,
    .title = "Stochastics ({input}) %K{k}({slowing}) %D{d}",
    .lookback = StochasticLookback,
    .formula = OfPrices,
});

const IndicatorEntry s_stochasticRsi({
    .type = OP_SRSI,
    .meaning = "The stochastic of the RSI: where that stands between its own lowest (0) and highest (100) value.",
    .arguments = {Length(), Length("k"), kPercentD, kSlowing},
    .inputs = {{"Close"}},
    .outputs = {{"Raw", nullptr}, {"SrsiK", "%SrsiK"}, {"SrsiD", "%SrsiD"}},
    .hiddenOutputs = 3,
    .priceType = kPriceDecimal2,
    .title = "StochRSI ({input}) = RSI{length} %sK{k}({slowing}) %sD{d}",
    .lookback = [](const Arguments& given) { return RelativeStrengthLookback(given) + StochasticLookback(given); },
    .formula = OfRelativeStrength,
});

const IndicatorEntry s_tsv({
    .type = OP_TSV,
    .meaning = "The stochastic of the on-balance volume.",
    .arguments = {Length(), Length("k"), kPercentD, kSlowing}, // the first only for the texts
    .inputs = {{"Close"}, {"Volume"}},
    .outputs = {{"Raw", nullptr}, {"SrsiK", "%SrsiK"}, {"SrsiD", "%SrsiD"}},
    .hiddenOutputs = 1,
    .priceType = kPriceDecimal2,
    .title = "TSV ({input}) = RSI{length} %sK{k}({slowing}) %sD{d}",
    .lookback = StochasticLookback,
    .formula = OfOnBalanceVolume,
});

void WilliamsR(Pass& pass) {
    constexpr double kOverbought = -20, kOversold = -80;
    const auto [high, low, close] = pass.Inputs<3>();
    const auto [raw, unused, aboveUpper, belowLower, smoothed] = pass.Outputs<5>();
    const Index length = pass.arguments.Whole("length");
    WindowRange window(pass, length);
    WindowSum smoothing(pass, pass.arguments.Whole("smoothing"));
    smoothing.Resume(pass, raw);
    for (Index i = pass.RewindRecords(length - 1); i < pass.size; ++i) {
        window.Add(high[i], Has(high[i]) ? low[i] : kNoValue);
        if (i < pass.from || !Has(high[i], low[i], close[i])) continue;
        const double highest = window.High(), span = highest - window.Low();
        raw[i] = IsNegligible(span, highest) ? -100 : (close[i] - highest) / span * 100;
        smoothing.Add(raw[i]);
        const double line = smoothed[i] = smoothing.Mean();
        aboveUpper[i] = std::max(line - kOverbought, 0.0);
        belowLower[i] = std::min(line - kOversold, 0.0);
    }
}

const IndicatorEntry s_williams({
    .type = OP_WMSR,
    .meaning =
        "How far the close stands below the highest high of the last bars, in percent of their range: 0 at the top, -100 at the bottom.",
    .arguments = {Length(), RaisedLength("smoothing", 1, ArgumentRule::Optional)},
    .inputs = {kHighOrClose, kLowOrClose, {"Close"}},
    .outputs = {{"Raw", nullptr}, {"Error", nullptr}, {"DiffUpper", nullptr}, {"DiffLower", nullptr}, "WmsR"},
    .priceType = kPriceDecimal2,
    .title = "Williams %R ({input}) {length},{smoothing}",
    .lookback = [](const Arguments& given) { return given.Whole("length") + given.Whole("smoothing"); },
    .formula = WilliamsR,
});

} // namespace
