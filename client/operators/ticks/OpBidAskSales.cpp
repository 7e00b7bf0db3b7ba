#include "client/operators/ticks/OpBidAskSales.h"

#include "client/operators/OpTraces.h"
#include "client/operators/SessionServices.h"

#include <numeric>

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

// Another series of the symbol may have had them fetched already.
void OpBidAskSales::RequestFrom(ETime from) {
    int32_t first = 0, last = 0;
    if (m_ticksOf.empty() && m_blocks->GetRecRange(&first, &last)) OnChange(m_blocks.get(), 1, first, last);
    m_blocks->RqDataAtTime(from.GetValue(), 0);
    if (!IsRequestPending()) EndRequest();
}

void OpBidAskSales::OnChange(TRecordSet* set, int code, int32_t a, int32_t b) {
    if (code == 2) return EndRequest();
    if (code != 1) return;
    uint32_t update = 0;
    const int32_t newest = m_firstBlock + int32_t(m_ticksOf.size()) - 1;
    const bool isLive = a == b && set->GetRecDWord(a, OpTraces::UpdateType, &update) && int32_t(update) == OpTraces::Live;
    if (isLive && a == newest && !m_ticksOf.empty()) return TakeLive(a);

    std::vector<ETrade> ticks;
    if (!m_ticksOf.empty() && b < m_firstBlock) {
        const std::vector<size_t> counts = Read(a, b, ticks);
        m_ticksOf.insert(m_ticksOf.begin(), counts.begin(), counts.end());
        m_firstBlock = a;
        return Prepend(ticks);
    }
    if (m_ticksOf.empty() || a < m_firstBlock) {
        m_ticksOf.clear();
        m_firstBlock = a;
    }
    m_ticksOf.resize(std::min(m_ticksOf.size(), size_t(a - m_firstBlock)));
    const size_t kept = std::accumulate(m_ticksOf.begin(), m_ticksOf.end(), size_t(0));
    int32_t first = 0, last = b;
    set->GetRecRange(&first, &last); // blocks behind the changed ones may have other numbers now
    const std::vector<size_t> counts = Read(m_firstBlock + int32_t(m_ticksOf.size()), last, ticks);
    m_ticksOf.insert(m_ticksOf.end(), counts.begin(), counts.end());
    Replace(kept, ticks);
}

// Answers how many ticks each block has. The servers' own filters may let more through.
std::vector<size_t> OpBidAskSales::Read(int32_t first, int32_t last, std::vector<ETrade>& ticks) const {
    std::vector<size_t> counts;
    for (int32_t record = first; record <= last; ++record) {
        const size_t before = ticks.size();
        if (const auto* store = static_cast<const RTOpTrade*>(m_blocks->GetRecPointer(record, OpTraces::Store)))
            for (int32_t i = 0; i < store->GetNItems(); ++i)
                if (const ETrade tick = store->GetRecord(i); Accepts(tick)) ticks.push_back(tick);
        counts.push_back(ticks.size() - before);
    }
    return counts;
}

void OpBidAskSales::TakeLive(int32_t record) {
    uint32_t i = 0;
    const auto* store = static_cast<const RTOpTrade*>(m_blocks->GetRecPointer(record, OpTraces::Store));
    if (!store || !m_blocks->GetRecDWord(record, OpTraces::UpdateIndex, &i)) return;
    const ETrade tick = store->GetRecord(int32_t(i));
    if (!Accepts(tick)) return;
    ++m_ticksOf.back();
    Append(tick);
}
