// Hosts that open hundreds of quotes at once get their sets at once; the operators behind them follow a few at a time.
#include "client/include/SnapshotSet.h"
#include "client/operators/OperatorMgr.h"
#include "client/session/KwoMain.h"

static constexpr size_t kPerStep = 50;

SnapshotSet* KwoMain::CreateDeferredSnapshotSet(const char* symbol) {
    if (!m_deferral) return CreateSnapshotSet(symbol);
    auto* set = new SnapshotSet(nullptr);
    m_deferred.emplace_back(symbol, set);
    return set;
}

void KwoMain::ForgetDeferred(SnapshotSet* set) {
    std::erase_if(m_deferred, [&](const auto& waiting) { return waiting.second == set; });
}

// Sinks may delete waiting sets meanwhile.
void KwoMain::BindDeferredSnapshots() {
    for (size_t i = 0; i < kPerStep && !m_deferred.empty() && m_operators; ++i) {
        const auto [symbol, set] = m_deferred.front();
        m_deferred.pop_front();
        m_operators->RebindSnapshotSet({symbol, set});
    }
}
