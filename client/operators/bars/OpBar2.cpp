#include "client/operators/bars/OpBar2.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/QuoteValues.h"
#include "client/operators/SessionServices.h"
#include "client/operators/bars/BarOptions.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/SessionInfo.h"
#include "quillmod/include/Quillmod.h"

#include <algorithm>

static constexpr int64_t kFewestBars = 300, kMostBars = 1000000; // of one request

static OperatorMakerFor<OpBar2> s_bars(OP_BAR, DataPath::DataManager);
static OperatorMakerFor<OpBar2> s_dailyBars(OP_DAILYBAR, DataPath::DataManager);

OpBar2::OpBar2(uint16_t type, SessionServices& session) : BarOperator(type, session, kFieldDoubles) {}

OpBar2::~OpBar2() { OpBar2::ReleaseDataManager(); }

// Subscriptions

Quillmod* OpBar2::Manager() {
    if (m_manager != Globals().m_pQuillmod) { // another logon; the old one took its sets along
        m_manager = nullptr;
        m_set = nullptr;
        m_quote = nullptr;
    }
    return m_manager;
}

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

void OpBar2::ChooseInterval() {
    const uint32_t interval = m_request.GetInterval().eTime;
    switch (interval) {
    case ETime::kDaily: m_interval = IBar::kDaily; return;
    case ETime::kWeekly: m_interval = IBar::kWeekly; return;
    case ETime::kMonthly:
    case ETime::kQuarterly:
    case ETime::kYearly:
        m_interval = IBar::kMonthly;
        m_barsPerRecord = interval == ETime::kYearly ? 12 : interval == ETime::kQuarterly ? 3 : 1;
        return;
    default: break;
    }
    const int minutes = int(interval / ETime::kMinute);
    const int length = Globals().m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly ? FindSharedLength(minutes) : minutes;
    m_interval = IBar::EINTERVAL(length);
    m_barsPerRecord = minutes / length;
}

// The library lays its bars out from one time of the day in UTC, ours begin with the session and end with it. So they are put together
// of bars that fit into both, in summer time too.
int OpBar2::FindSharedLength(int minutes) const {
    SessionInfo sessions;
    if (!sessions.Init(m_request.GetHoursQuery())) return minutes;
    const CGlobals& globals = Globals();
    const int64_t open = MarketToUtc(sessions.GetOpen()) / 60 - globals.m_nMinute_nOpenHour * 60 - globals.m_nMinute_nOpenMinute;
    for (int length = std::min(minutes, 60); length > 1; --length)
        if (minutes % length == 0 && 60 % length == 0 && open % length == 0 && sessions.AllLengthsDivisibleBy(length)) return length;
    return 1;
}

void OpBar2::SetOptions(IBarSubscriptionOptions& options) const {
    const auto toUtc = [this](ETime time) { return int32_t(IBarSet::IsIntraday(m_interval) ? MarketToUtc(time) : MarketDateToUtc(time)); };
    const ETimeRange& range = m_request.GetTimeRange();
    if (m_historic) options.SetEndTime(toUtc(range.eTimeZ));
    if (range.type == ETimeRange::ETRT_RANGE) {
        options.SetStartTime(toUtc(range.eTimeA));
    } else {
        const int64_t records = int64_t(m_wantedLast) - m_wantedFirst + 1;
        options.SetBarCount(int(std::clamp(records * m_barsPerRecord, kFewestBars, kMostBars)));
    }
    SetBarOptions(options, IBarSet::IsIntraday(m_interval), m_request.GetInterval().ySessionMap <= 1, !m_historic);
}

void OpBar2::Subscribe() {
    if (Globals().m_bClientClosing) return;
    m_pending = true;
    Quillmod* manager = Globals().m_pQuillmod;
    if (!manager) return; // the timer tries again
    ChooseInterval();
    m_manager = manager;
    m_complete = false;
    m_loadedFrom = m_loadedTo = m_askedBefore = 0;
    const std::string symbol = DataManagerSymbol(m_request.GetSymbol());

    if (m_priceType == kPriceUndefined) m_quote = manager->SubscribeQuote(symbol.c_str(), this, 1);
    IBarSubscriptionOptions* options = manager->CreateBarSubscriptionOptions();
    SetOptions(*options);
    m_set = manager->SubscribeBars(symbol.c_str(), m_interval, this, options);
    manager->DestroyBarSubscriptionOptions(options);
    if (!m_set) EndRequest();
}

void OpBar2::OnTimer(uint32_t clock) {
    if (!Manager() && m_wantedFirst <= m_wantedLast) Subscribe();
    BarOperator::OnTimer(clock);
}

int OpBar2::OnSize(int mode, int32_t first, int32_t last) {
    if (mode == AtTime) {
        first = GetIndex(uint32_t(first), nullptr);
        last = last ? GetIndex(uint32_t(last), nullptr) : first;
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

// That there is nothing older shows only when a request has brought nothing.
bool OpBar2::RequestOlder(IBarSet& set) {
    const int32_t oldest = set.GetFirstBarTime();
    const int64_t missing = int64_t(m_count ? m_dataFirst : m_wantedLast + 1) - m_wantedFirst;
    if (m_request.GetTimeRange().type == ETimeRange::ETRT_RANGE || missing <= 0 || m_askedBefore == oldest) return false;
    if (!set.RequestMoreBars(int(std::min(missing * m_barsPerRecord, kMostBars)))) return false;
    m_askedBefore = oldest;
    return true;
}

void OpBar2::EndRequest() {
    m_pending = false;
    NotifyReset(true);
}

// Bars

BarRecord OpBar2::ToBarRecord(const IBar& bar) {
    BarRecord record;
    if (!IBarSet::IsIntraday(m_interval)) {
        record.time = UtcDateToMarket(bar.GetStartTime());
        record.record = m_interval == IBar::kDaily ? GetRecordOfDay(record.time) : GetIndex(record.time, nullptr);
    } else {
        bool outside = false;
        record.time = UtcToMarket(bar.GetStartTime());
        record.record = GetIndex(record.time, &outside);
        if (outside) record.record = kNoRecord;
    }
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
    Range range;
    BarRecord period;
    const auto store = [&] {
        if (period.record == kNoRecord) return;
        WriteBar(period);
        if (globals.m_bEnableCorpActsLegendsForZentrik) MarkSplit(period);
        range.first = period.record;
        if (range.last == kNoRecord) range.last = period.record;
    };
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
        if (record.record == period.record) {
            period.AddEarlier(record);
        } else {
            store();
            period = record;
        }
    }
    store();
    return range;
}

void OpBar2::Load(const IBarSet& set, int from, int to) {
    if (from >= to) return;
    Range range;
    {
        const IAutoLock setLock(&set);
        const MultiThreading::AutoLockWrite lock(&m_lock);
        range = LoadBarSet(set, from, to);
        m_loadedFrom = set.GetFirstBarTime();
        m_loadedTo = set.GetLastBarTime();
    }
    if (range.first != kNoRecord) OnDataChanged(range.first, range.last, 0);
}

// The first bar that starts at or after a time.
static int FindBar(const IBarSet& set, int32_t time) {
    int low = 0, high = set.GetCount();
    while (low < high) {
        const int middle = low + (high - low) / 2;
        const IBar* bar = set.GetBar(middle);
        if (bar && bar->GetStartTime() < time)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

// Bars before those that are stored, and the whole record at the seam: it may have begun earlier than it seemed.
void OpBar2::LoadOlder(const IBarSet& set) {
    if (m_loadedTo == 0) return Load(set, 0, set.GetCount());
    if (set.GetFirstBarTime() >= m_loadedFrom) return;
    int to = FindBar(set, m_loadedFrom);
    const int32_t seam = RecordOf(set, to);
    while (seam != kNoRecord && RecordOf(set, to) == seam) ++to;
    Load(set, 0, to);
}

// The newest record from its first bar on, and what has come after it.
void OpBar2::LoadNewer(const IBarSet& set) {
    int from = FindBar(set, m_loadedTo);
    const int32_t newest = RecordOf(set, from);
    while (newest != kNoRecord && RecordOf(set, from - 1) == newest) --from;
    Load(set, from, set.GetCount());
}

int32_t OpBar2::RecordOf(const IBarSet& set, int i) {
    const IBar* bar = set.GetBar(i);
    return bar ? ToBarRecord(*bar).record : kNoRecord;
}

// What the library reports

void OpBar2::OnBackFill(IBarSet* set) { LoadOlder(*set); }

void OpBar2::OnBackFillComplete(IBarSet* set) {
    if (std::exchange(m_complete, true))
        LoadOlder(*set);
    else
        Load(*set, 0, set->GetCount()); // a set that was complete before has told nothing else
    m_pending = RequestOlder(*set);
    if (!m_pending) NotifyReset(true);
}

void OpBar2::OnCIDApplied(IBarSet* set) {
    {
        const MultiThreading::AutoLockWrite lock(&m_lock);
        ClearBars();
    }
    Load(*set, 0, set->GetCount());
    NotifyReset();
}

void OpBar2::OnBarUpdate(IBarSet* set, IBar*) { LoadNewer(*set); }

void OpBar2::OnBarError(IBarSet*, int) { EndRequest(); }

void OpBar2::OnQuoteUpdate(IQuote* quote) {
    if (!GetQuotePriceType(*quote, m_priceType)) return;
    DropQuote();
    if (!m_pending) NotifyReset(); // prices are written in another way now
}

void OpBar2::OnQuoteError(IQuote*, int) { DropQuote(); }
