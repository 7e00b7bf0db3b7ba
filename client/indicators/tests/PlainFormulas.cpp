#include "client/indicators/tests/PlainFormulas.h"

#include <numeric>

namespace plain {
namespace {

using std::isnan, std::max, std::min;

int Size(const Series& values) { return int(values.size()); }
Series Empty(const Series& like) { return Series(like.size(), NAN); }
double At(const Series& values, int i) { return i >= 0 && i < Size(values) ? values[i] : NAN; }
double Sum(const Series& values) { return std::accumulate(values.begin(), values.end(), 0.0); }
double Cents(double price) { return std::round(price * 100) / 100; } // the bars are in whole cents
bool Same(double a, double b) { return std::abs(a - b) <= 1e-12 * std::abs(a); }

Series Newest(const Series& values, int i, int count) { // at most so many values from record i back
    Series found;
    for (; i >= 0 && Size(found) < count; --i)
        if (!isnan(values[i])) found.push_back(values[i]);
    return found;
}
template <class F> Series Each(const Series& like, F value) {
    Series out;
    for (int i = 0; i < Size(like); ++i) out.push_back(value(i));
    return out;
}
template <class F> Series OfFullWindows(const Series& values, int length, F value) {
    return Each(values, [&](int i) {
        const Series window = Newest(values, i, length);
        return isnan(values[i]) || Size(window) < length ? NAN : value(window);
    });
}
Series Highest(const Series& values, int length) { return OfFullWindows(values, length, std::ranges::max); }
Series Lowest(const Series& values, int length) { return OfFullWindows(values, length, std::ranges::min); }
Series Smoothed(const Series& values, int length) { // with the full divisor from the start
    return Each(values, [&](int i) { return values[i] * 0 + Sum(Newest(values, i, length)) / length; });
}
int BarBefore(const Bars& b, int i) { // whatever lies between them; -1 for none
    do --i;
    while (i >= 0 && isnan(b.high[i] + b.low[i] + b.close[i]));
    return i;
}
Series TrueHighs(const Bars& b) {
    return Each(b.close, [&](int i) {
        const double before = At(b.close, BarBefore(b, i));
        return max(b.high[i], before) + 0 * (b.low[i] + b.close[i] + before);
    });
}
Series TrueLows(const Bars& b) {
    return Each(b.close, [&](int i) {
        const double before = At(b.close, BarBefore(b, i));
        return min(b.low[i], before) + 0 * (b.high[i] + b.close[i] + before);
    });
}
Series Plus(const Series& a, double factor, const Series& b) {
    return Each(a, [&](int i) { return a[i] + factor * b[i]; });
}
Series TrueRanges(const Bars& b) { return Plus(TrueHighs(b), -1, TrueLows(b)); }

struct Table { // fields that are written record by record
    const Series& like;
    Fields fields;
    double& operator()(const std::string& name, int i) { return fields.try_emplace(name, like.size(), NAN).first->second[i]; }
};

} // namespace

Series Average(const Series& values, int length) {
    return OfFullWindows(values, length, [&](const Series& window) { return Sum(window) / length; });
}

Series Exponential(const Series& values, int length) {
    double e = NAN;
    return Each(values, [&](int i) { return isnan(values[i]) ? NAN : e = isnan(e) ? values[i] : e + (values[i] - e) * 2 / (length + 1); });
}

Series Adaptive(const Series& values, int length, int fast, int slow) {
    Series out = Empty(values);
    for (int i = 0; i < Size(values); ++i) {
        const Series w = Newest(values, i, length);
        if (Size(w) < length) continue;
        int second = i;
        for (int found = 0; isnan(values[second]) || ++found < 2;) --second;
        double way = 0;
        for (int j = 0; j + 1 < length; ++j) way += std::abs(w[j] - w[j + 1]);
        const double before = isnan(out[second]) ? w[1] : out[second], efficiency = way == 0 ? 0 : (w[0] - w.back()) / way;
        out[i] = before + (w[0] - before) * std::pow(2.0 / (slow + 1) + (2.0 / (fast + 1) - 2.0 / (slow + 1)) * efficiency, 2);
    }
    return out;
}

Series AverageTrueRange(const Bars& bars, int length) { return Exponential(TrueRanges(bars), length); }

Series Momentum(const Series& values, int length, int kind) {
    return OfFullWindows(values, length + 1, [&](const Series& w) {
        const double v = w[0], p = w.back();
        return kind == 0 ? v - p : p == 0 ? NAN : kind == 1 ? (v - p) / std::abs(p) * 100 : v / p * 100;
    });
}

Series Volatility(const Bars& b) {
    return Each(b.close, [&](int i) -> double {
        double top = -1e99, bottom = 1e99, high = -1e99, low = 1e99;
        for (int j = i - 14; j <= i; ++j) {
            if (isnan(At(b.close, j))) return NAN;
            top = max(top, b.close[j]), bottom = min(bottom, b.close[j]);
            high = max(high, isnan(b.high[j]) ? b.close[j] : b.high[j]), low = min(low, isnan(b.low[j]) ? b.close[j] : b.low[j]);
        }
        const double factor = std::sqrt(364320.0 / (15 * 1440));
        if (bottom == 0 || low == 0) return NAN;
        return std::clamp((std::log(top / bottom) * 0.6 * factor + std::log(high / low) * 0.6 * factor) / 2, 0.0, 2.99);
    });
}

Series OnBalance(const Bars& b) {
    Series out = Empty(b.close);
    int64_t total = 0, before = 0;
    for (int i = 0; i < Size(out); ++i) {
        if (isnan(b.close[i] + b.volume[i])) continue;
        const int64_t close = std::llround(b.close[i] * 100), volume = int64_t(b.volume[i]);
        if (before != 0) out[i] = double(total += close > before ? volume : close < before ? -volume : 0);
        before = close;
    }
    return out;
}

Series Accumulation(const Bars& b) {
    Series out = Empty(b.close);
    double total = 0, before = 0;
    for (int i = 0; i < Size(out); ++i) {
        const double o = std::round(b.open[i] * 100), h = std::round(b.high[i] * 100), l = std::round(b.low[i] * 100),
                     c = std::round(b.close[i] * 100);
        if (isnan(o + h + l + c + b.volume[i])) continue;
        if (before != 0) out[i] = total = std::trunc(total + b.volume[i] * (h == l ? 0 : (c - o) / (h - l)));
        before = c;
    }
    return out;
}

static Series DaySums(const Bars& b, const Series& values) {
    return Each(values, [&](int i) {
        double total = 0;
        for (int j = i; j >= 0 && b.times[j].GetDate() == b.times[i].GetDate(); --j) total += isnan(values[j]) ? 0 : values[j];
        return total;
    });
}

Series DayVolume(const Bars& b) { return DaySums(b, b.volume); }

Series DayAverage(const Bars& b) {
    const Series money = DaySums(b, Each(b.close, [&](int i) { return b.typical[i] * b.volume[i]; }));
    const Series shares = DaySums(b, Plus(b.volume, 0, b.typical));
    return Each(money, [&](int i) { return money[i] / shares[i] + 0 * b.typical[i] * b.volume[i]; });
}

static Series Twice(const Series& values, int length) { return Exponential(Exponential(values, length), length); }

Series Jma(const Series& values, int length, int phase) {
    const Series once = Exponential(values, length);
    return Plus(once, 1 + phase / 100.0, Plus(once, -1, Twice(values, length)));
}

Series Velocity(const Series& values, int length) {
    const Series lead = Plus(Exponential(values, length), -1, Twice(values, length));
    return Each(lead, [&](int i) { return lead[i] * 2 / (length - 1); });
}

static std::pair<double, double> Moves(const Bars& b, int before, int i) {
    double up = max(Cents(b.high[i] - b.high[before]), 0.0), down = max(Cents(b.low[before] - b.low[i]), 0.0);
    if (down <= up) down = 0;
    if (down >= up) up = 0;
    return {up, down};
}

Fields Dmx(const Bars& b, int length) {
    Series up = Empty(b.close), down = up, range = up;
    const Series whole = Plus(Plus(b.close, 0, b.high), 0, b.low);
    for (int i = 0, before = -1; i < Size(up); ++i) {
        if (isnan(whole[i])) continue;
        if (before >= 0) {
            std::tie(up[i], down[i]) = Moves(b, before, i);
            range[i] = max(b.high[i], b.close[before]) - min(b.low[i], b.close[before]);
        }
        before = i;
    }
    range = Twice(range, length);
    const auto share = [&](const Series& moves) {
        return Each(up, [&](int i) { return range[i] > 0 ? 100 * moves[i] / range[i] : 0 * whole[i]; });
    };
    const Series plus = share(Twice(up, length)), minus = share(Twice(down, length));
    return {{"DMX", Plus(plus, -1, minus)}, {"+DI", plus}, {"-DI", minus}, {"TR", Empty(up)}};
}

Fields Bollinger(const Series& values, int length, double deviations) {
    const Series basis = Average(values, length), spread = OfFullWindows(values, length, [&](const Series&window) {
                                                      double squares = 0;
                                                      for (double value : window) squares += std::pow(value - Sum(window) / length, 2);
                                                      return std::sqrt(squares / (length - 1));
                                                  });
    return {{"Basis", basis}, {"Upper", Plus(basis, deviations, spread)}, {"Lower", Plus(basis, -deviations, spread)}};
}

Fields Keltner(const Bars& bars, const Series& average, int length, double multiplier) {
    const Series range = AverageTrueRange(bars, length);
    return {{"Basis", Plus(average, 0, range)}, {"Upper", Plus(average, multiplier, range)}, {"Lower", Plus(average, -multiplier, range)}};
}

Fields PriceRange(const Bars& b, int length) {
    const Series upper = Highest(Plus(b.high, 0, b.low), length), lower = Lowest(Plus(b.low, 0, b.high), length);
    return {{"Upper", upper}, {"Lower", lower}, {"Mid", Plus(lower, 0.5, Plus(upper, -1, lower))}};
}

Fields FloatChannel(const Bars& b, double full, double fraction) {
    Table out{b.close};
    for (int i = 0; i < Size(b.close); ++i)
        for (const auto& [name, target] : {std::pair<std::string, double>{"100", full}, {"50", fraction}}) {
            double volume = 0, high = -1e99, low = 1e99, count = 0;
            for (int k = i; k >= 0 && volume < target; --k)
                if (!isnan(b.high[k] + b.low[k] + b.volume[k]))
                    volume += b.volume[k], high = max(high, b.high[k]), low = min(low, b.low[k]), ++count;
            if (volume < target || isnan(b.high[i] + b.low[i] + b.volume[i])) break;
            out("Upper" + name, i) = high, out("Lower" + name, i) = low, out("Mid" + name, i) = (high + low) / 2,
                                out("Turn" + name, i) = count;
        }
    return out.fields;
}

Fields Directional(const Bars& b, int length, int smoothing) {
    Table out{b.close};
    const Series ranges = TrueRanges(b);
    double total = 0, plus = 0, minus = 0, adx = 0;
    for (int i = 1, count = 0, strengths = 0; i < Size(ranges); ++i) {
        if (!(ranges[i] > 0)) continue;
        const auto [up, down] = Moves(b, BarBefore(b, i), i);
        const double f = ++count > length ? (length - 1.0) / length : 1;
        total = total * f + ranges[i], plus = plus * f + up, minus = minus * f + down;
        if (count < length) continue;
        const double p = out("+DI", i) = plus / total * 100, m = out("-DI", i) = minus / total * 100;
        const double dx = p + m == 0 ? 0 : std::abs(p - m) / (p + m) * 100;
        out("TR", i) = total;
        adx = (++strengths > smoothing ? adx * (smoothing - 1) / smoothing : adx) + dx / smoothing;
        if (strengths >= smoothing) out("ADX", i) = adx;
    }
    return out.fields;
}

Fields Choppiness(const Bars& b, int length) {
    const Series mean = Average(TrueRanges(b), length), span = Plus(Highest(TrueHighs(b), length), -1, Lowest(TrueLows(b), length));
    return {{"TR", TrueRanges(b)},
            {"TrueHigh", TrueHighs(b)},
            {"TrueLow", TrueLows(b)},
            {"Chop", Each(mean, [&](int i) { return span[i] == 0 ? 0 : 100 * std::log(mean[i] * length / span[i]) / std::log(length); })}};
}

Fields ChannelIndex(const Series& values, int length, const char* name) {
    const Series index = OfFullWindows(values, length, [&](const Series& window) {
        double mean = Sum(window) / length, deviation = 0;
        for (double value : window) deviation += std::abs(value - mean) / length;
        return Same(std::ranges::min(window), std::ranges::max(window)) ? 0 : (window[0] - mean) / (deviation * 0.015);
    });
    return {{name, index}, {"SMATP", Average(values, length)}};
}

Fields Convergence(const Series& values, int fast, int slow, int signal, bool simple, const std::string& name) {
    const auto average = simple ? Average : Exponential;
    const Series a = average(values, fast), b = average(values, slow);
    const Series line = Each(a, [&](int i) { return name == "MACD" ? a[i] - b[i] : b[i] == 0 ? 0 : (a[i] - b[i]) / std::abs(b[i]) * 100; });
    return {{"MA1", a}, {"MA2", b}, {name, line}, {"Signal", average(line, signal)}, {"Diff", Plus(line, -1, average(line, signal))}};
}

Fields Rsi(const Series& close, int length) {
    Table out{close};
    const Series changes = Momentum(close, 1, 0);
    double gain = 0, loss = 0;
    for (int i = 0, count = 0; i < Size(close); ++i) {
        if (isnan(changes[i])) continue;
        const int kept = ++count > length ? length - 1 : length;
        gain = (gain * kept + max(changes[i], 0.0)) / length, loss = (loss * kept + max(-changes[i], 0.0)) / length;
        if (count > length)
            out("HAVG", i) = gain, out("LAVG", i) = loss, out("RSI", i) = gain + loss == 0 ? 50 : 100 - 100 / (gain / loss + 1);
    }
    return out.fields;
}

static Series PlaceInRange(const Series& high, const Series& low, const Series& close, int length, bool withCloses, double flat) {
    return Each(close, [&](int i) -> double {
        if (isnan(high[i] + low[i] + close[i])) return NAN;
        double top = -1e99, bottom = 1e99;
        for (int j = i; j > i - length; --j) {
            if (isnan(At(high, j))) continue;
            top = max(top, high[j]);
            if (isnan(low[j])) continue;
            bottom = min(bottom, low[j]);
            if (withCloses && !isnan(close[j])) top = max(top, close[j]), bottom = min(bottom, close[j]);
        }
        return Same(top, bottom) ? flat : (close[i] - bottom) / (top - bottom) * 100;
    });
}

Fields Stochastic(const Series& high, const Series& low, const Series& close, int k, int d, int slowing, const std::string& prefix) {
    const Series raw = PlaceInRange(high, low, close, k, true, 100), slowed = Smoothed(raw, slowing);
    return {{"Raw", raw}, {prefix + "K", slowed}, {prefix + "D", Smoothed(slowed, d)}};
}

Fields Williams(const Bars& b, int length, int smoothing) {
    Series raw = PlaceInRange(b.high, b.low, b.close, length, false, 0);
    for (double& value : raw) value -= 100;
    const Series line = Smoothed(raw, smoothing);
    return {{"Raw", raw},
            {"WmsR", line},
            {"Error", Empty(raw)},
            {"DiffUpper", Each(raw, [&](int i) { return line[i] <= -20 ? 0 : line[i] + 20; })},
            {"DiffLower", Each(raw, [&](int i) { return line[i] >= -80 ? 0 : line[i] + 80; })}};
}

Fields MoneyFlow(const Bars& b, int length) {
    Table out{b.close};
    for (int i = length; i < Size(b.close); ++i) {
        if (isnan(b.typical[i - length] + b.volume[i] + b.volume[i - length]) || (out.fields.empty() && isnan(b.typical[i]))) continue;
        double up = 0, down = 0;
        for (int s = i - length + 1; s <= i; ++s)
            if (const double change = Cents(3 * (b.typical[s] - b.typical[s - 1])); !isnan(change + b.volume[s]))
                (change >= 0 ? up : down) += b.volume[s];
        out("HAVG", i) = up / length, out("LAVG", i) = down / length, out("MFLOI", i) = up + down == 0 ? 50 : 100 - 100 / (up / down + 1);
    }
    return out.fields;
}

Fields ZigZag(const Series& high, const Series& low, int length, bool alternate) {
    const auto marks = [&](const Series& values, int sign) {
        return Each(values, [&](int i) -> double {
            for (int k = 1; k < length; ++k)
                if (sign * At(values, i + k) > sign * values[i] || sign * At(values, i - k) >= sign * values[i]) return NAN;
            return values[i];
        });
    };
    Series peaks = marks(high, 1), troughs = marks(low, -1);
    for (const int sign : {1, -1}) {
        int lastSign = 0, last = 0;
        for (int i = 0; alternate && i < Size(high); ++i)
            for (const int kind : {1, -1}) {
                if (isnan((kind > 0 ? peaks : troughs)[i])) continue;
                const Series& values = sign > 0 ? low : high;
                int best = -1;
                for (int j = last + 1; kind == sign && lastSign == sign && j < i; ++j)
                    if (!isnan(values[j]) && (best < 0 || sign * values[j] < sign * values[best])) best = j;
                if (best >= 0) (sign > 0 ? troughs : peaks)[best] = values[best];
                lastSign = kind, last = i;
            }
    }
    return {{"Max", peaks}, {"Min", troughs}};
}

Fields Sar(const Bars& b, double initial, double increment, double maximum, int zone, bool advance, bool step, double commission) {
    Table out{b.close};
    const double costs = 2 * commission;
    double before = NAN;
    for (int i = 0, p = -1; i < Size(b.close); ++i) {
        const double v = b.close[i], high = isnan(b.high[i]) ? v : b.high[i], low = isnan(b.low[i]) ? v : b.low[i];
        if (isnan(v)) continue;
        const double change = v - std::exchange(before, v);
        if (isnan(change)) continue;
        const auto store = [&](Series values) {
            int k = 0;
            for (const char* name : {"PTTYPE", "PSAR", "ACCEL", "SOS", "EOS", "TOZ", "BOZ", "PAE", "PITL", "PITS", "PROFIT", "BASIS"})
                out(name, i) = values[k++];
            p = i;
        };
        if (p < 0) {
            store(change > 0 ? Series{2, v, initial, low, high, high, low, 0, -costs, 0, -costs, v}
                             : Series{3, v, -initial, high, low, high, low, 0, 0, -costs, -costs, v});
            continue;
        }
        double top = high, bottom = low;
        for (int j = 0; j < zone && j <= i; ++j) {
            top = std::fmax(top, b.high[i - j]), bottom = std::fmin(bottom, b.low[i - j]);
            if (j >= 2 && !(out("PTTYPE", i - j) > 3)) break;
        }
        const double sar = out("PSAR", p), a = out("ACCEL", p), sos = out("SOS", p), eos = out("EOS", p), pae = out("PAE", p),
                     basis = out("BASIS", p);
        if (int(out("PTTYPE", p)) % 2 == 0) {
            double line = sar + a * ((isnan(b.high[i - 1]) ? high : b.high[i - 1]) - sar), gain = v - basis - costs;
            if (!advance) line = max(min(line, bottom), sar);
            store(v < line ? Series{3, max(high, eos), -initial, max(high, eos), low, high, low, pae + gain, gain, -costs, pae + gain, v}
                           : Series{4, line, step || high > eos ? min(a + increment, maximum) : a, sos, max(high, eos), top, bottom, pae,
                                    gain, 0, pae + gain, basis});
        } else {
            double line = sar + a * (sar - (isnan(b.low[i - 1]) ? low : b.low[i - 1])), gain = basis - v - costs;
            if (!advance) line = min(max(line, top), sar);
            store(v > line ? Series{2, min(low, eos), initial, min(low, eos), high, high, low, pae + gain, -costs, gain, pae + gain, v}
                           : Series{5, line, step || low < eos ? max(a - increment, -maximum) : a, sos, min(low, eos), top, bottom, pae, 0,
                                    gain, pae + gain, basis});
        }
    }
    return out.fields;
}

Fields Pivots(const Bars& b, bool weekly, int method, int firstMinute, int endMinute, double userFactor) {
    struct Period {
        int first, last;
        double pivot, open, high, low, close;
    };
    std::map<uint32_t, Period> periods;
    for (int i = 0; i < Size(b.close); ++i) {
        const int minute = int(b.times[i].GetTimeOfDay() / ETime::kMinute);
        const uint32_t key = b.times[i].GetValue() / ETime::kDay - (weekly ? b.times[i].GetDayOfWeek() : 0);
        const double v = isnan(b.open[i]) ? b.close[i] : b.open[i];
        if (minute < firstMinute || minute >= endMinute) continue;
        Period& p = periods.try_emplace(key, Period{i, i, NAN, NAN, NAN, NAN, NAN}).first->second;
        p.last = i;
        if (isnan(p.open)) p.pivot = p.open = p.high = p.low = p.close = v;
        if (isnan(p.open)) continue;
        p.high = std::fmax(p.high, isnan(b.high[i]) ? b.close[i] : b.high[i]),
        p.low = std::fmin(p.low, isnan(b.low[i]) ? b.close[i] : b.low[i]);
        if (!isnan(b.close[i])) p.close = b.close[i];
    }
    Table out{b.close};
    const Period* q = nullptr;
    for (auto& [key, own] : periods) {
        const Period* y = isnan(own.open) ? q : std::exchange(q, &own);
        if (!y) continue;
        const double h = y->high, l = y->low;
        const double pivots[] = {(h + l + y->close) / 3, (y->open + h + l + y->close) / 4, (y->open + y->close) / 2,
                                 (h + l + 2 * own.open) / 4, (h + l + own.open) / 3};
        const double p = own.pivot = pivots[method], r2 = p + (h - l), s2 = p - (h - l);
        const double r[] = {p, 2 * p - l, r2, 2 * p + h - 2 * l, p + r2 - s2}, s[] = {p, 2 * p - h, s2, 2 * p - (2 * h - l), p - r2 + s2};
        for (int i = own.first; i <= own.last && p != 0; ++i) {
            out("DayMarker", i) = i - own.first, out("DayMarker2", i) = own.last - i + 1, out("YestPivot", i) = y->pivot;
            out("Open", i) = own.open, out("High", i) = own.high, out("Low", i) = own.low, out("Close", i) = own.close;
            out("YestOpen", i) = y->open, out("YestHigh", i) = h, out("YestLow", i) = l, out("YestClose", i) = y->close;
            if (y->pivot == 0) continue;
            out("Pivot", i) = p, out("U1", i) = NAN, out("U2", i) = own.low + (own.high - own.low) * userFactor;
            for (int k = 1; k <= 4; ++k) {
                const std::string half = std::to_string(k - 1) + "5", full = std::to_string(k) + "0";
                out("R" + half, i) = (r[k - 1] + r[k]) / 2, out("R" + full, i) = r[k], out("S" + half, i) = (s[k - 1] + s[k]) / 2,
                                out("S" + full, i) = s[k];
                for (const std::string& level : {"R" + half, "R" + full, "S" + half, "S" + full})
                    if (out(level, i) == 0) out(level, i) = NAN;
            }
        }
    }
    return out.fields;
}

} // namespace plain
