// A series against its own past: MACD and its twin in percent, momentum, and the commodity channel index.
#include "ECommon/EPrice.h"
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace {

// A series may lie below zero, as spreads do, and must fall all the same when its values fall.
double PercentOfSize(double difference, double base) { return difference / std::abs(base) * 100; }

double Difference(double fast, double slow) { return fast - slow; }
double PercentAbove(double fast, double slow) { return slow == 0 ? 0 * fast : PercentOfSize(fast - slow, slow); }

template <auto Distance> void SimpleConvergence(Pass& pass) {
    const auto [values] = pass.Inputs<1>();
    const auto [fast, slow, line, signal, difference] = pass.Outputs<5>();
    SimpleAverages(pass, values, pass.arguments.Whole("fast"), fast);
    SimpleAverages(pass, values, pass.arguments.Whole("slow"), slow);
    for (Index i = pass.from; i < pass.size; ++i) line[i] = Distance(fast[i], slow[i]);
    SimpleAverages(pass, line, pass.arguments.Whole("signal"), signal);
    for (Index i = pass.from; i < pass.size; ++i) difference[i] = line[i] - signal[i];
}

template <auto Distance> void Convergence(Pass& pass) {
    if (pass.arguments.Flag("simple")) return SimpleConvergence<Distance>(pass);
    const auto [values] = pass.Inputs<1>();
    const auto [fast, slow, line, signal, difference] = pass.Outputs<5>();
    ExponentialAverage fastAverage(pass.arguments.Whole("fast"), pass.LastValue(fast));
    ExponentialAverage slowAverage(pass.arguments.Whole("slow"), pass.LastValue(slow));
    ExponentialAverage lineAverage(pass.arguments.Whole("signal"), pass.LastValue(signal));
    for (Index i = pass.from; i < pass.size; ++i) {
        if (!Has(values[i])) continue;
        fast[i] = fastAverage.Add(values[i]);
        slow[i] = slowAverage.Add(values[i]);
        line[i] = Distance(fast[i], slow[i]);
        signal[i] = lineAverage.Add(line[i]);
        difference[i] = line[i] - signal[i];
    }
}

Index ConvergenceLookback(const Arguments& given) {
    const Index slower = std::max(given.Whole("fast"), given.Whole("slow")), both = slower + given.Whole("signal");
    return given.Flag("simple") ? both : ExponentialAverage::ValuesToSettle(both);
}

const std::vector<ArgumentRule> kConvergenceArguments = {FieldName(), Length("fast"), Length("slow"), Length("signal"),
                                                         Optional("simple", ArgumentRule::Flag)};

const IndicatorEntry s_macd({
    .type = OP_MACD,
    .meaning = "The fast exponential average less the slow one. The signal is the exponential average of that.",
    .arguments = kConvergenceArguments,
    .inputs = {kNamedField},
    .outputs = {{"MA1", nullptr}, {"MA2", nullptr}, "MACD", "Signal", "Diff"},
    .priceType = Indicator::kMillionths,
    .title = Title("simple", "MACD ({input}) {fast} {slow} {signal} (Simple)", "MACD ({input}) {fast} {slow} {signal}"),
    .lookback = ConvergenceLookback,
    .formula = Convergence<Difference>,
});

const IndicatorEntry s_ppo({
    .type = OP_PPO,
    .meaning = "The fast exponential average less the slow one, in percent of the slow one. The signal is the exponential average of that.",
    .arguments = kConvergenceArguments,
    .inputs = {kNamedField},
    .outputs = {{"MA1", nullptr}, {"MA2", nullptr}, "PPO", "Signal", "Diff"},
    .priceType = Indicator::kMillionths,
    .title = Title("simple", "PPO ({input}) {fast} {slow} {signal} (Simple)", "PPO ({input}) {fast} {slow} {signal}"),
    .lookback = ConvergenceLookback,
    .formula = Convergence<PercentAbove>,
});

template <class Compare> void CompareWithEarlier(const Pass& pass, Compare compare) {
    const auto [values] = pass.Inputs<1>();
    const auto [out] = pass.Outputs<1>();
    const Index length = pass.arguments.Whole("length");
    Index earlier = pass.Rewind(length, values); // trails the walk by `length` values
    for (Index i = earlier, seen = 0; i < pass.size; ++i) {
        if (!Has(values[i]) || seen++ < length) continue;
        while (!Has(values[earlier])) ++earlier;
        if (i - earlier != length) {
            out[i] = compare(values[i], values[earlier++]);
            continue;
        }
        for (; i < pass.size && Has(values[i]); ++i) out[i] = compare(values[i], values[i - length]); // up to the next gap
        earlier = i - length;
    }
}

void Momentum(Pass& pass) {
    enum Kind { Change, RateOfChange }; // any other is the ratio
    switch (pass.arguments.Whole("kind")) {
    case Change: return CompareWithEarlier(pass, std::minus<>());
    case RateOfChange: return CompareWithEarlier(pass, [](double now, double before) { return PercentOfSize(now - before, before); });
    default: return CompareWithEarlier(pass, [](double now, double before) { return now / before * 100; });
    }
}

const IndicatorEntry s_momentum({
    .type = OP_MOM,
    .meaning = "The value less that of so many bars before. The rate of change gives this in percent of the earlier value.",
    .arguments = {FieldName(), Length(), Optional("kind", ArgumentRule::Whole)},
    .inputs = {kNamedOrFirstField},
    .outputs = {{"Momentum", Title("kind", {"Momentum({length})", "ROC({length})", "Momentum Ratio({length})"})}},
    .title = Title("kind",
                   {"Momentum ({input}) Len:{length}", "Rate-Of-Change ({input}) Len:{length}", "Momentum Ratio ({input}) Len:{length}"}),
    .formula = Momentum,
});

void ChannelIndex(Pass& pass) {
    constexpr double kLambertsConstant = 0.015;
    const auto [values] = pass.Inputs<1>();
    const auto [index, average] = pass.Outputs<2>();
    const Index length = pass.arguments.Whole("length"), start = pass.Rewind(length - 1, values);
    SimpleAverages(pass, values, length, average);
    std::vector<double> seen; // without the gaps
    seen.reserve(size_t(pass.size - start));
    for (Index i = start; i < pass.size; ++i) {
        if (!Has(values[i])) continue;
        seen.push_back(values[i]);
        if (std::ssize(seen) < length) continue;
        double deviation = 0;
        for (const double value : std::span(seen).last(size_t(length))) deviation += std::abs(value - average[i]);
        deviation /= double(length);
        index[i] = IsNegligible(deviation, average[i]) ? 0 : (values[i] - average[i]) / (deviation * kLambertsConstant);
    }
}

const IndicatorEntry s_cci({
    .type = OP_CCI,
    .meaning = "The price less its mean, divided by 0.015 times its mean distance from that mean.",
    .arguments = {FieldName(), Length()},
    .inputs = {kNamedField},
    .alsoNeeds = "Close",
    .outputs = {{"CCI", "CCI({length})"}, {"SMATP", nullptr}},
    .priceType = Indicator::kMillionths,
    .title = "CCI ({input}) Len:{length}",
    .formula = ChannelIndex,
});

const char* ReportLongCycles(Arguments& given) {
    E_ASSERT(given.Whole("length") < 1000 && "Cycle bars to be > 0 and < 1000");
    return nullptr;
}

const IndicatorEntry s_cycles({
    .type = OP_ORVANE_CYCLES,
    .meaning = "The commodity channel index over many bars. Cycles are not predicted.",
    .arguments = {FieldName(), Length(), {"fft", ArgumentRule::Whole}, {"me", ArgumentRule::Whole}}, // the last two only for the texts
    .check = ReportLongCycles,
    .inputs = {kNamedField},
    .alsoNeeds = "Close",
    .outputs = {{"CyclesOverlay", "Cyc({length})"}, {"SMATP", nullptr}},
    .priceType = kPriceDecimal2,
    .title = "CyclesOverlay ({input}) Field:{field} Len:{length} bFFT:{fft} bME:{me}",
    .formula = ChannelIndex,
});

} // namespace
