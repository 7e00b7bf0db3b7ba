#include "quillmod/bars/BarSubscription.h"

#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"

#include <algorithm>
#include <random>
#include <utility>

static constexpr int32_t kCorrectable = 300; // seconds: older trades may have been corrected while nobody heard

template <class... A> static void Trace(std::string_view format, const A&... args) {
    LogLine(LogSwitch::BarProc, "barsubscription", 0, 3, format, args...);
}

template <class... A> static void TraceStep(std::string_view format, const A&... args) {
    LogLine(LogSwitch::BarProcTrace, "barsubscription", 0, 3, format, args...);
}

class CBarSubscription::CorrectionTimer : public ITimerHeapListener {
public:
    explicit CorrectionTimer(CBarSubscription& subscription) : m_subscription(subscription) {}
    void Add(std::unique_ptr<CID::IEvent> event) {
        static std::minstd_rand random{std::random_device{}()}; // so that not every chart asks at once
        constexpr int kShortestDelay = 45, kSpread = 135;
        ITimerHeap* const timers = m_subscription.m_manager.GetTimerHeap();
        if (!timers) return;
        timers->AddTimer(kShortestDelay + int(random() % kSpread), this, reinterpret_cast<intptr_t>(event.get()));
        m_events.push_back(std::move(event));
    }
    void OnTimerHeapEvent(intptr_t param) override {
        const auto found = std::find_if(m_events.begin(), m_events.end(),
                                        [&](const auto& event) { return reinterpret_cast<intptr_t>(event.get()) == param; });
        if (found == m_events.end()) return;
        std::unique_ptr<CID::IEvent> event = std::move(*found);
        m_events.erase(found);
        m_subscription.OnCorrectionDue(std::move(event));
    }

private:
    CBarSubscription& m_subscription;
    std::vector<std::unique_ptr<CID::IEvent>> m_events;
};

CBarSubscription::CBarSubscription(ManagerServices& manager, CBarService* service, const char* symbol, IBar::EINTERVAL interval,
                                   const IBarSubscriptionOptions& options, IBarListener* firstListener)
    : IBarSet(manager.IsSingleThreaded()), BarsetNotifier(manager.GetTimerHeap()), m_manager(manager), m_service(service),
      m_bars(&manager, symbol, interval, options.GetUseSettlement(), options.GetStartTime(), options.GetEndTime()),
      m_barBuilder(&manager, symbol, interval, options.GetRealTime(), options.GetSessionStartHour(), options.GetSessionStartMinute()),
      m_options{.sessionStartHour = options.GetSessionStartHour(),
                .sessionStartMinute = options.GetSessionStartMinute(),
                .sessionEndHour = options.GetSessionEndHour(),
                .sessionEndMinute = options.GetSessionEndMinute(),
                .sessionFilter = IBarSet::IsDWM(interval) ? 0 : options.GetSessionFilter(),
                .midnightSwitch = options.GetMidnightSwitch(),
                .optionSwitch = options.GetOptionSwitch(),
                .splitAdjust = options.GetSplitAdjust() != 0,
                .useSettlement = options.GetUseSettlement() != 0,
                .grid = m_barBuilder.GetGrid()},
      m_startTime(options.GetStartTime()), m_endTime(options.GetRealTime() ? std::max(options.GetEndTime(), manager.GetServerTime())
                                                                           : options.GetEndTime()), // up to the live trades
      m_wantedCount(options.GetBarCount()), m_realTime(options.GetRealTime() != 0), m_join(manager, m_barBuilder, *this, symbol, interval),
      m_correctionTimer(std::make_unique<CorrectionTimer>(*this)) {
    Trace("Bar Subscription for %s,%d EndTime(%s) BF(%d) RT(%d) OHOM(%d:%d) CHCM(%d:%d) STS=%d", symbol, interval, FormatGmtTime(m_endTime),
          m_wantedCount, m_realTime, m_options.sessionStartHour, m_options.sessionStartMinute, m_options.sessionEndHour,
          m_options.sessionEndMinute, m_options.sessionFilter);
    manager.AddLiveSet(this);
    m_barBuilder.AddListener(this);
    AddListener(firstListener);
    Start(std::make_shared<CBarSetRequesterB>(manager, service, symbol, interval, m_startTime, m_endTime, m_wantedCount, m_options));
}

CBarSubscription::~CBarSubscription() { Close(); }

void CBarSubscription::Close() {
    IAutoLock lock(this);
    if (!m_service) return;
    ++m_run;
    EndRequests();
    m_service = nullptr;
    m_manager.RemoveLiveSet(this);
    if (m_quote) m_manager.UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(m_correctionTimer.get());
    CloseNotifier(); // its listeners may be gone before it is
}

void CBarSubscription::EndRequests() {
    m_join.End();
    m_barBuilder.Stop();
    for (Requesters* requesters : {&m_correctionRequesters, &m_backFillRequesters})
        for (const auto& requester : std::exchange(*requesters, {})) requester->Abandon();
}

void CBarSubscription::Start(std::shared_ptr<CBarSetRequester> requester) {
    requester->SetSubscription(this);
    m_backFillRequesters.push_back(requester);
    requester->Start();
}

// --- History ---

void CBarSubscription::Enter(SeriesPhase phase) {
    if (phase == m_phase) return;
    TraceStep("%s,%d %s", GetSymbol(), GetInterval(), WhenTaken(kSeriesSteps, m_phase, phase));
    m_phase = phase;
}

void CBarSubscription::OnBars(BarSet& bars, const CorrectionRange* corrected, bool complete) {
    IAutoLock lock(this);
    const int run = m_run;
    m_moreData = bars.HasMoreData();
    m_nAdjustFactor = bars.adjustFactor;
    Trace("OnBars %s,%d EOL=%d m_nAdjustFactor=%d cidRerequest=%d m_bFirstSetReceived=%d", GetSymbol(), GetInterval(), complete,
          m_nAdjustFactor, corrected != nullptr, HasFirstSet());
    const int32_t newest = m_bars.GetLastBarTime();
    bool newestReplaced = false;
    if (corrected && bars.GetCount()) {
        const int32_t first = corrected->first == -1 ? bars.GetDeliveredBegin() : corrected->first;
        const int32_t last = corrected->last == -1 ? bars.GetDeliveredEnd() : corrected->last;
        if (first > 0 && last > 0 && first < last) m_bars.RemoveRange(first, last);
        newestReplaced = bars.GetLastBarTime() >= newest || m_bars.GetLastBarTime() < newest; // also by none yet
    }
    m_bars.TakeBars(bars);

    TraceStep("OnBars BNFireOnBarBackFill");
    BNFireOnBarBackFill(this);
    if (!complete || run != m_run) return;
    if (!HasFirstSet() || newestReplaced) {
        if (CInternalBar* const last = m_bars.getLastBarInternal()) { // it goes on with live updates
            TraceStep("OnBars after getLastBarInternal(setComplete(FALSE);setAuthoritative(TRUE))");
            last->setComplete(false);
            last->setAuthoritative(true);
        }
        if (m_realTime) {
            TraceStep("OnBars real-time: m_barBulder.Start()");
            StartRealTime();
        }
        TraceStep("OnBars m_bFirstSetReceived=1");
    }
    TraceStep("OnBars SetComplete(TRUE)");
    Enter(SeriesPhase::Complete);
    TraceStep(corrected ? "OnBars BNFireOnBarCIDApplied" : "OnBars BNFireOnBarBackFillComplete");
    if (corrected) {
        m_changeUntold = false;
        BNFireOnBarCIDApplied(this);
    } else {
        BNFireOnBarBackFillComplete(this);
    }
    if (run == m_run) CatchUp();
}

// What had to wait for the end of a request, unless a listener has made another one.
void CBarSubscription::CatchUp() {
    const int run = m_run;
    if (IsComplete() && std::exchange(m_changeUntold, false)) BNFireOnBarCIDApplied(this);
    if (run != m_run || m_phase != SeriesPhase::Complete) return;
    if (m_staleFrom) {
        const int32_t start = *std::exchange(m_staleFrom, std::nullopt);
        if (!start) return Refresh();
        const int64_t now = std::max(m_manager.GetServerTime(), GetLastBarTime()); // this computer's clock may be late
        Reread(start, SaturateTime(now + int64_t(std::max<int>(GetInterval(), 0)) * 60), {start - 1, INT32_MAX});
    }
    while (m_phase == SeriesPhase::Complete && !m_dueCorrections.empty()) {
        std::unique_ptr<CID::IEvent> event = std::move(m_dueCorrections.front());
        m_dueCorrections.erase(m_dueCorrections.begin());
        ApplyCorrection(std::move(event));
    }
}

void CBarSubscription::StartRealTime() {
    const bool isIntraday = GetInterval() > 0;
    if (isIntraday || !HasFirstSet()) m_outage.Take(); // the join brings what it hid, or it cost nothing
    m_barBuilder.Start();
    if (isIntraday) m_join.Begin(GetLastBarTime(), GetLastBar(), m_options.splitAdjust);
    if (!m_quote) m_quote = m_manager.SubscribeQuote(GetSymbol(), this, 1);
    m_lacksQuote = !isIntraday && m_quote && !m_quote->GetBool(IQuote::FIELD_FULL_SET);
}

void CBarSubscription::OnBarError(int code, int) {
    IAutoLock lock(this);
    TraceStep("OnBarError: nCode=%d", code);
    Enter(SeriesPhase::Failed);
    m_errorCode = code;
    BNFireOnBarError(this, code);
}

int CBarSubscription::RequestMoreBars(int count) {
    IAutoLock lock(this);
    if (m_phase == SeriesPhase::Failed || !m_service) return 0;
    TraceStep("RequestMoreBars Complete(%d)%s", count, IsComplete() ? " -> CreateBarSetRequester" : "");
    if (!IsComplete()) return 0;
    const CBarSetRequester& current = *m_backFillRequesters.back();
    int32_t end = current.GetEarliestReceived() > 0 ? current.GetEarliestReceived() : GetFirstBarTime();
    end = end ? end - 1 : m_realTime ? current.GetTimeOfLastRequest() : m_endTime;
    BarRequestOptions options = m_options;
    options.optionValue = m_nAdjustFactor;
    Enter(SeriesPhase::LoadingMore);
    Trace("RequestMoreBars & CreateBarSetRequester %s startTime = %d endTime = %d backfill = %d", GetSymbol(), m_startTime, end, count);
    Start(std::make_shared<CBarSetRequester>(m_manager, m_service, GetSymbol(), GetInterval(), m_startTime, end, count, options));
    return 1;
}

void CBarSubscription::Refresh() {
    IAutoLock lock(this);
    if (!m_service) return;
    int32_t start = m_bars.GetWantedStart(), end = m_realTime ? m_manager.GetServerTime() : m_bars.GetWantedEnd();
    if (start == -1 && m_bars.GetCount()) start = GetFirstBarTime();
    if (start == 0 && end == 0) {
        start = GetFirstBarTime();
        end = GetLastBarTime();
    }
    ++m_run;
    EndRequests();
    m_bars.Clear();
    if (end > 0 && GetInterval() > 0) end = SaturateTime(end + int64_t(GetInterval()) * 60 - 1); // all of the bar that starts there
    Trace("REFRESH Subscription for %s,%d EndTime(%s) BF(0) RT(%d) OHOM(%d:%d) CHCM(%d:%d)", GetSymbol(), GetInterval(), FormatGmtTime(end),
          m_realTime, m_options.sessionStartHour, m_options.sessionStartMinute, m_options.sessionEndHour, m_options.sessionEndMinute);
    Enter(SeriesPhase::Loading);
    m_errorCode = 0;
    m_cidPending = false;
    m_staleFrom.reset();
    m_lacksQuote = m_changeUntold = false;
    m_dueCorrections.clear();
    const int count = start == -1 ? m_wantedCount : 0; // an empty series has no span to read again
    Start(std::make_shared<CBarSetRequesterB>(m_manager, m_service, GetSymbol(), GetInterval(), start, end, count, m_options));
}

void CBarSubscription::ShrinkToTime(int32_t time, int compact) {
    IAutoLock lock(this);
    BNFireOnBeforeShrink(this);
    m_bars.ShrinkToTime(time, compact);
    if (!m_backFillRequesters.empty()) m_backFillRequesters.back()->SetEarliestReceived(GetFirstBarTime());
    BNFireOnAfterShrink(this);
}

void CBarSubscription::ShrinkToCount(uint32_t count, int compact) {
    IAutoLock lock(this);
    BNFireOnBeforeShrink(this);
    m_bars.ShrinkToCount(count, compact);
    if (!m_backFillRequesters.empty()) m_backFillRequesters.back()->SetEarliestReceived(GetFirstBarTime());
    BNFireOnAfterShrink(this);
}

// --- Live updates ---

bool CBarSubscription::TakesTrade(int32_t barStart) const {
    return !m_backFillRequesters.empty() && m_backFillRequesters.back()->IsInSession(barStart);
}

void CBarSubscription::OnBarUpdate(CGenericBar* bar) {
    IAutoLock lock(this);
    Trace("OnBarUpdate %s,%d bar.isComplete=%d", GetSymbol(), GetInterval(), bar->isComplete());
    if (!m_service || !TakesTrade(bar->GetStartTime()) || m_join.IsInHistory(bar->GetStartTime())) return;
    LookForOutage();
    int32_t time = 0;
    const bool isTimed = m_quote && m_quote->GetLong(IQuote::FIELD_RECORD_TIME, time);
    if (isTimed && m_join.IsFetched(time)) return;
    const int before = m_bars.GetCount();
    const bool changed = m_bars.AddLiveBar(*bar);
    m_changeUntold |= changed && bar->GetStartTime() < GetLastBarTime(); // a trade that is reported late
    const int after = m_bars.GetCount();
    TraceStep("OnBarUpdate is in custom session: nPrevCount=%d nCurrCount=%d isCurrHigher=%d%s", before, after, after > before,
              after > before ? " CurrLastInternalBar(setComplete(FALSE);setAuthoritative(TRUE))" : "");
    if (isTimed) m_join.OnTrade(*bar, time);
    TraceStep("OnBarUpdate BNFireOnBarUpdate(GetLastBar)");
    BNFireOnBarUpdate(this, GetLastBar());
}

void CBarSubscription::OnQuoteUpdate(IQuote* quote) {
    IAutoLock lock(this);
    const int run = m_run;
    LookForOutage();
    m_join.OnQuote(*quote);
    if (run == m_run) CatchUp();
}

// Before a trade begins a new bar, as the hole lies behind the newest one. It is filled when no other request is on its way.
void CBarSubscription::LookForOutage() {
    const bool quoteHasCome = m_lacksQuote && m_quote->GetBool(IQuote::FIELD_FULL_SET);
    if (quoteHasCome) m_lacksQuote = false;
    const bool lacksEnd = m_barBuilder.TakeUnheardEnd();
    if (!m_outage.Take() && !quoteHasCome && !lacksEnd) return;
    int32_t since = m_join.OldestUnsure(GetLastBarTime());
    if (GetInterval() > 0 && since) since = std::max(m_options.grid.BarStart(since - kCorrectable), GetFirstBarTime());
    m_staleFrom = std::min(m_staleFrom.value_or(since), since);
}

void CBarSubscription::OnJoined(int32_t from, const BarSet& bars) {
    IAutoLock lock(this);
    bool olderChanged = false, changed = false;
    for (int i = 0; i < bars.GetCount(); ++i) {
        const CGenericBar& bar = bars.At(size_t(i));
        const IBar* const held = m_bars.FindBar(bar.GetStartTime());
        if (held && bar.IsSame(*held)) continue;
        changed = true;
        olderChanged = olderChanged || i + 1 < bars.GetCount();
    }
    if (!changed) return;
    m_bars.RemoveRange(from - 1, INT32_MAX);
    m_bars.MergeBarSet(bars);
    if (olderChanged && IsComplete()) return BNFireOnBarCIDApplied(this); // an update speaks of the newest bar only
    m_changeUntold |= olderChanged;
    const int run = m_run;
    BNFireOnBarBackFill(this); // for those who have copied the history and add the live trades themselves
    if (run == m_run) BNFireOnBarUpdate(this, GetLastBar());
}

// --- Corrections ---

void CBarSubscription::OnQuoteCID(IQuote* quote, CID::IEvent* event) {
    IAutoLock lock(this);
    Trace("OnQuoteCID CBarSubscription received CID");
    if (m_service && (event->AffectsBars() || quote->IsQuoteOnly())) m_correctionTimer->Add(std::unique_ptr<CID::IEvent>(event->Clone()));
}

void CBarSubscription::OnCorrectionDue(std::unique_ptr<CID::IEvent> event) {
    IAutoLock lock(this);
    Trace("CID timer event callback received");
    if (!m_manager.GetIntSettingOrZero(kSettingAutoApplyCIDs)) {
        m_cidPending = true;
        BNFireOnCIDPending(this);
        return;
    }
    m_dueCorrections.push_back(std::move(event));
    CatchUp();
}

void CBarSubscription::ApplyCorrection(std::unique_ptr<CID::IEvent> event) {
    int32_t beacon = 0;
    const bool manual = event->GetType() & CID::kManual, found = event->GetLong(IQuote::FIELD_BEACON_TIME, &beacon) && beacon > 0;
    if (manual && !found) Trace("No beacon time in manual CID.");
    const int interval = GetInterval();
    if (interval <= 0 || (manual && !found) || (found && beacon <= GetFirstBarTime())) return;
    if (!found) return Reread(0, 0, {}, std::move(event)); // the server knows which bars it is about
    const int32_t bar = m_options.grid.BarStart(beacon);
    const int32_t start = bar - interval * 120, end = bar + interval * 180;
    Reread(start, end, {start, end}, std::move(event));
}

// Brings the bars of a span anew, when no other request runs. Their last delivery ends with "corrections applied".
void CBarSubscription::Reread(int32_t start, int32_t end, const CorrectionRange& range, std::unique_ptr<CID::IEvent> event) {
    BarRequestOptions options = m_options;
    options.optionSwitch = 0;
    std::shared_ptr<CBarSetRequester> requester;
    if (IBarSet::IsDWM(GetInterval()))
        requester = std::make_shared<CBarSetRequesterB>(m_manager, m_service, GetSymbol(), GetInterval(), start, end, -1, options);
    else
        requester =
            std::make_shared<CBarSetRequester>(m_manager, m_service, GetSymbol(), GetInterval(), start, end, -1, options, std::move(event));
    std::erase_if(m_correctionRequesters, [](const auto& earlier) { return earlier->isComplete(); });
    m_correctionRequesters.push_back(requester);
    Enter(SeriesPhase::LoadingMore);
    requester->SetCorrectionRange(range);
    requester->SetSubscription(this);
    if (IBarSet::IsDWM(GetInterval()))
        requester->Start();
    else
        requester->SubmitCIDSubsetRequest();
}
