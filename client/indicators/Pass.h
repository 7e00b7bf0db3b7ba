// What a formula works on: columns of one size, in which index 0 is the input's first record. It computes the outputs from `from` to the
// end; there they are empty when it starts, before they are what it wrote earlier. Made by the indicator's operator for one call.
#pragma once
#include "client/indicators/Arguments.h"
#include "client/indicators/Timeline.h"

#include <algorithm>
#include <array>
#include <cmath>

constexpr double kNoValue = std::numeric_limits<double>::quiet_NaN();

// Whether all of them are values. What is not finite is none, so a formula may divide by zero and store the result.
template <class... T> bool Has(T... values) { return std::isfinite((... + values)); }

// Whether a spread among values of this size is mere rounding, which a formula must not blow up by dividing by it.
inline bool IsNegligible(double spread, double size) { return std::abs(spread) <= 1e-12 * std::abs(size); }

// Whether one price, or one move, reaches another: what is equal on paper may differ by the rounding of doubles.
inline bool Reaches(double price, double other) {
    constexpr double kRounding = 1e-9;
    return price >= other - kRounding;
}

// Lets a vector grow without writing values that are overwritten at once, which costs as much as a simple formula.
template <class T> struct Unfilled : std::allocator<T> {
    void construct(T*) {}
    void construct(T* place, T value) { *place = value; }
};

struct Pass {
    using Column = std::vector<double, Unfilled<double>>;

    const Arguments& arguments;
    const std::vector<Column>& inputs;
    std::vector<Column>& outputs; // the hidden ones last
    Timeline times;
    double unitsPerPrice; // of the source field
    Index from, size;

    // The first N columns, for a structured binding.
    template <size_t N> std::array<const double*, N> Inputs() const {
        std::array<const double*, N> columns;
        for (size_t i = 0; i < N; ++i) columns[i] = inputs[i].data();
        return columns;
    }
    template <size_t N> std::array<double*, N> Outputs(size_t first = 0) const {
        std::array<double*, N> columns;
        for (size_t i = 0; i < N; ++i) columns[i] = outputs[first + i].data();
        return columns;
    }

    // Where to begin so that `count` records with a value in all these columns come before `from`; 0 when there are fewer.
    template <class... T> Index Rewind(Index count, T*... columns) const {
        Index i = from;
        while (count > 0 && i > 0) {
            --i;
            if (Has(columns[i]...)) --count;
        }
        return i;
    }
    Index RewindRecords(Index count) const { return std::max<Index>(from - count, 0); }

    // The last record before `from` with a value in all these columns; -1 for none.
    template <class... T> Index LastWith(T*... columns) const {
        Index i = from - 1;
        while (i >= 0 && !Has(columns[i]...)) --i;
        return i;
    }
    double LastValue(const double* column, double none = kNoValue) const {
        const Index i = LastWith(column);
        return i < 0 ? none : column[i];
    }

    // For formulas whose earlier outputs depend on later inputs: moves `from` back and empties the outputs from there on.
    void Redo(Index earlier) {
        for (Column& column : outputs) std::fill(column.begin() + earlier, column.begin() + from, kNoValue);
        from = earlier;
    }
};
