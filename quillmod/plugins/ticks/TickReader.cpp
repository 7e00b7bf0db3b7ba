#include "quillmod/plugins/ticks/TickReader.h"

#include "quillmod/plugins/ticks/SessionTicSet.h"

TickReader::TickReader(const ITicSet& ticks, const TickFilter& filter) : m_set(&ticks), m_filter(filter) {
    if (const auto* const own = dynamic_cast<const SessionTicSet*>(&ticks)) m_stored = &own->GetTicks();
}

TickBasedBars TickReader::BuildDay(ITickBasedBarBuilder& builder, int first, int last, int maxBars) const {
    TickBasedBars bars;
    const auto add = [&](const auto& tick) {
        if (const auto counted = m_filter.Read(tick)) builder.AddTick(*counted, Direction::Forward, maxBars, bars);
    };
    if (m_stored)
        std::for_each(m_stored->begin() + first, m_stored->begin() + last, add);
    else
        for (int i = first; i < last; ++i) add(*m_set->GetTic(i));
    return bars;
}
