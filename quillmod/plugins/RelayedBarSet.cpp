#include "quillmod/plugins/RelayedBarSet.h"

RelayedBarSet::RelayedBarSet(ManagerServices& manager, std::string symbol, IBar::EINTERVAL interval, const IBarSubscriptionOptions& options)
    : ForwardingBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_symbol(std::move(symbol)),
      m_interval(interval), m_options(&options) {}

void RelayedBarSet::Close() {
    m_closed = true;
    CloseNotifier();
    ReleaseInner();
}

int RelayedBarSet::RequestMoreBars(int count) {
    IAutoLock lock(this);
    const int requested = ForwardingBarSet::RequestMoreBars(count);
    if (requested) m_error = 0;
    return requested;
}

void RelayedBarSet::Refresh() {
    IAutoLock lock(this);
    if (!GetInner()) return;
    m_error = 0;
    GetInner()->Refresh();
}

bool RelayedBarSet::SubscribeInner(const std::string& symbol, Route route) {
    if (m_closed) return false;
    m_error = 0;
    SetInner(route == Route::Feed ? m_manager.SubscribeFeedBars(symbol.c_str(), m_interval, this, m_options)
                                  : m_manager.SubscribeBars(symbol.c_str(), m_interval, this, &m_options));
    return GetInner();
}

void RelayedBarSet::ReleaseInner() {
    IBarSet* const inner = GetInner();
    SetInner(nullptr);
    if (inner) m_manager.UnsubscribeBars(inner, this);
}

void RelayedBarSet::OnBackFillComplete(IBarSet*) {
    m_error = 0;
    BNFireOnBarBackFillComplete(this);
}

void RelayedBarSet::OnBarError(IBarSet*, int code) {
    m_error = code;
    BNFireOnBarError(this, code);
}
