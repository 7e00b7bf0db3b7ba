#include "quillmod/history/BarService.h"

#include "quillmod/base/Logging.h"
#include "quillmod/history/HistMgr.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/quotes/SymbolValidator.h"

#include <algorithm>

CBarService::CBarService(CQuoteMgr* quotes, CTickMgr* ticks, CHistMgr* history, CTickMgr* secondTicks, ITimerHeap* timers)
    : m_quotes(quotes), m_ticks(ticks), m_history(history), m_secondTicks(secondTicks), m_timers(timers) {}

CBarService::~CBarService() {
    if (m_timers) m_timers->RemoveTimers(this);
    for (const auto& [quote, requests] : m_waiting) m_quotes->UnsubscribeQuote(quote, this);
}

CTickMgr* CBarService::FindTickMgr(const std::string& symbol, RequestHandle* handle) const {
    const bool second = m_secondTicks && IsSymbolValid(symbol.c_str());
    handle->kind = second ? RequestHandle::kSecondTicks : RequestHandle::kTicks;
    return second ? m_secondTicks : m_ticks;
}

int CBarService::SubmitTics(std::shared_ptr<CTicRequest> request, RequestHandle* handle) {
    CTickMgr* const ticks = FindTickMgr(request->m_symbol, handle);
    return ticks ? ticks->SubmitTicRequest(std::move(request), &handle->id) : -1;
}

int CBarService::Submit(std::shared_ptr<CBarRequest> request, RequestHandle* handle) {
    request->Trace("CBarService::submit");
    if (!request->IsValid()) return -1;
    const std::string& symbol = request->m_symbol;
    if (!IBarSet::IsDWM(request->m_interval)) {
        CTickMgr* const ticks = FindTickMgr(symbol, handle);
        return ticks ? ticks->SubmitBarRequest(std::move(request), &handle->id) : -1;
    }

    if (!m_history) return -1;
    handle->id = m_history->NextRequestId();
    // The history servers want a text that only the symbol's quote knows.
    if (!request->m_detail && m_quotes && !symbol.empty() && symbol[0] != '%' && IsSymbolValid(symbol.c_str())) {
        IAutoLock lock(&m_lock);
        if (IQuote* const quote = m_quotes->SnapQuote(symbol.c_str(), this, 1)) {
            handle->kind = RequestHandle::kWaitingForQuote;
            m_waiting[quote].push_back({handle->id, std::move(request)});
            if (m_timers) m_timers->AddTimer(kQuoteTimeout, this, handle->id);
            return 0;
        }
    }
    handle->kind = RequestHandle::kHistory;
    return m_history->Submit(request, handle->id);
}

int CBarService::Cancel(int32_t id, int kind) {
    switch (kind) {
    case RequestHandle::kHistory: return m_history ? m_history->RemoveRequest(id) : -1;
    case RequestHandle::kTicks:
    case RequestHandle::kSecondTicks: {
        CTickMgr* const ticks = kind == RequestHandle::kTicks ? m_ticks : m_secondTicks;
        if (!ticks) return -1;
        ticks->CancelRequest(id);
        return 0;
    }
    case RequestHandle::kWaitingForQuote: {
        IAutoLock lock(&m_lock);
        for (auto it = m_waiting.begin(); it != m_waiting.end(); ++it) {
            auto& [quote, requests] = *it;
            if (!std::erase_if(requests, [&](const Waiting& waiting) { return waiting.id == id; })) continue;
            if (requests.empty()) {
                m_quotes->UnsubscribeQuote(quote, this);
                m_waiting.erase(it);
            }
            return 0;
        }
        return m_history ? m_history->RemoveRequest(id) : -1; // its quote has come meanwhile
    }
    default: return -1;
    }
}

std::shared_ptr<CBarRequest> CBarService::FindRequest(int32_t id, int kind) const {
    if (kind == RequestHandle::kWaitingForQuote) {
        IAutoLock lock(&m_lock);
        for (const auto& [quote, requests] : m_waiting)
            for (const Waiting& waiting : requests)
                if (waiting.id == id) return waiting.request;
        return nullptr;
    }
    const CFeedMgr* const feed = kind == RequestHandle::kHistory       ? static_cast<CFeedMgr*>(m_history)
                                 : kind == RequestHandle::kTicks       ? m_ticks
                                 : kind == RequestHandle::kSecondTicks ? m_secondTicks
                                                                       : nullptr;
    return feed ? std::dynamic_pointer_cast<CBarRequest>(feed->FindRequest(id)) : nullptr;
}

void CBarService::OnQuoteUpdate(IQuote* quote) {
    char detail[33] = {};
    quote->GetString(IQuote::FIELD_HISTORY_DETAIL, detail, 32);
    SubmitWaiting(quote, detail);
}

void CBarService::OnQuoteError(IQuote* quote, int) { SubmitWaiting(quote, {}); }

// History doesn't depend on a quote feed that is away or silent.
void CBarService::OnTimerHeapEvent(intptr_t requestId) {
    IQuote* overdue = nullptr;
    {
        IAutoLock lock(&m_lock);
        const auto waits = [&](const auto& entry) { return std::ranges::count(entry.second, requestId, &Waiting::id) > 0; };
        if (const auto found = std::ranges::find_if(m_waiting, waits); found != m_waiting.end()) overdue = found->first;
    }
    if (overdue) SubmitWaiting(overdue, {});
}

void CBarService::SubmitWaiting(IQuote* quote, const std::optional<std::string>& detail) {
    std::vector<Waiting> requests;
    {
        IAutoLock lock(&m_lock);
        const auto found = m_waiting.find(quote);
        if (found == m_waiting.end()) return;
        requests = std::move(found->second);
        m_waiting.erase(found);
    }
    m_quotes->UnsubscribeQuote(quote, this);
    std::vector<std::pair<std::shared_ptr<CBarRequest>, int>> refused;
    for (const auto& [id, request] : requests) {
        request->m_detail = detail;
        const int result = m_history->Submit(request, id);
        if (!result) continue;
        m_history->RemoveRequest(id);
        refused.emplace_back(request, result);
    }
    // Nobody else would hear of it. Last: a listener may end the service.
    for (const auto& [request, result] : refused) request->OnError(result);
}
