// The library's one scheduler: everything delayed is an entry that names a listener and a parameter, and fires once when the manager's
// server clock has gone that far.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/ILock.h"

#include <atomic>
#include <map>
#include <memory>
#include <set>

class ManagerServices;

class ITimerHeapListener {
public:
    virtual void OnTimerHeapEvent(intptr_t param) = 0;

protected:
    ~ITimerHeapListener() = default;
};

class ITimerHeap {
public:
    virtual ~ITimerHeap() = default;
    virtual void Close() = 0; // for good: no further call, and the entries are gone
    virtual void AddTimer(int delaySeconds, ITimerHeapListener* listener, intptr_t param) = 0; // 0: at the next pump
    virtual void RemoveTimer(ITimerHeapListener* listener, intptr_t param) = 0;
    // After it the listener is never called again: a call that another thread is making is waited for.
    virtual void RemoveTimers(ITimerHeapListener* listener) = 0;
    virtual int IsPaused() const = 0;
    virtual void Pause() = 0;
    virtual void Resume() = 0;
    virtual void Suspend(bool on) = 0; // counted by the window heap, nothing for the thread heap
};

std::unique_ptr<ITimerHeap> CreateTimerHeap(ManagerServices& manager, int windowMode);

// The entries under both drivers. Due ones leave the heap one by one before their call, so a call may pump again.
class ITimerHeapImpl : public ILock {
public:
    explicit ITimerHeapImpl(ManagerServices& manager);
    void Add(int delaySeconds, ITimerHeapListener* listener, intptr_t param);
    void Remove(ITimerHeapListener* listener, intptr_t param, bool all); // else the earliest one
    void RemoveAll(ITimerHeapListener* listener);
    void Clear();
    bool MayRest();
    virtual void Pump();

private:
    struct Entry {
        ITimerHeapListener* listener;
        intptr_t param;
        int32_t due;
        uint64_t number; // entries added during a pump wait for the next one
        auto operator<=>(const Entry&) const = default;
    };
    using Entries = std::set<Entry>;
    int32_t Time();
    Entries::iterator Erase(Entries::iterator entry);
    bool TakeDue(int32_t now, uint64_t end, Entry& entry);

    ManagerServices& m_manager;
    Entries m_entries;                                                    // those of one listener lie together
    std::map<std::pair<int32_t, uint64_t>, Entries::iterator> m_schedule; // by due second; equal ones in the order they came
    uint64_t m_nextNumber = 0;
    int32_t m_time = 0, m_serverTime = 0; // as it was last looked at
};

class CWndTimerHeap : public ITimerHeap, private CMsgWnd {
public:
    explicit CWndTimerHeap(ManagerServices& manager);
    ~CWndTimerHeap() override;
    void Close() override;
    void AddTimer(int delaySeconds, ITimerHeapListener* listener, intptr_t param) override;
    void RemoveTimer(ITimerHeapListener* listener, intptr_t param) override { m_heap.Remove(listener, param, true); }
    void RemoveTimers(ITimerHeapListener* listener) override { m_heap.RemoveAll(listener); }
    int IsPaused() const override { return m_paused; }
    void Pause() override { m_paused = 1; }
    void Resume() override { m_paused = 0; }
    void Suspend(bool on) override { m_suspended += on ? 1 : -1; }

private:
    void OnTimer(UINT id) override;
    void Rest(bool rest); // the timer ticks slowly while nothing is due soon
    ITimerHeapImpl m_heap;
    int m_paused = 0;
    int m_suspended = 0;
    bool m_resting = false;
};

class CThreadTimerHeap : public ITimerHeap {
public:
    explicit CThreadTimerHeap(ManagerServices& manager);
    ~CThreadTimerHeap() override;
    void Close() override;
    void AddTimer(int delaySeconds, ITimerHeapListener* listener, intptr_t param) override { m_heap.Add(delaySeconds, listener, param); }
    void RemoveTimer(ITimerHeapListener* listener, intptr_t param) override { m_heap.Remove(listener, param, false); }
    void RemoveTimers(ITimerHeapListener* listener) override { m_heap.RemoveAll(listener); }
    int IsPaused() const override { return m_paused; }
    void Pause() override { m_paused = 1; }
    void Resume() override { m_paused = 0; }
    void Suspend(bool) override {}

private:
    int Run();
    ITimerHeapImpl m_heap;
    std::atomic<int> m_paused = 0;
    CEvent m_stop;
    CThread m_thread;
};
