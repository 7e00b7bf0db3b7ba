#include "quillmod/feeds/FeedPool.h"

#include "platform/core/include/Clock.h"
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/include/Errors.h"

#include <algorithm>
#include <chrono>
#include <cstring>

static constexpr UINT kFirstFeedMessage = 1025;
static constexpr int kNoFeedMessage = 2025;
static constexpr int kCheckPeriod = 60; // seconds
static constexpr WPARAM kResume = 1;    // a connection announces its messages with 0

class FeedPool::Window : public CMsgWnd {
public:
    explicit Window(FeedPool& pool) : m_pool(pool) {}

private:
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message < kFirstFeedMessage || message >= kFirstFeedMessage + m_pool.m_feeds.size())
            return CMsgWnd::WindowProc(message, wParam, lParam);
        m_pool.OnFeedMessage(message, wParam == kResume);
        return 0;
    }
    FeedPool& m_pool;
};

FeedPool::FeedPool(FeedOwner& manager) : m_manager(manager) {
    m_manager.RegisterFeedPool(this);
    if (!m_manager.GetConnectionProvider()) m_manager.AddStatusListener(this, false);
}

FeedPool::~FeedPool() {
    Stop();
    m_manager.RemoveStatusListener(this);
    m_manager.UnregisterFeedPool(this);
}

int FeedPool::AddFeed(CFeedMgr* feed) {
    CSingleLock lock(m_feedsLock);
    if (std::find(m_feeds.begin(), m_feeds.end(), feed) == m_feeds.end()) m_feeds.push_back(feed);
    return GetFeedCount();
}

void FeedPool::ClearFeeds() {
    CSingleLock lock(m_feedsLock);
    m_feeds.clear();
}

CFeedMgr* FeedPool::FindFeed(tolbrin::Handle handle) const {
    CSingleLock lock(m_feedsLock);
    const auto found = std::ranges::find(m_feeds, handle, &CFeedMgr::GetHandle);
    return found == m_feeds.end() ? nullptr : *found;
}

bool FeedPool::Start(int windowMode) {
    m_windowMode = windowMode;
    if (m_manager.GetConnectionProvider()) return true;
    if (!windowMode) return m_thread.Start([this] { return Run(); });
    m_window = std::make_unique<Window>(*this);
    if (!m_window->CreateMessageWindow("feedmgr", "Quillmod Message Sink")) {
        m_window.reset();
        return false;
    }
    OnTimerHeapEvent(0); // silent feeds announce nothing, so their requests are looked after by a timer
    return true;
}

void FeedPool::Stop() {
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
    if (m_window) m_window->DestroyWindow();
    m_paused.clear();
    if (!m_thread.IsRunning()) return;
    m_stop.Set();
    m_thread.Join();
}

HWND FeedPool::GetWindow() const { return m_window ? m_window->m_hWnd : 0; }

int FeedPool::GetFeedMessageId(const CFeedMgr* feed) const {
    const auto found = std::find(m_feeds.begin(), m_feeds.end(), feed);
    return found == m_feeds.end() ? kNoFeedMessage : int(kFirstFeedMessage) + int(found - m_feeds.begin());
}

void FeedPool::ConnectAll() {
    for (CFeedMgr* feed : m_feeds) feed->Connect(*this);
}

void FeedPool::DisconnectAll() {
    for (CFeedMgr* feed : m_feeds) feed->Disconnect();
}

int FeedPool::AreAllDisconnected() const {
    return std::none_of(m_feeds.begin(), m_feeds.end(), [](const CFeedMgr* feed) { return feed->IsConnected(); });
}

void FeedPool::WaitUntilAllDisconnected() const {
    while (!AreAllDisconnected()) Sleep(10);
}

// False when the time is up and more may be waiting.
static bool ReadForASlice(CFeedMgr& feed) {
    constexpr std::chrono::milliseconds kSlice{10};
    constexpr int kBetweenLooksAtTheClock = 4;
    const auto end = std::chrono::steady_clock::now() + kSlice;
    while (feed.ReadMessages(kBetweenLooksAtTheClock) == tolbrin::kOk)
        if (std::chrono::steady_clock::now() >= end) return false;
    return true;
}

bool FeedPool::ReadFeed(int index) {
    const FeedOwner::CallScope calls(m_manager);
    if (!calls || index >= GetFeedCount()) return true;
    if (m_readLimit == 0) return ReadForASlice(*GetFeed(index));
    GetFeed(index)->ReadMessages(m_readLimit);
    return true;
}

int FeedPool::Run() {
    std::vector<CWaitable*> waited{&m_stop};
    for (CFeedMgr* feed : m_feeds) waited.push_back(&feed->GetEvent());
    for (;;) {
        const int ready = WaitAny(waited, kCheckPeriod * 1000);
        if (ready == 0) return 0;
        while (ready != kWaitTimeout && !m_stop.Test() && !ReadFeed(ready - 1)) Sleep(1); // a turn for the host's threads in a long burst
        const FeedOwner::CallScope calls(m_manager);
        if (calls) CheckTimeouts(ready == kWaitTimeout);
    }
}

// The window's thread serves the user too, so a burst, such as the first quotes of a thousand symbols, is read over several turns. Each of
// its messages has been announced, and those announcements must not end the pause.
void FeedPool::OnFeedMessage(UINT message, bool resumes) {
    const FeedOwner::CallScope calls(m_manager);
    if (!calls) return;
    if (resumes)
        m_paused.erase(message);
    else
        m_manager.CountNotification();
    if (m_paused.contains(message)) return;

    CFeedMgr& feed = *GetFeed(int(message - kFirstFeedMessage));
    if (m_readLimit != 0)
        feed.ReadMessages(m_readLimit);
    else if (!ReadForASlice(feed) && PostMessage(GetWindow(), message, kResume))
        m_paused.insert(message);
    CheckTimeouts(false);
}

void FeedPool::OnTimerHeapEvent(intptr_t) {
    CheckTimeouts(true);
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->AddTimer(kCheckPeriod, this, 0);
}

void FeedPool::CheckTimeouts(bool all) {
    const int64_t now = m_manager.GetServerTime();
    for (size_t i = 0; i < m_feeds.size(); ++i) // a listener that is told may stop the manager, which empties the list
        if (all || now - m_feeds[i]->GetLastCheckTime() > kCheckPeriod) m_feeds[i]->checkTimeout();
}

bool FeedPool::DispatchLibraryCallback(tolbrin::Handle handle, int kind, const char* text, const void* data, int length) {
    CFeedMgr* const feed = FindFeed(handle); // first: only the feed's own manager ends the wait for the lock when it stops
    if (!feed) return false;
    const FeedOwner::CallScope calls(m_manager);
    if (calls) feed->OnMessage(kind, 0, text, text ? int(std::strlen(text)) : 0, data, length);
    return true;
}

void FeedPool::OnFeedDisconnected(IFeed* feed, int) {
    for (CFeedMgr* own : m_feeds)
        if (own == feed) return own->CancelSentRequests(kErrorFeedLost);
}
