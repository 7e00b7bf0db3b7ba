// The parabolic stop-and-reverse line, and the trades that it calls for: always in the market, at the source's value, one share.
#include "client/include/TradeCosts.h"
#include "client/indicators/Indicator.h"
#include "client/indicators/Window.h"

namespace {

enum TradeType { OpensLong = 2, OpensShort = 3, HoldsLong = 4, HoldsShort = 5 };
enum Output {
    Line,
    Acceleration,
    SwingStart,
    SwingEnd,
    ZoneTop,
    ZoneBottom,
    ClosedProfit,
    LongProfit,
    ShortProfit,
    Profit,
    Basis,
    Type,
    OutputCount
};

struct Trade {
    double side; // 1 long, -1 short: a short trade is a long one with all prices mirrored
    double line, acceleration, swingStart, swingEnd, closedProfit, basis;
};

class Simulation {
public:
    explicit Simulation(const Pass& pass)
        : m_pass(pass), m_out(pass.Outputs<OutputCount>()), m_initial(pass.arguments.Real("initial")),
          m_increment(pass.arguments.Real("increment")), m_maximum(pass.arguments.Real("maximum")),
          m_costs(2 * TradeCosts(pass.arguments.Real("commission"), 1 / pass.unitsPerPrice)), m_entersZone(pass.arguments.Flag("advance")),
          m_alwaysSteps(pass.arguments.Flag("step")), m_zoneSize(std::max<Index>(pass.arguments.Whole("zone"), 1)) {}

    void Run() const {
        const auto [source, highs, lows] = m_pass.Inputs<3>();
        Index last = m_pass.LastWith(m_out[Type]);
        if (last < 0) last = OpenFirstTrade();
        if (last >= m_pass.size) return;

        Trade trade = Stored(last);
        WindowRange zone(m_pass, m_zoneSize);
        Index start = last;
        while (start > 0 && start > last + 2 - m_zoneSize && (start == last || !EndsZone(start))) --start;
        for (Index i = start; i < m_pass.size; ++i) {
            zone.Add(highs[i], lows[i]);
            if (i <= last) continue;
            if (zone.Count() > 3 && EndsZone(i - 2))
                while (zone.Count() > 3) zone.DropOldest();
            if (!Has(source[i])) continue;

            const Bar bar = BarAt(i);
            const double top = std::max(zone.High(), bar.high), bottom = std::min(zone.Low(), bar.low);
            const Bar before = {kNoValue, Has(highs[i - 1]) ? highs[i - 1] : bar.high, Has(lows[i - 1]) ? lows[i - 1] : bar.low};
            const double side = trade.side;
            double line = side * trade.line;
            line += side * trade.acceleration * (side * before.Best(side) - line);
            if (!m_entersZone) line = std::max(std::min(line, side > 0 ? bottom : -top), side * trade.line);
            if (side * bar.value < line)
                Reverse(trade, bar, i);
            else
                Hold(trade, bar, side * line, top, bottom, i);
        }
    }

private:
    struct Bar {
        double value, high, low;
        double Best(double side) const { return side > 0 ? high : low; }
    };
    Bar BarAt(Index i) const {
        const auto [source, highs, lows] = m_pass.Inputs<3>();
        return {source[i], Has(highs[i]) ? highs[i] : source[i], Has(lows[i]) ? lows[i] : source[i]};
    }
    // The zone ends with the first record, two or more back, at which no trade was held.
    bool EndsZone(Index i) const { return !(m_out[Type][i] >= int(HoldsLong)); }

    // At the second value, in the direction of the first change. Answers its index.
    Index OpenFirstTrade() const {
        const double* source = m_pass.inputs[0].data();
        double before = kNoValue;
        Index i = 0;
        for (; i < m_pass.size && !Has(before, source[i]); ++i)
            if (Has(source[i])) before = source[i];
        if (i == m_pass.size) return i;
        const Bar bar = BarAt(i);
        const double side = bar.value > before ? 1 : -1;
        Store({side, bar.value, side * m_initial, bar.Best(-side), bar.Best(side), 0, bar.value}, side > 0 ? OpensLong : OpensShort, i);
        StoreFigures(side, -m_costs, 0, -m_costs, bar.high, bar.low, i);
        return i;
    }

    double OpenProfit(const Trade& trade, double value) const { return trade.side * (value - trade.basis) - m_costs; }

    [[gnu::always_inline]] void Hold(Trade& trade, const Bar& bar, double line, double top, double bottom, Index i) const {
        const double side = trade.side, profit = OpenProfit(trade, bar.value);
        const bool extends = side * bar.Best(side) > side * trade.swingEnd;
        if (extends || m_alwaysSteps) trade.acceleration = side * std::min(side * trade.acceleration + m_increment, m_maximum);
        if (extends) trade.swingEnd = bar.Best(side);
        trade.line = line;
        Store(trade, side > 0 ? HoldsLong : HoldsShort, i);
        StoreFigures(side, profit, 0, trade.closedProfit + profit, top, bottom, i);
    }

    [[gnu::always_inline]] void Reverse(Trade& trade, const Bar& bar, Index i) const {
        const double old = trade.side, side = -old, profit = OpenProfit(trade, bar.value);
        const double extreme = old * std::max(old * bar.Best(old), old * trade.swingEnd);
        trade = {side, extreme, side * m_initial, extreme, bar.Best(side), trade.closedProfit + profit, bar.value};
        Store(trade, side > 0 ? OpensLong : OpensShort, i);
        StoreFigures(side, -m_costs, profit, trade.closedProfit, bar.high, bar.low, i);
    }

    [[gnu::always_inline]] void Store(const Trade& trade, TradeType type, Index i) const {
        m_out[Type][i] = type;
        m_out[Line][i] = trade.line;
        m_out[Acceleration][i] = trade.acceleration;
        m_out[SwingStart][i] = trade.swingStart;
        m_out[SwingEnd][i] = trade.swingEnd;
        m_out[ClosedProfit][i] = trade.closedProfit;
        m_out[Basis][i] = trade.basis;
    }
    [[gnu::always_inline]] void StoreFigures(double side, double ownProfit, double otherProfit, double total, double top, double bottom,
                                             Index i) const {
        m_out[LongProfit][i] = side > 0 ? ownProfit : otherProfit;
        m_out[ShortProfit][i] = side > 0 ? otherProfit : ownProfit;
        m_out[Profit][i] = total;
        m_out[ZoneTop][i] = top;
        m_out[ZoneBottom][i] = bottom;
    }
    Trade Stored(Index i) const {
        const double side = m_out[Type][i] == int(OpensLong) || m_out[Type][i] == int(HoldsLong) ? 1 : -1;
        return {side,           m_out[Line][i], m_out[Acceleration][i], m_out[SwingStart][i], m_out[SwingEnd][i], m_out[ClosedProfit][i],
                m_out[Basis][i]};
    }

    const Pass& m_pass;
    const std::array<double*, OutputCount> m_out;
    const double m_initial, m_increment, m_maximum, m_costs; // the costs of getting in and out
    const bool m_entersZone, m_alwaysSteps;
    const Index m_zoneSize;
};

// Lines that begin at different bars soon turn at the same extreme, and are one from there on. The slower they follow, the later that is.
Index Lookback(const Arguments& given) {
    constexpr double kWay = 30, kSlowest = 0.02;
    const double usual = given.Real("initial") + 4 * given.Real("increment"); // after a few new extremes
    return Index(kWay / std::max(std::min(usual, given.Real("maximum")), kSlowest));
}

const IndicatorEntry s_parabolicSar({
    .type = OP_PSAR,
    .meaning = "A stop that follows the trade, faster with each new extreme, and turns it. Here the close must pass the stop, in the "
               "textbook the high or low.",
    .arguments = {FieldName(),
                  {"initial", ArgumentRule::Real, 0},
                  {"increment", ArgumentRule::Real, 0.0005},
                  {"maximum", ArgumentRule::Real},
                  Length("zone", 0),
                  {"advance", ArgumentRule::Whole},
                  {"step", ArgumentRule::Whole},
                  {"commission", ArgumentRule::Real, 0}},
    .inputs = {kNamedOrFirstField, {"High", "Close", true}, {"Low", "Close", true}},
    .outputs = {{"PSAR", "PSAR({zone})"}, "ACCEL", "SOS", "EOS", "TOZ", "BOZ", "PAE", "PITL", "PITS", "PROFIT", "BASIS", "PTTYPE"},
    .standsForClose = "PSAR",
    .title = "Parabolic SAR ({input}) Exclusion:{zone}, Off:0",
    .lookback = Lookback,
    .formula = [](Pass& pass) { Simulation(pass).Run(); },
});

} // namespace
