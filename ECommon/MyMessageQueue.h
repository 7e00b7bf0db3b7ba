// The application message queue, by which the client library's threads tell the main frame something, and the application lock.
#pragma once
#include "platform/core/include/Threads.h"

#include <deque>
#include <memory>
#include <utility>
#include <vector>

// Holds a section for a scope; a null section guards nothing.
class CritSecGuard {
public:
    explicit CritSecGuard(CCriticalSection* section) : m_section(section) {
        if (m_section) m_section->Lock();
    }
    ~CritSecGuard() { Unlock(); }
    CritSecGuard(const CritSecGuard&) = delete;
    CritSecGuard& operator=(const CritSecGuard&) = delete;
    void Unlock() {
        if (m_section) std::exchange(m_section, nullptr)->Unlock();
    }

private:
    CCriticalSection* m_section;
};

constexpr UINT WM_QMESSAGEQUEUE = 1295; // "the queue holds items", to the main window
constexpr UINT kFirstQueueMessage = 18050, kLastQueueMessage = 18055;

struct MyMessageQueueItem {
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
};

// Owned by the globals. The frame takes an item, handles it, gives it back and asks whether more are there.
class MyMessageQueue {
public:
    MyMessageQueue() = default;
    MyMessageQueue(const MyMessageQueue&) = delete;
    MyMessageQueue& operator=(const MyMessageQueue&) = delete;

    void Post(UINT message, WPARAM wParam, LPARAM lParam); // from any thread; posts straight to the window unless queueing is on
    MyMessageQueueItem* GetNextItem();
    void ReleaseItem(MyMessageQueueItem* item);
    bool HasPendingItems();

private:
    CCriticalSection m_lock;
    std::deque<std::unique_ptr<MyMessageQueueItem>> m_pending;
    std::vector<std::unique_ptr<MyMessageQueueItem>> m_free;
};

// Holds the application lock of the globals for a scope. Callers pass m_bOption21 as `enabled`.
class MyInterlock {
public:
    explicit MyInterlock(int enabled, const char* label = "", bool tryOnly = false, int* locked = nullptr);
    ~MyInterlock();
    MyInterlock(const MyInterlock&) = delete;
    MyInterlock& operator=(const MyInterlock&) = delete;

private:
    bool m_locked = false;
};
