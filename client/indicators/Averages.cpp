// Moving averages: simple, exponential and adaptive.
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

void SimpleAverages(const Pass& pass, const double* values, Index length, double* out) {
    WindowSum window(pass, length);
    window.Resume(pass, values);
    Index i = pass.from;
    for (; i < pass.size && !window.IsFull(); ++i) {
        if (!Has(values[i])) continue;
        window.Add(values[i]);
        if (window.IsFull()) out[i] = window.FullMean();
    }
    for (; i < pass.size; ++i) {
        if (!Has(values[i])) continue;
        window.Replace(values[i]);
        out[i] = window.FullMean();
    }
}

void ExponentialAverages(const Pass& pass, const double* values, Index length, double* out) {
    ExponentialAverage average(length, pass.LastValue(out));
    for (Index i = pass.from; i < pass.size; ++i)
        if (Has(values[i])) out[i] = average.Add(values[i]);
}

namespace {

void Simple(Pass& pass) { SimpleAverages(pass, pass.inputs[0].data(), pass.arguments.Whole("length"), pass.outputs[0].data()); }

void Exponential(Pass& pass) { ExponentialAverages(pass, pass.inputs[0].data(), pass.arguments.Whole("length"), pass.outputs[0].data()); }

// It follows the faster, the more of the way that the values went is net gain. The efficiency keeps its sign, so it lags in a fall.
void Adaptive(Pass& pass) {
    const auto [values] = pass.Inputs<1>();
    const auto [out] = pass.Outputs<1>();
    const Index steps = pass.arguments.Whole("length") - 1, start = pass.Rewind(steps, values);
    const double fast = 2 / (pass.arguments.Real("fast") + 1), slow = 2 / (pass.arguments.Real("slow") + 1);
    WindowSum way(pass, steps);
    Trail oldest(values, start);
    double before = kNoValue, average = pass.from > 0 ? out[pass.from - 1] : kNoValue;
    bool started = Has(average);
    for (Index i = start; i < pass.size; ++i) {
        if (const double value = values[i]; Has(value)) {
            if (Has(before)) way.Add(std::abs(value - before));
            if (way.IsFull()) {
                const double gain = value - oldest.Next(), efficiency = way.Sum() > 0 ? gain / way.Sum() : 0;
                const double speed = slow + (fast - slow) * efficiency;
                const double from = std::exchange(started, true) ? average : before;
                average = from + (value - from) * (speed * speed);
            }
            before = value;
        }
        if (i >= pass.from) out[i] = average; // a gap repeats the average
    }
}

const IndicatorEntry s_ma({
    .type = OP_MA,
    .meaning = "The mean of the last values.",
    .className = "OpMA",
    .arguments = {FieldName(), Length(), Offset()},
    .inputs = {kNamedOrFirstField},
    .outputs = {{"MA", Title("offset", "MA({length},{offset})", "MA({length})")}},
    .standsForClose = "MA",
    .title = "Moving Average ({input}) Len:{length}, Off:{offset}",
    .formula = Simple,
});

const IndicatorEntry s_ddo({
    .type = OP_DDO,
    .meaning = "The mean of the last values.",
    .arguments = {FieldName(), Length(), Offset()},
    .inputs = {kNamedField},
    .outputs = {{"DDO", Title("offset", "DDO({length},{offset})", "DDO({length})")}},
    .standsForClose = "DDO",
    .title = "Data-Driven Overlay ({input}) Len:{length}, Off:{offset}",
    .formula = Simple,
});

const IndicatorEntry s_wlab({
    .type = OP_WLAB,
    .meaning = "The mean of the last values.",
    .spelling = "Wlab(",
    .arguments = {FieldName(), Length(), Offset()},
    .inputs = {kNamedField},
    .outputs = {{"Wlab", Title("offset", "Wlab({length},{offset})", "Wlab({length})")}},
    .standsForClose = "Wlab",
    .title = "Moving Average ({input}) Len:{length}, Off:{offset}",
    .formula = Simple,
});

const IndicatorEntry s_ema({
    .type = OP_EMA,
    .meaning = "An average in which the newest value counts 2 / (length + 1), and all before it the rest.",
    .className = "OpEMA",
    .arguments = {FieldName(), Length(), Offset()},
    .inputs = {kNamedField},
    .outputs = {{"EMA", Title("offset", "EMA({length},{offset})", "EMA({length})")}},
    .standsForClose = "EMA",
    .title = "Exp. Moving Average ({input}) Len:{length}, Off:{offset}",
    .lookback = [](const Arguments& given) { return ExponentialAverage::ValuesToSettle(given.Whole("length")); },
    .formula = Exponential,
});

const IndicatorEntry s_ama({
    .type = OP_AMA,
    .meaning = "An exponential average that is quick while the price keeps its direction, and slow while it wavers. Unlike the textbook's, "
               "it lags in a fall.",
    .arguments = {FieldName(), RaisedLength("length", 2), Length("fast"), Length("slow")},
    .inputs = {kNamedField},
    .outputs = {{"AMA", "AMA({length},{fast},{slow})"}},
    .standsForClose = "AMA",
    .title = "Adaptive Moving Average ({input}) Len:{length}, Fast:{fast}, Slow:{slow}",
    .lookback =
        [](const Arguments& given) { return 10 * (given.Whole("length") + given.Whole("fast") + given.Whole("slow")); }, // if it idles
    .formula = Adaptive,
});

} // namespace
