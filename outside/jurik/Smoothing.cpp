#include "outside/jurik/jurik.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// An exponential average and the exponential average of that, both started at the first value.
struct Smoothed {
    double once = 0, twice = 0;
    bool started = false;

    double Add(double value, double length) {
        if (!started) once = twice = value;
        started = true;
        const double weight = 2 / (length + 1);
        once += (value - once) * weight;
        return twice += (once - twice) * weight;
    }
    double Lead() const { return once - twice; }
};

struct State {
    Smoothed averages[3];
    double high = 0, low = 0, value = 0; // as given last
    bool started = false;
};

struct Series {
    State now, beforeLast;
    bool open = false;
};
std::vector<Series> s_series; // the handle is the place + 1

// Does all that the four functions have in common; `step` takes the state one value further.
template <class Step> int Feed(bool sound, int end, int* handle, int update, Step step) {
    if (!handle || *handle < 0 || *handle > std::ssize(s_series) || (*handle > 0 && !s_series[size_t(*handle - 1)].open))
        return kJurikBadHandle;
    if (end) {
        if (*handle > 0) s_series[size_t(*handle - 1)] = {};
        *handle = 0;
        return kJurikOk;
    }
    if (!sound) return kJurikBadArgument;
    if (*handle == 0) {
        *handle = int(std::ranges::find(s_series, false, &Series::open) - s_series.begin()) + 1;
        s_series.resize(std::max(s_series.size(), size_t(*handle)));
    }
    Series& series = s_series[size_t(*handle - 1)];
    series.open = true;
    if (update)
        series.now = series.beforeLast;
    else
        series.beforeLast = series.now;
    step(series.now);
    series.now.started = true;
    return kJurikOk;
}

} // namespace

int JMAUT(double value, double length, double phase, double* out, int end, int* handle, int update) {
    return Feed(out && length >= 1 && std::isfinite(value + phase), end, handle, update, [=](State& state) {
        Smoothed& average = state.averages[0];
        average.Add(value, length);
        *out = average.once + (1 + phase / 100) * average.Lead();
    });
}

int VELUT(double value, int length, double* out, int end, int* handle, int update) {
    return Feed(out && length >= 1 && std::isfinite(value), end, handle, update, [=](State& state) {
        Smoothed& average = state.averages[0];
        average.Add(value, length);
        const double change = state.started ? value - state.value : 0;
        *out = length == 1 ? change : average.Lead() * 2 / (length - 1);
        state.value = value;
    });
}

int DMXUT(double high, double low, double close, double* dmx, double* plus, double* minus, double length, int end, int* handle,
          int update) {
    constexpr double kRounding = 1e-9; // by which moves of the same size may differ
    return Feed(dmx && plus && minus && length >= 1 && std::isfinite(high + low + close), end, handle, update, [=](State& state) {
        *plus = *minus = 0;
        if (state.started) {
            auto& [rises, falls, ranges] = state.averages;
            const double up = std::max(high - state.high, 0.0), down = std::max(state.low - low, 0.0);
            const bool upward = up >= down - kRounding;
            const double rise = rises.Add(upward ? up : 0, length), fall = falls.Add(upward ? 0 : down, length);
            if (const double range = ranges.Add(std::max(high, state.value) - std::min(low, state.value), length); range > 0) {
                *plus = 100 * rise / range;
                *minus = 100 * fall / range;
            }
        }
        *dmx = *plus - *minus;
        state.high = high;
        state.low = low;
        state.value = close;
    });
}

int RSXUT(double value, double length, double* out, int end, int* handle, int update) {
    return Feed(out && length >= 1 && std::isfinite(value), end, handle, update, [=](State& state) {
        *out = 50;
        if (state.started) {
            const double change = state.averages[0].Add(value - state.value, length);
            if (const double size = state.averages[1].Add(std::abs(value - state.value), length); size > 0) *out += 50 * change / size;
        }
        state.value = value;
    });
}
