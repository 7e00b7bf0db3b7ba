#include "quillmod/plugins/ForwardingTicSet.h"

#include <algorithm>
#include <utility>

ForwardingTicSet::ForwardingTicSet(ManagerServices& manager, std::string symbol, const TicSubscriptionOptions& options)
    : ITicSet(manager.IsSingleThreaded()), m_manager(manager), m_symbol(std::move(symbol)), m_options(options) {}

void ForwardingTicSet::Close() {
    m_closed = true;
    ReleaseInner();
}

int ForwardingTicSet::RequestTicsBefore(int32_t endTime, int count) {
    IAutoLock lock(this);
    return Asked(m_inner && m_inner->RequestTicsBefore(endTime, count));
}

int ForwardingTicSet::RequestTicsFrom(int32_t startTime) {
    IAutoLock lock(this);
    return Asked(m_inner && m_inner->RequestTicsFrom(startTime));
}

void ForwardingTicSet::ShrinkToTime(int32_t time, bool release) {
    IAutoLock lock(this);
    if (m_inner) m_inner->ShrinkToTime(time, release);
}

void ForwardingTicSet::ShrinkToCount(uint32_t count, bool release) {
    IAutoLock lock(this);
    if (m_inner) m_inner->ShrinkToCount(count, release);
}

int ForwardingTicSet::Asked(bool requested) {
    if (requested) m_error = 0;
    return requested;
}

bool ForwardingTicSet::SubscribeInner(const std::string& symbol, Route route) {
    if (m_closed) return false;
    // Time has passed since the host asked, and the history has to reach the live ticks.
    if (m_options.GetRealTime()) m_options.SetEndTime(std::max(m_options.GetEndTime(), m_manager.GetServerTime()));
    m_error = 0;
    m_inner = route == Route::Feed ? m_manager.SubscribeFeedTics(symbol.c_str(), this, &m_options)
                                   : m_manager.SubscribeTics(symbol.c_str(), this, &m_options);
    return m_inner;
}

void ForwardingTicSet::ReleaseInner() {
    if (m_inner) m_manager.UnsubscribeTics(std::exchange(m_inner, nullptr), this);
}

void ForwardingTicSet::OnTicError(ITicSet* set, int code) {
    m_error = code;
    Tell(&ITicListener::OnTicError, SetToName(set), code);
}
