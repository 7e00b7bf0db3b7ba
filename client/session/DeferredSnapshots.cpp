// Hosts that open hundreds of quotes at once get their sets at once; the operators behind them follow a few at a time.
#include "client/include/SnapshotSet.h"
#include "client/operators/OperatorMgr.h"
#include "client/session/KwoMain.h"

static constexpr size_t kPerStep = 50;

SnapshotSet* KwoMain::CreateDeferredSnapshotSet(const char* symbol) {
    if (!m_deferral) return CreateSnapshotSet(symbol);
    auto* set = new SnapshotSet(nullptr);
    m_deferred.emplace(set, symbol);
    m_deferredOrder.push_back(set);
    return set;
}

void KwoMain::ForgetDeferred(SnapshotSet* set) {
    if (m_deferred.erase(set) && m_deferred.empty()) m_deferredOrder.clear();
}

// Sinks may delete waiting sets meanwhile.
void KwoMain::BindDeferredSnapshots() {
    for (size_t bound = 0; bound < kPerStep && !m_deferredOrder.empty() && m_operators;) {
        const auto waiting = m_deferred.extract(m_deferredOrder.front());
        m_deferredOrder.pop_front();
        if (!waiting) continue;
        m_operators->RebindSnapshotSet({waiting.mapped(), waiting.key()});
        ++bound;
    }
}
