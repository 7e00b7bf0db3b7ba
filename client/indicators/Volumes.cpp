// What follows from volume: on-balance volume, accumulation, money flow, and the day's volume and average price.
#include "ECommon/EPrice.h"
#include "client/indicators/Formulas.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

namespace {

// The totals are whole numbers, which doubles hold exactly far beyond 32 bits.
double CutOff(double value) { return std::abs(value) < 9e18 ? double(int64_t(value)) : value; }
double WholeShares(double volume) { return CutOff(volume + std::copysign(0.5, volume)); }
// A price as bars give it in whole units: equal prices stay equal, whatever rounding has done to their doubles.
double WholeUnits(double price, double unitsPerPrice) { return CutOff(price * unitsPerPrice + std::copysign(1e-8, price)); }

} // namespace

void OnBalanceVolumes(const Pass& pass, const double* close, const double* volume, double* out) {
    const double units = pass.unitsPerPrice;
    double total = pass.LastValue(out, 0), before = 0;
    for (Index i = pass.Rewind(1, close, volume); i < pass.size; ++i) {
        if (!Has(close[i], volume[i])) continue;
        const double price = WholeUnits(close[i], units);
        if (before != 0) out[i] = total += WholeShares(volume[i]) * double((price > before) - (price < before));
        before = price;
    }
}

namespace {

const IndicatorEntry s_onBalance({
    .type = OP_OBV,
    .meaning = "The volumes of all bars, added when the close has risen and taken off when it has fallen.",
    .innerHasCommas = true,
    .inputs = {{"Close"}, {"Volume"}},
    .outputs = {"OBV"},
    .priceType = kPriceCommas,
    .title = "On Balance Volume ({input})",
    .formula = [](Pass& pass) { OnBalanceVolumes(pass, pass.inputs[0].data(), pass.inputs[1].data(), pass.outputs[0].data()); },
});

void Accumulation(Pass& pass) {
    const auto [close, open, high, low, volume] = pass.Inputs<5>();
    const auto [out] = pass.Outputs<1>();
    const double units = pass.unitsPerPrice;
    double total = pass.LastValue(out, 0), before = 0;
    for (Index i = pass.Rewind(1, close, open, high, low, volume); i < pass.size; ++i) {
        if (!Has(close[i], open[i], high[i], low[i], volume[i])) continue;
        const double price = WholeUnits(close[i], units), range = WholeUnits(high[i], units) - WholeUnits(low[i], units);
        const double share = range == 0 ? 0 : (price - WholeUnits(open[i], units)) / range;
        if (before != 0) out[i] = total = CutOff(total + WholeShares(volume[i]) * share);
        before = price;
    }
}

const IndicatorEntry s_accumulation({
    .type = OP_ADI,
    .meaning = "The sum of volume * (close - open) / (high - low). The textbook weighs the volume by where the close stands between low "
               "and high.",
    .innerHasCommas = true,
    .inputs = {{"Close"}, {"Open"}, {"High"}, {"Low"}, {"Volume"}},
    .outputs = {"ADI"},
    .priceType = kPriceCommas,
    .title = "Accumulation Distribution Index (ADI) ({input})",
    .formula = Accumulation,
});

// The flow is the volume itself, split by the direction of the average price. The window counts records, with or without values. What is
// below zero, as the volumes of a spread may be, is no flow: the index would leave its range of 0 to 100.
void MoneyFlow(Pass& pass) {
    const auto [price, volume] = pass.Inputs<2>();
    const auto [index, averageUp, averageDown] = pass.Outputs<3>();
    const Index length = pass.arguments.Whole("length");
    WindowSum rising(pass, length), falling(pass, length);
    bool begun = pass.LastWith(averageUp) >= 0;
    for (Index i = std::max<Index>(pass.RewindRecords(length - 1), 1); i < pass.size; ++i) {
        const double flow = Has(price[i - 1], price[i], volume[i]) ? std::max(volume[i], 0.0) : 0;
        const double rise = flow * double(Reaches(price[i], price[i - 1]));
        rising.Add(rise);
        falling.Add(flow - rise);
        if (!rising.IsFull() || !Has(price[i - length], volume[i - length], volume[i]) || !(begun || Has(price[i]))) continue;
        begun = true;
        const double up = averageUp[i] = rising.Mean(), down = averageDown[i] = falling.Mean();
        index[i] = up == 0 && down == 0 ? 50 : up / (up + down) * 100;
    }
}

const IndicatorEntry s_moneyFlow({
    .type = OP_MFLOI,
    .meaning = "The volume of the bars whose (high + low + close) / 3 has not fallen, in percent of all volume. The textbook weighs it by "
               "the price.",
    .arguments = {Length()},
    .inputs = {{"AvgHLC"}, {"Volume"}},
    .outputs = {{"MFLOI", "MFLOI({length})"}, {"HAVG", nullptr}, {"LAVG", nullptr}},
    .priceType = Indicator::kMillionths,
    .title = "MFLOI ({input}) Len:{length}",
    .formula = MoneyFlow,
});

// Calls work(begin, end, goesOn) for the records of each trading day from `pass.from` on; goesOn: the day has begun before them.
template <class Work> void ForEachDay(const Pass& pass, Work work) {
    for (Index begin = pass.from; begin < pass.size;) {
        const std::optional<ETime> time = pass.times.At(begin);
        const TradingDay day = time ? pass.times.DayOf(*time) : TradingDay();
        const Index end = time ? pass.times.EndBefore(day.next, begin, pass.size) : pass.size;
        work(begin, end, begin == pass.from && begin > 0 && (!time || pass.times.At(begin - 1) >= day.begin));
        begin = end;
    }
}

Index StartOfItsDay(const Pass& pass, Index first) { return pass.times.StartOfPeriod(first, 0, &Timeline::StartOfDay); }

void DayVolume(Pass& pass) {
    const double* volume = pass.inputs[0].data();
    double* out = pass.outputs[0].data();
    ForEachDay(pass, [=](Index begin, Index end, bool goesOn) {
        double total = goesOn ? out[begin - 1] : 0;
        for (Index i = begin; i < end; ++i) out[i] = total += Has(volume[i]) ? volume[i] : 0;
    });
}

const IndicatorEntry s_dayVolume({
    .type = OP_IDAY,
    .meaning = "The day's volume so far.",
    .inputs = {{"Volume"}},
    .outputs = {{"IDayVolume", "IDAY({input})"}},
    .standsForClose = "IDayVolume",
    .priceType = kPriceWhole,
    .title = "Iday ({input})",
    .firstNeeded = StartOfItsDay,
    .formula = DayVolume,
});

void DayAveragePrice(Pass& pass) {
    ForEachDay(pass, [&](Index begin, Index end, bool goesOn) {
        const auto [price, volume] = pass.Inputs<2>();
        const auto [average, moneySoFar, sharesSoFar] = pass.Outputs<3>();
        double money = goesOn ? moneySoFar[begin - 1] : 0, shares = goesOn ? sharesSoFar[begin - 1] : 0;
        for (Index i = begin; i < end; ++i) {
            if (Has(price[i], volume[i])) {
                money += price[i] * volume[i];
                shares += volume[i];
                average[i] = money / shares;
            }
            moneySoFar[i] = money;
            sharesSoFar[i] = shares;
        }
    });
}

const IndicatorEntry s_vwap({
    .type = OP_VWAP,
    .meaning = "The day's average price so far, each bar weighed by its volume.",
    .inputs = {{"AvgHLC", "Close"}, {"Volume"}},
    .outputs = {{"Close", "VWAP"}},
    .hiddenOutputs = 2,
    .standsForClose = "Close",
    .title = "VWAP ({input})",
    .firstNeeded = StartOfItsDay,
    .formula = DayAveragePrice,
});

} // namespace
