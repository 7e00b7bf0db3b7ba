#include "quillmod/bars/LiveJoin.h"

#include "quillmod/base/ManagerServices.h"

#include <algorithm>

static constexpr int32_t kClocksApart = 900; // seconds, at most, between this computer and the market

LiveJoin::LiveJoin(ManagerServices& manager, const CBarBuilder& builder, Owner& owner, const char* symbol, IBar::EINTERVAL interval)
    : m_manager(manager), m_builder(builder), m_owner(owner), m_gap(manager, *this), m_live(&manager, symbol, interval, false, 0, 0) {}

void LiveJoin::Begin(int32_t from, const IBar* last, bool splitAdjust) {
    m_from = from;
    m_historyVolume = last && last->GetStartTime() == from ? last->GetVolume() : 0;
    m_splitAdjust = splitAdjust;
    m_historyTime = m_manager.GetServerTime();
    m_history.Set(from);
    m_undecided = false;
    m_live.Clear();
    m_gap.Begin(from);
}

void LiveJoin::End() {
    m_undecided = false;
    m_gap.End();
}

void LiveJoin::OnQuote(const IQuote& quote) {
    m_gap.OnQuote(quote);
    int32_t time = 0;
    if (!m_undecided || !quote.GetLong(IQuote::FIELD_SECOND_TIME, time) || time <= m_historyTime) return;
    m_undecided = false;
    JoinOverEmptyGap();
}

bool LiveJoin::IsInHistory(int32_t barStart) {
    m_history.Reach(barStart);
    return m_history.Has(barStart);
}

void LiveJoin::OnTrade(const CGenericBar& bar, int32_t time) {
    if (m_gap.IsHeard(time) || m_undecided) m_live.AddLiveBar(bar);
}

std::shared_ptr<CTicRequest> LiveJoin::MakeGapRequest(int32_t heardFrom) {
    if (!m_from) m_from = std::max(heardFrom, m_historyTime - kClocksApart) - m_live.GetInterval() * 60; // older trades were not asked for
    auto request = std::make_shared<CTicRequest>();
    request->Init(m_live.GetSymbol(), m_from, heardFrom);
    request->m_formT = request->m_tradesOnly = 1;
    request->m_adjust = m_splitAdjust;
    return request;
}

void LiveJoin::OnGapFilled(const std::vector<CInternalTic>& tics) {
    BarSet bars(&m_manager, m_live.GetSymbol(), m_live.GetInterval(), false, 0, 0);
    for (auto tic = tics.rbegin(); tic != tics.rend(); ++tic) {
        if (!tic->IsTrade()) continue;
        const double size = std::max<double>(uint32_t(tic->GetTradeSize()), 1); // as live updates count
        const CGenericBar bar = m_builder.MakeMinuteBar(tic->GetTime(), tic->GetPrice(), size);
        if (bar.GetStartTime() >= m_from && m_owner.TakesTrade(bar.GetStartTime())) bars.AddLiveBar(bar);
    }
    if (bars.GetCount())
        Join(bars);
    else
        m_undecided = !JoinOverEmptyGap();
}

// Some markets tell no single trades. An empty gap is believed when the live trades account for the history's last bar; those that it had
// may still be on their way.
bool LiveJoin::JoinOverEmptyGap() {
    const CGenericBar* const heard = m_live.FindBar(m_from);
    if (!heard || heard->GetVolume() < m_historyVolume) return false;
    BarSet none(&m_manager, m_live.GetSymbol(), m_live.GetInterval(), false, 0, 0);
    Join(none);
    return true;
}

void LiveJoin::Join(BarSet& bars) {
    for (int i = 0; i < m_live.GetCount(); ++i) {
        CGenericBar bar = m_live.At(size_t(i));
        bar.setAuthoritative(false);
        bars.AddLiveBar(bar);
    }
    m_owner.OnJoined(m_from, bars);
}
