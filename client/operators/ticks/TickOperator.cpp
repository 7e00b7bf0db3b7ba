#include "client/operators/ticks/TickOperator.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/SessionServices.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <tuple>

bool TickOperator::Parse(const OpRequest& request) {
    constexpr uint32_t kHistoricAfter = 300 / 2;
    m_request = request;
    m_symbol = m_session.GetEASymbol(request.GetSymbol(), &m_delayed, nullptr);
    m_filter.Parse(request.GetParms());
    m_historic = request.GetTimeRange().eTimeZ + kHistoricAfter < m_session.GetServerETime();
    if (!m_symbol) return false;
    AskByShortName(m_symbol);
    if (Globals().m_bEnableAllSessionTics || request.GetInterval().ySessionMap != 1) return true;
    if (EInterval interval = request.GetInterval(); interval.wSessionID == 0) {
        interval.wSessionID = m_session.GetSessionInfoID(m_symbol);
        m_request.SetInterval(interval);
    }
    m_hours = std::make_unique<Hours>();
    if (!m_hours->Init(m_request)) m_hours.reset();
    return true;
}

bool TickOperator::Accepts(const ETrade& tick) const {
    return !m_filter.IsFilteredOut(tick) && (!m_hours || m_hours->Contains(tick.GetETime()));
}

bool TickOperator::Hours::Contains(ETime time) {
    if (time < m_asked || time >= m_close) {
        m_sessions.Seek(time, true);
        if (m_sessions.GetClose() == time) m_sessions.StepForward(); // a currency's next day opens at this very moment
        m_asked = time;
        m_open = m_sessions.GetOpen();
        m_close = m_sessions.GetClose();
    }
    return time >= m_open && time < m_close;
}

void TickOperator::OnTimer(uint32_t clock) { ExpireOnTimer(*this, m_deleteTimer, clock); }

void TickOperator::OnUserDetached(int left) {
    if (left > 0) return;
    m_wantedFirst = INT32_MAX;
    NarrowToView(); // whoever comes next asks again for what is still missing
    StartKeepAlive(Param::CacheTicks, Param::TickCacheSeconds);
}

int TickOperator::Compare(const Operator& other) const {
    const auto key = [](const TickOperator& op) {
        const ETimeRange& range = op.m_request.GetTimeRange();
        const bool fixed = op.m_historic || range.type == ETimeRange::ETRT_RANGE;
        return std::tuple(op.m_symbol, op.m_delayed, op.m_hours != nullptr, op.m_filter.GetKeyText(), op.m_historic,
                          fixed ? range.eTimeA : ETime(), op.m_historic ? range.eTimeZ : ETime());
    };
    const auto order = key(*this) <=> key(static_cast<const TickOperator&>(other));
    return order < 0 ? -1 : order > 0;
}

uint8_t TickOperator::GetMinutesDelayed() const { return m_delayed ? m_session.GetDelayMinutes(m_symbol) : uint8_t(0); }

std::optional<std::string> TickOperator::GetFieldTitle(int16_t field) const {
    const char* const name = TickRecords::GetFieldName(field);
    return *name && field != kTickTrade ? std::optional(name) : std::nullopt; // the whole tick has no text
}

// Captions are cut at the comma.
std::string TickOperator::GetTitle() const {
    std::string title;
    if (!m_session.GetSymbolTitle(m_symbol, title)) return "";
    const bool filtered = m_filter.FilterByType || m_filter.MinVolume || m_filter.nExchanges || m_filter.Filtered;
    return title + ", Time/Sales" + (filtered ? " {Filtered}" : "");
}

std::string TickOperator::GetExpr(bool) const {
    std::string text;
    m_session.GetSymbolText(m_symbol, text);
    return text;
}

// Requests

int TickOperator::OnSize(int mode, int32_t first, int32_t) {
    if (mode == Calculate) m_wantedFirst = std::min(m_wantedFirst, first);
    if (!IsRequestPending()) {
        m_steps = Globals().m_nTsIncrementalIterations;
        m_stride = 1;
        if (mode == AtTime && m_askedFrom != ETime() && ETime(uint32_t(first)) < m_askedFrom) {
            m_askedFrom = uint32_t(first);
            m_countAsked = m_count;
            RequestFrom(m_askedFrom);
        } else if (mode == Calculate && (m_ticks.IsEmpty() || first < m_ticks.GetFirst())) {
            StepBack();
        }
    }
    if (!IsRequestPending()) return Complete;
    return m_count ? Partly : Waiting;
}

// Behind an empty stretch each request reaches twice as far as the last one: what nobody trades would else take a hundred of them.
void TickOperator::StepBack() {
    const CGlobals& globals = Globals();
    const ETimeRange& range = m_request.GetTimeRange();
    const bool isFirst = m_askedFrom == ETime();
    if (range.type == ETimeRange::ETRT_RANGE) {
        if (!isFirst) return; // it has all that was asked for
        m_askedFrom = range.eTimeA;
    } else {
        const int days = std::max(isFirst ? globals.m_nTsInitialRequestDays : globals.m_nTsIncrementalRequestDays, 1);
        if (isFirst) m_askedFrom = m_historic ? range.eTimeZ : m_session.GetServerETime();
        m_stride = isFirst || m_count != m_countAsked ? 1 : std::min(2 * m_stride, m_steps + 1);
        m_steps -= m_stride - 1;
        m_askedFrom -= uint32_t(m_stride * days) * ETime::kDay;
    }
    m_countAsked = m_count;
    RequestFrom(m_askedFrom);
}

// Nights, weekends and quiet symbols bring nothing for a while.
void TickOperator::EndRequest() {
    const bool windowsFull = !m_ticks.IsEmpty() && m_ticks.GetFirst() <= m_wantedFirst;
    const bool wantsMore = m_sets.Count() && (!windowsFull || m_count - m_countAsked < Globals().m_nTsStopAfterNewTicks);
    if (wantsMore && m_steps-- > 0) StepBack();
    if (!IsRequestPending()) NotifyReset(true);
}

// Records

void TickOperator::Append(const ETrade& tick) {
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        m_ticks.Append(tick);
    }
    OnDataChanged(m_ticks.GetLast(), m_ticks.GetLast(), 0);
}

void TickOperator::Prepend(const std::vector<ETrade>& older) {
    if (older.empty()) return;
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        m_ticks.Prepend(older);
    }
    OnDataChanged(m_ticks.GetFirst(), m_ticks.GetFirst() + int32_t(older.size()) - 1, 0);
}

void TickOperator::Replace(size_t kept, const std::vector<ETrade>& ticks) {
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        m_ticks.Replace(kept, ticks);
    }
    m_count = 0; // the range is told anew
    if (!m_ticks.IsEmpty()) OnDataChanged(m_ticks.GetFirst(), m_ticks.GetLast(), 0);
    NotifyReset();
}

// Reading

int32_t TickOperator::GetIndex(ETime time, bool* approximate) { return m_ticks.GetIndex(time, approximate); }

bool TickOperator::GetETime(int32_t record, int16_t which, uint32_t* out) {
    const ETrade* tick = which <= TRecordSet::OpenTime ? m_ticks.Find(record) : nullptr;
    if (tick) *out = tick->GetETime().GetValue();
    return tick != nullptr;
}

bool TickOperator::GetRecTrade(int32_t record, ETrade* out) const {
    const ETrade* tick = m_ticks.Find(record);
    if (tick) *out = *tick;
    return tick != nullptr;
}

uint8_t TickOperator::GetPriceType(int16_t field) const {
    if (field == kTickSize) return kPriceCommas;
    if (field != kTickPrice) return kPriceWhole;
    return m_ticks.IsEmpty() ? uint8_t(kPriceUndefined) : m_ticks.Find(m_ticks.GetLast())->yPriceType;
}
