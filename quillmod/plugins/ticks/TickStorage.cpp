#include "quillmod/plugins/ticks/TickStorage.h"

#include <algorithm>

TickStorage::TickStorage(const SessionWindow& window, const TicSubscriptionOptions& options, bool byHours)
    : m_window(window), m_takesTrades(options.GetTradesOnly() || !options.GetQuotesOnly()),
      m_takesQuotes(options.GetQuotesOnly() || !options.GetTradesOnly()), m_takesFormT(options.GetFormT()), m_byHours(byHours),
      m_endTime(options.GetEndTime()), m_anchor(m_endTime) {
    if (options.GetTicCount() == -1 && options.GetStartTime() >= 0)
        m_builder = std::make_unique<DateRangeRequestBuilder>(window, options.GetStartTime());
    else if (options.GetTicCount() > 0 && options.GetStartTime() < 0)
        m_builder = MakeCountBuilder(options.GetTicCount());
}

std::unique_ptr<RequestBuilder> TickStorage::MakeCountBuilder(int count) const {
    if (m_byHours) return std::make_unique<TickBackToDateRangeRequestBuilder>(m_window, count);
    return std::make_unique<TickBackRequestBuilder>(m_window, count);
}

bool TickStorage::Accepts(const ITic& tick) const {
    return (tick.IsTrade() ? m_takesTrades : m_takesQuotes) && (m_takesFormT || !tick.IsFormT()) && m_window.IsInSession(tick.GetTime());
}

std::optional<TickRequest> TickStorage::NextRequest() {
    std::optional<TickRequest> request = m_builder && !m_atEnd ? m_builder->NextRequest(m_anchor) : std::nullopt;
    if (!request) return {};
    if (request->count > 0 && m_cutSecond == request->span.to - 1) request = TickRequest{{m_cutSecond, m_cutSecond + 1}};
    m_request = *request;
    m_unread = 0;
    return request;
}

void TickStorage::BeginAnswer(const ITicSet& source) {
    if (!m_builder) return;
    m_unread = source.GetCount();
    if (m_request.count < 0) return;
    m_atEnd = m_unread == 0;
    if (m_atEnd) return;
    m_cutSecond = source.GetFirstTime();
    m_request.span.from = m_cutSecond + 1;
}

int TickStorage::AddHistory(const ITicSet& source) {
    if (!m_builder || m_atEnd) return 0;
    int added = 0;
    for (; m_unread > 0; --m_unread) {
        const ITic* const tick = source.GetTic(m_unread - 1);
        if (!tick || tick->GetTime() < m_request.span.from || tick->GetTime() >= m_request.span.to || !Accepts(*tick)) continue;
        const int32_t time = tick->GetTime();
        if (m_builder->IsDone() && time < m_anchor) return added;
        if (!m_ticks.empty() && time > m_ticks.front().GetTime()) continue;
        if (m_kept && time == m_ticks.front().GetTime()) {
            --m_kept;
            continue;
        }
        m_kept = 0;
        m_anchor = time;
        m_ticks.emplace_front(*tick);
        m_builder->AddToRemaining(-1);
        ++added;
    }
    if (m_request.span.from < m_anchor) m_kept = 0;
    m_anchor = std::min(m_anchor, m_request.span.from);
    return added;
}

bool TickStorage::RequestRangeFrom(int32_t time) {
    if (time >= m_anchor) return false;
    m_builder = std::make_unique<DateRangeRequestBuilder>(m_window, time);
    m_unread = 0;
    return m_builder->NextRequest(m_anchor).has_value();
}

bool TickStorage::RequestTicksBack(int32_t time, int count) {
    if (time < m_anchor - 1) { // the host leaves out what lies between
        m_anchor = time;
        m_unread = 0;
    }
    m_builder = MakeCountBuilder(count);
    return !m_builder->IsDone() && (m_unread || m_builder->NextRequest(m_anchor));
}

void TickStorage::ShrinkToTime(int32_t time) {
    m_ticks.erase(std::ranges::upper_bound(m_ticks, time, {}, &LiteTick::GetTime), m_ticks.end());
    ForgetRequests();
}

void TickStorage::ShrinkToCount(size_t count) {
    if (count >= m_ticks.size()) return;
    m_ticks.erase(m_ticks.begin(), m_ticks.end() - ptrdiff_t(count));
    ForgetRequests();
}

void TickStorage::ForgetRequests() {
    m_builder.reset();
    m_unread = m_kept = 0;
    m_atEnd = false;
    m_anchor = m_endTime;
    if (m_ticks.empty()) return;
    m_anchor = m_ticks.front().GetTime() + 1;
    m_kept = int(std::ranges::lower_bound(m_ticks, m_anchor, {}, &LiteTick::GetTime) - m_ticks.begin());
}
