#include "quillmod/plugins/RelayedBarSet.h"

#include <algorithm>
#include <vector>

namespace {

struct HeldLock {
    const RelayedBarSet* outer;
    const IBarSet* inner;
};
thread_local std::vector<HeldLock> heldLocks;

} // namespace

RelayedBarSet::RelayedBarSet(CInternalManager& manager, std::string symbol, IBar::EINTERVAL interval,
                             const IBarSubscriptionOptions& options)
    : ForwardingBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_symbol(std::move(symbol)),
      m_interval(interval), m_options(&options) {}

void RelayedBarSet::Close() {
    m_closed = true;
    CloseNotifier();
    ReleaseInner();
}

void RelayedBarSet::Lock() const {
    if (IsSingleThreaded()) return;
    const IBarSet* const inner = GetInner();
    if (inner) inner->Lock();
    heldLocks.push_back({this, inner});
}

void RelayedBarSet::Unlock() const {
    const auto held = std::find_if(heldLocks.rbegin(), heldLocks.rend(), [&](const HeldLock& each) { return each.outer == this; });
    if (held == heldLocks.rend()) return;
    if (held->inner) held->inner->Unlock();
    heldLocks.erase(std::next(held).base());
}

int RelayedBarSet::RequestMoreBars(int count) {
    const int requested = ForwardingBarSet::RequestMoreBars(count);
    if (requested) m_error = 0;
    return requested;
}

void RelayedBarSet::Refresh() {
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
