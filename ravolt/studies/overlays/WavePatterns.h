// Finds the triangles among the swing points of a series whose sides stand in the ratios of a table.
#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace waves {

enum Side { kTops, kBottoms };

struct Point {
    int32_t record;
    double value;
    bool operator==(const Point&) const = default;
};

// A record that is a top, a bottom, or both.
struct Extreme {
    int32_t record;
    std::optional<double> values[2]; // by side
    Point On(Side side) const { return {record, *values[side]}; }
    bool operator==(const Extreme&) const = default;
};

// Two tops with the lowest bottom between them, or the other way round.
struct Pattern {
    Point first, second, opposite;
    double ratio;                     // the second swing in percent of the first
    std::optional<double> tableRatio; // the nearest one
};

// The newest first. With a tolerance, only those that miss a ratio of the table by less. A search of very many extremes ends early.
std::vector<Pattern> FindPatterns(std::span<const Extreme> extremes, std::span<const double> table, std::optional<double> tolerance,
                                  size_t most);

// A price at which the newest bar would complete a pattern.
struct Projection {
    Side side;
    Point first, opposite;
    double level, ratio;
};

struct ProjectionRules {
    double close;           // of the newest bar
    double hotLow, hotHigh; // within these, projected tops and bottoms may overlap
    double nearness;        // in percent of the first swing
    size_t levelsPerSwing;
    bool operator==(const ProjectionRules&) const = default;
};

std::vector<Projection> FindProjections(std::span<const Extreme> extremes, std::span<const double> table, const ProjectionRules& rules,
                                        size_t most);

} // namespace waves
