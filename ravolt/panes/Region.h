// A part of a chart in terms that scrolling leaves alone: bar numbers, and heights, in which straight lines are straight.
#pragma once
#include <algorithm>
#include <cmath>
#include <limits>

inline double HeightOf(double price, bool log) { return log ? std::log10(price) : price; }

struct Region {
    struct Span {
        static constexpr double kEndless = std::numeric_limits<double>::infinity();
        double low = kEndless, high = -kEndless;

        static Span At(double value) { return {value, value}; }
        static Span Between(double a, double b) { return {std::min(a, b), std::max(a, b)}; }
        static Span From(double low) { return {low, kEndless}; }
        static Span UpTo(double high) { return {-kEndless, high}; }
        static Span All() { return {-kEndless, kEndless}; }
        void Add(const Span& other) { *this = {std::min(low, other.low), std::max(high, other.high)}; }
        bool IsEmpty() const { return high < low; }
        bool Misses(const Span& other) const { return high < other.low || other.high < low; }
    };
    Span bars, heights;

    bool Misses(const Region& other) const { return bars.Misses(other.bars) || heights.Misses(other.heights); }
};
