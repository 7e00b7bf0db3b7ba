#include "market/rules/Price.h"

#include "platform/core/include/Calendar.h"

#include <algorithm>
#include <bit>

static constexpr int64_t Amplitude(int j) { return j & 1 ? int64_t(181) << (j - 1) / 2 : int64_t(128) << j / 2; }

static constexpr int64_t kWidestBell = 131070;

// About normally distributed around 0.
static constexpr int64_t Bell(uint64_t r) {
    return int64_t((r & 0xFFFF) + (r >> 16 & 0xFFFF) + (r >> 32 & 0xFFFF) + (r >> 48)) - kWidestBell;
}

PriceDay::PriceDay(const PriceRule& rule, int day) : m_rule(rule), m_doubled(day < rule.splitDay) {
    const int64_t week = FloorDiv(day + 3, 7), weekday = FloorMod(day + 3, 7);
    m_weekend = weekday > 4;
    m_marketDay = week * 5 + std::min<int64_t>(weekday, 5);
    m_unrest = UnrestOf(m_marketDay);
    m_start = SlowWaves(m_marketDay);
    m_change = SlowWaves(m_marketDay + 1) - m_start;

    for (int j = kFirst; j <= kLast; ++j) m_stream[j] = StreamOf(40 + j);

    // News steps the price up or down on one day in 64, and the step wears off over all of them.
    const int64_t n = FloorDiv(m_marketDay, 64), f = m_marketDay - n * 64;
    const int64_t newsDay = int64_t(rule.own(8, uint64_t(n)) % 63);
    m_newsDay = f == newsDay + 1;
    if (rule.news) {
        const int64_t step = FloorDiv(rule.speed * Noise(8, n), 32);
        m_step = (f > newsDay ? step : 0) - FloorDiv(step * f, 64);
    }
}

int64_t PriceDay::UnrestOf(int64_t marketDay) const { return 3 + int64_t(m_rule.common(7, uint64_t(FloorDiv(marketDay, 16))) % 4); }

// Every other stream is shared, so symbols move together.
int64_t PriceDay::Noise(int kind, int64_t n) const { return Bell(Mix(StreamOf(kind) + uint64_t(n))); }
uint64_t PriceDay::StreamOf(int kind) const { return (kind & 1 ? m_rule.common : m_rule.own).Stream(uint64_t(kind)); }

int64_t PriceDay::SlowWaves(int64_t marketDay) const {
    int64_t sum = 0;
    const int64_t unrest = UnrestOf(marketDay);
    for (int j = 16; j <= 26; ++j) {
        const int64_t q = int64_t(1) << (j - 15), n = marketDay >> (j - 15), f = marketDay & (q - 1);
        sum += ((j <= 19 ? unrest : 5) * Noise(40 + j, n) * Amplitude(j) * std::min(f, q - f)) >> (j - 15);
    }
    return sum;
}

// The market clock has 32768 steps a day, most of them in the session, and runs faster when more is traded.
int64_t PriceDay::ClockAt(int second) const {
    if (m_weekend) return 0;
    const uint32_t open = uint32_t(m_rule.exchange->open), close = uint32_t(m_rule.exchange->close), x = uint32_t(second);
    if (m_rule.exchange->IsRoundTheClock()) return 32768 * int64_t(second) / kSecondsPerDay;
    if (x < open) return 6144 * x / open;
    if (x >= close) return 30720 + 2048 * (x - close) / (kSecondsPerDay - close);
    static constexpr uint32_t kBefore[8] = {0, 5, 8, 11, 13, 15, 17, 20};
    const uint32_t length = close - open, eighths = 8 * (x - open), i = eighths / length;
    return 6144 + 1024 * kBefore[i] + 1024 * uint32_t(kActivity[i]) * (eighths - i * length) / length;
}

int PriceDay::SecondAt(int64_t clock) const {
    int low = 0, high = kSecondsPerDay;
    while (low < high) {
        const int middle = (low + high) / 2;
        if (ClockAt(middle) < clock)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

int64_t PriceDay::HeightOf(int wave, int64_t clock) const {
    return m_unrest * Bell(Mix(m_stream[wave] + uint64_t((32768 * m_marketDay + clock) >> wave))) * Amplitude(wave);
}

int64_t PriceDay::At(int second) {
    const int64_t clock = ClockAt(second);
    if (clock != m_clock) {
        const int renew = m_clock < 0 ? kLast : std::min<int>(kLast, std::bit_width(uint64_t(clock ^ m_clock)) - 1);
        for (int j = kFirst; j <= renew; ++j) m_height[j] = HeightOf(j, clock);
        m_clock = clock;
    }
    int64_t sum = m_start + ((m_change * clock) >> 15);
    for (int j = kFirst; j <= kLast; ++j) {
        const int64_t q = int64_t(1) << j, f = clock & (q - 1);
        sum += (m_height[j] * std::min(f, q - f)) >> j;
    }
    return PriceOfWaves(sum);
}

// A smooth stand-in for the exponential function, in whole numbers so that every machine agrees.
int64_t PriceDay::PriceOfWaves(int64_t sum) const {
    constexpr int64_t q = int64_t(1) << 18;
    const int64_t x = ((m_rule.speed * sum) >> 23) + m_step, even = 12 * q * q + x * x, odd = 6 * q * x;
    const int64_t price = m_rule.base * (even + odd) / (even - odd);
    return m_doubled ? 2 * price : price;
}

struct PriceDay::Searcher {
    const PriceDay& line;
    const PeakSearch& search;
    int64_t firstClock, lastClock;

    // Over one length of `wave`, all longer waves add up to a straight line from `left` to `right`. This wave and the shorter ones lead
    // away from it by half their heights at most, so a stretch that doesn't matter even then is passed over, and any other is halved.
    void Stretch(int wave, int64_t clock, int64_t left, int64_t right) const {
        constexpr int64_t kRounding = 64;
        const int64_t length = int64_t(1) << wave;
        if (clock > lastClock || clock + length <= firstClock) return;
        // Each amplitude is 0.71 of the next, so their halves add up to less than 7/4 of this difference.
        const int64_t reach = line.m_unrest * kWidestBell * (Amplitude(wave) - Amplitude(kFirst - 1)) * 7 / 4 + kRounding;
        const bool leftFirst = search.sign * left > search.sign * right; // what is found early spares the rest
        if (!search.matters(line.PriceOfWaves((leftFirst ? left : right) + search.sign * reach))) return;
        if (wave < kFirst) return search.visit(line.SecondAt(clock), line.SecondAt(clock + length));
        const int64_t middle = (left + right + line.HeightOf(wave, clock)) / 2;
        if (leftFirst) Stretch(wave - 1, clock, left, middle);
        Stretch(wave - 1, clock + length / 2, middle, right);
        if (!leftFirst) Stretch(wave - 1, clock, left, middle);
    }
};

void PriceDay::Search(const PeakSearch& search) const {
    Searcher{*this, search, ClockAt(search.from), ClockAt(search.to - 1)}.Stretch(kLast, 0, m_start, m_start + m_change);
}
