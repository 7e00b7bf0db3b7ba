#include "ECommon/MyMessageQueue.h"

#include "ECommon/Globals.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"

void MyMessageQueue::Post(UINT message, WPARAM wParam, LPARAM lParam) {
    const HWND window = Globals().m_hMainWnd;
    if (message < kFirstQueueMessage || message > kLastQueueMessage) ReportCheck(__FILE__, __LINE__, "MyMessageQueue::Post", "0");
    if (!Globals().m_bEnableWindowsMessageQueueAlternative) {
        PostMessage(window, message, wParam, lParam);
        return;
    }
    CSingleLock lock(m_lock);
    std::unique_ptr<MyMessageQueueItem> item;
    if (m_free.empty()) {
        item = std::make_unique<MyMessageQueueItem>();
    } else {
        item = std::move(m_free.back());
        m_free.pop_back();
    }
    *item = {message, wParam, lParam};
    m_pending.push_back(std::move(item));
    if (m_pending.size() == 1) PostMessage(window, WM_QMESSAGEQUEUE);
}

MyMessageQueueItem* MyMessageQueue::GetNextItem() {
    CSingleLock lock(m_lock);
    if (m_pending.empty()) return nullptr;
    MyMessageQueueItem* item = m_pending.front().release();
    m_pending.pop_front();
    return item;
}

void MyMessageQueue::ReleaseItem(MyMessageQueueItem* item) {
    if (!item) return;
    CSingleLock lock(m_lock);
    m_free.emplace_back(item);
}

bool MyMessageQueue::HasPendingItems() {
    CSingleLock lock(m_lock);
    return !m_pending.empty();
}

MyInterlock::MyInterlock(int enabled, const char*, bool tryOnly, int* locked) {
    if (enabled) {
        if (tryOnly && locked) {
            m_locked = Globals().m_csAppLock.TryLock();
        } else {
            Globals().m_csAppLock.Lock();
            m_locked = true;
        }
    }
    if (tryOnly && locked) *locked = m_locked;
}

MyInterlock::~MyInterlock() {
    if (m_locked) Globals().m_csAppLock.Unlock();
}
