#include "quillmod/plugins/continuous/ContinuousBarSet.h"

#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/tables/SessionTimes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kTodayTimeout = 10; // seconds for which the completion waits for the quote
constexpr int kLargestBackoff = 8;
constexpr int kDaysBeforeEntry = 14; // among which there is a trading day in any market

// Some feeds show the old day's prices under the new day's date until the first trade.
bool RepeatsPrices(const IQuote& quote, const IBar& today, const IBar& newest) {
    enum { kLowIsOpen = 1, kHighIsOpen = 2 }; // of FIELD_STATUS_1: that price is not to be compared
    const auto same = [](double a, double b) { return std::abs(a - b) < 1e-10; };
    int32_t day = 0, status = 0;
    if (!quote.GetLong(IQuote::FIELD_TRADING_DAY, day) || !day || today.GetStartTime() == newest.GetStartTime()) return false;
    quote.GetLong(IQuote::FIELD_STATUS_1, status);
    return same(today.GetOpen(), newest.GetOpen()) && same(today.GetLast(), newest.GetLast())
           && (status & kHighIsOpen || same(today.GetHigh(), newest.GetHigh()))
           && (status & kLowIsOpen || same(today.GetLow(), newest.GetLow()));
}

} // namespace

CCCBarSubscription::CCCBarSubscription(ManagerServices& manager, const char* symbol, IBar::EINTERVAL interval,
                                       const IBarSubscriptionOptions& options, ContinuousContracts& contracts)
    : IBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_contracts(contracts),
      m_options(&options), m_bars(&manager, symbol, interval, options.GetUseSettlement(), 0, 0),
      m_discovery(manager, options.GetUseSettlement(), m_detail, *this),
      m_builder(&manager, symbol, interval, options.GetRealTime(), options.GetSessionStartHour(), options.GetSessionStartMinute()) {
    m_builder.AddListener(this);
}

bool CCCBarSubscription::Start() { return m_probe.Start(GetSymbol()); }

void CCCBarSubscription::Close() {
    IAutoLock lock(this);
    if (std::exchange(m_closed, true)) return;
    CloseNotifier();
    Stop();
}

void CCCBarSubscription::Stop() {
    ++m_run;
    m_probe.Stop();
    m_discovery.Cancel();
    m_piece.Cancel();
    m_todayTimeout.Stop();
    if (m_join) m_join->End();
    if (m_quote) m_manager.UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
    m_live = m_needsToday = m_awaitsToday = m_changeUntold = false;
}

void CCCBarSubscription::Refresh() {
    IAutoLock lock(this);
    if (m_closed) return;
    m_state = State::Loading;
    BNFireOnBeforeShrink(this);
    if (m_closed) return;
    Stop();
    m_bars.Clear();
    m_error = 0;
    m_probe.Start(GetSymbol());
}

void CCCBarSubscription::OnContractProbe(const std::string& contract) {
    IAutoLock lock(this);
    const int32_t now = m_manager.GetServerTime();
    m_calculator = m_contracts.MakeCalculator(m_manager, GetSymbol(), ContractFormatOf(contract));
    const auto front = m_calculator->GetFrontContract(now);
    if (!front) return Fail(kErrorNoData);
    m_windows.clear();
    AddWindow(*front, 0);
    m_endTime = m_options.GetRealTime() ? std::max(m_options.GetEndTime(), now) : m_options.GetEndTime();
    m_endTime = std::min(m_endTime, SaturateTime(int64_t(now) + kSecondsPerDay)); // as far ahead as the servers' clock may be
    m_loadedFrom = SaturateTime(int64_t(m_endTime) + 1);
    m_backoff = 1;
    m_exhausted = false;

    const int run = m_run;
    BNFireOnAfterShrink(this);
    if (run == m_run) GoOn();
}

void CCCBarSubscription::Fail(int code) {
    IAutoLock lock(this);
    m_error = code;
    m_state = State::Complete;
    BNFireOnBarError(this, code);
}

// --- History ---

int32_t CCCBarSubscription::StartOfWindow(ContractMonth front) const {
    const int32_t roll = m_calculator->GetRollDate(m_calculator->GetPreviousContract(front));
    return GetInterval() > 0 ? BackUpToIntervalStart(roll, GetInterval()) : NormalizeBarTime(roll, GetInterval());
}

void CCCBarSubscription::AddWindow(ContractMonth front, double adjustment) {
    int32_t from = StartOfWindow(front);
    if (!m_windows.empty()) from = std::min(from, m_windows.back().from);
    m_windows.push_back({front, from, adjustment});
    if (IsLogged(LogSwitch::Trace))
        TraceMessage("CCCBarSubscription::RollToPreviousContractForRequest: new contract is %s, %s -> %s\n",
                     m_calculator->GetNthContract(front), FormatGmtTime(from), FormatGmtTime(m_calculator->GetRollDate(front)));
}

const CCCBarSubscription::Window* CCCBarSubscription::FindWindow(int32_t time) const {
    const auto found = std::ranges::partition_point(m_windows, [&](const Window& window) { return window.from > time; });
    return found == m_windows.end() ? nullptr : &*found;
}

void CCCBarSubscription::OnAdjustment(double adjustment) {
    IAutoLock lock(this);
    const Window newer = m_windows.back();
    TraceMessage("New Aggregate Back Adjustment: %lf\n", newer.adjustment + adjustment);
    AddWindow(m_calculator->GetPreviousContract(newer.front), newer.adjustment + adjustment);
    GoOn();
}

bool CCCBarSubscription::WantsMore() const {
    if (m_exhausted || m_loadedFrom <= 1) return false;
    if (m_options.GetBarCount() >= 0) return GetCount() < m_options.GetBarCount();
    return m_loadedFrom - 1 > m_options.GetStartTime();
}

bool CCCBarSubscription::RequestBars() {
    if (!WantsMore()) return false;
    const int32_t end = m_loadedFrom - 1;
    while (!FindWindow(end)) { // also the rolls behind an end time in the past shift the prices
        const Window& newer = m_windows.back();
        const ContractMonth older = m_calculator->GetPreviousContract(newer.front);
        const bool pieceTellsRoll = newer.entryClose > 0 && end >= StartOfWindow(older);
        if (m_calculator->IsBackAdjusted() && !pieceTellsRoll) {
            const int32_t rollDate = m_calculator->GetRollDate(older);
            m_discovery.Start(rollDate, m_calculator->GetNthContract(older), m_calculator->GetNthContract(newer.front));
            return true;
        }
        AddWindow(older, newer.adjustment);
        m_windows.back().lacksRoll = pieceTellsRoll;
    }
    const Window& window = *FindWindow(end);
    if (window.from <= 0) return false;
    const int32_t today = NormalizeBarTime(m_manager.GetServerTime(), IBar::kDaily);
    m_pieceFrom = std::max(window.from, ComputeRequestStart(end));
    const bool tellsEntry = GetInterval() == IBar::kDaily && m_calculator->IsBackAdjusted() && m_pieceFrom == window.from;
    m_piece.Ask({.contract = m_calculator->GetNthContract(window.front),
                 .interval = GetInterval(),
                 .start = std::max(m_pieceFrom - (tellsEntry ? kDaysBeforeEntry * kSecondsPerDay : 0), 1),
                 .end = end,
                 .useSettlement = m_bars.useSettlement,
                 .sessionOpen = today + (m_options.GetSessionStartHour() * 60 + m_options.GetSessionStartMinute()) * 60,
                 .sessionClose = m_options.GetSessionEndHour() * 100 + m_options.GetSessionEndMinute()});
    return true;
}

int32_t CCCBarSubscription::ComputeRequestStart(int32_t end) const {
    constexpr double kMinutesInSession = 450, kDaysForOneSession = 7.0 / 5;
    if (m_options.GetBarCount() < 0) return m_options.GetStartTime() + 1; // the bar that starts just then is not wanted
    if (IsDWM()) return 0;                                                // the whole window
    const double days = double(GetInterval()) * (m_options.GetBarCount() - GetCount()) / kMinutesInSession * kDaysForOneSession;
    const double back = std::max(std::floor(days), 1.0) * m_backoff * kSecondsPerDay;
    return NormalizeBarTime(int32_t(std::max(end - back, 0.0)), IBar::kDaily);
}

void CCCBarSubscription::OnPiece(BarSet& piece, int error) {
    IAutoLock lock(this);
    if (error && error != kErrorServed) return Fail(error);
    TraceMessage("CCCBarSubscription::OnBars, endoflist=%s\n", "TRUE"); // pieces come whole
    const ContractBars::Question& asked = m_piece.GetQuestion();
    // A shrinking set has moved its oldest end meanwhile; then the piece is asked for anew.
    const bool fits = asked.end == m_loadedFrom - 1;
    const bool empty = !piece.GetCount() || piece.GetLastBarTime() < m_pieceFrom;
    if (fits && GetInterval() == IBar::kDaily) TakeCloses(piece);
    const bool added = fits && AddHistory(piece);
    if (fits) {
        m_loadedFrom = m_pieceFrom;
        m_exhausted = error || (empty && HasWholeTradingDay());
        m_backoff = empty ? std::min(m_backoff * 2, kLargestBackoff) : 1;
    }
    if (!m_live) StartLive(std::max(m_pieceFrom, GetLastBarTime()));

    const int run = m_run;
    if (added) BNFireOnBarBackFill(this);
    if (run == m_run) GoOn();
}

// The days of two contracts tell by how much the newer one closed above the older one at the roll between them.
void CCCBarSubscription::TakeCloses(const BarSet& days) {
    const size_t count = size_t(days.GetCount()), index = size_t(FindWindow(m_piece.GetQuestion().end) - m_windows.data());
    Window& window = m_windows[index];
    if (std::exchange(window.lacksRoll, false) && count) {
        const double olderClose = days.At(count - 1).GetLast();
        if (olderClose > 0) window.adjustment += m_windows[index - 1].entryClose - olderClose;
    }
    for (size_t i = 0; i < count && days.At(i).GetStartTime() < window.from; ++i) window.entryClose = days.At(i).GetLast();
}

bool CCCBarSubscription::AddHistory(BarSet& piece) {
    const int32_t end = m_piece.GetQuestion().end;
    const Window& window = *FindWindow(end);
    const int before = GetCount();
    piece.RemoveIf([&](const CGenericBar& bar) {
        const int32_t start = bar.GetStartTime();
        if (start >= m_pieceFrom && start <= end && TakesTrade(start)) return false;
        if (IsLogged(LogSwitch::Trace))
            TraceMessage("CCCBarSubscription::OnBars Bar at %s not included (prev roll = %s, this roll = %s)\n", FormatGmtTime(start),
                         FormatGmtTime(window.from), FormatGmtTime(m_calculator->GetRollDate(window.front)));
        return true;
    });
    if (window.adjustment != 0) piece.ShiftPrices(window.adjustment);
    m_bars.TakeBars(piece);
    return GetCount() > before;
}

// Only then does an empty answer mean that the history is at its end, and not a weekend or the hours before the open.
bool CCCBarSubscription::HasWholeTradingDay() const {
    const ContractBars::Question& piece = m_piece.GetQuestion();
    const int32_t end = std::min(piece.end, m_manager.GetServerTime());
    for (int32_t day = NormalizeBarTime(m_pieceFrom - 1, IBar::kDaily) + kSecondsPerDay; day <= end - kSecondsPerDay + 1;
         day += kSecondsPerDay)
        if (IsBusinessDay(&m_manager, piece.contract.c_str(), day)) return true;
    return false;
}

void CCCBarSubscription::GoOn() {
    if (RequestBars()) return;
    if (!m_live && m_options.GetRealTime()) StartLive(NormalizeBarTime(m_endTime, GetInterval())); // no history was wanted
    m_state = m_awaitsToday ? State::WaitingForToday : State::Complete;
    if (!IsComplete()) return;
    const int run = m_run;
    BNFireOnBarBackFillComplete(this);
    if (run == m_run && IsComplete() && std::exchange(m_changeUntold, false)) BNFireOnBarCIDApplied(this);
}

int CCCBarSubscription::RequestMoreBars(int count) {
    IAutoLock lock(this);
    if (m_closed || m_error || count <= 0) return 0;
    m_options.SetBarCount(SaturateTime(int64_t(std::max(GetCount(), m_options.GetBarCount())) + count));
    m_backoff = 1;
    if (m_state == State::Loading) return 1;
    if (!RequestBars()) return !IsComplete();
    m_state = State::Loading;
    return 1;
}

void CCCBarSubscription::ShrinkToTime(int32_t time, int compact) {
    IAutoLock lock(this);
    const int before = GetCount();
    m_bars.ShrinkToTime(time, compact);
    OnShrunk(before);
}

void CCCBarSubscription::ShrinkToCount(uint32_t count, int compact) {
    IAutoLock lock(this);
    const int before = GetCount();
    m_bars.ShrinkToCount(count, compact);
    OnShrunk(before);
}

void CCCBarSubscription::OnShrunk(int countBefore) {
    if (GetCount() == countBefore) return;
    m_loadedFrom = GetCount() ? GetFirstBarTime() : SaturateTime(int64_t(m_endTime) + 1);
    m_exhausted = false;
    if (IsComplete()) m_options.SetBarCount(std::max(GetCount(), 1));
}

// --- The newest bar ---

void CCCBarSubscription::StartLive(int32_t from) {
    m_live = true;
    m_outage.Take(); // before now it cost nothing
    m_liveContract = m_calculator->GetNthContract(m_windows.front().front);
    m_liveFrom = std::max(from, m_windows.front().from);
    m_nextRoll = m_calculator->GetRollDate(m_windows.front().front);
    if (CInternalBar* const last = m_bars.getLastBarInternal()) { // it goes on with live updates
        last->setComplete(false);
        last->setAuthoritative(true);
    }
    m_needsToday = IsDWM() && m_endTime >= m_manager.GetServerTime() - kSecondsPerDay;
    if (!m_needsToday && !m_options.GetRealTime()) return;
    if (!IsDWM()) JoinLiveTrades();
    // A quote that others have is told at once only where that counts no trade twice.
    m_quote = m_manager.SubscribeQuote(GetSymbol(), this, IsDWM());
    if (m_quote && !IsDWM()) m_join->OnQuote(*m_quote);
    m_awaitsToday = m_needsToday && m_quote;
    if (!m_awaitsToday) return;
    TraceMessage("CCCBarSubscription::MaybeRequestDailyBarQuote: we are requesting daily bar now\n");
    m_todayTimeout.Start(kTodayTimeout);
}

void CCCBarSubscription::JoinLiveTrades() {
    m_join.emplace(m_manager, m_builder, static_cast<LiveJoin::Owner&>(*this), m_liveContract.c_str(), GetInterval());
    m_join->Begin(m_liveFrom, GetLastBar(), false);
}

void CCCBarSubscription::RollTo(const std::string& contract, int32_t now) {
    const ContractMonth front = m_calculator->GetNextContract(m_windows.front().front);
    m_windows.insert(m_windows.begin(), {front, StartOfWindow(front)}); // for bars that are dropped and asked for again
    m_nextRoll = m_calculator->GetRollDate(front);
    m_liveContract = contract;

    // The first trades of the new contract have gone by before its quote is there.
    m_liveFrom = NormalizeBarTime(now, IBar::kDaily);
    m_needsToday = IsDWM();
    if (IsDWM()) return;
    m_bars.RemoveRange(m_liveFrom - 1, INT32_MAX); // the old one's last trades
    JoinLiveTrades();
}

void CCCBarSubscription::OnQuoteUpdate(IQuote* quote) {
    IAutoLock lock(this);
    if (m_options.GetRealTime() && m_outage.Take()) return Refresh(); // days and even a roll may have passed unheard

    const int32_t now = m_manager.GetServerTime();
    const std::string contract = now > m_nextRoll ? TextOf(*quote, IQuote::FIELD_SYMBOL) : "";
    if (!contract.empty() && contract != m_liveContract) RollTo(contract, now);

    const int run = m_run;
    if (m_needsToday && TakeToday(*quote)) {
        if (IsComplete()) BNFireOnBarUpdate(this, GetLastBar());
    } else if (m_options.GetRealTime()) {
        m_builder.OnQuoteUpdate(quote);
    }
    if (run == m_run && m_join && !IsDWM()) m_join->OnQuote(*quote); // which may wait for just this trade
    if (run == m_run) SettleToday();
}

bool CCCBarSubscription::TakeToday(const IQuote& quote) {
    CGenericBar today(quote, GetInterval(), m_bars.useSettlement);
    if (!today.IsValid() || today.GetStartTime() < std::max(m_liveFrom, GetLastBarTime())) return false;
    if (!m_options.GetRealTime() && today.GetStartTime() > m_endTime) return false;
    if (GetLastBar() && RepeatsPrices(quote, today, *GetLastBar())) return false;
    m_needsToday = false;
    m_bars.RemoveRange(today.GetStartTime() - 1, INT32_MAX);
    m_bars.AddLiveBar(today);
    return true;
}

void CCCBarSubscription::SettleToday() {
    IAutoLock lock(this);
    if (!std::exchange(m_awaitsToday, false)) return;
    m_todayTimeout.Stop();
    if (m_state == State::WaitingForToday) GoOn();
}

void CCCBarSubscription::OnBarUpdate(CGenericBar* bar) {
    if (bar->GetStartTime() < m_liveFrom || !TakesTrade(bar->GetStartTime())) return;
    int32_t time = 0;
    const bool isTimed = m_join && m_quote && m_quote->GetLong(IQuote::FIELD_RECORD_TIME, time);
    if (isTimed && m_join->IsFetched(time)) return;
    const bool changed = m_bars.AddLiveBar(*bar);
    if (isTimed) m_join->OnTrade(*bar, time);
    TellUpdate(changed && bar->GetStartTime() < GetLastBarTime()); // a trade that is reported late
}

void CCCBarSubscription::TellUpdate(bool olderChanged) {
    m_changeUntold |= olderChanged && !IsComplete();
    if (olderChanged && IsComplete())
        BNFireOnBarCIDApplied(this); // an update speaks of the newest bar only
    else if (GetLastBar())
        BNFireOnBarUpdate(this, GetLastBar());
}

bool CCCBarSubscription::TakesTrade(int32_t barStart) const {
    const int openHour = m_options.GetSessionStartHour(), openMinute = m_options.GetSessionStartMinute();
    const int closeHour = m_options.GetSessionEndHour(), closeMinute = m_options.GetSessionEndMinute();
    if (IsDWM() || !m_options.GetSessionFilter() || IsWholeDay(openHour, openMinute, closeHour, closeMinute)) return true;
    return IsTimeInSession(barStart, GetSymbol(), openHour, openMinute, closeHour, closeMinute, m_manager.GetServerTime(), nullptr);
}

void CCCBarSubscription::OnJoined(int32_t from, const BarSet& bars) {
    IAutoLock lock(this);
    bool olderChanged = false;
    for (size_t i = 0; i + 1 < size_t(bars.GetCount()); ++i) {
        const CGenericBar* const held = m_bars.FindBar(bars.At(i).GetStartTime());
        olderChanged = olderChanged || !held || !held->IsSame(bars.At(i));
    }
    m_bars.RemoveRange(from - 1, INT32_MAX);
    m_bars.MergeBarSet(bars);
    TellUpdate(olderChanged);
}
