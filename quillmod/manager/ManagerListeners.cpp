// Whom the manager tells of feeds, quotes and timers, and the texts it exchanges with the data-manager program.
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>
#include <cstring>

static constexpr int kStateDelay = 1; // seconds until a new status listener hears of the states that the feeds are in

void CInternalManager::AddStatusListener(IStatusListener* listener, bool deliverCurrentStates) {
    IAutoLock lock(this);
    if (!m_statusListeners.Add(listener) || !deliverCurrentStates || !m_timerHeap) return;
    m_pendingStatusDeliveries.push_back(listener);
    m_timerHeap->AddTimer(kStateDelay, this, reinterpret_cast<intptr_t>(listener));
}

void CInternalManager::RemoveStatusListener(IStatusListener* listener) {
    IAutoLock lock(this);
    if (!m_statusListeners.Remove(listener)) return;
    if (std::erase(m_pendingStatusDeliveries, listener) && m_timerHeap)
        m_timerHeap->RemoveTimer(this, reinterpret_cast<intptr_t>(listener));
}

template <class Call> void CInternalManager::TellStatusListeners(Call call) {
    if (m_stopping) return;
    IAutoLock lock(this);
    m_statusListeners.ForEach(call);
}

// Thousands of series want to know, so they compare this count instead of listening.
void CInternalManager::NoteQuoteFeed(const IFeed& feed, bool away) {
    if (m_stopping || feed.GetFeedKind() != kFeedQuotes) return;
    m_quotesAway = away;
    m_quoteOutages += away;
}

void CInternalManager::NotifyFeedConnected(IFeed* feed, int code) {
    if (feed) NoteQuoteFeed(*feed, false);
    TellStatusListeners([&](IStatusListener* listener) { listener->OnFeedConnected(feed, code); });
}

void CInternalManager::NotifyFeedRetry(IFeed* feed, int code) {
    if (feed) NoteQuoteFeed(*feed, true);
    TellStatusListeners([&](IStatusListener* listener) { listener->OnFeedRetry(feed, code); });
}

void CInternalManager::NotifyFeedDisconnected(IFeed* feed, int code) {
    if (feed) NoteQuoteFeed(*feed, true);
    TellStatusListeners([&](IStatusListener* listener) { listener->OnFeedDisconnected(feed, code); });
}

void CInternalManager::NotifyFeedEntitlements(IFeed* feed, int list) {
    if (list == 1 && !m_stopping) m_marketInfo.TakeEntitlements(*feed);
    TellStatusListeners([&](IStatusListener* listener) { listener->OnFeedEntitlements(feed, list); });
}

void CInternalManager::DeliverFeedStates(IStatusListener* listener) {
    for (size_t i = 0; i < m_feeds.size() && m_statusListeners.Has(listener); ++i) {
        CFeedMgr* const feed = m_feeds[i].feed.get();
        int status, code;
        feed->GetStatus(status, code);
        if (status == CFeedMgr::kStatusConnected)
            listener->OnFeedConnected(feed, code);
        else if (status == CFeedMgr::kStatusDisconnected)
            listener->OnFeedDisconnected(feed, code);
        else if (status == CFeedMgr::kStatusRetrying)
            listener->OnFeedRetry(feed, code);
    }
}

void CInternalManager::OnTimerHeapEvent(intptr_t param) {
    IAutoLock lock(this);
    if (param == 0) {
        FlushBarSetCacheByTime();
        FlushBarSetCacheByCount();
        return;
    }
    auto* const listener = reinterpret_cast<IStatusListener*>(param);
    if (std::erase(m_pendingStatusDeliveries, listener)) DeliverFeedStates(listener);
}

void CInternalManager::AddGlobalQuoteListener(IQuoteListener* listener) {
    IAutoLock lock(this);
    m_globalQuoteListeners.Add(listener);
}

void CInternalManager::RemoveGlobalQuoteListener(IQuoteListener* listener) {
    IAutoLock lock(this);
    m_globalQuoteListeners.Remove(listener);
}

void CInternalManager::NotifyGlobalQuoteListeners(IQuote* quote) {
    IAutoLock lock(this);
    m_globalQuoteListeners.ForEach([&](IQuoteListener* listener) { listener->OnQuoteUpdate(quote); });
}

void CInternalManager::AddPumpListener(IPumpListener* listener) { m_pumpListeners.Add(listener); }
void CInternalManager::RemovePumpListener(IPumpListener* listener) { m_pumpListeners.Remove(listener); }

void CInternalManager::SuspendTimerPump(bool on) {
    IAutoLock lock(this);
    if (m_timerHeap) m_timerHeap->Suspend(on);
}

void CInternalManager::SetUnrequestedQuoteHandler(IUnrequestedQuoteHandler* handler) {
    if (!m_unrequestedQuoteHandler) m_unrequestedQuoteHandler = handler;
}
void CInternalManager::ClearUnrequestedQuoteHandler() { m_unrequestedQuoteHandler = nullptr; }

IQuoteListener* CInternalManager::OnUnrequestedQuote(IQuote* quote) {
    IAutoLock lock(this);
    return m_unrequestedQuoteHandler ? m_unrequestedQuoteHandler->OnUnrequestedQuote(quote) : nullptr;
}

void CInternalManager::SetPingHandler(IPingHandler* handler) {
    if (!m_pingHandler) m_pingHandler = handler;
}
void CInternalManager::ClearPingHandler() { m_pingHandler = nullptr; }
void CInternalManager::DeliverPing(const char* text) {
    if (m_pingHandler) m_pingHandler->OnPing(text);
}

// The text is a ping as the handler gets it: names of its fields, which travel as numbers, and values between them.
void CInternalManager::SendDataManagerAction(const char* text) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    if (!quotes) return;
    std::string command = "101,59,VESKCOMMAND_ACTION,7,57";
    for (const std::string& item : Split(text ? text : "", ',')) {
        if (!item.starts_with("LRT"))
            command += "," + item;
        else if (const int id = CQuoteMgr::FindPingType(item))
            command += Format(",%d", id);
    }
    quotes->SendActionText(command + Format(",%d,%lld", CQuoteMgr::FindPingType("LRT_TYPE_PING_QMGR_RETURN"), Now()));
}

void CInternalManager::SendOptionCommand(const char* text, ISyntheticSymbolTranslationListener* listener) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    if (m_stopping || !quotes) return;
    const std::string command = Format("%s(%s)", "VESKCOMMAND_OPT", text);
    if (!CQuoteMgr::IsHarmlessRequest(command)) return;
    quotes->GetChains().AddTranslationListener(listener);
    quotes->SendCommand(command);
}

void CInternalManager::CancelOptionCommand(ISyntheticSymbolTranslationListener* listener) {
    CQuoteMgr* const quotes = GetQuoteMgr();
    if (!m_stopping && quotes) quotes->GetChains().RemoveTranslationListener(listener);
}

void CInternalManager::FormatTime(int32_t time, const char* format, const char* exchange, char* buffer, int length) {
    enum { kLocal = 0, kUtc = 1, kExchange = 2 };
    if (!buffer || length <= 0) return;
    std::memset(buffer, 0, size_t(length));
    if (time == 0 || !format) return;
    int zone = GetIntSettingOrZero(kSettingTimeZone);
    if (zone == kExchange && (!exchange || !*exchange)) zone = kLocal;
    if (zone < kLocal || zone > kExchange) return;
    int64_t shown = time;
    if (zone == kExchange) shown += m_marketInfo.GetExchangeOffsetAt(time, std::string(exchange).substr(0, 4).c_str()) * 60;
    std::tm fields;
    if (zone == kLocal ? LocalTime(shown, fields) : UtcTime(shown, fields)) CopyText(::FormatTime(format, fields), buffer, length);
}
