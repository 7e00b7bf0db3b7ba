// Pivot points of days or weeks. Every record of a period carries the period's prices, those of the period before, and the levels.
#include "client/indicators/Indicator.h"
#include "platform/core/include/Text.h"

namespace {

constexpr size_t kUserLevels = 6, kLevelsPerSide = 8;
constexpr const char* kUserSwitches[kUserLevels] = {"u1", "u2", "u3", "u4", "u5", "u6"};
constexpr const char* kUserFactors[kUserLevels] = {"f1", "f2", "f3", "f4", "f5", "f6"};

enum Output : size_t {
    Pivot,
    Open,
    High,
    Low,
    Close,
    YestPivot,
    YestOpen,
    YestHigh,
    YestLow,
    YestClose,
    FromStart,
    ToEnd, // in records; 0 at the period's first one, and 1 at its last
    Resistances,
    Supports = Resistances + kLevelsPerSide,
    UserLevels = Supports + kLevelsPerSide,
    OutputCount = UserLevels + kUserLevels
};

struct Prices { // without a value before the first trade that counts
    double pivot = kNoValue, open = kNoValue, high = kNoValue, low = kNoValue, close = kNoValue;
};
struct Period {
    Prices prices;
    Index first, last;
};

bool IsWeekly(const Arguments& given) { return CompareNoCase(given.Text("period"), "W") == 0; }

const char* Check(Arguments& given) {
    if (given.Whole("method") < 0 || given.Whole("method") > 4) given.Set("method", 0);
    return IsWeekly(given) || CompareNoCase(given.Text("period"), "D") == 0 ? nullptr : "period must be D or W.";
}

double PivotPrice(Index method, const Prices& before, double open) {
    switch (method) {
    case 1: return (before.open + before.high + before.low + before.close) / 4;
    case 2: return (before.open + before.close) / 2;
    case 3: return (before.high + before.low + 2 * open) / 4;
    case 4: return (before.high + before.low + open) / 3;
    default: return (before.high + before.low + before.close) / 3;
    }
}

// Four levels that lead away from the pivot, each behind the halfway mark to it.
void SetLevels(double* out, double pivot, const std::array<double, kLevelsPerSide / 2>& levels) {
    double inner = pivot;
    for (const double level : levels) {
        *out++ = (inner + level) / 2;
        *out++ = inner = level;
    }
}

void Write(const Pass& pass, const Period& period, const Prices& before) {
    const Prices& own = period.prices;
    const double pivot = own.pivot, range = before.high - before.low;
    if (pivot == 0) return;
    std::array<double, OutputCount> values = {0,           own.open,    own.high,   own.low,     own.close, before.pivot,
                                              before.open, before.high, before.low, before.close};
    if (before.pivot != 0) {
        values[Pivot] = pivot;
        SetLevels(&values[Resistances], pivot,
                  {2 * pivot - before.low, pivot + range, 2 * pivot + before.high - 2 * before.low, pivot + 2 * range});
        SetLevels(&values[Supports], pivot,
                  {2 * pivot - before.high, pivot - range, 2 * pivot - (2 * before.high - before.low), pivot - 2 * range});
        for (size_t i = 0; i < kUserLevels; ++i)
            if (pass.arguments.Flag(kUserSwitches[i]))
                values[UserLevels + i] = own.low + (own.high - own.low) * pass.arguments.Real(kUserFactors[i]);
    }
    for (size_t output = 0; output < OutputCount; ++output) {
        const bool isLevel = output == Pivot || output >= Resistances; // of these, 0 means that there is none
        if (output == FromStart || output == ToEnd || (isLevel && values[output] == 0)) continue;
        std::fill(&pass.outputs[output][size_t(period.first)], &pass.outputs[output][size_t(period.last)] + 1, values[output]);
    }
    const auto [fromStart, toEnd] = pass.Outputs<2>(FromStart);
    for (Index i = period.first; i <= period.last; ++i) {
        fromStart[i] = double(i - period.first);
        toEnd[i] = double(period.last - i + 1);
    }
}

void AddPrices(const Pass& pass, Index begin, Index end, Prices& prices) {
    const auto [close, open, high, low] = pass.Inputs<4>();
    while (!Has(prices.open) && begin < end) {
        const double first = Has(open[begin]) ? open[begin] : close[begin];
        if (Has(first))
            prices = {first, first, first, first, first};
        else
            ++begin;
    }
    Prices sum = prices;
    for (Index i = begin; i < end; ++i) { // comparisons with a missing value change nothing
        sum.high = std::max(sum.high, Has(high[i]) ? high[i] : close[i]);
        sum.low = std::min(sum.low, Has(low[i]) ? low[i] : close[i]);
        if (Has(close[i])) sum.close = close[i];
    }
    prices = sum;
}

// The part of each trading day whose prices count: its main sessions, or from and to a time of day. A record counts by the time at which
// it opens.
class TradingWindow {
public:
    explicit TradingWindow(const Arguments& given) {
        const auto timeOfDay = [&](const char* hour, const char* minute) {
            return uint32_t(given.Whole(hour) * 60 + given.Whole(minute)) * ETime::kMinute % ETime::kDay;
        };
        if (given.Flag("useStart")) m_start = timeOfDay("startHour", "startMinute");
        if (given.Flag("useEnd")) m_end = timeOfDay("endHour", "endMinute");
    }
    bool IsMainSession() const { return !m_start && !m_end; }
    ETime StartOf(const TradingDay& day) const { return m_start ? day.Reach(*m_start, day.begin) : day.open; }
    ETime EndOf(const TradingDay& day) const { return m_end ? day.Reach(*m_end, day.end) : day.close; }

private:
    std::optional<uint32_t> m_start, m_end;
};

// Goes back to the start of the last period that was written, which a change may have reached. Answers the period before it.
std::optional<Prices> Resume(Pass& pass) {
    const auto out = pass.Outputs<FromStart + 1>();
    const Index last = pass.LastWith(out[FromStart]);
    std::optional<Prices> before;
    if (last >= 0) before = {out[YestPivot][last], out[YestOpen][last], out[YestHigh][last], out[YestLow][last], out[YestClose][last]};
    pass.Redo(last >= 0 ? last - Index(out[FromStart][last]) : 0);
    return before;
}

void Pivots(Pass& pass) {
    const auto periodStart = IsWeekly(pass.arguments) ? &Timeline::StartOfWeek : &Timeline::StartOfDay;
    const TradingWindow window(pass.arguments);
    std::optional<Prices> before = Resume(pass);
    std::optional<Period> period;
    const auto closePeriod = [&] {
        if (!period) return;
        Prices& own = period->prices;
        if (before) {
            own.pivot = PivotPrice(pass.arguments.Whole("method"), *before, own.open);
            Write(pass, *period, *before);
        }
        if (Has(own.open)) before = own;
        period.reset();
    };
    ETime current;
    for (Index begin = pass.from, end; begin < pass.size; begin = end) { // a day at a time
        const std::optional<ETime> time = pass.times.At(begin);
        if (!time) break;
        const TradingDay day = pass.times.DayOf(*time);
        end = pass.times.EndBefore(day.next, begin, pass.size);
        const auto firstAt = [&](ETime at) { return at <= *time ? begin : pass.times.EndBefore(at, begin, end); };
        const Index inside = firstAt(window.StartOf(day)), outside = firstAt(window.EndOf(day));
        // Before the open and after the close the day's levels are worth seeing too.
        const Index first = window.IsMainSession() ? begin : inside, behind = window.IsMainSession() ? end : outside;
        if (first >= behind) continue;
        const ETime start = (pass.times.*periodStart)(*time);
        if (std::exchange(current, start) != start) closePeriod();
        if (!period) period = {{}, first, first};
        period->last = behind - 1;
        AddPrices(pass, inside, outside, period->prices);
    }
    closePeriod();
}

// The period before needs its own pivot, and so the one before it. A trading window may leave the short day of a week's first session
// empty.
Index FirstNeeded(const Pass& pass, Index first) {
    const bool hasWindow = pass.arguments.Flag("useStart") || pass.arguments.Flag("useEnd");
    if (IsWeekly(pass.arguments)) return pass.times.StartOfPeriod(first, 2, &Timeline::StartOfWeek);
    return pass.times.StartOfPeriod(first, hasWindow ? 3 : 2, &Timeline::StartOfDay);
}

std::vector<ArgumentRule> Rules() {
    constexpr auto kWhole = ArgumentRule::Whole;
    std::vector<ArgumentRule> rules = {
        {"period", ArgumentRule::Text}, {"method", kWhole},       {"useStart", kWhole, 0, 1}, {"startHour", kWhole, 0, 24},
        {"startMinute", kWhole, 0, 60}, {"useEnd", kWhole, 0, 1}, {"endHour", kWhole, 0, 24}, {"endMinute", kWhole, 0, 60}};
    for (size_t i = 0; i < kUserLevels; ++i) {
        rules.push_back({kUserSwitches[i], ArgumentRule::Flag});
        rules.push_back({kUserFactors[i], ArgumentRule::Real});
    }
    return rules;
}

const IndicatorEntry s_pivots({
    .type = OP_PVT,
    .meaning =
        "From the day or week before: P = (high + low + close) / 3, R10 = 2P - low, S10 = 2P - high, R20 = P + range, S20 = P - range.",
    .arguments = Rules(),
    .check = Check,
    .inputs = {{"Close"}, {"Open", "Close"}, kHighOrClose, kLowOrClose},
    .outputs = {"Pivot",     "Open",      "High",       "Low", "Close", "YestPivot", "YestOpen", "YestHigh", "YestLow",
                "YestClose", "DayMarker", "DayMarker2", "R05", "R10",   "R15",       "R20",      "R25",      "R30",
                "R35",       "R40",       "S05",        "S10", "S15",   "S20",       "S25",      "S30",      "S35",
                "S40",       "U1",        "U2",         "U3",  "U4",    "U5",        "U6"},
    .title = "Daily Pivot {input}",
    .firstNeeded = FirstNeeded,
    .formula = Pivots,
});

} // namespace
