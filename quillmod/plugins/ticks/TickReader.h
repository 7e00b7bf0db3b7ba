// A series of ticks as bar builders see it: which of them count, and with what price and size.
#pragma once
#include "quillmod/plugins/ticks/BarBuilders.h"
#include "quillmod/plugins/ticks/LiteTick.h"

#include <algorithm>

struct TickFilter {
    SessionWindow session{0, 0};
    bool usesQuotes = false;   // bids count like trades
    bool withoutTyped = false; // ticks with type bits don't
    int32_t startTime = -1;

    template <class Tick> std::optional<BarTick> Read(const Tick& tick) const {
        constexpr uint32_t kOnlyAsFormT = 1 << 26;
        const int32_t time = tick.GetTime();
        if (time < startTime || !session.IsInSession(time) || tick.IsCIDApplied() || (withoutTyped && tick.HasTypeBits())) return {};
        if (tick.GetFlags() & kOnlyAsFormT && !tick.IsFormT()) return {};
        if (tick.IsTrade()) return BarTick{time, std::max(tick.GetTradeSize(), 1), tick.GetPrice()};
        if (!usesQuotes || tick.GetBid() == 0) return {};
        return BarTick{time, std::max(tick.GetBidSize(), 1), tick.GetBid()};
    }
};

// The library's own ticks are read where they lie, without a virtual call; those of a host's plug-in through their interface.
class TickReader {
public:
    TickReader(const std::deque<LiteTick>& ticks, const TickFilter& filter) : m_stored(&ticks), m_filter(filter) {}
    TickReader(const ITicSet& ticks, const TickFilter& filter);

    int GetCount() const { return m_stored ? int(m_stored->size()) : m_set->GetCount(); }
    int32_t TimeAt(int index) const { return m_stored ? (*m_stored)[size_t(index)].GetTime() : m_set->GetTic(index)->GetTime(); }
    std::optional<BarTick> Read(int index) const {
        return m_stored ? m_filter.Read((*m_stored)[size_t(index)]) : m_filter.Read(*m_set->GetTic(index));
    }

    // The bars of the ticks from `first` up to before `last`, cut forward by a new builder, which can then go on with them.
    TickBasedBars BuildDay(ITickBasedBarBuilder& builder, int first, int last, int maxBars) const;

private:
    const std::deque<LiteTick>* m_stored = nullptr;
    const ITicSet* m_set = nullptr;
    const TickFilter m_filter;
};
