#include "quillmod/bars/BarSetRequester.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/ManagerServices.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/tables/SessionTimes.h"

#include <algorithm>
#include <utility>

static constexpr int32_t kLongestBreak = 14 * kSecondsPerDay;
static constexpr int kFurthestLookBack = 16; // times what the count of bars needs

template <class... A> static void Trace(LogSwitch which, std::string_view format, const A&... args) {
    LogLine(which, "barsetrequester", 0, 3, format, args...);
}

CBarSetRequester::CBarSetRequester(ManagerServices& manager, CBarService* service, std::string symbol, IBar::EINTERVAL interval,
                                   int32_t startTime, int32_t endTime, int wantedCount, const BarRequestOptions& options,
                                   std::unique_ptr<CID::IEvent> correction)
    : m_manager(manager), m_service(service), m_symbol(std::move(symbol)), m_interval(interval),
      m_startTime(startTime == -1 ? -1 : NormalizeBarTime(startTime, interval)), m_endTime(endTime), m_wantedCount(wantedCount),
      m_options(options), m_bars(&manager, m_symbol.c_str(), interval, false, 0, 0), m_earliestReceived(startTime == -1 ? endTime : 0),
      m_correction(std::move(correction)), m_countMode(wantedCount > 0), m_cachedOffset(kNoOffset) {}

CBarSetRequester::~CBarSetRequester() {
    TraceMessage("~CBarSetRequester this=0x%x\n", reinterpret_cast<uintptr_t>(this));
    CBarSetRequester::Abandon();
}

void CBarSetRequester::Abandon() {
    m_subscription = nullptr;
    if (m_request) m_request->Detach(); // somebody may be about to deliver it
    const RequestHandle asked = std::exchange(m_handle, {});
    if (asked.kind != RequestHandle::kNone) m_service->Cancel(asked.id, asked.kind);
}

void CBarSetRequester::Enter(Phase phase) {
    Trace(LogSwitch::BarProcTrace, "%s,%d %s", m_symbol, m_interval, WhenTaken(kSteps, m_phase, phase));
    m_phase = phase;
}

int CBarSetRequester::BarsToDays() const {
    const int missing = m_wantedCount - m_receivedCount;
    switch (m_interval) {
    case IBar::kDaily: return missing / 5 * 7 + 2;
    case IBar::kWeekly: return missing * 7;
    case IBar::kMonthly: return missing * 30;
    default: return std::max(int(double(m_interval) * missing / 450 / 5 * 7), 1); // sessions of 450 minutes
    }
}

int32_t CBarSetRequester::GoBack(int32_t end, int64_t days) const {
    const int64_t most = std::max<int64_t>(end / kSecondsPerDay, 0); // a damaged layout may name an end before 1970
    return TradingDayStart(&m_manager, SymbolSessionTimes(m_symbol.c_str()), end, int(std::clamp<int64_t>(days, 0, most)));
}

void CBarSetRequester::Start() {
    Enter(Phase::Loading);
    const int32_t start = m_startTime == -1 ? GoBack(m_endTime, BarsToDays()) : m_startTime;
    if (m_startTime == -1) {
        Trace(LogSwitch::BarProc, "bars2days = %d endTime = %dsubtractMarketDays = %d", BarsToDays(), m_endTime, start);
        Trace(LogSwitch::BarProcTrace, "Before start_time=%s & after minDate/subtractMarketDays: %s", FormatGmtTime(m_startTime),
              FormatGmtTime(start));
    } else {
        Trace(LogSwitch::BarProcTrace, "Without change: start_time=%s", FormatGmtTime(start));
    }
    m_timeOfLastRequest = SaturateTime(Now());
    if (m_symbol.empty())
        EndSoon(kErrorUnknownSymbol);
    else if ((m_interval <= 0 && !IBarSet::IsDWM(m_interval)) || m_interval > kMinutesPerDay) // which no server answers
        EndSoon(kErrorNoData);
    else if (RequestNeededBars(start, m_endTime))
        EndSoon();
}

// The subscription waits for an answer, and none will come.
void CBarSetRequester::EndSoon(int error) {
    struct End : DeferredCall {
        End(std::weak_ptr<CBarSetRequester> requester, int error) : requester(std::move(requester)), error(error) {}
        void Run() override {
            if (const auto held = requester.lock()) error ? held->Refuse(error) : held->Send();
        }
        std::weak_ptr<CBarSetRequester> requester;
        int error;
    };
    Enter(Phase::Failed);
    m_manager.AddDeferredCall(std::make_unique<End>(weak_from_this(), error));
}

int CBarSetRequester::RequestNeededBars(int32_t start, int32_t end) {
    Trace(LogSwitch::BarProc, "RequestNeededBars sym=%s interval=%d backfill=%d stime=%s etime=%s", m_symbol, m_interval,
          m_countMode ? m_wantedCount : 0, FormatGmtTime(start), FormatGmtTime(end));
    if (start == m_pass.start && end == m_pass.end) {
        Trace(LogSwitch::BarProc, "RequestNeededBars duplicate request, breaking loop caused by incomplete server data");
        return -1;
    }
    return Submit(start, end);
}

int CBarSetRequester::Submit(int32_t start, int32_t end) {
    m_pass = {.start = start, .end = end, .from = end > 0 ? m_options.grid.SameSince(end) : 0};
    m_pass.cut = m_startTime != -1 && m_startTime < m_pass.from;
    m_request = CBarRequest::CreateBarRequest(&m_manager);
    m_request->m_useSettlement = m_options.useSettlement;
    if (m_countMode)
        m_request->Initialize(m_symbol.c_str(), m_wantedCount, start, end, m_interval);
    else
        m_request->Initialize(m_symbol.c_str(), start, end, m_interval);
    const int32_t today = m_manager.GetServerTime() / kSecondsPerDay * kSecondsPerDay;
    m_request->m_formTSwitch = 1;
    m_request->m_sessionOpen = today + m_options.grid.OpenMinuteAt(end > 0 ? end : today) * 60;
    m_request->m_sessionClose = m_options.sessionEndHour * 100 + m_options.sessionEndMinute;
    m_request->m_midnightSwitch = m_options.midnightSwitch;
    m_request->m_optionSwitch = m_options.optionSwitch;
    m_request->m_optionValue = m_options.optionValue;
    m_request->m_adjust = m_options.splitAdjust;
    m_request->SetCallback(this);
    m_request->SetCidEvent(std::move(m_correction));
    const int result = m_service->Submit(m_request, &m_handle);
    if (m_request->m_barCount == 0) m_countMode = false; // the server takes ranges only
    return result;
}

void CBarSetRequester::SubmitCIDSubsetRequest() {
    Trace(LogSwitch::BarProc, "Submitting CID bar subset request");
    Enter(Phase::Loading);
    m_countMode = false;
    if (Submit(m_startTime, m_endTime)) EndSoon();
}

bool CBarSetRequester::TakesWholeDays() const {
    const BarRequestOptions& o = m_options;
    return !o.sessionFilter || IsWholeDay(o.sessionStartHour, o.sessionStartMinute, o.sessionEndHour, o.sessionEndMinute);
}

bool CBarSetRequester::IsInSession(int32_t time) const {
    const BarRequestOptions& o = m_options;
    return TakesWholeDays()
           || IsTimeInSession(time, m_symbol.c_str(), o.sessionStartHour, o.sessionStartMinute, o.sessionEndHour, o.sessionEndMinute,
                              m_manager.GetServerTime(), &m_cachedOffset);
}

void CBarSetRequester::KeepBars(BarSet& delivered) {
    if (IsLogged(LogSwitch::BarProcTraceDetail))
        for (size_t i = size_t(delivered.GetCount()); i-- > 0;)
            Trace(LogSwitch::BarProcTraceDetail, "CBarSetRequester::OnBars: %s", FormatGmtTime(delivered.At(i).GetStartTime()));
    if (TakesWholeDays()) return m_bars.TakeBars(delivered);
    for (size_t i = 0, count = size_t(delivered.GetCount()); i < count; ++i) {
        const CGenericBar& bar = delivered.At(i);
        if (IsInSession(bar.GetStartTime()))
            m_bars.AddBar(bar);
        else if (IsLogged(LogSwitch::BarProc))
            Trace(LogSwitch::BarProc, "OnBars %s not in session", FormatGmtTime(bar.GetStartTime()));
    }
}

void CBarSetRequester::OnBars(BarSet& delivered, const CorrectionRange*, bool endOfList) {
    const auto held = shared_from_this(); // a listener may have the subscription let go of this
    const int count = delivered.GetCount(), before = m_bars.GetCount();
    Trace(LogSwitch::BarProc, "OnBars this=0x%x sym=%s barset.size=%d", reinterpret_cast<uintptr_t>(this), m_symbol, count);
    m_bars.adjustFactor = delivered.adjustFactor;
    m_bars.useSettlement = delivered.useSettlement;
    int32_t oldest = count ? delivered.GetFirstBarTime() : endOfList ? delivered.GetDeliveredBegin() : 0;
    if (oldest > 0 && oldest < m_pass.from) { // a request has one open for all its days, so those beyond the change are asked for again
        m_pass.cut = m_pass.cut || (count && m_startTime == -1);
        delivered.ShrinkToTime(m_pass.from, 0);
        oldest = m_pass.from;
    }
    KeepBars(delivered);
    if (CInternalBar* const newest = m_bars.getLastBarInternal(); newest && EndsBeforeToday()) newest->setComplete(true);
    const int added = m_bars.GetCount() - before;
    m_receivedCount += added;
    m_pass.added += added;
    // An answer that lies wholly outside the session doesn't end the history, unless no session has come for weeks.
    if (added || !m_lastKept) m_lastKept = added ? oldest : m_endTime;
    const bool goesBack = count && oldest < m_pass.end && (!m_earliestReceived || oldest < m_earliestReceived);
    m_pass.goesBack = m_pass.goesBack || (goesBack && m_lastKept - oldest < kLongestBreak);
    if (oldest > 0 && (m_earliestReceived == 0 || oldest < m_earliestReceived || !count)) m_earliestReceived = oldest;
    m_bars.SetDeliveredBegin(delivered.GetDeliveredBegin());
    m_bars.SetDeliveredEnd(delivered.GetDeliveredEnd());
    m_bars.SetMoreData(delivered.HasMoreData());
    m_nRequestBackfillMultiplier = count ? 1 : m_nRequestBackfillMultiplier * 2;
    Trace(LogSwitch::BarProcTrace, "OnBars after bar processing: m_nRequestBackfillMultiplier=%d", m_nRequestBackfillMultiplier);

    if (endOfList && m_phase == Phase::Loading) EndPass();
    if (!isComplete() || ReadyForFinalSend()) Send();
}

void CBarSetRequester::EndPass() {
    if (m_pass.cut && m_startTime != -1) {
        if (Submit(m_startTime, m_pass.from - 1)) Enter(Phase::Failed);
        return;
    }
    Trace(LogSwitch::BarProcTrace, "OnBars got end of list");
    // Where only ranges can be asked for, one without any bars doesn't end the history: it may have been a weekend.
    const bool wasEmptyRange = !m_countMode && m_nRequestBackfillMultiplier > 1;
    const bool isLast = m_startTime != -1 || (m_wantedCount > 0 && !m_pass.added && !m_pass.cut && !m_pass.goesBack && !wasEmptyRange)
                        || m_receivedCount >= m_wantedCount || m_nRequestBackfillMultiplier >= kFurthestLookBack;
    if (isLast)
        EndHistory();
    else
        CalculateNeededBars();
}

// Goes on just before the oldest bar: asked up to its own start, a week or month would come again, and only with its first day.
void CBarSetRequester::CalculateNeededBars() {
    Trace(LogSwitch::BarProc, "CalculateNeededBars sym=%s interval=%d earliest=%s backfilled=%d size=%d backfill=%d", m_symbol, m_interval,
          FormatGmtTime(m_earliestReceived), false, m_receivedCount, m_wantedCount);
    const int32_t end = m_earliestReceived ? m_earliestReceived - 1 : m_endTime;
    if (RequestNeededBars(GoBack(end, int64_t(BarsToDays()) * m_nRequestBackfillMultiplier), end)) Enter(Phase::Failed);
}

void CBarSetRequester::Send() {
    const bool complete = isComplete();
    if (DeliversInOnePiece() && !complete) return;
    IBarCallback* const subscription = complete ? m_subscription.exchange(nullptr) : m_subscription.load();
    Trace(LogSwitch::BarProc, "Send sym=%s interval=%d count=%d callback=0x%x", m_symbol, m_interval, m_bars.GetCount(),
          reinterpret_cast<uintptr_t>(subscription));
    if (subscription)
        subscription->OnBars(m_bars, m_correctionRange ? &*m_correctionRange : nullptr, complete);
    else
        Trace(LogSwitch::BarProc, "Send callback was abandoned");
    m_bars.Clear(); // the subscription has them
    if (complete) OnFinished();
}

void CBarSetRequester::Refuse(int code) {
    if (IBarCallback* const subscription = m_subscription.exchange(nullptr)) subscription->OnBarError(code, 0);
    OnFinished();
}

void CBarSetRequester::OnBarError(int code, int) {
    const auto held = shared_from_this();
    if (m_correctionRange) m_bars.Clear();                     // half of them would leave a hole
    if (code == kErrorFeedLost && m_phase == Phase::Loading) { // the same again waits for the next connection
        m_receivedCount -= m_pass.added;
        if (Submit(m_pass.start, m_pass.end) == 0) return;
    }
    m_pass.unanswered = code == kErrorNoAnswer;
    if (code == kErrorServed)
        Enter(Phase::Failed);
    else
        EndHistory();
    if (isComplete() && ReadyForFinalSend()) Send();
}

bool CBarSetRequester::AskAgain() {
    if (!m_pass.unanswered || std::exchange(m_askedAgain, true)) return false;
    Enter(Phase::Loading);
    if (Submit(m_pass.start, m_pass.end) == 0) return true;
    Enter(Phase::Failed);
    return false;
}

void CBarSetRequester::StartOver() {
    m_bars.Clear();
    m_receivedCount = 0;
    m_pass = {};
    m_nRequestBackfillMultiplier = 1;
}

// --- With today's bar ---

CBarSetRequesterB::~CBarSetRequesterB() {
    TraceMessage("~CBarSetRequesterB 0x%x\n", reinterpret_cast<uintptr_t>(this));
    CBarSetRequesterB::Abandon();
}

bool CBarSetRequesterB::isComplete() const {
    if (IsLogged(LogSwitch::BarProc))
        DebugLog("CBarSetRequesterB::isComplete backfill=%d m_isDailyBarComplete=%d\n",
                 GetPhase() == Phase::AwaitingToday || GetPhase() == Phase::Complete, !AwaitsToday());
    return CBarSetRequester::isComplete();
}

void CBarSetRequesterB::Abandon() {
    CBarSetRequester::Abandon();
    OnFinished();
    m_validator.reset();
}

// Not before the subscription follows the quote itself, or it would be given up and asked for anew.
void CBarSetRequesterB::OnFinished() {
    if (m_quote) m_manager.UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
}

void CBarSetRequesterB::Start() {
    m_reachesToday = IBarSet::IsDWM(m_interval) && m_endTime >= m_manager.GetServerTime() - kSecondsPerDay;
    if (m_reachesToday) {
        if (AddsUp()) Enter(Phase::AskingQuote);
        m_quote = m_manager.SubscribeQuote(m_symbol.c_str(), this, 1);
        if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->AddTimer(kQuoteTimeout, this, 0);
    } else {
        m_quoteDay = 0;
    }
    if (!AddsUp()) CBarSetRequester::Start(); // else the quote will, or that of a plug-in has inside the call
}

// Weeks and months get the volume of the quote's day added, so their history has to end before that day: it waits for the quote. But the
// quote of a fund tells no range, so there the history brings that day too.
void CBarSetRequesterB::StartHistory(int32_t quoteDay) {
    m_quoteDay = quoteDay;
    const CGenericBar day = quoteDay && m_quote ? CGenericBar(*m_quote, IBar::kDaily, false) : CGenericBar();
    m_historyHasToday = AddsUp() && day.GetFlags() & CGenericBar::kFollowsLast;
    m_endTime = quoteDay && !m_historyHasToday
                    ? quoteDay - 1
                    : std::max(m_wantedEnd, m_manager.GetServerTime()); // days may have passed since it was wanted
    if (m_startTime == -1) m_earliestReceived = m_endTime;
    CBarSetRequester::Start();
}

void CBarSetRequesterB::TakeQuoteDay(int32_t day) {
    if (GetPhase() == Phase::AskingQuote) return StartHistory(day);
    m_quoteDay = day;
    if (GetPhase() == Phase::AwaitingToday) Enter(Phase::Complete);
    if (isComplete() && ReadyForFinalSend()) Send();
}

// From the open to the first trade a quote still has the prices of an earlier day, but its volume no more.
static bool AwaitsFirstTrade(const IQuote& quote, int32_t now) {
    double volume = 0, ticks = 0;
    quote.GetDouble(IQuote::FIELD_TOTAL_VOLUME, volume);
    quote.GetDouble(IQuote::FIELD_TICK_VOLUME, ticks);
    const int32_t day = volume || ticks ? 0 : CGenericBar(quote, IBar::kDaily, false).GetStartTime();
    return day && day < NormalizeBarTime(ToTradingDay(now, quote.GetSymbol()), IBar::kDaily);
}

// Else the history has that day.
bool CBarSetRequesterB::TellsItsDay(const IQuote& quote) const {
    return !quote.IsExpired() && !quote.IsPremarket() && !AwaitsFirstTrade(quote, m_manager.GetServerTime());
}

void CBarSetRequesterB::OnQuoteUpdate(IQuote* quote) {
    if (m_quoteDay) return;
    const auto held = shared_from_this();
    if (!TellsItsDay(*quote)) return TakeQuoteDay(0);
    if (const CGenericBar day(*quote, IBar::kDaily, false); day.IsValid()) TakeQuoteDay(day.GetStartTime());
}

int32_t CBarSetRequesterB::QuoteDay() const {
    return m_quote && TellsItsDay(*m_quote) ? CGenericBar(*m_quote, IBar::kDaily, false).GetStartTime() : 0;
}

bool CBarSetRequesterB::EndsBeforeToday() const { return m_interval == IBar::kDaily && m_quoteDay.value_or(0) > m_endTime; }

bool CBarSetRequesterB::HasDayPassed() const {
    return m_reachesToday && (QuoteDay() != m_quoteDay || Now() / kSecondsPerDay != GetTimeOfLastRequest() / kSecondsPerDay);
}

void CBarSetRequesterB::OnQuoteError(IQuote*, int code) {
    const auto held = shared_from_this();
    m_quoteError = code;
    if (!m_quoteDay) TakeQuoteDay(0);
}

void CBarSetRequesterB::OnTimerHeapEvent(intptr_t) {
    if (m_quoteDay) return;
    const auto held = shared_from_this();
    DebugLog("CBarSetRequesterB::quoteTimeout() 0x%x\n", reinterpret_cast<uintptr_t>(this));
    TakeQuoteDay(0);
}

// From the quote as it is now, since live updates count from here on.
void CBarSetRequesterB::AddToday() {
    if (!QuoteDay()) return;
    CGenericBar today(*m_quote, m_interval, m_options.useSettlement);
    if (m_historyHasToday) today.SetVolume(0);
    m_bars.AddBar(today);
    ++m_receivedCount;
}

bool CBarSetRequesterB::ReadyForFinalSend() {
    if (GetPhase() != Phase::Failed && HasDayPassed()) { // a day would lie between history and quote
        StartOver();
        StartHistory(QuoteDay());
        return false;
    }
    if (IsUnanswered() && QuoteDay()) { // today's bar alone would pass for the whole week or month
        if (!AskAgain()) Refuse(kErrorNoAnswer);
        return false;
    }
    AddToday();
    if (m_receivedCount || m_correctionRange || IsFuturesSymbolExpired(m_symbol) || IsParsedOptionSymbol(m_symbol)) return true;
    if (m_quoteError) {
        Refuse(m_quoteError);
    } else { // nothing at all: does the symbol exist?
        m_validator = std::make_unique<SymbolValidator>(m_symbol, &m_manager, this);
        m_validator->Start();
    }
    return false;
}

void CBarSetRequesterB::OnSymbolValidated(int valid, int code) {
    const auto held = shared_from_this();
    m_manager.AddDeferredCall(std::make_unique<DeleteDeferredCall<SymbolValidator>>(std::move(m_validator)));
    if (valid && AskAgain()) return;
    if (valid)
        Send();
    else
        Refuse(code);
}
