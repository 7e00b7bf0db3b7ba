// The one implementation of Quillmod: owns the feeds, the timers, the plug-in lists and the bar-set cache of one manager. Subscriptions
// go to the first plug-in that serves the symbol, else to its feed.
#pragma once
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/feeds/FeedOwner.h"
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
class CHistMgr;
class CMarketDepthMgr;
class CQualifiers;
class CQuoteMgr;
class CTickMgr;
class FeedPool;
struct QualifierEntry;

class CInternalManager : public FeedOwner, public ITimerHeapListener {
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
    virtual std::string FormatQualifiers(bool shortNames, int kind, const char* codes, const char* exchange, const char* separator);
    virtual int LookupQualifier(int kind, int code, const char* exchange, QualifierEntry& entry);

    int32_t GetIntSettingOrZero(int key) const override { return unsigned(key) < kIntSettings ? m_intSettings[size_t(key)] : 0; }
    std::string GetStringSettingOr(int key, const std::string& fallback) const override;
    ITimerHeap* GetTimerHeap() const override { return m_timerHeap.get(); }
    void AddDeferredCall(std::unique_ptr<DeferredCall> call) override;
    const ListenerList<IPumpListener>& GetPumpListeners() const override { return m_pumpListeners; }
    void AddLiveSet(ILiveSet* set) override;
    void RemoveLiveSet(ILiveSet* set) override;
    void KeepUntilEnd(std::shared_ptr<const void> object) override { m_kept.push_back(std::move(object)); }
    bool IsOnOwnThread() const;

    CFeedMgr* GetFeed(int kind) const override;
    CQuoteMgr* GetQuoteMgr() const override;
    CTickMgr* GetTickMgr() const;
    CTickMgr* GetSecondTickMgr() const;
    CMarketDepthMgr* GetMarketDepthMgr() const;
    CHistMgr* GetHistMgr() const;
    CBarService* GetBarService() const override { return m_barService.get(); }
    IConnectionProvider* GetConnectionProvider() const override { return m_connectionProvider; }
    IBarSet* SubscribeFeedBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                               const IBarSubscriptionOptions& options) override;
    ITicSet* SubscribeFeedTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) override;
    void SendOptionCommand(const char* text, ISyntheticSymbolTranslationListener* listener) override;
    void CancelOptionCommand(ISyntheticSymbolTranslationListener* listener) override;
    int GetQuoteOutages() const override { return m_quoteOutages; }
    bool AreQuotesAway() const override { return m_quotesAway; }

    void RegisterFeedPool(FeedPool* pool) override;
    void UnregisterFeedPool(FeedPool* pool) override;
    void NotifyFeedConnected(IFeed* feed, int code) override;
    void NotifyFeedRetry(IFeed* feed, int code) override;
    void NotifyFeedDisconnected(IFeed* feed, int code) override;
    void NotifyFeedEntitlements(IFeed* feed, int list) override;
    void CountNotification() override { ++m_notifications; }
    void CountMessage() override { ++m_messages; }
    void CountEmptyDrain() override { ++m_emptyDrains; }
    const PriceFormatOptions& GetPriceFormatOptions() const override { return m_priceFormatOptions; }
    void RemoveQuoteUpdates(const IQuote* quote, const IQuoteListener* listener) override {
        m_deferredCalls.RemoveQuoteUpdates(quote, listener);
    }
    void NotifyGlobalQuoteListeners(IQuote* quote) override;
    bool HasUnrequestedQuoteHandler() const override { return m_unrequestedQuoteHandler; }
    IQuoteListener* OnUnrequestedQuote(IQuote* quote) override;
    void DeliverPing(const char* text) override;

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
    void NoteQuoteFeed(const IFeed& feed, bool away);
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
    std::unique_ptr<BuiltInPlugins> m_builtInPlugins;
};
