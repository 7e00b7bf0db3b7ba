#include "client/bench/IndicatorTwins.h"

#include "outside/jurik/jurik.h"
#include "platform/core/include/Process.h"

#include <bit>

namespace twins {
namespace {

using std::max, std::min;

int Size(const Bars& b) { return int(b.close.size()); }
Outputs Make(const Bars& b, size_t count) {
    Outputs out(count);
    for (Series& series : out) series.resize(b.close.size());
    return out;
}

// The places of the values that may still become the window's extreme.
template <class Beyond> class Queue {
public:
    Queue(const Series& values, int n) : m_values(values.data()), m_places(std::bit_ceil(size_t(n) + 1)), m_mask(m_places.size() - 1) {}
    [[gnu::always_inline]] double Add(int i, int oldest) {
        while (m_end > m_begin && !Beyond()(m_values[m_places[(m_end - 1) & m_mask]], m_values[i])) --m_end;
        m_places[m_end++ & m_mask] = i;
        while (m_places[m_begin & m_mask] < oldest) ++m_begin;
        return m_values[m_places[m_begin & m_mask]];
    }

private:
    const double* m_values;
    std::vector<int> m_places;
    size_t m_mask, m_begin = 0, m_end = 0;
};
using Highs = Queue<std::greater<>>;
using Lows = Queue<std::less<>>;

double Range(const Bars& b, int i) { return max(b.high[i], b.close[i - 1]) - min(b.low[i], b.close[i - 1]); }
double Leaving(const Series& values, int i, int n) { return i >= n ? values[i - n] : 0; }

template <class Distance> Outputs Convergence(const Bars& b, int n, Distance distance) {
    Outputs out = Make(b, 5);
    const double weight = 2.0 / (n + 1);
    double fast = b.close[0], slow = fast, signal = 0;
    for (int i = 0; i < Size(b); ++i) {
        out[0][i] = fast += (b.close[i] - fast) * (2.0 / 13);
        out[1][i] = slow += (b.close[i] - slow) * weight;
        const double line = out[2][i] = distance(fast, slow);
        out[3][i] = signal += (line - signal) * 0.2;
        out[4][i] = line - signal;
    }
    return out;
}

Outputs StochasticOf(const Bars& b, const Series& high, const Series& low, const Series& close, int n) {
    Outputs out = Make(b, 3);
    Highs highs(high, n);
    Lows lows(low, n);
    double k = 0, d = 0;
    for (int i = 0; i < Size(b); ++i) {
        const double top = highs.Add(i, i - n + 1), bottom = lows.Add(i, i - n + 1);
        out[0][i] = top == bottom ? 100 : (close[i] - bottom) / (top - bottom) * 100;
        out[1][i] = (k += out[0][i] - Leaving(out[0], i, 3)) * (1.0 / 3);
        out[2][i] = (d += out[1][i] - Leaving(out[1], i, 3)) * (1.0 / 3);
    }
    return out;
}

template <class Function, class Call> Outputs OfModule(const Bars& b, const char* name, size_t count, Call call) {
    static void* const module = LoadModule(kJurikModule);
    const auto function = reinterpret_cast<Function*>(FindSymbol(module, name));
    Outputs out = Make(b, count);
    int handle = 0;
    for (int i = 0; i < Size(b); ++i) call(function, out, i, 0, &handle);
    call(function, out, 0, 1, &handle);
    return out;
}

} // namespace

Outputs Average(const Bars& b, int n) {
    Outputs out = Make(b, 1);
    const double share = 1.0 / n;
    double sum = 0;
    for (int i = 0; i < Size(b); ++i) out[0][i] = (sum += b.close[i] - Leaving(b.close, i, n)) * share;
    return out;
}

Outputs Exponential(const Bars& b, int n) {
    Outputs out = Make(b, 1);
    const double weight = 2.0 / (n + 1);
    double average = b.close[0];
    for (int i = 0; i < Size(b); ++i) out[0][i] = average += (b.close[i] - average) * weight;
    return out;
}

Outputs Adaptive(const Bars& b, int n) {
    Outputs out = Make(b, 1);
    double way = 0, average = b.close[0];
    for (int i = 1; i < Size(b); ++i) {
        way += std::abs(b.close[i] - b.close[i - 1]) - (i >= n ? std::abs(b.close[i - n + 1] - b.close[i - n]) : 0);
        if (i < n - 1) continue;
        const double speed = 2.0 / 31 + (2.0 / 3 - 2.0 / 31) * (way > 0 ? (b.close[i] - b.close[i - n + 1]) / way : 0);
        out[0][i] = average += (b.close[i] - average) * (speed * speed);
    }
    return out;
}

Outputs Bollinger(const Bars& b, int n) {
    Outputs out = Make(b, 3);
    const double share = 1.0 / n, factor = 2 / std::sqrt(n - 1);
    double sum = 0, squares = 0;
    for (int i = 0; i < Size(b); ++i) {
        const double value = b.close[i], old = Leaving(b.close, i, n), mean = (sum += value - old) * share;
        const double distance = std::sqrt(max((squares += value * value - old * old) - sum * mean, 0.0)) * factor;
        out[0][i] = mean, out[1][i] = mean + distance, out[2][i] = mean - distance;
    }
    return out;
}

Outputs Keltner(const Bars& b, int n) {
    Outputs out = Make(b, 3);
    const double share = 1.0 / n, weight = 2.0 / (n + 1);
    double sum = b.close[0], range = Range(b, 1);
    for (int i = 1; i < Size(b); ++i) {
        const double mean = (sum += b.close[i] - Leaving(b.close, i, n)) * share, distance = 2 * (range += (Range(b, i) - range) * weight);
        out[0][i] = mean, out[1][i] = mean + distance, out[2][i] = mean - distance;
    }
    return out;
}

Outputs PriceRange(const Bars& b, int n) {
    Outputs out = Make(b, 3);
    Highs highs(b.high, n);
    Lows lows(b.low, n);
    for (int i = 0; i < Size(b); ++i) out[0][i] = ((out[1][i] = highs.Add(i, i - n + 1)) + (out[2][i] = lows.Add(i, i - n + 1))) / 2;
    return out;
}

Outputs FloatChannel(const Bars& b, int n) {
    Outputs out = Make(b, 8);
    for (const int first : {0, 4}) {
        const double target = (first ? 10 : n) * kSharesPerPercent;
        Highs highs(b.high, 1000);
        Lows lows(b.low, 1000);
        double volume = 0;
        for (int i = 0, oldest = 0; i < Size(b); ++i) {
            for (volume += b.volume[i]; volume - b.volume[oldest] >= target;) volume -= b.volume[oldest++];
            out[first + 1][i] = ((out[first][i] = highs.Add(i, oldest)) + (out[first + 2][i] = lows.Add(i, oldest))) / 2;
            out[first + 3][i] = i - oldest + 1;
        }
    }
    return out;
}

Outputs TrueRange(const Bars& b, int n) {
    Outputs out = Make(b, 1);
    const double weight = 2.0 / (n + 1);
    double average = Range(b, 1);
    for (int i = 1; i < Size(b); ++i) out[0][i] = average += (Range(b, i) - average) * weight;
    return out;
}

Outputs Directional(const Bars& b, int n) {
    Outputs out = Make(b, 4);
    const double kept = 1 - 1.0 / n;
    double total = 0, plus = 0, minus = 0, adx = 0;
    for (int i = 1; i < Size(b); ++i) {
        const double up = max(b.high[i] - b.high[i - 1], 0.0), down = max(b.low[i - 1] - b.low[i], 0.0);
        const double percent = 100 / (out[3][i] = total = total * kept + Range(b, i));
        out[1][i] = (plus = plus * kept + up * (up >= down)) * percent;
        out[2][i] = (minus = minus * kept + down * (up < down)) * percent;
        out[0][i] = adx = adx * (13.0 / 14) + (plus + minus > 0 ? std::abs(plus - minus) / (plus + minus) * (100.0 / 14) : 0);
    }
    return out;
}

Outputs Choppiness(const Bars& b, int n) {
    Outputs out = Make(b, 4);
    Highs highs(out[1], n);
    Lows lows(out[2], n);
    const double scale = 100 / std::log(n);
    double sum = 0;
    for (int i = 1; i < Size(b); ++i) {
        out[0][i] = (out[1][i] = max(b.high[i], b.close[i - 1])) - (out[2][i] = min(b.low[i], b.close[i - 1]));
        out[3][i] = std::log((sum += out[0][i] - Leaving(out[0], i, n)) / (highs.Add(i, i - n + 1) - lows.Add(i, i - n + 1))) * scale;
    }
    return out;
}

Outputs Volatility(const Bars& b, int) {
    Outputs out = Make(b, 1);
    Highs highs(b.high, 15), tops(b.close, 15);
    Lows lows(b.low, 15), bottoms(b.close, 15);
    for (int i = 0; i < Size(b); ++i) {
        const double ratio = highs.Add(i, i - 14) * tops.Add(i, i - 14) / (lows.Add(i, i - 14) * bottoms.Add(i, i - 14));
        out[0][i] = std::clamp(std::log(ratio) * 0.3 * std::sqrt(253.0 / 15), 0.0, 2.99);
    }
    return out;
}

Outputs ChannelIndex(const Bars& b, int n) {
    Outputs out = Average(b, n);
    out.emplace_back(b.close.size());
    for (int i = n - 1; i < Size(b); ++i) {
        double deviation = 0;
        for (int k = i - n + 1; k <= i; ++k) deviation += std::abs(b.close[k] - out[0][i]);
        out[1][i] = (b.close[i] - out[0][i]) * n / (deviation * 0.015);
    }
    return out;
}

Outputs Macd(const Bars& b, int n) { return Convergence(b, n, std::minus<>()); }

Outputs Ppo(const Bars& b, int n) {
    return Convergence(b, n, [](double fast, double slow) { return (fast - slow) / slow * 100; });
}

Outputs Momentum(const Bars& b, int n) {
    Outputs out = Make(b, 1);
    for (int i = n; i < Size(b); ++i) out[0][i] = b.close[i] - b.close[i - n];
    return out;
}

Outputs Rsi(const Bars& b, int n) {
    Outputs out = Make(b, 3);
    const double half = 0.5 / n, kept = 1 - 1.0 / n;
    double gain = 0, loss = 0;
    for (int i = 1; i < Size(b); ++i) {
        const double change = (b.close[i] - b.close[i - 1]) * half;
        out[1][i] = gain = gain * kept + (std::abs(change) + change);
        out[2][i] = loss = loss * kept + (std::abs(change) - change);
        out[0][i] = gain + loss > 0 ? gain / (gain + loss) * 100 : 50;
    }
    return out;
}

Outputs Stochastic(const Bars& b, int n) { return StochasticOf(b, b.high, b.low, b.close, n); }

Outputs StochasticRsi(const Bars& b, int n) {
    const Outputs rsi = Rsi(b, 14);
    return StochasticOf(b, rsi[0], rsi[0], rsi[0], n);
}

Outputs Tsv(const Bars& b, int n) {
    const Outputs balance = OnBalance(b, 0);
    return StochasticOf(b, balance[0], balance[0], balance[0], n);
}

Outputs Williams(const Bars& b, int n) {
    Outputs out = Make(b, 4);
    Highs highs(b.high, n);
    Lows lows(b.low, n);
    double sum = 0;
    for (int i = 0; i < Size(b); ++i) {
        const double top = highs.Add(i, i - n + 1);
        out[0][i] = (b.close[i] - top) / (top - lows.Add(i, i - n + 1)) * 100;
        const double line = out[1][i] = (sum += out[0][i] - Leaving(out[0], i, 3)) * (1.0 / 3);
        out[2][i] = max(line + 20, 0.0), out[3][i] = min(line + 80, 0.0);
    }
    return out;
}

Outputs OnBalance(const Bars& b, int) {
    Outputs out = Make(b, 1);
    double total = 0;
    for (int i = 1; i < Size(b); ++i) out[0][i] = total += b.volume[i] * ((b.close[i] > b.close[i - 1]) - (b.close[i] < b.close[i - 1]));
    return out;
}

Outputs Accumulation(const Bars& b, int) {
    Outputs out = Make(b, 1);
    double total = 0;
    for (int i = 1; i < Size(b); ++i) {
        const double range = b.high[i] - b.low[i];
        out[0][i] = total = double(int64_t(total + (range > 0 ? b.volume[i] * (b.close[i] - b.open[i]) / range : 0)));
    }
    return out;
}

Outputs MoneyFlow(const Bars& b, int n) {
    Outputs out = Make(b, 3);
    const auto rise = [&](int i) { return i > 0 ? b.volume[i] * (b.typical[i] >= b.typical[i - 1]) : 0; };
    const double share = 1.0 / n;
    double up = 0, all = 0;
    for (int i = 0; i < Size(b); ++i) {
        up += rise(i) - rise(i - n), all += b.volume[i] - Leaving(b.volume, i, n);
        out[0][i] = up / all * 100, out[1][i] = up * share, out[2][i] = (all - up) * share;
    }
    return out;
}

Outputs DayVolume(const Bars& b, int) {
    Outputs out = Make(b, 1);
    double total = 0;
    for (int i = 0; i < Size(b); ++i) out[0][i] = total = (i > 0 && b.day[i] == b.day[i - 1] ? total : 0) + b.volume[i];
    return out;
}

Outputs DayAverage(const Bars& b, int) {
    Outputs out = Make(b, 1);
    double money = 0, shares = 0;
    for (int i = 0; i < Size(b); ++i) {
        if (i > 0 && b.day[i] != b.day[i - 1]) money = shares = 0;
        out[0][i] = (money += b.typical[i] * b.volume[i]) / (shares += b.volume[i]);
    }
    return out;
}

Outputs Jma(const Bars& b, int n) {
    return OfModule<decltype(JMAUT)>(
        b, "JMAUT", 1, [&](auto jma, Outputs& out, int i, int end, int* handle) { jma(b.close[i], n, 0, &out[0][i], end, handle, 0); });
}

Outputs Velocity(const Bars& b, int n) {
    return OfModule<decltype(VELUT)>(
        b, "VELUT", 1, [&](auto vel, Outputs& out, int i, int end, int* handle) { vel(b.close[i], n, &out[0][i], end, handle, 0); });
}

Outputs Dmx(const Bars& b, int n) {
    return OfModule<decltype(DMXUT)>(b, "DMXUT", 3, [&](auto dmx, Outputs& out, int i, int end, int* handle) {
        dmx(b.high[i], b.low[i], b.close[i], &out[0][i], &out[1][i], &out[2][i], n, end, handle, 0);
    });
}

Outputs ZigZag(const Bars& b, int n) {
    Outputs out = Make(b, 2);
    Highs highs(b.high, 2 * n);
    Lows lows(b.low, 2 * n);
    for (int i = 0; i < Size(b); ++i) {
        const int middle = max(i - n + 1, 0);
        if (highs.Add(i, middle - n + 1) == b.high[middle]) out[0][middle] = b.high[middle];
        if (lows.Add(i, middle - n + 1) == b.low[middle]) out[1][middle] = b.low[middle];
    }
    return out;
}

Outputs Sar(const Bars& b, int) { // with a zone of two bars
    Outputs out = Make(b, 12);
    double side = 1, line = b.close[0], speed = 0.02, start = line, best = line, closed = 0, basis = line; // prices times the side
    for (int i = 1; i < Size(b); ++i) {
        const double top = max(b.high[i], b.high[i - 1]), bottom = min(b.low[i], b.low[i - 1]), reached = side > 0 ? b.high[i] : -b.low[i];
        const double profit = side * (b.close[i] - basis);
        line = max(min(line + speed * ((side > 0 ? b.high[i - 1] : -b.low[i - 1]) - line), side > 0 ? bottom : -top), line);
        const bool reverses = side * b.close[i] < line;
        if (reverses)
            start = line = -max(reached, best), side = -side, best = side > 0 ? b.high[i] : -b.low[i], speed = 0.02, closed += profit,
            basis = b.close[i];
        else if (reached > best)
            best = reached, speed = min(speed + 0.02, 0.2);
        out[0][i] = side * line, out[1][i] = side * speed, out[2][i] = side * start, out[3][i] = side * best, out[4][i] = top,
        out[5][i] = bottom;
        out[6][i] = closed, out[(side > 0) != reverses ? 7 : 8][i] = profit, out[9][i] = reverses ? closed : closed + profit,
        out[10][i] = basis;
        out[11][i] = (side > 0 ? 2 : 3) + (reverses ? 0 : 2);
    }
    return out;
}

Outputs Pivots(const Bars& b, int) {
    Outputs out = Make(b, 34);
    double pivot = 0, o = 0, h = 0, l = 0, c = 0;
    for (int begin = 0, end; begin < Size(b); begin = end) {
        double high = b.high[begin], low = b.low[begin];
        for (end = begin; end < Size(b) && b.day[end] == b.day[begin]; ++end) high = max(high, b.high[end]), low = min(low, b.low[end]);
        const double p = (h + l + c) / 3, r[] = {p, 2 * p - l, p + h - l, 2 * p + h - 2 * l, p + 2 * (h - l)},
                     s[] = {p, 2 * p - h, p - h + l, 2 * p - 2 * h + l, p - 2 * (h - l)};
        auto next = out.begin();
        const auto fill = [&](double value) { std::fill_n(next++->begin() + begin, end - begin, value); };
        for (const double value : {p, b.open[begin], high, low, b.close[end - 1], pivot, o, h, l, c}) fill(value);
        for (int k = 0; k < 4; ++k) fill((r[k] + r[k + 1]) / 2), fill(r[k + 1]), fill((s[k] + s[k + 1]) / 2), fill(s[k + 1]);
        for (int i = begin; i < end; ++i) out[32][i] = i - begin, out[33][i] = end - i;
        pivot = p, o = b.open[begin], h = high, l = low, c = b.close[end - 1];
    }
    return out;
}

} // namespace twins
