#include "ravolt/studies/FittedInstance.h"

#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <cmath>
#include <utility>

static double Middle(const ValueRange& range) { return (range.max + range.min) / 2; }
static double Ratio(double wanted, double given, double otherwise) { return given == 0 ? otherwise : wanted / given; }

// A falling line must never rise, so where one value is above zero and the other below, they meet by an offset.
static LinearTransform Meet(double wanted, double given) {
    if (wanted == 0 || given == 0) return {};
    const double scale = std::abs(wanted / given);
    return {scale, (wanted < 0) == (given < 0) ? 0 : wanted - given * scale};
}

LinearTransform FitSeries(Fit fit, const VisibleSeries& series, const VisibleSeries& prices) {
    const auto [low, high] = series.range;
    const double middle = Middle(prices.range);
    switch (fit) {
    case Fit::kAlignLeftmost: return Meet(prices.leftmost, series.leftmost);
    case Fit::kShiftToMiddle: return {1, middle - Middle(series.range)};
    case Fit::kUnchanged: break;
    case Fit::kMatchRanges: {
        if (high == low) return {0, middle};
        const double scale = (prices.range.max - prices.range.min) / (high - low);
        return {scale, prices.range.max - high * scale};
    }
    case Fit::kAroundMiddle: {
        const double above = Ratio(prices.range.max - middle, high, middle), below = Ratio(prices.range.min - middle, low, middle);
        const auto [smaller, larger] = std::minmax(above, below);
        return {smaller < 0 ? larger : smaller, middle}; // a range on one side of zero is held by its outer end alone
    }
    }
    return {};
}

std::optional<LinearTransform> FittedInstance::FitToChart(Fit fit, const StudyCurve& curve, const char* priceField) const {
    TRecordSet* bars = m_pane.GetTRecordSet();
    const Source series = SourceOf(curve), prices{bars, bars ? bars->GetFieldIx(priceField) : int16_t(-1)};
    int32_t first = 0, last = 0;
    if (series.field < 0 || prices.field < 0 || !bars->GetRecRange(&first, &last)) return std::nullopt;

    for (int32_t record = first; record <= last; ++record) {
        const auto value = series.At(record), price = prices.At(record);
        if (!value || !price) continue;
        const auto visible = [&](const Source& source, double leftmost) {
            const CTRecordSetLocker lock(source.set);
            return VisibleSeries{
                {source.set->GetMinDoubleInField(first, last, source.field), source.set->GetMaxDoubleInField(first, last, source.field)},
                leftmost};
        };
        return FitSeries(fit, visible(series, *value), visible(prices, *price));
    }
    return std::nullopt;
}

LinearTransform FittedInstance::CurrentMap() const {
    const LinearTransform map = FindMap().value_or(LinearTransform());
    m_refitted |= map.m_dScale != m_map.m_dScale || map.m_dOffset != m_map.m_dOffset;
    m_map = map;
    return map;
}

bool FittedInstance::TakeRefitted() {
    CurrentMap();
    return std::exchange(m_refitted, false);
}
