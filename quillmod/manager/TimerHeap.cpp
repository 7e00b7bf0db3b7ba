#include "quillmod/manager/TimerHeap.h"

#include "quillmod/manager/InternalManager.h"
#include "quillmod/manager/Logging.h"
#include "quillmod/manager/TimeHelpers.h"

static constexpr DWORD kPumpPeriod = 100; // ms

std::unique_ptr<ITimerHeap> CreateTimerHeap(CInternalManager& manager, int windowMode) {
    if (windowMode) return std::make_unique<CWndTimerHeap>(manager);
    return std::make_unique<CThreadTimerHeap>(manager);
}

ITimerHeapImpl::ITimerHeapImpl(CInternalManager& manager) : ILock(manager.IsSingleThreaded()), m_manager(manager) {}

void ITimerHeapImpl::Add(int delaySeconds, ITimerHeapListener* listener, intptr_t param) {
    const int32_t due = SaturateTime(int64_t(m_manager.GetServerTime()) + delaySeconds);
    IAutoLock lock(this);
    m_entries.insert({due, {listener, param, m_nextNumber++}});
}

void ITimerHeapImpl::Remove(ITimerHeapListener* listener, intptr_t param, bool all) {
    IAutoLock lock(this);
    for (auto it = m_entries.begin(); it != m_entries.end();) {
        if (it->second.listener != listener || it->second.param != param) {
            ++it;
            continue;
        }
        it = m_entries.erase(it);
        if (!all) return;
    }
}

void ITimerHeapImpl::RemoveAll(ITimerHeapListener* listener) {
    {
        IAutoLock lock(this);
        std::erase_if(m_entries, [&](const auto& entry) { return entry.second.listener == listener; });
        if (m_called != listener || IsSingleThreaded()) return;
    }
    CSingleLock untilReturned(m_calling);
}

void ITimerHeapImpl::Clear() {
    IAutoLock lock(this);
    m_entries.clear();
}

bool ITimerHeapImpl::TakeDue(int32_t now, uint64_t end, Entry& entry) {
    IAutoLock lock(this);
    m_called = nullptr;
    for (auto it = m_entries.begin(); it != m_entries.end() && it->first <= now; ++it) {
        if (it->second.number >= end) continue;
        entry = it->second;
        m_called = entry.listener;
        m_entries.erase(it);
        return true;
    }
    return false;
}

void ITimerHeapImpl::Pump() {
    const CInternalManager::CallScope calls(m_manager);
    m_manager.NotifyBeforePump();
    const int32_t now = m_manager.GetServerTime();
    uint64_t end;
    {
        IAutoLock lock(this);
        end = m_nextNumber;
    }
    for (bool found = true; found;) {
        CSingleLock calling(m_calling, !IsSingleThreaded()); // before the entry is taken, so that RemoveAll cannot slip between
        Entry entry;
        found = TakeDue(now, end, entry);
        if (found) entry.listener->OnTimerHeapEvent(entry.param);
    }
    m_manager.NotifyAfterPump();
}

CWndTimerHeap::CWndTimerHeap(CInternalManager& manager) : m_heap(manager) {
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

void CWndTimerHeap::OnTimer(UINT) {
    if (!m_paused && m_suspended == 0) m_heap.Pump();
}

CThreadTimerHeap::CThreadTimerHeap(CInternalManager& manager) : m_heap(manager) {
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
