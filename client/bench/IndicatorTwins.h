// The twins of the indicators' benchmarks: the fastest plain loop for each formula, over arrays without gaps. Each makes its own outputs.
#pragma once
#include <cstdint>
#include <vector>

namespace twins {

using Series = std::vector<double>;
using Outputs = std::vector<Series>;

struct Bars {
    Series open, high, low, close, volume, typical;
    std::vector<int32_t> day;
};

constexpr double kSharesPerPercent = 1000; // of the float

// n: the length. Other arguments are those of the benchmark's row.
using Twin = Outputs(const Bars& bars, int n);
Twin Average, Exponential, Adaptive, Bollinger, Keltner, PriceRange, FloatChannel, TrueRange, Directional, Choppiness, Volatility,
    ChannelIndex, Macd, Ppo, Momentum, Rsi, Stochastic, StochasticRsi, Tsv, Williams, OnBalance, Accumulation, MoneyFlow, DayVolume,
    DayAverage, Jma, Velocity, Dmx, ZigZag, Sar, Pivots;

} // namespace twins
