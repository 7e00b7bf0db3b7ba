#include "quillmod/base/TimerHeap.h"

#include "quillmod/base/Logging.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/base/TimeHelpers.h"

#include <algorithm>
#include <utility>

static constexpr DWORD kPumpPeriod = 100, kRestingPeriod = 1000; // ms

std::unique_ptr<ITimerHeap> CreateTimerHeap(ManagerServices& manager, int windowMode) {
    if (windowMode) return std::make_unique<CWndTimerHeap>(manager);
    return std::make_unique<CThreadTimerHeap>(manager);
}

ITimerHeapImpl::ITimerHeapImpl(ManagerServices& manager) : ILock(manager.IsSingleThreaded()), m_manager(manager) {}

// The server's time, but for its steps back: whatever waits would wait that much longer.
int32_t ITimerHeapImpl::Time() {
    IAutoLock lock(this);
    const int32_t before = std::exchange(m_serverTime, m_manager.GetServerTime());
    m_time = SaturateTime(int64_t(m_time) + std::max(m_serverTime - before, 0));
    return m_time;
}

void ITimerHeapImpl::Add(int delaySeconds, ITimerHeapListener* listener, intptr_t param) {
    const int32_t due = delaySeconds > 0 ? SaturateTime(int64_t(Time()) + delaySeconds) : INT32_MIN;
    IAutoLock lock(this);
    const uint64_t number = m_nextNumber++;
    m_schedule[{due, number}] = m_entries.insert({listener, param, due, number}).first;
}

ITimerHeapImpl::Entries::iterator ITimerHeapImpl::Erase(Entries::iterator entry) {
    m_schedule.erase({entry->due, entry->number});
    return m_entries.erase(entry);
}

void ITimerHeapImpl::Remove(ITimerHeapListener* listener, intptr_t param, bool all) {
    IAutoLock lock(this);
    auto entry = m_entries.lower_bound({listener, param, INT32_MIN, 0});
    while (entry != m_entries.end() && entry->listener == listener && entry->param == param) {
        entry = Erase(entry);
        if (!all) return;
    }
}

void ITimerHeapImpl::RemoveAll(ITimerHeapListener* listener) {
    IAutoLock lock(this); // held by a thread that pumps, so that its call has ended
    auto entry = m_entries.lower_bound({listener, INTPTR_MIN, INT32_MIN, 0});
    while (entry != m_entries.end() && entry->listener == listener) entry = Erase(entry);
}

void ITimerHeapImpl::Clear() {
    IAutoLock lock(this);
    m_schedule.clear();
    m_entries.clear();
}

// Only where all entries come from the window's own thread, which can speed its timer up again.
bool ITimerHeapImpl::MayRest() {
    constexpr int64_t kSoonSeconds = 5;
    if (!IsSingleThreaded() || !m_manager.GetPumpListeners().IsEmpty()) return false;
    return m_schedule.empty() || m_schedule.begin()->second->due > Time() + kSoonSeconds;
}

bool ITimerHeapImpl::TakeDue(int32_t now, uint64_t end, Entry& entry) {
    auto next = m_schedule.begin();
    while (next != m_schedule.end() && next->second->number >= end) // the rest of that second came during this pump too
        next = m_schedule.upper_bound({next->second->due, UINT64_MAX});
    if (next == m_schedule.end() || next->second->due > now) return false;
    entry = *next->second;
    Erase(next->second);
    return true;
}

void ITimerHeapImpl::Pump() {
    const ManagerServices::CallScope calls(m_manager);
    if (!calls) return;
    const ListenerList<IPumpListener>& listeners = m_manager.GetPumpListeners();
    listeners.ForEach([](IPumpListener* listener) { listener->OnBeforePump(); });
    const int32_t now = Time();
    const uint64_t end = m_nextNumber;
    for (Entry entry; TakeDue(now, end, entry);) entry.listener->OnTimerHeapEvent(entry.param);
    listeners.ForEach([](IPumpListener* listener) { listener->OnAfterPump(); });
}

CWndTimerHeap::CWndTimerHeap(ManagerServices& manager) : m_heap(manager) {
    if (CreateMessageWindow("wndtimerheap", "Quillmod TimerHeap"))
        SetTimer(1, kPumpPeriod);
    else
        TraceMessage("Warning: unable to create Quillmod message window!\n");
}

CWndTimerHeap::~CWndTimerHeap() { Close(); }

void CWndTimerHeap::Close() {
    DestroyWindow();
    m_heap.Clear();
}

void CWndTimerHeap::AddTimer(int delaySeconds, ITimerHeapListener* listener, intptr_t param) {
    m_heap.Add(delaySeconds, listener, param);
    if (m_resting) Rest(m_heap.MayRest());
}

void CWndTimerHeap::Rest(bool rest) {
    if (m_hWnd && std::exchange(m_resting, rest) != rest) SetTimer(1, rest ? kRestingPeriod : kPumpPeriod);
}

void CWndTimerHeap::OnTimer(UINT) {
    Rest(m_heap.MayRest()); // first, since a listener may end the manager
    if (!m_paused && m_suspended == 0) m_heap.Pump();
}

CThreadTimerHeap::CThreadTimerHeap(ManagerServices& manager) : m_heap(manager) {
    m_thread.Start([this] { return Run(); });
}

CThreadTimerHeap::~CThreadTimerHeap() { Close(); }

void CThreadTimerHeap::Close() {
    m_stop.Set();
    m_thread.Join();
    m_heap.Clear();
}

int CThreadTimerHeap::Run() {
    while (!m_stop.Wait(kPumpPeriod))
        if (!m_paused) m_heap.Pump();
    return 0;
}
