#include "platform/core/system/Waiting.h"

#include <map>

struct CEvent::State : WaitList {
    bool manual = false, set = false;
};

CEvent::CEvent(bool manual, bool set, const std::string& name) {
    const auto make = [&] {
        auto state = std::make_shared<State>();
        state->manual = manual;
        state->set = set;
        return state;
    };
    if (name.empty()) {
        m_state = make();
        return;
    }
    static auto& named = *new std::map<std::string, std::weak_ptr<State>>; // never freed: events are made and used at exit too
    std::lock_guard lock(Waiting::Lock());
    std::erase_if(named, [](const auto& entry) { return entry.second.expired(); });
    m_state = named[name].lock();
    if (!m_state) named[name] = m_state = make();
}

CEvent::~CEvent() = default;

void CEvent::Set() {
    std::lock_guard lock(Waiting::Lock());
    if (!std::exchange(m_state->set, true)) Waiting::Wake(*m_state);
}

void CEvent::Reset() {
    std::lock_guard lock(Waiting::Lock());
    m_state->set = false;
}

bool CEvent::Test() {
    std::lock_guard lock(Waiting::Lock());
    return m_state->set;
}

bool CEvent::Take(bool) { return m_state->manual ? m_state->set : std::exchange(m_state->set, false); }

WaitList* CEvent::Waiters() { return m_state.get(); }
