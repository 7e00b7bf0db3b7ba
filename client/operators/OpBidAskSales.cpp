#include "client/operators/OpBidAskSales.h"

#include "client/operators/OpTraces.h"
#include "client/session/SessionServices.h"

static OperatorMakerFor<OpBidAskSales> s_ticks(OP_BASALES, DataPath::Server);

bool OpBidAskSales::Create() {
    OpRequest input = m_request;
    input.SetType(OP_TRACES);
    m_blocks.reset(m_session.CreateTRecordSetFromExpr(input, TRecordSet::WholeSeries));
    if (!m_blocks) return false;
    m_blocks->SetSink(this);
    return m_blocks->Init(0, 0) > 0;
}

void OpBidAskSales::OnTimer(uint32_t clock) {
    TickOperator::OnTimer(clock);
    if (yQueuedForDeletion) m_blocks.reset(); // lets the input end too
}

void OpBidAskSales::OnChange(TRecordSet* set, int code, int32_t a, int32_t b) {
    if (code == 2) return EndRequest();
    if (code != 1) return;
    uint32_t update = 0;
    const bool isLive = a == b && set->GetRecDWord(a, OpTraces::UpdateType, &update) && int32_t(update) == OpTraces::Live;
    if (isLive && a >= m_firstRead) return TakeLive(a);
    const bool areOlder = m_firstRead != INT32_MAX && b < m_firstRead;
    m_firstRead = std::min(m_firstRead, a);
    if (areOlder) return Prepend(Read(a, b));
    int32_t first = 0, last = 0;
    set->GetRecRange(&first, &last);
    Replace(Read(first, last));
}

// The servers' own filters may let more through.
std::vector<ETrade> OpBidAskSales::Read(int32_t first, int32_t last) const {
    std::vector<ETrade> ticks;
    for (int32_t record = first; record <= last; ++record)
        if (const auto* store = static_cast<const RTOpTrade*>(m_blocks->GetRecPointer(record, OpTraces::Store)))
            for (int32_t i = 0; i < store->GetNItems(); ++i)
                if (const ETrade tick = store->GetRecord(i); Accepts(tick)) ticks.push_back(tick);
    return ticks;
}

void OpBidAskSales::TakeLive(int32_t record) {
    uint32_t i = 0;
    const auto* store = static_cast<const RTOpTrade*>(m_blocks->GetRecPointer(record, OpTraces::Store));
    if (!store || !m_blocks->GetRecDWord(record, OpTraces::UpdateIndex, &i)) return;
    if (const ETrade tick = store->GetRecord(int32_t(i)); Accepts(tick)) Append(tick);
}
