// The swing points of a series: records that stand out from `length - 1` neighbours on either side.
#include "ECommon/EPrice.h"
#include "client/indicators/Indicator.h"

#include <functional>

namespace {

// Among equal extremes the first one counts. Both jumps pass only records that a neighbour rules out, so each is looked at a few times.
template <class Beyond> void MarkExtremes(const Pass& pass, const double* values, Index reach, double* marks) {
    const Beyond beyond;
    for (Index i = pass.from, next; i < pass.size; i = next) {
        const double value = values[i];
        next = i + 1;
        if (!Has(value)) continue;
        const Index begin = std::max<Index>(i - reach, 0), end = std::min(i + reach + 1, pass.size);
        while (next < end && !beyond(values[next], value)) ++next;
        if (next < end) continue;
        if (std::none_of(values + begin, values + i, [&](double earlier) { return earlier == value || beyond(earlier, value); }))
            marks[i] = value;
    }
}

template <class Beyond> void MarkExtremeBetween(const double* values, Index before, Index after, double* marks) {
    Index best = -1;
    for (Index i = before + 1; i < after; ++i)
        if (Has(values[i]) && (best < 0 || Beyond()(values[i], values[best]))) best = i;
    if (best >= 0) marks[best] = values[best];
}

void ZigZag(Pass& pass) {
    constexpr double kPeak = 1, kTrough = -1;
    const auto [high, low] = pass.Inputs<2>();
    const auto [peaks, troughs, swings] = pass.Outputs<3>(); // swings: the kind of each mark that was not put in for alternation
    const Index reach = pass.arguments.Whole("length") - 1;
    const bool alternates = pass.arguments.Flag("alternate");
    pass.Redo(pass.RewindRecords(reach));
    Index last = -1;
    if (alternates) {
        last = pass.LastWith(swings);
        pass.Redo(last + 1);
    }
    MarkExtremes<std::greater<>>(pass, high, reach, peaks);
    MarkExtremes<std::less<>>(pass, low, reach, troughs);
    for (Index i = pass.from; alternates && i < pass.size; ++i) {
        const bool isPeak = Has(peaks[i]), isTrough = Has(troughs[i]); // where a record is both, the peak comes first
        if (!isPeak && !isTrough) continue;
        if (last >= 0 && isPeak && swings[last] == kPeak) MarkExtremeBetween<std::less<>>(low, last, i, troughs);
        if (last >= 0 && !isPeak && swings[last] == kTrough) MarkExtremeBetween<std::greater<>>(high, last, i, peaks);
        swings[i] = isTrough ? kTrough : kPeak;
        last = i;
    }
}

// The newest record still goes on. For alternation a mark may be put in anywhere behind the last one that is certain.
Index Lookahead(const Pass& pass) {
    const Index reach = pass.arguments.Whole("length") - 1, newest = pass.size - 2;
    if (!pass.arguments.Flag("alternate")) return reach;
    const double* swings = pass.Outputs<3>()[2];
    Index certain = newest - reach;
    while (certain >= 0 && !Has(swings[certain])) --certain;
    return newest - std::max<Index>(certain, -1);
}

// What is put in between two marks follows from the kind of the one before.
Index Lookback(const Arguments& given) { return given.Whole("length") * (given.Flag("alternate") ? 10 : 1); }

const IndicatorEntry s_zigZag({
    .type = OP_ZIG,
    .meaning = "The bars whose high or low stands out from their neighbours on both sides.",
    .arguments = {FieldName("peak"),
                  FieldName("trough"),
                  Length(),
                  {.name = "alternate", .kind = ArgumentRule::Flag, .presence = ArgumentRule::Extra}},
    .inputs = {{"{peak}", "Close"}, {"{trough}", "Close"}},
    .outputs = {"Max", "Min"},
    .hiddenOutputs = 1,
    .standsForClose = "Max",
    .priceType = kPriceDecimal2,
    .title = "Zig ({input}) Len:{length}",
    .lookback = Lookback,
    .lookahead = Lookahead,
    .formula = ZigZag,
});

} // namespace
