#include "quillmod/base/ManagerServices.h"

#include <utility>

static thread_local ManagerServices::CallScope* t_innermostCall = nullptr;

ManagerServices::CallScope::CallScope(ManagerServices& manager) : m_manager(manager), m_outer(std::exchange(t_innermostCall, this)) {
    constexpr int kBetweenLooks = 20; // ms
    ++m_manager.m_calls;
    while (!(m_locked = m_manager.LockWithin(kBetweenLooks)) && !m_manager.m_stopping) {}
}

ManagerServices::CallScope::~CallScope() {
    --m_manager.m_calls;
    t_innermostCall = m_outer;
    if (m_locked) m_manager.Unlock();
}

ManagerServices::CallScope* ManagerServices::CallScope::FindOutermost(const ManagerServices& manager) {
    CallScope* outermost = nullptr;
    for (CallScope* scope = t_innermostCall; scope; scope = scope->m_outer)
        if (&scope->m_manager == &manager) outermost = scope;
    return outermost;
}

void ManagerServices::EndAfterCalls(std::unique_ptr<ManagerServices> manager) {
    CallScope* const scope = CallScope::FindOutermost(*manager);
    if (!scope) return;
    manager->Stop();
    scope->m_ending = std::move(manager);
}
