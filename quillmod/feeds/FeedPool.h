// Waits for the messages of a manager's feeds: with a window on the thread that started the manager, or with a thread of its own.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/include/IFeed.h"

#include <memory>
#include <set>
#include <vector>

class CFeedMgr;
class FeedOwner;

class FeedPool : public IStatusListener, private ITimerHeapListener {
public:
    explicit FeedPool(FeedOwner& manager);
    FeedPool(const FeedPool&) = delete;
    FeedPool& operator=(const FeedPool&) = delete;
    virtual ~FeedPool();

    void SetReadLimit(int limit) { m_readLimit = limit; }
    int AddFeed(CFeedMgr* feed); // all before Start; answers their number
    int GetFeedCount() const { return int(m_feeds.size()); }
    CFeedMgr* GetFeed(int index) const { return m_feeds[size_t(index)]; }
    void ClearFeeds();

    bool Start(int windowMode);
    void Stop();
    void ConnectAll();
    void DisconnectAll();
    int AreAllDisconnected() const;
    void WaitUntilAllDisconnected() const;

    // Where a feed's connection announces its messages.
    int IsWindowMode() const { return m_windowMode; }
    HWND GetWindow() const;
    int GetFeedMessageId(const CFeedMgr* feed) const;

    bool DispatchLibraryCallback(tolbrin::Handle handle, int kind, const char* text, const void* data, int length);

    void OnFeedRetry(IFeed* feed, int code) override { OnFeedDisconnected(feed, code); }
    void OnFeedConnected(IFeed*, int) override {}
    void OnFeedDisconnected(IFeed* feed, int code) override;

private:
    class Window;
    int Run();
    bool ReadFeed(int index); // false when more may be waiting
    void OnFeedMessage(UINT message, bool resumes);
    void OnTimerHeapEvent(intptr_t param) override;
    CFeedMgr* FindFeed(tolbrin::Handle handle) const;
    void CheckTimeouts(bool all); // else the feeds whose last check is more than a minute ago

    FeedOwner& m_manager;
    mutable CCriticalSection m_feedsLock; // for callbacks, which look for their feed before they have any other lock
    std::vector<CFeedMgr*> m_feeds;       // the manager owns them
    std::unique_ptr<Window> m_window;
    std::set<UINT> m_paused; // the messages of feeds whose reading goes on at the next turn of the loop
    CThread m_thread;
    CEvent m_stop;
    int m_windowMode = 0;
    int m_readLimit = 0;
};
