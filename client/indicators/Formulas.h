// Steps and whole columns that several indicators compute.
#pragma once
#include "client/indicators/Pass.h"

class ExponentialAverage {
public:
    static Index ValuesToSettle(Index length) { return 5 * length; } // until nothing that shows is left of the one that started it
    // Without a value to go on from, the first one that is added starts it.
    ExponentialAverage(Index length, double last) : m_weight(2 / double(length + 1)), m_average(last), m_started(!std::isnan(last)) {}
    double Add(double value) {
        if (m_started) [[likely]]
            return m_average = m_average + (value - m_average) * m_weight;
        m_started = true;
        return m_average = value;
    }

private:
    const double m_weight;
    double m_average;
    bool m_started; // a test of the average itself would lengthen the chain of steps that wait for each other
};

// The first `length` values are summed up, then each one takes the place of an average share of the sum.
class WilderSum {
public:
    static Index ValuesToSettle(Index length) { return 12 * length; } // its share is half that of an exponential average
    explicit WilderSum(Index length) : m_length(length), m_kept(1 - 1 / double(length)) {}
    void Resume(double sum) {
        m_sum = sum;
        m_count = m_length;
    }
    double Add(double value) { return m_sum = (m_count++ < m_length ? m_sum : m_sum * m_kept) + value; }
    bool IsFull() const { return m_count >= m_length; }

private:
    const Index m_length;
    const double m_kept;
    Index m_count = 0;
    double m_sum = 0;
};

// A bar's range, widened to the close before it.
struct TrueRange {
    TrueRange(double barHigh, double barLow, double closeBefore)
        : high(std::max(barHigh, closeBefore)), low(std::min(barLow, closeBefore)) {}
    double Size() const { return high - low; }
    double high, low;
};

// The values of a column one after another, without its gaps; it follows a walk at some distance.
class Trail {
public:
    Trail(const double* column, Index start) : m_next(column + start) {}
    double Next() {
        while (!Has(*m_next)) ++m_next;
        return *m_next++;
    }

private:
    const double* m_next;
};

void SimpleAverages(const Pass& pass, const double* values, Index length, double* out);
void ExponentialAverages(const Pass& pass, const double* values, Index length, double* out);
void AverageTrueRanges(const Pass& pass, const double* high, const double* low, const double* close, Index length, double* out);
void OnBalanceVolumes(const Pass& pass, const double* close, const double* volume, double* out);
