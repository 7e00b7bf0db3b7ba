#include "client/operators/bars/OpBar2.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/QuoteValues.h"
#include "client/operators/ServingManager.h"
#include "client/operators/SessionServices.h"
#include "client/operators/bars/BarOptions.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/RefData.h"
#include "client/refdata/SessionInfo.h"
#include "platform/core/include/NearSearch.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/Playback.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>

// Of one request. The answer is merged and stored on the GUI thread: typing waits for it, and the work grows faster than the count.
static constexpr int64_t kFewestBars = 300, kMostBars = 25000;
static constexpr int32_t kMostReserved = 5000000; // records; half a century of minutes

static OperatorMakerFor<OpBar2> s_bars(OP_BAR, DataPath::DataManager);
static OperatorMakerFor<OpBar2> s_dailyBars(OP_DAILYBAR, DataPath::DataManager);

OpBar2::OpBar2(uint16_t type, SessionServices& session) : BarOperator(type, session, kFieldDoubles) {}

OpBar2::~OpBar2() { OpBar2::ReleaseDataManager(); }

// Subscriptions

Quillmod* OpBar2::Manager() { return ServingManager(m_manager, m_set, m_quote); }

void OpBar2::ReleaseDataManager() {
    DropQuote();
    if (Quillmod* manager = Manager(); manager && m_set) manager->UnsubscribeBars(m_set, this);
    m_set = nullptr;
    m_manager = nullptr;
    m_pending = false;
}

void OpBar2::DropQuote() {
    Quillmod* manager = Manager();
    if (IQuote* quote = std::exchange(m_quote, nullptr); manager && quote) manager->UnsubscribeQuote(quote, this);
}

// The name under which the user's own files have such bars, or "". They are found only under the interval that their list names; any other
// would bring the data service's prices.
std::string OpBar2::OwnName(IBar::EINTERVAL interval) const {
    const auto& playback = Globals().m_pBarHistoryPlayback;
    for (const std::string& name : m_names)
        if (playback && playback->CanHandleSymbol(name.c_str(), interval)) return name;
    return "";
}

void OpBar2::ReadNames() {
    m_names.clear();
    if (!Globals().m_pBarHistoryPlayback) return;
    std::string title;
    m_session.GetSymbolTitle(m_symbol, title);
    m_names = ContractNames(m_request.GetSymbol(), title);
}

void OpBar2::ChooseInterval() {
    static constexpr struct {
        uint32_t interval;
        IBar::EINTERVAL source;
        int bars, days; // in one record
    } kLongIntervals[] = {{ETime::kDaily, IBar::kDaily, 1, 1},
                          {ETime::kWeekly, IBar::kWeekly, 1, 5},
                          {ETime::kMonthly, IBar::kMonthly, 1, 22},
                          {ETime::kQuarterly, IBar::kMonthly, 3, 66},
                          {ETime::kYearly, IBar::kMonthly, 12, 262}};
    const uint32_t interval = m_request.GetInterval().eTime;
    for (const auto& row : kLongIntervals) {
        if (row.interval != interval) continue;
        // A split may fall into the middle of a week or month, whose days then have different factors. And the user's own days
        // must not turn into the data service's weeks.
        const bool ofDays = !IsPlayedBack(row.source) && (m_corpActsId || IsPlayedBack(IBar::kDaily));
        m_interval = ofDays ? IBar::kDaily : row.source;
        m_barsPerRecord = ofDays ? row.days : row.bars;
        if (ofDays && interval != ETime::kDaily && !m_dayHours.emplace().Init(m_request.GetHoursQuery())) m_dayHours.reset();
        return;
    }
    const int minutes = int(interval / ETime::kMinute);
    ReadOwnHours();
    m_lastBarRunsOn = !m_endsAtClose && !Globals().m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly;
    m_interval = IBar::EINTERVAL(FindSharedLength(minutes));
    m_barsPerRecord = minutes / m_interval;
}

// A line over another symbol's chart has the records of that one's hours. Its own market may trade on in them after its close.
void OpBar2::ReadOwnHours() {
    HoursQuery hours = m_request.GetHoursQuery();
    const uint16_t ofRecords = std::exchange(hours.sessionId, m_session.GetSessionInfoID(m_symbol));
    m_ownHours.reset();
    if (hours.sessionId && hours.sessionId != ofRecords && hours.kindMask == 1) m_ownHours.emplace().Init(hours);
}

// The library lays its bars out from one time of the day in UTC, ours begin with the session. So they are put together of bars that
// fit into both. Only a part of an hour does so on both sides of a change of summer time.
int OpBar2::FindSharedLength(int minutes) const {
    for (int length = minutes; length > 0; --length)
        if (minutes % length == 0 && IsPlayedBack(IBar::EINTERVAL(length))) return length;
    SessionInfo sessions;
    if (!sessions.Init(m_request.GetHoursQuery())) return 1;
    const auto fits = [](const SessionInfo& hours, int length, bool runsOn) {
        return hours.AllOpensOnGrid(Globals().m_nMinute_nOpenMinute, length) && (runsOn || hours.AllLengthsDivisibleBy(length));
    };
    for (int length = std::min(minutes, 60); length > 1; --length)
        if (minutes % length == 0 && 60 % length == 0 && fits(sessions, length, m_lastBarRunsOn)
            && (!m_ownHours || fits(*m_ownHours, length, false)))
            return length;
    return 1;
}

void OpBar2::SetOptions(IBarSubscriptionOptions& options) {
    const bool intraday = IBarSet::IsIntraday(m_interval);
    const auto toUtc = [&](ETime time) { return intraday ? MarketToUtc(time) : MarketDateToUtc(time); };
    ETimeRange range = m_request.GetTimeRange();
    if (m_barsPerRecord > 1 || GetIntervalDWord() > ETime::kDaily) { // the records at both ends need all their bars or days
        bool outside = false;
        uint32_t time = 0;
        if (GetETime(GetIndex(range.eTimeA, &outside), TRecordSet::OpenTime, &time) && !outside) range.eTimeA = time;
        if (GetETime(GetIndex(range.eTimeZ, nullptr), intraday ? TRecordSet::OpenTime : TRecordSet::CloseTime, &time))
            range.eTimeZ = std::max(range.eTimeZ, ETime(intraday ? time + GetIntervalDWord() - 1 : time));
    }
    if (m_historic) options.SetEndTime(toUtc(range.eTimeZ));
    if (range.type == ETimeRange::ETRT_RANGE) {
        options.SetStartTime(toUtc(range.eTimeA));
    } else {
        const int64_t records = int64_t(m_wantedLast) - m_wantedFirst + 1;
        options.SetBarCount(int(std::clamp(records * m_barsPerRecord, kFewestBars, kMostBars)));
    }
    SetBarOptions(options, intraday, m_request.GetInterval().ySessionMap <= 1, !m_historic);
}

void OpBar2::Subscribe() {
    if (Globals().m_bClientClosing) return;
    m_pending = true;
    Quillmod* manager = Globals().m_pQuillmod;
    if (!manager) return; // the timer tries again
    ReadNames();
    ChooseInterval();
    m_manager = manager;
    m_complete = m_stale = false;
    m_hasOldest = m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE;
    m_loadedFrom = m_loadedTo = 0;
    m_askedBefore = kNotAsked;
    const std::string symbol = DataManagerSymbol(m_request.GetSymbol()), own = OwnName(m_interval);

    if (m_priceType == kPriceUndefined) m_quote = manager->SubscribeQuote(symbol.c_str(), this, 1);
    IBarSubscriptionOptions* options = manager->CreateBarSubscriptionOptions();
    SetOptions(*options);
    m_set = manager->SubscribeBars((own.empty() ? symbol : own).c_str(), m_interval, this, options);
    manager->DestroyBarSubscriptionOptions(options);
    if (!m_set) EndRequest();
}

// The records stay as they are until the set is complete again.
void OpBar2::BeginAnew() {
    m_stale = m_complete = false;
    m_pending = true;
    m_askedBefore = kNotAsked;
}

// The next timer step does.
void OpBar2::AskAnew(SymbolHandle symbol) {
    if (symbol != m_symbol) return;
    ReleaseDataManager();
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        ClearBars();
    }
    NotifyReset();
}

void OpBar2::OnTimer(uint32_t clock) {
    if (!Manager() && m_wantedFirst <= m_wantedLast) Subscribe();
    if (m_stale && m_set && !m_pending) {
        BeginAnew();
        m_set->Refresh();
    }
    if (m_complete && m_set && m_splits != AllSplits()) OnCIDApplied(m_set); // a split's first day has begun
    BarOperator::OnTimer(clock);
}

int OpBar2::OnSize(int mode, int32_t first, int32_t last) {
    if (mode == AtTime) {
        first = GetIndex(uint32_t(first), nullptr);
        last = last ? GetIndex(uint32_t(last), nullptr) : first;
        m_askedByTime = std::min(m_askedByTime, first);
    }
    // Bars are asked for from the newest one on, also for a window in the past.
    if (!m_historic) last = std::max(last, GetIndex(m_session.GetServerETime(), nullptr));
    m_wantedFirst = std::min(m_wantedFirst, first);
    m_wantedLast = std::max(m_wantedLast, last);
    if (!Manager())
        Subscribe();
    else if (!m_pending && m_set)
        m_pending = RequestOlder(*m_set) || !m_set->IsComplete();
    return m_pending ? Partly : Complete;
}

bool OpBar2::RequestOlder(IBarSet& set) {
    const int64_t missing = int64_t(m_count ? m_dataFirst : m_wantedLast + 1) - m_wantedFirst;
    if (m_hasOldest || missing <= 0) return false;
    // Bars outside the hours of our records leave them empty, however many more are asked for.
    const IBar* oldest = set.GetBar(0);
    if (uint32_t open; oldest && GetETime(m_wantedFirst, TRecordSet::OpenTime, &open) && ToBarRecord(*oldest).time < ETime(open))
        return false;
    // A record of several bars is known to be whole only when an older bar has come.
    const int64_t count = m_barsPerRecord == 1 ? missing : std::max((missing + 1) * m_barsPerRecord, kFewestBars);
    if (count > kMostBars) {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        const int64_t more = missing / 4; // for whoever scrolls on from there: to move years of bars holds up the windows
        m_fields.Reserve(int32_t(std::max<int64_t>(m_wantedFirst - more, -kMostReserved)));
    }
    const int32_t first = set.GetFirstBarTime(); // a set of a file has the older ones at once
    if (set.RequestMoreBars(int(std::min(count, kMostBars)))) {
        m_askedBefore = first;
        return true;
    }
    // A set of a file refuses at its beginning, where others answer with nothing.
    m_hasOldest = m_barsPerRecord > 1 && m_complete && set.IsComplete() && !set.GetErrorCode();
    if (m_hasOldest) LoadOlder(set);
    return false;
}

void OpBar2::EndRequest() {
    m_pending = false;
    NotifyReset(!std::exchange(m_hasNewPriceType, false));
}

// Bars

// The user's own days may have rows for holidays.
bool OpBar2::IsTradingDay(ETime day) {
    if (!m_dayHours) return true;
    day = day.GetDate();
    m_dayHours->Seek(day + ETime(ETime::kDay / 2), false); // noon lies in the day's session or behind it
    return m_dayHours->GetTradingDay() == day;
}

// Where a bar of the library belongs that starts at a time; kNoRecord outside the sessions.
int32_t OpBar2::RecordAt(ETime time) {
    if (GetIntervalDWord() == ETime::kDaily) return GetRecordOfDay(time);
    if ((m_ownHours && !m_ownHours->IsOpen(time)) || !IsTradingDay(time)) return kNoRecord;
    bool outside = false;
    const int32_t record = GetIndex(time, &outside);
    if (!outside || !IBarSet::IsIntraday(m_interval)) return record;
    uint32_t open = 0;
    const bool inLastBar = m_lastBarRunsOn && GetETime(record, TRecordSet::OpenTime, &open) && time.GetValue() - open < GetIntervalDWord();
    return inLastBar ? record : kNoRecord;
}

ETime OpBar2::StartOf(const IBar& bar) const {
    return IBarSet::IsIntraday(m_interval) ? UtcToMarket(bar.GetStartTime()) : UtcDateToMarket(bar.GetStartTime());
}

BarRecord OpBar2::ToBarRecord(const IBar& bar) {
    BarRecord record;
    record.time = StartOf(bar);
    record.record = RecordAt(record.time);
    const double factor = SplitFactor(record.time);
    record.open = bar.GetOpen() * factor;
    record.high = bar.GetHigh() * factor;
    record.low = bar.GetLow() * factor;
    record.close = bar.GetLast() * factor;
    record.volume = bar.GetFullVolume() / factor;
    if (const double interest = bar.GetOpenInterest(); interest != 0) record.openInterest = interest;
    record.Average();
    return record;
}

// Before the day's first trade the newest daily bar may have no more than an open.
static bool HasOnlyAnOpen(const BarRecord& bar) { return bar.low == 0 && bar.close == 0; }

OpBar2::Range OpBar2::LoadBarSet(const IBarSet& set, int from, int to) {
    const CGlobals& globals = Globals();
    BarWriter writer(*this);
    for (int i = to - 1; i >= from; --i) {
        const IBar* bar = set.GetBar(i);
        BarRecord record = bar ? ToBarRecord(*bar) : BarRecord();
        if (i == set.GetCount() - 1 && set.IsDaily() && HasOnlyAnOpen(record)) {
            if (globals.m_bEnableTrimDailyBarSeries || globals.m_bTrimFinalDailyBarWithZeroLowAndClose) continue;
            if (globals.m_bPatchFinalDailyBarWithZeroLowAndClose) {
                record.low = record.close = record.open;
                record.Average();
            }
        }
        if (record.record == kNoRecord) continue;
        if (globals.m_bEnableCorpActsLegendsForZentrik) MarkSplit(record);
        writer.Add(record);
    }
    return writer.Finish();
}

// The set's oldest record may have begun before its oldest bar, and then waits for older ones. Gives the first bar to store.
int OpBar2::SkipBrokenRecord(const IBarSet& set, int to) {
    if (m_barsPerRecord == 1 || m_hasOldest || to == 0) return 0;
    const int32_t oldest = RecordAround(set, 0);
    uint32_t open = 0;
    if (!GetETime(oldest, TRecordSet::OpenTime, &open)) return 0;
    ETime begin = StartOf(*set.GetBar(0));
    if (!IBarSet::IsIntraday(m_interval)) begin = begin.GetDate();
    if (m_interval == IBar::kMonthly) begin.SetToStartOfMonth();
    int from = 0;
    while (begin > ETime(open) && from < to && RecordAround(set, from) == oldest) ++from;
    return from;
}

void OpBar2::Load(const IBarSet& set, int from, int to) {
    if (from >= to) return;
    Range range;
    {
        const IAutoLock setLock(&set);
        const MultiThreading::AutoLockWrite lock(&m_lock);
        range = LoadBarSet(set, from ? from : SkipBrokenRecord(set, to), to);
        if (to == set.GetCount()) m_loadedTo = set.GetLastBarTime();
    }
    if (range.first != kNoRecord) OnDataChanged(range.first, range.last, 0);
}

double OpBar2::AllSplits() const {
    double factor = 1;
    if (m_corpActsId) TheRefData().corpActions.GetFactor(m_corpActsId, ETime(), factor);
    return factor;
}

void OpBar2::Reload(const IBarSet& set) {
    m_splits = AllSplits();
    m_hasNewPriceType = false; // everybody takes all bars anew
    if (set.GetCount()) {      // else what was read stays
        const MultiThreading::AutoLockWrite lock(&m_lock);
        ClearBars();
    }
    Load(set, 0, set.GetCount());
}

// The first bar that starts at or after a time, which is mostly among the newest.
static int FindBar(const IBarSet& set, int32_t time) {
    const auto count = size_t(set.GetCount());
    return int(FindNear(count, count, [&](size_t i) {
        const IBar* bar = set.GetBar(int(i));
        return bar && bar->GetStartTime() < time;
    }));
}

// Bars before those that are stored, and the whole record at the seam: it may have begun earlier than it seemed.
void OpBar2::LoadOlder(const IBarSet& set) {
    if (m_loadedFrom == 0) return Load(set, 0, set.GetCount());
    int to = FindBar(set, m_loadedFrom);
    const int32_t seam = RecordAround(set, to);
    while (seam != kNoRecord && RecordAround(set, to) == seam) ++to;
    Load(set, 0, to);
}

// The newest record from its first bar on, and what has come after it.
void OpBar2::LoadNewer(const IBarSet& set) {
    int from = FindBar(set, m_loadedTo);
    m_loadedTo = set.GetLastBarTime();
    for (const IBar* bar; (bar = set.GetBar(from)) && RecordAt(StartOf(*bar)) == kNoRecord;) ++from; // closed hours change no record
    const int32_t newest = RecordAround(set, from);
    while (newest != kNoRecord && RecordAround(set, from - 1) == newest) --from;
    Load(set, from, set.GetCount());
}

// The record in whose time a bar lies, even if it doesn't count there: a closed day doesn't end its month.
int32_t OpBar2::RecordAround(const IBarSet& set, int i) const {
    const IBar* bar = set.GetBar(i);
    return bar ? m_index.GetIndex(StartOf(*bar)) : kNoRecord;
}

// What the library reports

// An answer comes in pieces, oldest first, so there is a hole behind them until it is complete. Only an empty series shows the first
// piece at once.
void OpBar2::OnBackFill(IBarSet* set) {
    if (m_loadedTo == 0) Load(*set, 0, set->GetCount());
}

void OpBar2::OnBackFillComplete(IBarSet* set) {
    // That there is nothing older shows only when a request has brought nothing.
    const bool broughtNothing = m_complete && std::exchange(m_askedBefore, kNotAsked) == set->GetFirstBarTime();
    if (m_complete) m_hasOldest = broughtNothing || m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE;
    if (!std::exchange(m_complete, true))
        Reload(*set);
    else if (!broughtNothing || m_barsPerRecord > 1)
        LoadOlder(*set);
    OnLoaded(*set);
}

void OpBar2::OnCIDApplied(IBarSet* set) {
    Reload(*set);
    m_pending ? OnLoaded(*set) : NotifyReset();
}

void OpBar2::OnLoaded(IBarSet& set) {
    m_loadedFrom = set.GetFirstBarTime();
    // Years of minutes come in many parts. Where nobody looks any more they aren't loaded to their end.
    if (m_count && m_wantedFirst < m_dataFirst)
        m_wantedFirst = std::max(m_wantedFirst, std::min({GetIndex(NarrowToView(), nullptr), m_askedByTime, m_dataFirst}));
    m_pending = RequestOlder(set);
    if (!m_pending) EndRequest();
}

void OpBar2::OnBarUpdate(IBarSet* set, IBar*) { LoadNewer(*set); }

void OpBar2::OnBarError(IBarSet*, int code) {
    m_stale = code == kErrorNoAnswer;
    EndRequest();
}

void OpBar2::OnQuoteUpdate(IQuote* quote) {
    if (char category; !GetQuotePriceType(*quote, m_priceType)) {
        if (!quote->GetChar(IQuote::FIELD_CATEGORY, category)) return;
        m_priceType = kPriceDecimal2; // the quotes of a file never tell the form of prices
    }
    DropQuote();
    if (const std::string own = OwnName(m_interval); !own.empty() && m_priceType >= kPriceDecimal1 && m_priceType < kPriceDate) {
        const int decimals = Globals().m_pBarHistoryPlayback->GetDecimals(own.c_str(), m_interval);
        m_priceType = std::max(m_priceType, uint8_t(kPriceDecimal1 - 1 + decimals));
    }
    m_hasNewPriceType = true;
    if (!m_pending) EndRequest();
}

void OpBar2::OnQuoteError(IQuote*, int) { DropQuote(); }
