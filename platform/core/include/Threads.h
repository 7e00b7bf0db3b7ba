// Threads, locks and waiting for several things at once.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <string>

constexpr int kWaitTimeout = 258;

// Re-entrant.
class CCriticalSection {
public:
    void Lock() { m_mutex.lock(); }
    bool TryLock() { return m_mutex.try_lock(); }
    void Unlock() { m_mutex.unlock(); }

private:
    std::recursive_mutex m_mutex;
};

class CSingleLock {
public:
    explicit CSingleLock(CCriticalSection& section, bool locked = true) : m_section(section) {
        if (locked) Lock();
    }
    ~CSingleLock() { Unlock(); }
    CSingleLock(const CSingleLock&) = delete;
    CSingleLock& operator=(const CSingleLock&) = delete;
    // clang-format off
    void Lock() { if (!m_locked) { m_section.Lock(); m_locked = true; } }
    void Unlock() { if (m_locked) { m_locked = false; m_section.Unlock(); } }
    // clang-format on

private:
    CCriticalSection& m_section;
    bool m_locked = false;
};

// What WaitAny can wait for: events, threads, processes, folder watches, sockets.
class CWaitable {
public:
    virtual ~CWaitable() = default;
    bool Wait(DWORD ms); // false after that time

protected:
    friend class Waiting;
    // Called under the one lock of all waits: answers whether the object is ready, and then uses it up.
    // `polled` tells whether its descriptor was found ready.
    virtual bool Take(bool polled) = 0;
    virtual struct WaitList* Waiters() { return nullptr; } // who is woken when a plain state changes
    virtual int PollDescriptor() { return -1; }            // polled beside the plain states; -1 for none
    virtual short PollEvents() { return 1; }
};

class CEvent : public CWaitable {
public:
    // A named event is one event for everybody in the process who names it.
    explicit CEvent(bool manual = false, bool set = false, const std::string& name = "");
    ~CEvent() override;
    CEvent(const CEvent&) = delete;
    CEvent& operator=(const CEvent&) = delete;
    void Set();
    void Reset();
    bool Test(); // is it set? uses up nothing

protected:
    bool Take(bool polled) override;
    WaitList* Waiters() override;

private:
    struct State;
    std::shared_ptr<State> m_state;
};

// The lowest ready index, and only that auto-reset event is used up; kWaitTimeout after `ms`. Up to 64 objects.
// While a thread that owns windows waits, messages sent to it from other threads are answered.
int WaitAny(std::span<CWaitable* const> objects, DWORD ms);

class CThread : public CWaitable {
public:
    CThread();
    ~CThread() override; // joins unless abandoned
    CThread(const CThread&) = delete;
    CThread& operator=(const CThread&) = delete;
    bool Start(std::function<int()> body); // false while it runs
    bool Join(DWORD ms = INFINITE);        // answers sent messages meanwhile, like WaitAny
    bool IsRunning() const;
    bool IsCurrent() const;
    int Result() const;
    void Abandon(); // lets it run on with data that it owns itself

protected:
    bool Take(bool polled) override;
    WaitList* Waiters() override;

private:
    struct State;
    std::shared_ptr<State> m_state;
};

uint32_t CurrentThreadId();

// One in all programs of the suite; free when its owner dies; re-entrant for the owning thread. Waited for alone.
class CMutex {
public:
    explicit CMutex(const std::string& name);
    ~CMutex();
    CMutex(const CMutex&) = delete;
    CMutex& operator=(const CMutex&) = delete;
    bool Lock(DWORD ms = INFINITE);
    void Unlock();

private:
    struct State;
    std::unique_ptr<State> m_state;
};

// Memory shared by name between the suite's programs; the first opener after all others have gone finds it zeroed and new.
class CSharedMemory {
public:
    CSharedMemory(const std::string& name, size_t size); // size 0: only when it exists
    ~CSharedMemory();
    CSharedMemory(const CSharedMemory&) = delete;
    CSharedMemory& operator=(const CSharedMemory&) = delete;
    void* Data() const { return m_data; } // null when opening failed
    size_t Size() const { return m_size; }
    bool IsNew() const { return m_new; }

private:
    void* m_data = nullptr;
    size_t m_size = 0;
    bool m_new = false;
    int m_file = -1;
};

class CMappedFile {
public:
    explicit CMappedFile(const std::string& path, size_t size = 0); // grows the file to size
    ~CMappedFile();
    CMappedFile(const CMappedFile&) = delete;
    CMappedFile& operator=(const CMappedFile&) = delete;
    void* Data() const { return m_data; }
    size_t Size() const { return m_size; }

private:
    void* m_data = nullptr;
    size_t m_size = 0;
};

int32_t InterlockedIncrement(int32_t* value); // both answer the new value
int32_t InterlockedDecrement(int32_t* value);

// Fires when a name or a write time in the folder itself changes; armed again by Next().
class CFolderWatch : public CWaitable {
public:
    explicit CFolderWatch(const std::string& folder);
    ~CFolderWatch() override;
    CFolderWatch(const CFolderWatch&) = delete;
    CFolderWatch& operator=(const CFolderWatch&) = delete;
    bool IsWatching() const;
    void Next();

protected:
    bool Take(bool polled) override;
    WaitList* Waiters() override;
    int PollDescriptor() override;

private:
    struct State;
    std::shared_ptr<State> m_state;
};
