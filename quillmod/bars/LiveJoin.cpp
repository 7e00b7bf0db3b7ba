#include "quillmod/bars/LiveJoin.h"

#include "quillmod/include/Errors.h"
#include "quillmod/manager/InternalManager.h"

#include <algorithm>
#include <utility>

static constexpr int kSettleTime = 2; // seconds after which the tick servers have every trade of a second

LiveJoin::LiveJoin(CInternalManager& manager, const CBarBuilder& builder, Owner& owner, const char* symbol, IBar::EINTERVAL interval)
    : m_manager(manager), m_builder(builder), m_owner(owner), m_live(&manager, symbol, interval, false, 0, 0) {}

void LiveJoin::Begin(CBarService& service, int32_t from, bool splitAdjust) {
    End();
    m_service = &service;
    m_from = from;
    m_splitAdjust = splitAdjust;
}

void LiveJoin::End() {
    if (!m_service) return;
    if (m_request) {
        m_request->Detach();
        m_request.reset();
        m_service->Cancel(m_handle.id, m_handle.kind);
    }
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
    m_service = nullptr;
    m_heardFrom = 0;
    m_trades.clear();
    m_live.Clear();
}

void LiveJoin::OnQuote(int32_t time) {
    ITimerHeap* const timers = m_manager.GetTimerHeap();
    if (!m_service || m_heardFrom || time <= 0 || !timers) return;
    m_heardFrom = time;
    timers->AddTimer(kSettleTime, this, 0);
}

void LiveJoin::OnTrade(const CGenericBar& bar, int32_t time) {
    if (m_heardFrom && time > m_heardFrom) m_live.AddLiveBar(bar);
}

void LiveJoin::OnTimerHeapEvent(intptr_t) {
    if (m_service) Ask();
}

void LiveJoin::Ask() {
    m_trades.clear();
    m_request = std::make_shared<CTicRequest>();
    m_request->Init(m_live.GetSymbol(), m_from ? m_from : m_heardFrom - m_live.GetInterval() * 60, m_heardFrom);
    m_request->m_formT = m_request->m_tradesOnly = 1;
    m_request->m_adjust = m_splitAdjust;
    m_request->SetCallback(this);
    if (m_service->SubmitTics(m_request, &m_handle)) End();
}

void LiveJoin::OnTics(const ITicResponse& response, int final) {
    for (int i = 0; i < response.GetCount(); ++i)
        if (const CInternalTic tic = response.GetTic(i); tic.IsTrade())
            m_trades.push_back({tic.GetTime(), tic.GetPrice(), std::max<double>(uint32_t(tic.GetTradeSize()), 1)}); // as live updates count
    if (!final) return;

    BarSet bars(&m_manager, m_live.GetSymbol(), m_live.GetInterval(), false, 0, 0);
    for (size_t i = m_trades.size(); i-- > 0;) {
        const CGenericBar bar = m_builder.MakeMinuteBar(m_trades[i].time, m_trades[i].price, m_trades[i].size);
        if (bar.GetStartTime() >= m_from && m_owner.TakesTrade(bar.GetStartTime())) bars.AddLiveBar(bar);
    }
    const bool known = bars.GetCount(); // some markets tell no single trades
    for (int i = 0; i < m_live.GetCount(); ++i) {
        CGenericBar bar = m_live.At(size_t(i));
        bar.setAuthoritative(false);
        bars.AddLiveBar(bar);
    }
    const int32_t from = m_from ? m_from : bars.GetFirstBarTime();
    End();
    if (known) m_owner.OnJoined(from, bars);
}

void LiveJoin::OnTicRequestError(int code) {
    if (code == kErrorFeedLost) return Ask(); // waits for the next connection
    End();
}
