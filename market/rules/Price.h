// One price line of the market: a sum of waves of every length from seconds to decades, the same whenever it is asked.
#pragma once
#include "market/rules/Draws.h"
#include "market/rules/Exchange.h"

#include <functional>

struct PriceRule {
    Draws own, common; // of the symbol, and shared by all symbols
    const Exchange* exchange = nullptr;
    int64_t base = 0; // in units
    int speed = 0;    // how widely the price swings
    bool news = true; // steps by news of its own
    int splitDay = 0; // before it prices are doubled
};

// Looks for the highest or the lowest of something that follows a price line.
struct PeakSearch {
    int sign;                                    // 1: highest, -1: lowest
    int from, to;                                // seconds of the local day, from <= second < to
    std::function<bool(int64_t price)> matters;  // whether a line that gets so far could beat what has been found
    std::function<void(int from, int to)> visit; // may reach a little beyond those seconds
};

// The price line on one day. Asking for rising seconds is quick; any order is right.
class PriceDay {
public:
    PriceDay(const PriceRule& rule, int day);

    int64_t At(int second);                      // of the local day
    void Search(const PeakSearch& search) const; // visits the few seconds in which the line may get far enough to matter
    int64_t Unrest() const { return m_unrest; }
    int64_t MarketDay() const { return m_marketDay; }
    bool IsNewsDay() const { return m_newsDay; }

private:
    static constexpr int kFirst = 3, kLast = 15; // waves within a day: 2^3 to 2^15 steps of the market clock

    int64_t ClockAt(int second) const;
    int SecondAt(int64_t clock) const; // the first that has reached it
    int64_t HeightOf(int wave, int64_t clock) const;
    int64_t PriceOfWaves(int64_t sum) const;
    struct Searcher;
    int64_t SlowWaves(int64_t marketDay) const;
    int64_t Noise(int kind, int64_t n) const;
    uint64_t StreamOf(int kind) const;
    int64_t UnrestOf(int64_t marketDay) const;

    PriceRule m_rule;
    int64_t m_marketDay;
    int64_t m_unrest = 0;
    int64_t m_start = 0, m_change = 0; // the slow waves at the day's beginning, and by how much they move until the next
    int64_t m_step = 0;                // of the news
    int64_t m_clock = -1;              // what m_height was worked out for
    int64_t m_height[kLast + 1] = {};
    uint64_t m_stream[kLast + 1]; // where the noise of each wave comes from
    bool m_weekend, m_newsDay = false;
    bool m_doubled;
};

constexpr int kActivity[8] = {5, 3, 3, 2, 2, 2, 3, 4}; // of the eighths of a session: busy at both ends
