#include "ravolt/studies/overlays/WavePatterns.h"

#include <cmath>

namespace waves {

static Side Opposite(Side side) { return side == kTops ? kBottoms : kTops; }
static bool IsBeyond(double value, double other, Side side) { return side == kTops ? value < other : value > other; }

// For walks into the past: of two equal extremes the earlier one counts.
static void KeepFurthest(std::optional<Point>& furthest, const Extreme& earlier, Side side) {
    const std::optional<double>& value = earlier.values[Opposite(side)];
    if (value && !(furthest && IsBeyond(furthest->value, *value, side))) furthest = earlier.On(Opposite(side));
}

static std::optional<double> Nearest(std::span<const double> table, double ratio) {
    if (table.empty()) return std::nullopt;
    double nearest = table.front();
    for (const double row : table)
        if (std::abs(ratio - row) < std::abs(ratio - nearest)) nearest = row;
    return nearest;
}

std::vector<Pattern> FindPatterns(std::span<const Extreme> extremes, std::span<const double> table, std::optional<double> tolerance,
                                  size_t most) {
    constexpr int kMostPairs = 500'000; // a table that matches nothing would else make a paint look at a billion
    std::vector<Pattern> patterns;
    int pairs = 0;
    for (size_t last = extremes.size(); last-- > 0;) {
        for (const Side side : {kTops, kBottoms}) {
            if (!extremes[last].values[side]) continue;
            const Point second = extremes[last].On(side);
            std::optional<Point> opposite;
            KeepFurthest(opposite, extremes[last], side);
            for (size_t i = last; i-- > 0;) {
                if (patterns.size() == most || ++pairs > kMostPairs) return patterns;
                KeepFurthest(opposite, extremes[i], side);
                if (!extremes[i].values[side] || !opposite) continue;
                const Point first = extremes[i].On(side);
                if (!IsBeyond(opposite->value, first.value, side) || !IsBeyond(opposite->value, second.value, side)) continue;
                const double ratio = (second.value - opposite->value) / (first.value - opposite->value) * 100;
                const std::optional<double> row = Nearest(table, ratio);
                if (!tolerance || (row && std::abs(ratio - *row) < *tolerance)) patterns.push_back({first, second, *opposite, ratio, row});
            }
        }
    }
    return patterns;
}

std::vector<Projection> FindProjections(std::span<const Extreme> extremes, std::span<const double> table, const ProjectionRules& rules,
                                        size_t most) {
    std::vector<Projection> projections;
    if (extremes.empty() || rules.close == 0) return projections;
    std::optional<Point> furthest[2];
    for (size_t i = extremes.size() - 1; i-- > 0;) { // the newest extreme may still move, so it counts for nothing
        for (const Side side : {kTops, kBottoms}) {
            std::optional<Point>& opposite = furthest[side];
            KeepFurthest(opposite, extremes[i], side);
            if (!extremes[i].values[side] || !opposite) continue;
            const Point first = extremes[i].On(side);
            if (!IsBeyond(opposite->value, first.value, side) || !IsBeyond(opposite->value, rules.close, side)) continue;
            size_t levels = 0;
            for (const double ratio : table) {
                const double level = opposite->value + (first.value - opposite->value) * ratio / 100;
                if (!IsBeyond(side == kTops ? rules.hotLow : rules.hotHigh, level, side) || !(std::abs(ratio) < rules.nearness)) continue;
                if (projections.size() == most) return projections;
                if (levels++ < rules.levelsPerSwing) projections.push_back({side, first, *opposite, level, ratio});
            }
        }
    }
    return projections;
}

} // namespace waves
