#include "quillmod/plugins/ticks/BarBuilders.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <cmath>

namespace {

using enum Direction;

// `State` is what a kind remembers of each direction.
template <IBar::EINTERVAL kInterval, class State> class Builder : public ITickBasedBarBuilder {
public:
    explicit Builder(double value) : m_value(value), m_size(std::max(ToCoord(value), 1)) {}
    void Reset(Direction direction) override { StateOf(direction) = {}; }

protected:
    State& StateOf(Direction direction) { return m_states[size_t(direction)]; }
    static TickBasedBar& Current(Direction direction, TickBasedBars& bars) { return direction == Forward ? bars.back() : bars.front(); }

    TickBasedBar& Open(const BarTick& tick, Direction direction, TickBasedBars& bars) const {
        return direction == Forward ? bars.emplace_back(tick, kInterval, m_value) : bars.emplace_front(tick, kInterval, m_value);
    }
    static void TakePrice(TickBasedBar& bar, const BarTick& tick, Direction direction) {
        bar.high = std::max(bar.high, tick.price);
        bar.low = std::min(bar.low, tick.price);
        bar.volume += tick.size;
        (direction == Forward ? bar.last : bar.open) = tick.price;
    }
    static void Update(TickBasedBar& bar, const BarTick& tick, Direction direction) {
        TakePrice(bar, tick, direction);
        (direction == Forward ? bar.endTime : bar.startTime) = tick.time;
    }

    const double m_value;
    const int m_size; // the value as a whole number

private:
    State m_states[2]{};
};

struct Count {
    int count = 0; // of the current bar; 0 before the first tick
};

class NTickBarBuilder : public Builder<IBar::kTicks, Count> {
public:
    using Builder::Builder;
    void AddTick(const BarTick& tick, Direction direction, int, TickBasedBars& bars) override {
        int& count = StateOf(direction).count;
        if (count == 0 || count == m_size || bars.empty()) {
            Open(tick, direction, bars).counter = count = 1;
            return;
        }
        TickBasedBar& bar = Current(direction, bars);
        Update(bar, tick, direction);
        bar.counter = ++count;
    }
};

// The slots are fixed, so the bars themselves tell whether a tick's slot has one, whichever direction made it.
class SecondsBarBuilder : public Builder<IBar::kSeconds, Count> {
public:
    SecondsBarBuilder(double value, const SessionWindow& session) : Builder(value), m_session(session) {}
    void AddTick(const BarTick& tick, Direction direction, int, TickBasedBars& bars) override {
        if (tick.time < m_slot.from || tick.time >= m_slot.to) m_slot = SlotOf(tick.time);
        int& updates = StateOf(direction).count;
        if (bars.empty() || (direction == Forward ? bars.back().startTime < m_slot.from : bars.front().startTime > m_slot.from)) {
            TickBasedBar& bar = Open(tick, direction, bars);
            bar.startTime = m_slot.from;
            bar.endTime = SaturateTime(int64_t(m_slot.from) + m_size - 1);
            updates = 0;
            return;
        }
        TakePrice(Current(direction, bars), tick, direction);
        if (direction == Forward) bars.back().counter = updates++;
    }

private:
    TimeSpan SlotOf(int32_t time) const {
        const int64_t session = m_session.GetSessionStart(time), from = time - (time - session) % m_size;
        return {int32_t(from), SaturateTime(std::min(from + m_size, session + kSecondsPerDay))};
    }

    const SessionWindow m_session;
    TimeSpan m_slot; // of the latest tick
};

struct Fresh {
    bool fresh = false; // the next tick does not fill the bar that is there
};

class VolumeBarBuilder : public Builder<IBar::kVolume, Fresh> {
public:
    using Builder::Builder;
    void Reset(Direction direction) override { StateOf(direction).fresh = true; }
    void AddTick(const BarTick& tick, Direction direction, int maxBars, TickBasedBars& bars) override {
        int32_t left = tick.size;
        if (!std::exchange(StateOf(direction).fresh, false) && !bars.empty()) {
            TickBasedBar& bar = Current(direction, bars);
            const int32_t fits = int32_t(std::min<int64_t>(left, m_size - bar.volume));
            if (fits > 0) {
                Update(bar, {tick.time, fits, tick.price}, direction);
                if (direction == Forward) bar.counter = int32_t(bar.volume);
                left -= fits;
            }
        }
        if (left <= 0) return;
        const auto open = [&](int32_t volume) { Open({tick.time, volume, tick.price}, direction, bars).counter = volume; };
        for (int whole = std::min(left / m_size, maxBars - int(bars.size())); whole > 0; --whole) open(m_size);
        if (left % m_size) open(left % m_size);
    }
};

struct Levels {
    int count = 0; // of the current bar; 0 before the first tick
    double price = 0;
};

class PriceChangeBarBuilder : public Builder<IBar::kPriceChange, Levels> {
public:
    using Builder::Builder;
    void AddTick(const BarTick& tick, Direction direction, int, TickBasedBars& bars) override {
        Levels& levels = StateOf(direction);
        const bool changed = std::abs(tick.price - levels.price) > kSamePrice;
        levels.price = tick.price;
        if (levels.count == 0 || (changed && levels.count == m_size) || bars.empty()) {
            Open(tick, direction, bars).counter = levels.count = 1;
            return;
        }
        levels.count += changed;
        Update(Current(direction, bars), tick, direction);
        if (direction == Forward) bars.back().counter = levels.count;
    }

private:
    static constexpr double kSamePrice = 1e-10; // history and live feeds may round one price differently
};

class RangeBarBuilder : public Builder<IBar::kRange, Count> {
public:
    using Builder::Builder;
    bool IsForwardOnly() const override { return true; }
    void AddTick(const BarTick& tick, Direction, int, TickBasedBars& bars) override {
        int& ticks = StateOf(Forward).count;
        if (ticks > 0 && !bars.empty()) {
            TickBasedBar& bar = bars.back();
            if (std::max(std::abs(tick.price - bar.high), std::abs(tick.price - bar.low)) - kTolerance <= m_value) {
                Update(bar, tick, Forward);
                bar.counter = ticks++ - 1;
                return;
            }
            // A closed bar spans the whole range, towards the tick that broke out.
            if (tick.price > bar.high) bar.last = bar.high = bar.low + m_value;
            if (tick.price < bar.low) bar.last = bar.low = bar.high - m_value;
        }
        Open(tick, Forward, bars);
        ticks = 1;
    }

private:
    static constexpr double kTolerance = 1e-8;
};

} // namespace

std::unique_ptr<ITickBasedBarBuilder> CreateTickBasedBarBuilder(IBar::EINTERVAL interval, double value, const SessionWindow& session) {
    switch (interval) {
    case IBar::kTicks: return std::make_unique<NTickBarBuilder>(value);
    case IBar::kSeconds: return std::make_unique<SecondsBarBuilder>(value, session);
    case IBar::kVolume: return std::make_unique<VolumeBarBuilder>(value);
    case IBar::kPriceChange: return std::make_unique<PriceChangeBarBuilder>(value);
    case IBar::kRange: return std::make_unique<RangeBarBuilder>(value);
    default: return nullptr;
    }
}
