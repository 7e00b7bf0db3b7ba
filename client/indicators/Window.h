// The sum, spread, high or low of the newest values of a series, in constant time for each value.
//
// Nothing is ever subtracted, so no error outlives the values that caused it. The window has an older part, for which the summary from
// each value to the part's end is stored, and a newer part with one running summary. When the older part is used up, the newer one becomes
// it. Sums are taken of the distances from the older part's last value, the origin, which lies in the window: equal values thus give
// exactly their own mean and no spread at all.
#pragma once
#include "client/indicators/Pass.h"

#include <memory>

// A Summary is neutral as it is made, is made of one value by Of, and joins another by +.
template <class Summary> class Window {
public:
    Window(const Pass& pass, Index length)
        : m_length(length), m_newer(new double[size_t(std::min(length, pass.size) + 1)]),
          m_older(new Summary[size_t(std::min(length, pass.size) + 1)]) {}

    // Takes the values of a column that a window at `pass.from` needs from before.
    [[gnu::always_inline]] void Resume(const Pass& pass, const double* column) {
        for (Index i = pass.Rewind(m_length - 1, column); i < pass.from; ++i)
            if (Has(column[i])) Add(column[i]);
    }
    [[gnu::always_inline]] void Add(double value) { // the oldest one leaves a full window
        if (IsFull()) --m_olderCount;
        Append(value);
    }
    [[gnu::always_inline]] void Replace(double value) { // Add, for a window that is known to be full
        --m_olderCount;
        Append(value);
    }
    [[gnu::always_inline]] void DropOldest() { // one value must stay
        if (--m_olderCount == 0) Turn();
    }
    Index Count() const { return m_olderCount + m_newerCount; }
    bool IsFull() const { return Count() == m_length; }

protected:
    Summary Whole() const { return m_older[size_t(m_olderCount - 1)] + m_newerSummary; }
    double Origin() const { return m_origin; }

private:
    [[gnu::always_inline]] void Append(double value) {
        m_newer[size_t(m_newerCount++)] = value;
        m_newerSummary = m_newerSummary + Summary::Of(value, m_origin);
        if (m_olderCount == 0) Turn();
    }
    [[gnu::always_inline]] void Turn() {
        m_origin = m_newer[size_t(m_newerCount - 1)];
        Summary summary;
        for (Index i = 0; i < m_newerCount; ++i)
            m_older[size_t(i)] = summary = summary + Summary::Of(m_newer[size_t(m_newerCount - 1 - i)], m_origin);
        m_olderCount = m_newerCount;
        m_newerCount = 0;
        m_newerSummary = {};
    }

    const Index m_length;
    const std::unique_ptr<double[]> m_newer;
    const std::unique_ptr<Summary[]> m_older; // the oldest value's summary is the last
    Index m_newerCount = 0, m_olderCount = 0;
    Summary m_newerSummary;
    double m_origin = 0;
};

namespace summaries {

struct Sum {
    double sum = 0;
    static Sum Of(double value, double origin) { return {value - origin}; }
    Sum operator+(Sum other) const { return {sum + other.sum}; }
};
struct Moments {
    double sum = 0, squares = 0;
    static Moments Of(double value, double origin) { return {value - origin, (value - origin) * (value - origin)}; }
    Moments operator+(Moments other) const { return {sum + other.sum, squares + other.squares}; }
};
struct High {
    double value = -HUGE_VAL;
    static High Of(double value, double) { return {value}; }
    High operator+(High other) const { return {value > other.value ? value : other.value}; }
};
struct Low {
    double value = HUGE_VAL;
    static Low Of(double value, double) { return {value}; }
    Low operator+(Low other) const { return {value < other.value ? value : other.value}; }
};

} // namespace summaries

class WindowSum : public Window<summaries::Sum> {
public:
    WindowSum(const Pass& pass, Index length) : Window(pass, length), m_share(1 / double(length)) {}
    double Sum() const { return Origin() * double(Count()) + Whole().sum; }
    double FullMean() const { return Origin() + Whole().sum * m_share; }
    double Mean() const { return IsFull() ? FullMean() : Sum() * m_share; } // what is missing counts as 0

private:
    const double m_share;
};

class WindowSpread : public Window<summaries::Moments> { // answers only when it is full
public:
    WindowSpread(const Pass& pass, Index length) : Window(pass, length), m_share(1 / double(length)) {}
    double Mean() const { return Origin() + Whole().sum * m_share; }
    double SquaredDistances() const { return std::max(Whole().squares - Whole().sum * Whole().sum * m_share, 0.0); } // from the mean

private:
    const double m_share;
};

// The highest high and the lowest low. What is no value takes its place in the window and counts for nothing.
class WindowRange {
public:
    WindowRange(const Pass& pass, Index length) : m_highs(pass, length), m_lows(pass, length) {}

    [[gnu::always_inline]] void Add(double high, double low) {
        m_highs.Add(std::isnan(high) ? -HUGE_VAL : high);
        m_lows.Add(std::isnan(low) ? HUGE_VAL : low);
    }
    [[gnu::always_inline]] void DropOldest() {
        m_highs.DropOldest();
        m_lows.DropOldest();
    }
    Index Count() const { return m_highs.Count(); }
    bool IsFull() const { return m_highs.IsFull(); }
    double High() const { return m_highs.Whole().value; }
    double Low() const { return m_lows.Whole().value; }

private:
    template <class Summary> struct Side : Window<Summary> {
        using Window<Summary>::Window;
        using Window<Summary>::Whole;
    };
    Side<summaries::High> m_highs;
    Side<summaries::Low> m_lows;
};
