// What the library's own objects may ask of the manager that they belong to, beside what hosts may. The manager implements it, so that
// nobody below has to know it. Feeds and quotes get a little more: see FeedOwner.
#pragma once
#include "quillmod/base/DeferredCall.h"
#include "quillmod/base/ListenerList.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/include/Quillmod.h"

#include <atomic>
#include <memory>
#include <string>

class CBarService;
class CQuoteMgr;
class ISyntheticSymbolTranslationListener;

// A bar or tick set that the manager has given out. Closed, it has no requests, quotes or timers left and stays readable.
class ILiveSet {
public:
    virtual void Close() = 0;

protected:
    ~ILiveSet() = default;
};

class ManagerServices : public Quillmod {
public:
    virtual int32_t GetIntSettingOrZero(int key) const = 0;
    virtual std::string GetStringSettingOr(int key, const std::string& fallback) const = 0;

    virtual ITimerHeap* GetTimerHeap() const = 0; // null while stopped
    virtual void AddDeferredCall(std::unique_ptr<DeferredCall> call) = 0;
    virtual const ListenerList<IPumpListener>& GetPumpListeners() const = 0;

    // What the manager has given out joins here when it is made and leaves when it ends.
    virtual void AddLiveSet(ILiveSet* set) = 0;
    virtual void RemoveLiveSet(ILiveSet* set) = 0;
    // For what hosts may still hold when the feeds end, like quotes with listeners: it lives as long as the manager.
    virtual void KeepUntilEnd(std::shared_ptr<const void> object) = 0;
    bool IsStopping() const { return m_stopping; }

    // The feeds, null when not started, and what they give past the plug-ins. The two classes belong to the floors that use them.
    virtual IFeed* GetFeed(int kind) const = 0;
    virtual CQuoteMgr* GetQuoteMgr() const = 0;
    virtual CBarService* GetBarService() const = 0;
    virtual IConnectionProvider* GetConnectionProvider() const = 0;
    virtual IBarSet* SubscribeFeedBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                       const IBarSubscriptionOptions& options) = 0;
    virtual ITicSet* SubscribeFeedTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) = 0;
    virtual void SendOptionCommand(const char* text, ISyntheticSymbolTranslationListener* listener) = 0;
    virtual void CancelOptionCommand(ISyntheticSymbolTranslationListener* listener) = 0;
    virtual int GetQuoteOutages() const = 0;
    virtual bool AreQuotesAway() const = 0;

    // Around everything that calls listeners from the message loop or a thread of the manager's own. Such a listener may stop the manager:
    // what has called it lives on. Between threads one call is made at a time, so that what is deleted at the next pump is in no call.
    class CallScope {
    public:
        explicit CallScope(ManagerServices& manager);
        ~CallScope();
        CallScope(const CallScope&) = delete;
        CallScope& operator=(const CallScope&) = delete;
        explicit operator bool() const { return m_locked; } // false: the manager stops, and waits for this thread

    private:
        friend class ManagerServices;
        static CallScope* FindOutermost(const ManagerServices& manager); // on this thread
        ManagerServices& m_manager;
        CallScope* m_outer;
        bool m_locked = false;
        std::unique_ptr<ManagerServices> m_ending; // a listener has destroyed the manager
    };
    // Inside a listener's call the manager stops at once and is freed when that call has ended. Not for its own threads, which it joins.
    static void EndAfterCalls(std::unique_ptr<ManagerServices> manager);

protected:
    bool IsInCallOfThisThread() const { return CallScope::FindOutermost(*this); }
    bool IsInCall() const { return m_calls; } // of any thread

    std::atomic<bool> m_stopping = false;

private:
    std::atomic<int> m_calls = 0;
};
