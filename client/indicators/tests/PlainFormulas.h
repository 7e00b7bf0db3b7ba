// Every indicator's formula as a slow, plain loop over a whole series. They share nothing with the library.
#pragma once
#include "ECommon/ETime.h"

#include <map>
#include <string>
#include <vector>

namespace plain {

using Series = std::vector<double>; // not-a-number where there is no value
using Fields = std::map<std::string, Series>;

struct Bars {
    Series open, high, low, close, volume, typical;
    std::vector<ETime> times;
};

Series Average(const Series& values, int length);
Series Exponential(const Series& values, int length);
Series Adaptive(const Series& values, int length, int fast, int slow);
Series AverageTrueRange(const Bars& bars, int length);
Series Momentum(const Series& values, int length, int kind);
Series Volatility(const Bars& bars);
Series OnBalance(const Bars& bars);
Series Accumulation(const Bars& bars);
Series DayVolume(const Bars& bars);
Series DayAverage(const Bars& bars);
Series Jma(const Series& values, int length, int phase);
Series Velocity(const Series& values, int length);
Fields Dmx(const Bars& bars, int length);
Fields Bollinger(const Series& values, int length, double deviations);
Fields Keltner(const Bars& bars, const Series& average, int length, double multiplier);
Fields PriceRange(const Bars& bars, int length);
Fields FloatChannel(const Bars& bars, double full, double fraction);
Fields Directional(const Bars& bars, int length, int smoothing);
Fields Choppiness(const Bars& bars, int length);
Fields ChannelIndex(const Series& values, int length, const char* name);
Fields Convergence(const Series& values, int fast, int slow, int signal, bool simple, const std::string& name);
Fields Rsi(const Series& close, int length);
Fields Stochastic(const Series& high, const Series& low, const Series& close, int k, int d, int slowing, const std::string& prefix);
Fields Williams(const Bars& bars, int length, int smoothing);
Fields MoneyFlow(const Bars& bars, int length);
Fields ZigZag(const Series& high, const Series& low, int length, bool alternate);
Fields Sar(const Bars& bars, double initial, double increment, double maximum, int zone, bool advance, bool step, double commission);
Fields Pivots(const Bars& bars, bool weekly, int method, int firstMinute, int endMinute, double userFactor);

} // namespace plain
