#include "quillmod/manager/InternalManager.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/depth/MarketDepthMgr.h"
#include "quillmod/feeds/FeedPool.h"
#include "quillmod/history/BarService.h"
#include "quillmod/history/HistMgr.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/news/NewsMgr.h"
#include "quillmod/plugins/BuiltInPlugins.h"
#include "quillmod/plugins/continuous/RollPreferences.h"
#include "quillmod/quotes/Qualifiers.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <cstring>
#include <utility>

// yyyymmdd of a date as the compiler writes it, "Jul 25 2008".
static constexpr int32_t BuildDate(std::string_view text) {
    const int32_t month = MonthOfName(text.substr(0, 3));
    int32_t year = 0, day = text[4] == ' ' ? 0 : text[4] - '0';
    for (const char digit : text.substr(7)) year = year * 10 + digit - '0';
    day = day * 10 + text[5] - '0';
    return year * 10000 + month * 100 + day;
}
static_assert(BuildDate("Jul  5 2008") == 20080705);

namespace {

struct FeedLogin {
    std::string server, user, password;
};

struct FeedRow {
    int kind;  // also its bit in the feed mask
    int texts; // key of its server; user and password follow
    std::unique_ptr<CFeedMgr> (*make)(CInternalManager& manager, const FeedLogin& login, int flags);
};

template <int second> std::unique_ptr<CFeedMgr> MakeTickMgr(CInternalManager& manager, const FeedLogin& login, int) {
    auto feed = std::make_unique<CTickMgr>(manager, login.server, login.user, login.password, second);
    feed->EnableProbe();
    return feed;
}

constexpr FeedRow kFeeds[] = {
    {kFeedQuotes, kTextQuoteServer,
     [](CInternalManager& manager, const FeedLogin& login, int flags) -> std::unique_ptr<CFeedMgr> {
         return std::make_unique<CQuoteMgr>(manager, login.server, login.user, login.password,
                                            manager.GetStringSettingOr(kTextLogonExtra1, ""),
                                            manager.GetStringSettingOr(kTextLogonExtra2, ""), flags | 4);
     }},
    {kFeedTicks, kTextTickServer, MakeTickMgr<0>},
    {kFeedSecondTicks, kTextSecondTickServer, MakeTickMgr<1>},
    {kFeedHistory, kTextHistoryServer,
     [](CInternalManager& manager, const FeedLogin& login, int) -> std::unique_ptr<CFeedMgr> {
         return std::make_unique<CHistMgr>(manager, login.server, login.user, login.password, 0);
     }},
    {kFeedDepth, kTextDepthServer,
     [](CInternalManager& manager, const FeedLogin& login, int) -> std::unique_ptr<CFeedMgr> {
         return std::make_unique<CMarketDepthMgr>(manager, login.server, login.user, login.password);
     }},
    {kFeedNews, kTextNewsServer,
     [](CInternalManager& manager, const FeedLogin& login, int) -> std::unique_ptr<CFeedMgr> {
         return std::make_unique<CNewsMgr>(manager, login.server, login.user, login.password);
     }},
};

} // namespace

CInternalManager::CInternalManager() : m_builtInPlugins(std::make_unique<BuiltInPlugins>(*this)) {
    SetIntSetting(kSettingFeedMask, -1);
    SetIntSetting(kSettingLockInWindowMode, 0);
    SetIntSetting(kSettingEditableBars, 1);
    SetIntSetting(kSettingPauseAfterStart, 1);
    m_serverClock.Attach(this);
}

CInternalManager::~CInternalManager() {
    Stop();
    m_serverClock.Detach();
    m_builtInPlugins.reset();
    m_stopping = true; // what has been kept ends silently
    for (auto kept = std::exchange(m_kept, {}); !kept.empty(); kept = std::exchange(m_kept, {})) kept.clear(); // feeds hand in quotes
}

void CInternalManager::SetIntSetting(int key, int32_t value) {
    switch (key) {
    case kSettingTableReloadDelay:
        if (Environment* environment = Environment::Get()) environment->SetTableReloadDelay(value);
        return;
    case kSettingOmitSeparator: m_priceFormatOptions.m_omitSeparator = value; return;
    case kSettingExtraDecimals: m_priceFormatOptions.m_extraDecimals = value; return;
    case kSettingNotificationCount: m_notifications = value; return;
    case kSettingMessageCount: m_messages = value; return;
    case kSettingEmptyDrainCount: m_emptyDrains = value; return;
    }
    if (unsigned(key) < kIntSettings) {
        m_intSettings[size_t(key)] = value;
        m_hasIntSetting.set(size_t(key));
    } else {
        m_otherIntSettings[key] = value;
    }
}

bool CInternalManager::GetIntSetting(int key, int32_t* out) {
    *out = 0;
    switch (key) {
    case kSettingTableReloadDelay: return true;
    case kSettingNotificationCount: *out = m_notifications; return true;
    case kSettingMessageCount: *out = m_messages; return true;
    case kSettingEmptyDrainCount: *out = m_emptyDrains; return true;
    case kSettingBuildDate: *out = BuildDate(__DATE__); return true;
    }
    if (unsigned(key) < kIntSettings) {
        *out = m_intSettings[size_t(key)];
        return m_hasIntSetting.test(size_t(key));
    }
    const auto found = m_otherIntSettings.find(key);
    if (found == m_otherIntSettings.end()) return false;
    *out = found->second;
    return true;
}

void CInternalManager::SetStringSetting(int key, const char* text) {
    if (key == kTextRollPreferences)
        RollPreferencesFolder() = text ? text : "";
    else if (text && *text)
        m_textSettings[key] = text;
    else
        m_textSettings.erase(key);
}

bool CInternalManager::GetStringSetting(int key, char* buffer, int length) {
    if (!buffer || length <= 0) return false;
    if (const Environment* environment = Environment::Get(); environment && key == kTextStartReply) {
        const char* reply = reinterpret_cast<const char*>(environment->GetStartReply());
        CopyText({reply, strnlen(reply, 128)}, buffer, length);
        return true;
    }
    const auto found = m_textSettings.find(key);
    if (found == m_textSettings.end()) return false;
    CopyText(found->second, buffer, length);
    return true;
}

std::string CInternalManager::GetStringSettingOr(int key, const std::string& fallback) const {
    const auto found = m_textSettings.find(key);
    return found == m_textSettings.end() ? fallback : found->second;
}

CFeedMgr* CInternalManager::GetFeed(int kind) const {
    for (const Feed& entry : m_feeds)
        if (entry.kind == kind) return entry.feed.get();
    return nullptr;
}
CQuoteMgr* CInternalManager::GetQuoteMgr() const { return static_cast<CQuoteMgr*>(GetFeed(kFeedQuotes)); }
CTickMgr* CInternalManager::GetTickMgr() const { return static_cast<CTickMgr*>(GetFeed(kFeedTicks)); }
CTickMgr* CInternalManager::GetSecondTickMgr() const { return static_cast<CTickMgr*>(GetFeed(kFeedSecondTicks)); }
CMarketDepthMgr* CInternalManager::GetMarketDepthMgr() const { return static_cast<CMarketDepthMgr*>(GetFeed(kFeedDepth)); }
CHistMgr* CInternalManager::GetHistMgr() const { return static_cast<CHistMgr*>(GetFeed(kFeedHistory)); }

// Of a host that names no server for its quotes.
static std::string DirectQuoteServer() {
    const Environment* const environment = Environment::Get();
    return environment ? environment->DirectQuoteServer() : "";
}

static std::string UsualServer(int feedKind) {
    if (feedKind != kFeedQuotes) return kDataServerPattern;
    const std::string direct = DirectQuoteServer();
    return direct.empty() ? "localhost" : direct;
}

static FeedLogin LoginOf(const CInternalManager& manager, const FeedRow& row, const std::string& user, const std::string& password) {
    return {manager.GetStringSettingOr(row.texts, UsualServer(row.kind)), manager.GetStringSettingOr(row.texts + 1, user),
            manager.GetStringSettingOr(row.texts + 2, password)};
}

void CInternalManager::MakeFeeds(const std::string& user, const std::string& password, int flags) {
    const int32_t mask = GetIntSettingOrZero(kSettingFeedMask);
    for (const FeedRow& row : kFeeds) {
        if (!(mask & row.kind)) continue;
        m_feeds.push_back({row.kind, row.make(*this, LoginOf(*this, row, user, password), flags)});
        m_feedPool->AddFeed(m_feeds.back().feed.get());
    }
}

// A running manager is started again with another account. What hosts hold goes on with the new connections, as after an outage.
void CInternalManager::LogOnAnew(const std::string& user, const std::string& password) {
    const CallScope calls(*this);
    if (!calls) return;
    for (const FeedRow& row : kFeeds) { // a listener that is told may stop the manager
        const FeedLogin login = LoginOf(*this, row, user, password);
        if (CFeedMgr* const feed = GetFeed(row.kind)) feed->LogOnAnew(login.user, login.password);
    }
}

void CInternalManager::Start(const char* user, const char* password, int windowMode, int flags) {
    if (m_feedPool) return LogOnAnew(user ? user : "", password ? password : "");
    Environment* const environment = Environment::Get();
    if (environment && environment->IsCallbackMode()) windowMode = 0;
    SetThreadModel(windowMode && !GetIntSettingOrZero(kSettingLockInWindowMode));

    const IAutoLock lock(this); // its threads wait until all is there
    m_hasOwnThreads = !windowMode;
    m_quotesAway = false;
    m_feedPool = std::make_unique<FeedPool>(*this);
    m_timerHeap = CreateTimerHeap(*this, windowMode);
    m_timerHeap->Pause();
    m_feedPool->SetReadLimit(GetIntSettingOrZero(kSettingReadLimit));
    MakeFeeds(user ? user : "", password ? password : "", flags);
    const bool isDirect = !m_textSettings.contains(kTextQuoteServer) && !DirectQuoteServer().empty();
    if (environment && !isDirect) environment->StartDataManagerProcess(GetIntSettingOrZero(kSettingPauseAfterStart));
    m_feedPool->Start(windowMode);
    if (!m_connectionProvider) m_feedPool->ConnectAll();
    if (GetTickMgr() || GetHistMgr() || GetSecondTickMgr())
        m_barService = std::make_unique<CBarService>(GetQuoteMgr(), GetTickMgr(), GetHistMgr(), GetSecondTickMgr(), m_timerHeap.get());
    m_qualifiers = std::make_unique<CQualifiers>("Qualifiers.tab");
    m_serverClock.SetEnabled(GetIntSettingOrZero(kSettingServerClock));
    m_serverClock.Subscribe();
    m_timerHeap->Resume();
}

template <class T> void CInternalManager::End(std::unique_ptr<T> object) {
    if (IsInCall()) KeepUntilEnd(std::move(object));
}

void CInternalManager::Stop() {
    if (!m_feedPool || m_stopping.exchange(true)) return;
    m_timerHeap->Pause();
    {
        const IAutoLock lock(this);
        // While there are feeds, all that hosts still hold gives up its requests, quotes and timers; it stays readable.
        if (!m_barSetCache.empty()) FlushBarSetCache();
        CloseLiveSets();
        UnshareBarSets();
        m_barService.reset();
        m_serverClock.Unsubscribe();
        CQuoteMgr* const quotes = GetQuoteMgr();
        if (quotes && GetIntSettingOrZero(kSettingCloseDataManager)) {
            quotes->SendCloseCommand();
            if (const Environment* environment = Environment::Get()) environment->EndDataManagerProcess();
        }
    }

    m_feedPool->Stop();
    End(m_deferredCalls.TakeAll()); // they end sets that were given back, one of which may be calling us
    m_feedPool->DisconnectAll();
    if (!m_connectionProvider) m_feedPool->WaitUntilAllDisconnected();
    m_feedPool->ClearFeeds();
    for (Feed& entry : std::exchange(m_feeds, {})) End(std::move(entry.feed));
    End(std::move(m_feedPool));
    m_timerHeap->Close();
    End(std::move(m_timerHeap));
    m_deferredCalls.Clear(); // what was added meanwhile has no heap to run it
    m_marketInfo.ForgetEntitlements();
    m_qualifiers.reset();
    m_builtInPlugins->RemovePlugins();
    m_stopping = false;
}

bool CInternalManager::IsOnOwnThread() const { return m_hasOwnThreads && IsInCallOfThisThread(); }

void CInternalManager::AddDeferredCall(std::unique_ptr<DeferredCall> call) {
    if ((!m_timerHeap || m_stopping) && IsInCall())
        KeepUntilEnd(std::move(call)); // what it ends may be calling us
    else
        m_deferredCalls.Add(std::move(call));
}

void CInternalManager::RegisterFeedPool(FeedPool* pool) {
    if (Environment* environment = Environment::Get()) environment->RegisterFeedPool(pool);
}

void CInternalManager::UnregisterFeedPool(FeedPool* pool) {
    if (Environment* environment = Environment::Get()) environment->UnregisterFeedPool(pool);
}

void CInternalManager::AddLiveSet(ILiveSet* set) {
    IAutoLock lock(this);
    m_liveSets.insert(set);
}

void CInternalManager::RemoveLiveSet(ILiveSet* set) {
    IAutoLock lock(this);
    m_liveSets.erase(set);
}

void CInternalManager::CloseLiveSets() {
    for (;;) {
        ILiveSet* set;
        {
            IAutoLock lock(this);
            if (m_liveSets.empty()) return;
            set = *m_liveSets.begin();
            m_liveSets.erase(m_liveSets.begin());
        }
        set->Close(); // may end other sets
    }
}

void CInternalManager::StartWithConnectionProvider(IConnectionProvider* provider) {
    m_connectionProvider = provider;
    Start("LENT", "LENT", 1, 0); // no feed logs on over lent connections
}

void CInternalManager::StopConnectionProvider() {
    Stop();
    m_connectionProvider = nullptr;
}

tolbrin::Handle CInternalManager::GetFeedHandle(int kind) {
    if (m_connectionProvider) return m_connectionProvider->GetFeedHandle(kind);
    const CFeedMgr* const feed = GetFeed(kind);
    return feed ? feed->GetHandle() : 0;
}

int CInternalManager::DispatchFeedMessage(int feedKind, int kind, int sub, const char* text, int textLength, const void* data, int length) {
    const CallScope calls(*this);
    CFeedMgr* const feed = feedKind == kFeedNews || !calls ? nullptr : GetFeed(feedKind);
    return feed ? feed->OnMessage(kind, sub, text, textLength, data, length) : 0;
}

int32_t CInternalManager::GetServerTime() { return m_serverClock.GetServerTime(); }
