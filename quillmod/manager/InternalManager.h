// The one implementation of Quillmod: owns the feeds, the timers, the plug-in lists and the bar-set cache of one manager. Subscriptions
// go to the first plug-in that serves the symbol, else to its feed.
#pragma once
#include "quillmod/base/DeferredCall.h"
#include "quillmod/base/ListenerList.h"
#include "quillmod/base/TimerHeap.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/manager/ServerTime.h"
#include "quillmod/quotes/MarketInfo.h"
#include "quillmod/tables/PriceFormat.h"

#include <array>
#include <atomic>
#include <bitset>
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

class BuiltInPlugins;
class CBarService;
class CFeedMgr;
class CHistMgr;
class CMarketDepthMgr;
class CQualifiers;
class CQuoteMgr;
class CTickMgr;
class FeedPool;
struct QualifierEntry;

class ISyntheticSymbolTranslationListener {
public:
    virtual void OnSymbolTranslated(const char* symbol, const char* translation) = 0;

protected:
    ~ISyntheticSymbolTranslationListener() = default;
};

// A bar or tick set that the manager has given out. Closed, it has no requests, quotes or timers left and stays readable.
class ILiveSet {
public:
    virtual void Close() = 0;

protected:
    ~ILiveSet() = default;
};

// Where the roll preferences of continuous contracts lie: one folder for all managers of the process.
std::string RollPreferencesFolder();

class CInternalManager : public Quillmod, public ITimerHeapListener {
public:
    CInternalManager();
    ~CInternalManager() override;

    tolbrin::Handle GetFeedHandle(int kind) override;
    void StartWithConnectionProvider(IConnectionProvider* provider) override;
    void StopConnectionProvider() override;
    int DispatchFeedMessage(int feedKind, int kind, int sub, const char* text, int textLength, const void* data, int length) override;
    void SetIntSetting(int key, int32_t value) override;
    void SetStringSetting(int key, const char* text) override;
    bool GetIntSetting(int key, int32_t* out) override;
    bool GetStringSetting(int key, char* buffer, int length) override;

    void AddQuotePlugin(IQuotePlugin* plugin) override;
    void RemoveQuotePlugin(IQuotePlugin* plugin) override;
    IQuotePlugin* FindQuotePlugin(const char* symbol) override;
    void AddBarSetPlugin(IBarSetPlugin* plugin) override;
    void RemoveBarSetPlugin(IBarSetPlugin* plugin) override;
    IBarSetPlugin* CreateCompressionBarSetPlugin(IBarSetPlugin* source, int mode) override;
    void DestroyBarSetPlugin(IBarSetPlugin* plugin) override;
    IBarSetPlugin* FindBarSetPlugin(const char* symbol, IBar::EINTERVAL interval) override;
    void SetBarEditContainer(IBarEditContainer* container) override;
    void AddTicSetPlugin(ITicSetPlugin* plugin) override;
    void RemoveTicSetPlugin(ITicSetPlugin* plugin) override;
    ITicSetPlugin* FindTicSetPlugin(const char* symbol) override;

    void Start(const char* user, const char* password, int windowMode, int flags) override;
    void Stop() override;
    int32_t GetServerTime() override;

    void GetQualifierShortText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) override;
    void GetQualifierLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) override;
    void GetSecurityStatusShortText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) override;
    void GetSecurityStatusLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) override;
    IMarketInfo* GetMarketInfo() override { return &m_marketInfo; }
    void NoOperation() override {}

    void AddGlobalQuoteListener(IQuoteListener* listener) override;
    void RemoveGlobalQuoteListener(IQuoteListener* listener) override;
    void AddStatusListener(IStatusListener* listener, bool deliverCurrentStates) override;
    void RemoveStatusListener(IStatusListener* listener) override;
    void SetUnrequestedQuoteHandler(IUnrequestedQuoteHandler* handler) override;
    void ClearUnrequestedQuoteHandler() override;
    void SetPingHandler(IPingHandler* handler) override;
    void ClearPingHandler() override;
    void SendDataManagerAction(const char* text) override;

    bool IsSymbolServed(const char* symbol) override;
    IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) override;
    void UnsubscribeQuote(const char* symbol, IQuoteListener* listener) override;
    void UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) override;
    IMarketDepth* SubscribeMarketDepth(const char* symbol, IMarketDepthListener* listener, DEPTHTYPE type) override;
    void UnsubscribeMarketDepth(IMarketDepth* book, IMarketDepthListener* listener) override;

    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener, IBarSubscriptionOptions* options) override;
    IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, int32_t endTime, int barCount, int realTime, int startHour,
                           int startMinute, int endHour, int endMinute, int sessionFilter, IBarListener* listener) override;
    void UnsubscribeBars(IBarSet* set, IBarListener* listener) override;
    IBarSubscriptionOptions* CreateBarSubscriptionOptions() override;
    void DestroyBarSubscriptionOptions(IBarSubscriptionOptions* options) override;
    IChain* RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live) override;
    void ReleaseOptionChain(IChain* chain, IChainListener* listener) override;
    ITicSet* SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) override;
    ITicSet* SubscribeTics(const char* symbol, int32_t startTime, int32_t endTime, int realTime, int filter, int formT,
                           ITicListener* listener) override;
    void UnsubscribeTics(ITicSet* set, ITicListener* listener) override;
    ITicSubscriptionOptions* CreateTicSubscriptionOptions() override;
    void DestroyTicSubscriptionOptions(ITicSubscriptionOptions* options) override;

    INewsServices* GetNewsServices() override;
    INewsCategories* GetNewsCategories() override;
    INewsStory* CreateNewsStory(const char* reference, INewsStoryListener* listener) override;
    INewsStory* RequestNewsStory(uint16_t idHigh, uint32_t idLow, INewsStoryListener* listener) override;
    void ReleaseNewsStory(INewsStory* story, INewsStoryListener* listener) override;
    INews* RequestNewsHeadlines(INewsListener* listener) override;
    INews* RequestNewsHeadlines(const char* symbols, const char* services, int maximum, int lowerLimit, int upperValue, int realTime,
                                INewsListener* listener) override;
    INews* RequestNewsHeadlines(const char* services, int maximum, int lowerLimit, int upperValue, int realTime,
                                INewsListener* listener) override;
    INews* RequestNewsHeadlinesByCategory(const char* categories, const char* services, int maximum, int lowerLimit, int upperValue,
                                          int realTime, INewsListener* listener) override;
    INews* RequestNewsHeadlines(const char* categories, const char* services, const char* keywords, int wholeWords, int matchCase,
                                int maximum, int lowerLimit, int upperValue, int realTime, INewsListener* listener) override;
    INews* RequestNewsHeadlines(const char* symbols, const char* keywords, int wholeWords, int matchCase, const char* categories,
                                const char* services, const char* items, int maximum, int lowerLimit, int upperValue, int realTime,
                                INewsListener* listener) override;
    void ReleaseNewsHeadlines(INews* news, INewsListener* listener) override;

    void FormatTime(int32_t time, const char* format, const char* exchange, char* buffer, int length) override;
    void FlushBarSetCache() override;
    void AddPumpListener(IPumpListener* listener) override;
    void RemovePumpListener(IPumpListener* listener) override;
    void SuspendTimerPump(bool on) override;

    // `kind` 0: qualifiers, else security statuses.
    virtual void FormatQualifiers(bool shortNames, int kind, const char* codes, const char* exchange, const char* separator, char* buffer,
                                  int length);
    virtual int LookupQualifier(int kind, int code, const char* exchange, QualifierEntry& entry);

    // For the rest of the library.
    int32_t GetIntSettingOrZero(int key) const { return unsigned(key) < kIntSettings ? m_intSettings[size_t(key)] : 0; }
    std::string GetStringSettingOr(int key, const std::string& fallback) const;
    const PriceFormatOptions& GetPriceFormatOptions() const { return m_priceFormatOptions; }
    // Past the plug-ins; null when the feed is not started.
    IBarSet* SubscribeFeedBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                               const IBarSubscriptionOptions& options);
    ITicSet* SubscribeFeedTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options);
    void CountNotification() { ++m_notifications; }
    void CountMessage() { ++m_messages; }
    void CountEmptyDrain() { ++m_emptyDrains; }

    ITimerHeap* GetTimerHeap() const { return m_timerHeap.get(); } // null while stopped
    void AddDeferredCall(std::unique_ptr<DeferredCall> call) {
        if ((!m_timerHeap || m_stopping) && m_calls)
            KeepUntilEnd(std::move(call)); // what it ends may be calling us
        else
            m_deferredCalls.Add(std::move(call));
    }
    void RemoveQuoteUpdates(const CInternalQuote* quote, const IQuoteListener* listener) {
        m_deferredCalls.RemoveQuoteUpdates(quote, listener);
    }
    bool IsStopping() const { return m_stopping; }
    int GetQuoteOutages() const { return m_quoteOutages; }
    bool AreQuotesAway() const { return m_quotesAway; }

    IConnectionProvider* GetConnectionProvider() const { return m_connectionProvider; }
    CQuoteMgr* GetQuoteMgr() const; // all feeds: null when not started
    CTickMgr* GetTickMgr() const;
    CTickMgr* GetSecondTickMgr() const;
    CMarketDepthMgr* GetMarketDepthMgr() const;
    CHistMgr* GetHistMgr() const;
    CFeedMgr* GetFeed(int kind) const;
    CBarService* GetBarService() const { return m_barService.get(); }

    // What the manager has given out joins here when it is made and leaves when it ends.
    void AddLiveSet(ILiveSet* set);
    void RemoveLiveSet(ILiveSet* set);
    // For what hosts may still hold when the feeds end, like quotes with listeners: it lives as long as the manager.
    void KeepUntilEnd(std::shared_ptr<const void> object) { m_kept.push_back(std::move(object)); }
    // Around everything that calls listeners from the message loop or a thread of the manager's own. Such a listener may stop the manager:
    // what has called it lives on. Between threads one call is made at a time, so that what is deleted at the next pump is in no call.
    class CallScope {
    public:
        explicit CallScope(CInternalManager& manager);
        ~CallScope();
        CallScope(const CallScope&) = delete;
        CallScope& operator=(const CallScope&) = delete;
        explicit operator bool() const { return m_locked; } // false: the manager stops, and waits for this thread

    private:
        friend class CInternalManager;
        static CallScope* FindOutermost(const CInternalManager& manager); // on this thread
        CInternalManager& m_manager;
        CallScope* m_outer;
        bool m_locked = false;
        std::unique_ptr<CInternalManager> m_ending; // a listener has destroyed the manager
    };
    // Inside a listener's call the manager stops at once and is freed when that call has ended. Not for its own threads, which it joins.
    static void EndAfterCalls(std::unique_ptr<CInternalManager> manager);
    bool IsOnOwnThread() const;

    void NotifyFeedConnected(CFeedMgr* feed, int code);
    void NotifyFeedRetry(CFeedMgr* feed, int code);
    void NotifyFeedDisconnected(CFeedMgr* feed, int code);
    void NotifyFeedEntitlements(CFeedMgr* feed, int list);
    void NotifyGlobalQuoteListeners(IQuote* quote);
    void NotifyBeforePump();
    void NotifyAfterPump();
    bool HasPumpListeners() const { return !m_pumpListeners.IsEmpty(); }

    bool HasUnrequestedQuoteHandler() const { return m_unrequestedQuoteHandler; }
    IQuoteListener* OnUnrequestedQuote(IQuote* quote);
    void DeliverPing(const char* text);
    void SendOptionCommand(const char* text, ISyntheticSymbolTranslationListener* listener);
    void CancelOptionCommand(ISyntheticSymbolTranslationListener* listener);

    void OnTimerHeapEvent(intptr_t param) override; // 0: the bar-set cache; else a status listener that waits for the current states

private:
    static constexpr unsigned kIntSettings = 64; // quotes read some at every update

    // A bar set that several subscriptions share, or that waits in the cache for the next one.
    struct SharedBarSet {
        std::string key;
        IBarSet* set = nullptr;
        IBarSetPlugin* plugin = nullptr; // that made the set
        int uses = 0;
        int32_t lastUse = 0;
    };

    void MakeFeeds(const std::string& user, const std::string& password, int flags);
    void LogOnAnew(const std::string& user, const std::string& password);
    void CloseLiveSets();
    // Asks the listed plug-ins, then the built-in ones of an earlier start, until one has taken the object back.
    template <class Plugin, class Ask> bool IsTakenBack(const std::vector<Plugin*>& listed, Ask ask);
    bool GiveBackToPlugin(IBarSet* set, IBarListener* listener);
    template <class T> void End(std::unique_ptr<T> object); // now, or with the manager when the object may be calling us
    template <class Call> void TellStatusListeners(Call call);
    void NoteQuoteFeed(const CFeedMgr& feed, bool away);
    void DeliverFeedStates(IStatusListener* listener);
    IBarSet* MakeBarSet(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener, IBarSubscriptionOptions& options,
                        IBarSetPlugin* plugin);
    void ReleaseBarSet(IBarSet* set, IBarSetPlugin* plugin, IBarListener* listener = nullptr);
    void EndBarSet(IBarSet* set);
    void ReleaseCachedBarSet();
    void UnshareBarSets(); // those that hosts still hold are of no use to others once the manager has stopped
    void FlushBarSetCacheByTime();
    void FlushBarSetCacheByCount();

    PriceFormatOptions m_priceFormatOptions;
    std::array<int32_t, kIntSettings> m_intSettings{};
    std::bitset<kIntSettings> m_hasIntSetting;
    std::unordered_map<int, int32_t> m_otherIntSettings;
    std::unordered_map<int, std::string> m_textSettings;
    std::atomic<int32_t> m_notifications = 0, m_messages = 0, m_emptyDrains = 0;

    CInternalMarketInfo m_marketInfo;
    ListenerList<IStatusListener> m_statusListeners;
    std::vector<IStatusListener*> m_pendingStatusDeliveries;
    std::atomic<int> m_quoteOutages = 0;
    std::atomic<bool> m_quotesAway = false; // after they had been there
    ListenerList<IQuoteListener> m_globalQuoteListeners;
    ListenerList<IPumpListener> m_pumpListeners;
    IUnrequestedQuoteHandler* m_unrequestedQuoteHandler = nullptr;
    IPingHandler* m_pingHandler = nullptr;
    IConnectionProvider* m_connectionProvider = nullptr;
    IBarEditContainer* m_barEditContainer = nullptr;

    std::vector<IQuotePlugin*> m_quotePlugins;
    std::vector<IBarSetPlugin*> m_barSetPlugins;
    std::vector<ITicSetPlugin*> m_ticSetPlugins;

    std::unordered_map<const IBarSet*, SharedBarSet> m_activeBarSets;
    std::unordered_map<std::string, const IBarSet*> m_activeByKey;
    std::deque<SharedBarSet> m_barSetCache;
    std::unordered_set<ILiveSet*> m_liveSets;
    std::vector<std::shared_ptr<const void>> m_kept;
    std::atomic<int> m_calls = 0;
    bool m_hasOwnThreads = false;

    std::unique_ptr<ITimerHeap> m_timerHeap;
    DeferredCallQueue m_deferredCalls{*this};
    ZtTime m_serverClock;
    struct Feed {
        int kind;
        std::unique_ptr<CFeedMgr> feed;
    };
    std::vector<Feed> m_feeds; // in the order in which their states are told
    std::unique_ptr<FeedPool> m_feedPool;
    std::unique_ptr<CBarService> m_barService;
    std::unique_ptr<CQualifiers> m_qualifiers;
    std::atomic<bool> m_stopping = false;
    std::unique_ptr<BuiltInPlugins> m_builtInPlugins;
};
