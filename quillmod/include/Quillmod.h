// The data-manager library: quotes, bars, ticks, option chains and market tables for every program of the suite. In window mode
// everything arrives in the message loop of the thread that called Start, and nothing inside a call.
#pragma once
#include "quillmod/include/Errors.h"
#include "quillmod/include/IBarSet.h"
#include "quillmod/include/IChain.h"
#include "quillmod/include/IFeed.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/IQuote.h"
#include "quillmod/include/ITicSet.h"
#include "quillmod/include/Settings.h"

class IMarketDepth;
class IMarketDepthListener;
class INews;
class INewsCategories;
class INewsListener;
class INewsServices;
class INewsStory;
class INewsStoryListener;

class IPingHandler {
public:
    virtual void OnPing(const char* text) = 0;

protected:
    ~IPingHandler() = default;
};

// Called around every run of the library's timers.
class IPumpListener {
public:
    virtual void OnBeforePump() = 0;
    virtual void OnAfterPump() = 0;

protected:
    ~IPumpListener() = default;
};

// What Quillmod::Init takes as flags.
enum StartFlag : uint32_t {
    kStartNoDataManager = 1, // never start the data-manager program
    kStartOtherCode = 2,
    kStartOwnIniFile = 4, // beside the host's program; table files are watched and read again
    kStartHidden = 8,
    kStartNoSessions = 0x40, // without Sessions.tab
    kStartDebug = 0x100,
    kStartCallbacks = 0x200 // the data-access library calls back from its own thread; always thread mode
};

class Quillmod : public ILock {
public:
    enum DEPTHTYPE { kLevel2 = 0, kTotalView = 1, kSingleBook = 2, kArca = 3, kRegionals = 4 };

    // Answers 0 when the library cannot start. Only the first call counts until Shutdown.
    static uint16_t Init(const char* application, uint16_t applicationId, const char* text, uint32_t versionDate, uint32_t flags);
    static Quillmod* CreateInstance(const char* name); // the one of that name, made when needed; "" always makes a new one
    static Quillmod* GetInstance(const char* name);
    static void DestroyInstance(Quillmod* manager);
    static void Shutdown();
    static int HasQualifier(int code, const char* codes);
    static const char* DT2S(DEPTHTYPE type);

    virtual tolbrin::Handle GetFeedHandle(int kind) = 0;
    virtual void StartWithConnectionProvider(IConnectionProvider* provider) = 0;
    virtual void StopConnectionProvider() = 0;
    virtual int DispatchFeedMessage(int feedKind, int kind, int sub, const char* text, int textLength, const void* data, int length) = 0;
    virtual void SetIntSetting(int key, int32_t value) = 0;
    virtual void SetStringSetting(int key, const char* text) = 0;
    virtual bool GetIntSetting(int key, int32_t* out) = 0; // *out is 0 when the key is missing
    virtual bool GetStringSetting(int key, char* buffer, int length) = 0;

    virtual void AddQuotePlugin(IQuotePlugin* plugin) = 0;
    virtual void RemoveQuotePlugin(IQuotePlugin* plugin) = 0;
    virtual IQuotePlugin* FindQuotePlugin(const char* symbol) = 0;
    virtual void AddBarSetPlugin(IBarSetPlugin* plugin) = 0;
    virtual void RemoveBarSetPlugin(IBarSetPlugin* plugin) = 0;
    virtual IBarSetPlugin* CreateCompressionBarSetPlugin(IBarSetPlugin* source, int mode) = 0;
    virtual void DestroyBarSetPlugin(IBarSetPlugin* plugin) = 0;
    virtual IBarSetPlugin* FindBarSetPlugin(const char* symbol, IBar::EINTERVAL interval) = 0;
    virtual void SetBarEditContainer(IBarEditContainer* container) = 0;
    virtual void AddTicSetPlugin(ITicSetPlugin* plugin) = 0;
    virtual void RemoveTicSetPlugin(ITicSetPlugin* plugin) = 0;
    virtual ITicSetPlugin* FindTicSetPlugin(const char* symbol) = 0;

    virtual void Start(const char* user, const char* password, int windowMode, int flags) = 0;
    virtual void Stop() = 0;
    virtual int32_t GetServerTime() = 0;

    // Texts for qualifier bytes, joined by the separator and cut at the buffer's length.
    virtual void GetQualifierShortText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) = 0;
    virtual void GetQualifierLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) = 0;
    virtual void GetSecurityStatusShortText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) = 0;
    virtual void GetSecurityStatusLongText(const char* codes, const char* exchange, const char* separator, char* buffer, int length) = 0;
    virtual IMarketInfo* GetMarketInfo() = 0;
    virtual void NoOperation() = 0;

    virtual void AddGlobalQuoteListener(IQuoteListener* listener) = 0;
    virtual void RemoveGlobalQuoteListener(IQuoteListener* listener) = 0;
    virtual void AddStatusListener(IStatusListener* listener, bool deliverCurrentStates) = 0;
    virtual void RemoveStatusListener(IStatusListener* listener) = 0;
    virtual void SetUnrequestedQuoteHandler(IUnrequestedQuoteHandler* handler) = 0; // both handlers: the first one set stays
    virtual void ClearUnrequestedQuoteHandler() = 0;
    virtual void SetPingHandler(IPingHandler* handler) = 0;
    virtual void ClearPingHandler() = 0;
    virtual void SendDataManagerAction(const char* text) = 0;

    virtual bool IsSymbolServed(const char* symbol) = 0;
    // `flags` other than 0: the values that the quote already holds are told soon after the call.
    virtual IQuote* SubscribeQuote(const char* symbol, IQuoteListener* listener, int flags) = 0;
    virtual IQuote* SnapQuote(const char* symbol, IQuoteListener* listener, int flags) = 0;
    virtual void UnsubscribeQuote(const char* symbol, IQuoteListener* listener) = 0;
    virtual void UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) = 0;
    virtual IMarketDepth* SubscribeMarketDepth(const char* symbol, IMarketDepthListener* listener, DEPTHTYPE type) = 0;
    virtual void UnsubscribeMarketDepth(IMarketDepth* book, IMarketDepthListener* listener) = 0;

    virtual IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                   IBarSubscriptionOptions* options) = 0; // null options: the defaults
    virtual IBarSet* SubscribeBars(const char* symbol, IBar::EINTERVAL interval, int32_t endTime, int barCount, int realTime, int startHour,
                                   int startMinute, int endHour, int endMinute, int sessionFilter, IBarListener* listener) = 0;
    virtual void UnsubscribeBars(IBarSet* set, IBarListener* listener) = 0;
    virtual IBarSubscriptionOptions* CreateBarSubscriptionOptions() = 0;
    virtual void DestroyBarSubscriptionOptions(IBarSubscriptionOptions* options) = 0;
    // `kind` is a ChainKind of IChain.h.
    virtual IChain* RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live) = 0;
    virtual void ReleaseOptionChain(IChain* chain, IChainListener* listener) = 0;
    virtual ITicSet* SubscribeTics(const char* symbol, ITicListener* listener, ITicSubscriptionOptions* options) = 0;
    virtual ITicSet* SubscribeTics(const char* symbol, int32_t startTime, int32_t endTime, int realTime, int filter, int formT,
                                   ITicListener* listener) = 0;
    virtual void UnsubscribeTics(ITicSet* set, ITicListener* listener) = 0;
    virtual ITicSubscriptionOptions* CreateTicSubscriptionOptions() = 0;
    virtual void DestroyTicSubscriptionOptions(ITicSubscriptionOptions* options) = 0;

    virtual INewsServices* GetNewsServices() = 0;
    virtual INewsCategories* GetNewsCategories() = 0;
    virtual INewsStory* CreateNewsStory(const char* reference, INewsStoryListener* listener) = 0;
    virtual INewsStory* RequestNewsStory(uint16_t idHigh, uint32_t idLow, INewsStoryListener* listener) = 0;
    virtual void ReleaseNewsStory(INewsStory* story, INewsStoryListener* listener) = 0;
    virtual INews* RequestNewsHeadlines(INewsListener* listener) = 0;
    virtual INews* RequestNewsHeadlines(const char* symbols, const char* services, int maximum, int lowerLimit, int upperValue,
                                        int realTime, INewsListener* listener) = 0;
    virtual INews* RequestNewsHeadlines(const char* services, int maximum, int lowerLimit, int upperValue, int realTime,
                                        INewsListener* listener) = 0;
    virtual INews* RequestNewsHeadlinesByCategory(const char* categories, const char* services, int maximum, int lowerLimit, int upperValue,
                                                  int realTime, INewsListener* listener) = 0;
    virtual INews* RequestNewsHeadlines(const char* categories, const char* services, const char* keywords, int wholeWords, int matchCase,
                                        int maximum, int lowerLimit, int upperValue, int realTime, INewsListener* listener) = 0;
    virtual INews* RequestNewsHeadlines(const char* symbols, const char* keywords, int wholeWords, int matchCase, const char* categories,
                                        const char* services, const char* items, int maximum, int lowerLimit, int upperValue, int realTime,
                                        INewsListener* listener) = 0;
    virtual void ReleaseNewsHeadlines(INews* news, INewsListener* listener) = 0;

    virtual void FormatTime(int32_t time, const char* format, const char* exchange, char* buffer, int length) = 0;
    virtual void FlushBarSetCache() = 0;
    virtual void AddPumpListener(IPumpListener* listener) = 0;
    virtual void RemovePumpListener(IPumpListener* listener) = 0;
    virtual void SuspendTimerPump(bool on) = 0; // counted
};
