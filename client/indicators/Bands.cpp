// Bands around the prices: Bollinger, Keltner and the price range channel.
#include "ECommon/EPrice.h"
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

namespace {

void Bollinger(Pass& pass) {
    const auto [values] = pass.Inputs<1>();
    const auto [basis, upper, lower] = pass.Outputs<3>();
    const Index length = pass.arguments.Whole("length");
    const double factor = pass.arguments.Real("deviations") / std::sqrt(double(length - 1)); // a single value has no bands
    WindowSpread window(pass, length);
    window.Resume(pass, values);
    for (Index i = pass.from; i < pass.size; ++i) {
        if (!Has(values[i])) continue;
        window.Add(values[i]);
        if (!window.IsFull()) continue;
        const double mean = window.Mean(), distance = std::sqrt(window.SquaredDistances()) * factor;
        basis[i] = mean;
        upper[i] = mean + distance;
        lower[i] = mean - distance;
    }
}

const IndicatorEntry s_bollinger({
    .type = OP_BB,
    .meaning = "The mean of the last values, with a band of so many standard deviations on either side. These divide by length - 1, in the "
               "textbook by length.",
    .arguments = {FieldName(), Length(), Optional("deviations", ArgumentRule::Real)},
    .inputs = {kNamedField},
    .outputs = {{"Basis", "BB({length},{deviations})"}, "Upper", "Lower"},
    .title = "Bollinger Bands ({input}) Len:{length}, StdDev:{deviations}",
    .formula = Bollinger,
});

void Keltner(Pass& pass) {
    const auto [values, high, low, close] = pass.Inputs<4>();
    const auto [basis, upper, lower, average, range] = pass.Outputs<5>();
    const Index length = pass.arguments.Whole("length");
    const double multiplier = pass.arguments.Real("multiplier");
    (pass.arguments.Flag("exponential") ? ExponentialAverages : SimpleAverages)(pass, values, length, average);
    AverageTrueRanges(pass, high, low, close, length, range);
    for (Index i = pass.from; i < pass.size; ++i) {
        if (!Has(average[i], range[i])) continue;
        basis[i] = average[i];
        upper[i] = average[i] + multiplier * range[i];
        lower[i] = average[i] - multiplier * range[i];
    }
}

const IndicatorEntry s_keltner({
    .type = OP_KE,
    .meaning = "An average, with a band of so many average true ranges on either side.",
    .arguments = {FieldName(),
                  Length(),
                  {"unused", ArgumentRule::Whole},
                  {"multiplier", ArgumentRule::Real},
                  Optional("exponential", ArgumentRule::Flag)},
    .inputs = {kNamedField, {"High"}, {"Low"}, {"Close"}},
    .outputs = {{"Basis", Title("exponential", "KE ({length} Exp)", "KE ({length})")}, "Upper", "Lower"},
    .hiddenOutputs = 2,
    .sourceField = "Close",
    .title = Title("exponential", "Keltner Channels ({input}) Len:{length}, MaType:Exp",
                   "Keltner Channels ({input}) Len:{length}, MaType:Normal"),
    .lookback = [](const Arguments& given) { return ExponentialAverage::ValuesToSettle(given.Whole("length")) + 1; },
    .formula = Keltner,
});

void PriceRange(Pass& pass) {
    const auto [high, low] = pass.Inputs<2>();
    const auto [middle, upper, lower] = pass.Outputs<3>();
    const Index length = pass.arguments.Whole("length");
    WindowRange window(pass, length);
    for (Index i = pass.Rewind(length - 1, high, low); i < pass.size; ++i) {
        if (!Has(high[i], low[i])) continue;
        window.Add(high[i], low[i]);
        if (!window.IsFull()) continue;
        const double highest = window.High(), lowest = window.Low();
        upper[i] = highest;
        lower[i] = lowest;
        middle[i] = (highest + lowest) / 2;
    }
}

const IndicatorEntry s_priceRange({
    .type = OP_PRV,
    .meaning = "The highest high and the lowest low of the last bars, and the middle between them.",
    .arguments = {Length(), Offset()},
    .inputs = {kHighOrClose, kLowOrClose},
    .outputs = {{"Mid", Title("offset", "PRC({length},{offset})", "PRC({length})")}, "Upper", "Lower"},
    .title = "Price Range Channels ({input}) Len:{length}, Off:{offset}",
    .formula = PriceRange,
});

} // namespace
