#include "quillmod/ticks/InternalTicSet.h"

#include "platform/core/include/Clock.h"
#include "quillmod/base/Logging.h"
#include "quillmod/history/TickMgr.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>
#include <cmath>
#include <utility>

static constexpr int kRetryDelay = 5; // seconds

static std::string TimeText(int32_t time) {
    std::tm fields;
    return LocalTime(time, fields) ? FormatTime("%m-%d-%Y %H:%M:%S", fields) : "";
}

static bool IsSameTic(const CInternalTic& a, const CInternalTic& b) {
    return a.GetTime() == b.GetTime() && a.IsTrade() == b.IsTrade() && a.GetPrice() == b.GetPrice() && a.GetTradeSize() == b.GetTradeSize();
}

// Most feeds number the trades of a day, in the answers as in the quotes, and an index's value without a size is known by its second.
// What is neither comes from one of the two roads, second by second.
static bool IsNamed(const CInternalTic& tic) { return tic.IsTrade() && (tic.GetIdentity().c || !tic.GetTradeSize()); }

static bool IsSameTrade(const CInternalTic& a, const CInternalTic& b) {
    if (a.GetTime() != b.GetTime() || !IsNamed(a) || !IsNamed(b)) return false;
    if (!a.GetTradeSize() && !b.GetTradeSize()) return a.GetPrice() == b.GetPrice();
    return CIDMatches(a.GetIdentity(), b.GetIdentity()); // a correction may have changed the price
}

CInternalTicSet::CInternalTicSet(ManagerServices& manager, CTickMgr& ticks, CQuoteMgr& quotes, const char* symbol,
                                 ITicSubscriptionOptions* options, ITicListener* listener)
    : ITicSet(manager.IsSingleThreaded()), m_manager(manager), m_ticks(&ticks), m_quotes(&quotes), m_symbol(symbol), m_listener(listener),
      m_options(options), m_gap(manager, *this), m_notifyEarly(manager.GetIntSettingOrZero(kSettingTicsNotifyEarly) == 1) {
    manager.AddLiveSet(this);
    if (m_options.GetRealTime() && !m_options.GetEndTime()) m_options.SetEndTime(manager.GetServerTime()); // as for bars
    if (m_options.GetRealTime()) m_quote = quotes.SubscribeQuote(symbol, this, 0);
    MakeRequest();
}

CInternalTicSet::~CInternalTicSet() { Close(); }

void CInternalTicSet::Close() {
    IAutoLock lock(this);
    if (m_quote) m_quotes->UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
    m_manager.RemoveLiveSet(this);
    m_listener = nullptr;
    EndRequest();
    m_gap.End();
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->RemoveTimers(this);
    m_validator.reset();
    m_ticks = nullptr;
    m_quotes = nullptr;
}

void CInternalTicSet::Enter(SeriesPhase phase) {
    if (phase == m_phase) return;
    TraceMessage("CInternalTicSet %s %s\n", m_symbol, WhenTaken(kSeriesSteps, m_phase, phase));
    m_phase = phase;
}

int CInternalTicSet::GetCount() const {
    IAutoLock lock(this);
    return int(m_tics.size());
}

ITic* CInternalTicSet::GetTic(int index) const {
    IAutoLock lock(this);
    return index >= 0 && size_t(index) < m_tics.size() ? &m_tics[size_t(index)] : nullptr;
}

int32_t CInternalTicSet::GetLastTime() const {
    IAutoLock lock(this);
    return m_tics.empty() ? 0 : m_tics.back().GetTime();
}

int32_t CInternalTicSet::GetFirstTime() const {
    IAutoLock lock(this);
    return m_tics.empty() ? 0 : m_tics.front().GetTime();
}

int CInternalTicSet::RequestTicsBefore(int32_t endTime, int count) {
    IAutoLock lock(this);
    if (IsLoading() || !m_ticks) return 0;
    m_options.SetEndTime(endTime).SetTicCount(count);
    MakeRequest();
    return 1;
}

int CInternalTicSet::RequestTicsFrom(int32_t startTime) {
    IAutoLock lock(this);
    if (IsLoading() || !m_ticks) return 0;
    const int32_t start = m_options.GetStartTime();
    int32_t end = start ? start - 1 : m_manager.GetServerTime();
    // A request by count may have cut that second, and one that failed has brought nothing of its range.
    if (start < 0 || m_lastError) end = m_tics.empty() ? m_options.GetEndTime() : GetFirstTime();
    m_options.SetEndTime(end).SetStartTime(startTime);
    MakeRequest();
    return 1;
}

// Detached first: who is just about to deliver holds a request of its own.
void CInternalTicSet::EndRequest() {
    if (!m_request) return;
    m_request->Detach();
    m_ticks->CancelRequest(m_requestId);
    m_request.reset();
    m_requestId = -1;
}

std::shared_ptr<CTicRequest> CInternalTicSet::NewRequest(const Range& range) const {
    auto request = std::make_shared<CTicRequest>();
    request->Init(m_symbol.c_str(), range.start, range.end);
    request->m_filter = m_options.GetFilter();
    request->m_formT = m_options.GetFormT();
    request->m_tradesOnly = m_options.GetTradesOnly();
    request->m_quotesOnly = m_options.GetQuotesOnly();
    request->m_count = range.count;
    request->m_adjust = m_options.GetAdjust();
    request->m_cid = m_options.GetCID();
    return request;
}

void CInternalTicSet::MakeRequest(const Range* missing) {
    IAutoLock lock(this);
    EndRequest();
    m_request = NewRequest(missing ? *missing : Range{m_options.GetStartTime(), m_options.GetEndTime(), m_options.GetTicCount()});
    m_request->SetCallback(this);
    m_received = 0;
    m_lastError = 0;
    Enter(IsJoined() ? SeriesPhase::LoadingMore : SeriesPhase::Loading);
    m_ticks->SubmitTicRequest(m_request, &m_requestId);
}

void CInternalTicSet::OnTics(const ITicResponse& response, int final) {
    IAutoLock lock(this);
    if (response.IsExtendedAnswer()) m_moreAvailable = response.HasMoreData();
    if (const int count = response.GetCount()) {
        // The answer brings the ticks of its newest second, and all older ones, anew.
        if (m_received == 0 && m_historyCount) {
            const int32_t newest = response.GetTic(0).GetTime();
            size_t known = 0;
            while (known < m_historyCount && m_tics[known].GetTime() <= newest) ++known;
            EraseFront(known);
        }
        for (int i = 0; i < count; ++i) m_tics.push_front(response.GetTic(i));
        m_historyCount += size_t(count);
        m_received += count;
        m_answeredTo = std::max(m_answeredTo, response.GetTic(0).GetTime());
    }
    JoinLiveTics();
    RepeatCorrections();
    if (final) m_request.reset();
    if (!m_listener) return;
    if (final && m_tics.empty() && !IsFuturesSymbolExpired(m_symbol) && !IsParsedOptionSymbol(m_symbol)) {
        m_validator = std::make_unique<SymbolValidator>(m_symbol, &m_manager, this);
        m_validator->Start();
        return;
    }
    m_listener->OnTicBackFill(this);
    if (final) Complete();
}

// Where back-filled and live ticks meet, each second comes from one of the two, unless its trades tell which are new.
void CInternalTicSet::JoinLiveTics() {
    if (!m_historyCount) return;
    const int32_t newest = m_tics[m_historyCount - 1].GetTime();
    if (m_historyCount == m_tics.size()) {
        TraceMessage("CInternalTicSet::OnTics -- no duplicates between r/t and history.\n");
        if (m_liveStartSecond) return;
        m_liveStartSecond = newest - 1;
        TraceMessage("CInternalTIcSet::OnTics -- starting r/t quote requests at %s\n", TimeText(m_liveStartSecond));
        return;
    }
    const auto live = m_tics.begin() + ptrdiff_t(m_historyCount);
    const auto later = std::find_if(live, m_tics.end(), [&](const CInternalTic& tic) { return tic.GetTime() > newest; });
    if (live == later) return;
    if (live->GetTime() < newest) TraceMessage("CInternalTicSet::OnTics -- NUKING RT TICS OLDER THAN %s\n", TimeText(newest));
    const bool isNamed = std::all_of(live, later, [&](const CInternalTic& tic) { return tic.GetTime() < newest || IsNamed(tic); });
    const auto isOld = [&](const CInternalTic& tic) {
        return !HistoryEnd::IsBehind(tic.GetTime(), newest, [&] { return isNamed && IsAmongFirst(m_historyCount, tic); });
    };
    m_tics.erase(std::remove_if(live, later, isOld), later);
    if (isNamed) return;
    TraceMessage("CInternalTicSet::OnTics -- NUKING HIST TICS AT %s\n", TimeText(newest));
    size_t kept = m_historyCount;
    while (kept && m_tics[kept - 1].GetTime() == newest) --kept;
    m_tics.erase(m_tics.begin() + ptrdiff_t(kept), m_tics.begin() + ptrdiff_t(m_historyCount));
    m_historyCount = kept;
}

void CInternalTicSet::Complete() {
    const bool isFirst = !IsJoined();
    Enter(SeriesPhase::Complete);
    // Between the end of the history and the first live tick some may be missing, or have come twice.
    if (m_quote && isFirst) BeginGap(m_historyCount ? m_tics[m_historyCount - 1].GetTime() : m_options.GetEndTime());
    if (m_listener) m_listener->OnTicBackFillComplete(this);
    TellFilledGap();
}

void CInternalTicSet::OnSymbolValidated(int valid, int code) {
    m_manager.AddDeferredCall(std::make_unique<DeleteDeferredCall<SymbolValidator>>(std::move(m_validator)));
    if (!valid) return Fail(code);
    if (m_listener) m_listener->OnTicBackFill(this);
    Complete();
}

void CInternalTicSet::OnTicRequestError(int code) {
    IAutoLock lock(this);
    if (code != kErrorAskLater && code != kErrorFeedLost) return Fail(code);
    const int wanted = m_request->m_count;
    m_retry = {m_request->m_startTime, m_received ? m_tics.front().GetTime() : m_request->m_endTime,
               wanted > 0 ? std::max(wanted - m_received, 1) : 0};
    if (code == kErrorFeedLost) return MakeRequest(&m_retry); // waits for the next connection
    if (ITimerHeap* timers = m_manager.GetTimerHeap()) timers->AddTimer(kRetryDelay, this, 0);
}

void CInternalTicSet::Fail(int code) {
    if (m_ticks) EndRequest();
    Enter(IsJoined() ? SeriesPhase::Complete : SeriesPhase::Failed);
    m_lastError = code;
    if (m_listener) m_listener->OnTicError(this, code);
}

void CInternalTicSet::OnTimerHeapEvent(intptr_t) { MakeRequest(&m_retry); }

void CInternalTicSet::OnQuoteUpdate(IQuote* quote) {
    int32_t entitled;
    if (quote->GetLong(IQuote::FIELD_ENTITLED, entitled) && !entitled) return;
    IAutoLock lock(this);
    if (IsJoined() && m_outage.Take()) BeginGap(m_tics.empty() ? m_options.GetEndTime() : m_tics.back().GetTime());
    m_gap.OnQuote(*quote);
    CInternalTic tic;
    if (!tic.BuildFromQuote(quote)) return;
    if (tic.IsTrade() ? m_options.GetQuotesOnly() : m_options.GetTradesOnly()) return;
    if (tic.IsTrade() && tic.IsFormT() && !m_options.GetFormT()) return;
    if (m_gap.IsOpen() && tic.GetTime() < m_gap.GetFrom()) return; // the quote lags behind the history, which has this one
    if (m_gap.IsFetched(tic.GetTime())) return;
    const bool isNamed = IsNamed(tic);
    if (isNamed && tic.GetTime() <= m_answeredTo && IsAmongFirst(m_tics.size(), tic)) return;
    if (m_liveStartSecond == 0) m_liveStartSecond = tic.GetTime();
    if (isNamed || tic.GetTime() != m_liveStartSecond) {
        if (m_historyCount == m_tics.size())
            TraceMessage("CInternalTicSet::OnQuoteUpdate -- RT TIC SECOND ROLLOVER AT %s\n", TimeText(tic.GetTime()));
        m_tics.push_back(tic);
    }
    m_passedOver |= IsJoined() && !isNamed && tic.GetTime() == m_liveStartSecond;
    const bool ready = m_notifyEarly ? m_historyCount > 0 : m_tics.size() > m_historyCount;
    if (ready && m_listener) m_listener->OnTicUpdate(this, &tic);
}

bool CInternalTicSet::IsAmongFirst(size_t count, const CInternalTic& trade) const {
    constexpr int32_t kLateness = 60; // seconds: a trade that is reported late stands behind newer ones
    while (count-- > 0 && m_tics[count].GetTime() + kLateness >= trade.GetTime())
        if (IsSameTrade(m_tics[count], trade)) return true;
    return false;
}

void CInternalTicSet::BeginGap(int32_t from) {
    m_outage.Take();
    m_gap.Begin(m_gap.IsOpen() ? std::min(m_gap.GetFrom(), from) : from);
}

// Somewhat more than the gap: trades before it may have been corrected while nobody heard.
std::shared_ptr<CTicRequest> CInternalTicSet::MakeGapRequest(int32_t heardFrom) {
    constexpr int32_t kCorrectable = 300; // seconds

    const int32_t whole = GetFirstTime() + 1; // of the first second the set may have a part only
    m_fetched = {std::clamp(whole, m_gap.GetFrom() - kCorrectable, m_gap.GetFrom()), heardFrom, 0};
    return NewRequest(m_fetched);
}

// What this set has of these seconds comes anew with the rest.
void CInternalTicSet::OnGapFilled(const std::vector<CInternalTic>& tics) {
    IAutoLock lock(this);
    const auto first =
        std::find_if(m_tics.begin(), m_tics.end(), [&](const CInternalTic& tic) { return tic.GetTime() >= m_fetched.start; });
    const auto last = std::find_if(first, m_tics.end(), [&](const CInternalTic& tic) { return tic.GetTime() > m_fetched.end; });
    const bool passedOver = std::exchange(m_passedOver, false);
    if (tics.empty() || (!passedOver && std::equal(first, last, tics.rbegin(), tics.rend(), IsSameTic))) return;
    m_historyCount = std::min(m_historyCount, size_t(first - m_tics.begin()));
    m_tics.insert(m_tics.erase(first, last), tics.rbegin(), tics.rend());
    m_answeredTo = std::max(m_answeredTo, tics.front().GetTime());
    RepeatCorrections();
    if (m_listener) m_listener->OnTicBackFill(this);
    m_gapUntold = true;
    TellFilledGap();
}

// While older ticks are on their way it would pass for their end, and the listener's next request be refused. So it waits for that end.
void CInternalTicSet::TellFilledGap() {
    if (m_listener && !IsLoading() && std::exchange(m_gapUntold, false)) m_listener->OnTicBackFillComplete(this);
}

void CInternalTicSet::OnQuoteError(IQuote*, int code) {
    IAutoLock lock(this);
    if (m_listener) m_listener->OnTicError(this, code);
}

// The newest tick that the event is about; for an insert the place where its tick belongs. -1 when there is none.
int CInternalTicSet::FindTic(const CID::IEvent& event, const IQuote& quote) const {
    const bool byContent = quote.IsQuoteOnly(), insert = event.GetType() & CID::kInsert;
    const CID::Id& target = *event.GetTargetCID();
    if (!byContent && target.c == 0 && target.d == 0) return -1;
    int32_t time = 0;
    double bid = 0, ask = 0;
    char exchanges[2][33] = {};
    if (byContent) {
        event.GetLong(IQuote::FIELD_BEACON_TIME, &time);
        event.GetDouble(IQuote::FIELD_PAST_BID, &bid);
        event.GetDouble(IQuote::FIELD_PAST_ASK, &ask);
        event.GetString(IQuote::FIELD_BID_EXCHANGE, exchanges[0], 32);
        event.GetString(IQuote::FIELD_ASK_EXCHANGE, exchanges[1], 32);
    }
    const auto hasContent = [&](const CInternalTic& tic) {
        if (tic.GetTime() != time) return false;
        if (insert) return true;
        char own[2][5];
        tic.GetBidExchg(own[0], 5);
        tic.GetAskExchg(own[1], 5);
        return std::abs(tic.GetBid() - bid) < 1e-10 && std::abs(tic.GetAsk() - ask) < 1e-10 && std::string_view(own[0]) == exchanges[0]
               && std::string_view(own[1]) == exchanges[1];
    };
    for (size_t i = m_tics.size(); i-- > 0;) {
        const CInternalTic& tic = m_tics[i];
        if (!tic.IsTrade() != !event.AffectsBars()) continue;
        if (byContent ? hasContent(tic) : CIDMatches(tic.GetIdentity(), target)) return int(i);
        if (insert && !byContent && CIDPrecedes(tic.GetIdentity(), target)) return int(i) + 1;
    }
    return -1;
}

void CInternalTicSet::OnQuoteCID(IQuote* quote, CID::IEvent* event) {
    IAutoLock lock(this);
    if (!IsLoading() && !m_gap.IsOpen())
        m_corrections.clear();
    else
        m_corrections.emplace_back(event->Clone()); // the answer on its way may be older
    if (m_tics.empty()) return;
    const int index = Correct(*quote, *event);
    if (index >= 0 && m_listener) m_listener->OnTicCID(this, index, event);
}

int CInternalTicSet::Correct(const IQuote& quote, const CID::IEvent& event) {
    const int type = event.GetType();
    int index = FindTic(event, quote);
    const CID::Id& target = *event.GetTargetCID();
    TraceMessage("CInternalTicSet::OnQuoteCID received CID (%d, %d, %d), found index %d\n", target.a, target.b, target.c, index);
    if (type & CID::kInsert) {
        if (index < 0) index = int(m_tics.size());
        m_tics.insert(m_tics.begin() + index, CInternalTic(event));
        if (size_t(index) < m_historyCount) ++m_historyCount;
    } else if (index < 0) {
        TraceMessage("CInternalTicSet::OnQuoteCID -- unable to locate tic with target CID\n");
    } else if (type & (CID::kDelete | CID::kCorrection)) {
        m_tics[size_t(index)].ApplyCID(&event);
    }
    return index;
}

void CInternalTicSet::RepeatCorrections() {
    for (const auto& event : m_corrections) {
        const CID::Id& inserted = *event->GetNewCID();
        const auto isInserted = [&](const CInternalTic& tic) { return CIDMatches(tic.GetIdentity(), inserted); };
        const auto isDropped = [&] { return FindTic(*event, *m_quote) < 0; }; // with all that lay around it
        if (event->GetType() & CID::kInsert && (std::any_of(m_tics.begin(), m_tics.end(), isInserted) || isDropped())) continue;
        Correct(*m_quote, *event);
    }
}

void CInternalTicSet::EraseFront(size_t count) {
    m_tics.erase(m_tics.begin(), m_tics.begin() + ptrdiff_t(count));
    m_historyCount -= std::min(count, m_historyCount);
}

void CInternalTicSet::Shrink(size_t dropped, bool release) {
    m_notifyEarly = false;
    if (!dropped) return;
    EraseFront(dropped);
    if (release) m_tics.shrink_to_fit();
    if (m_tics.empty()) {
        m_liveStartSecond = 0;
        m_options.SetEndTime(m_manager.GetServerTime()); // from here the next outage is filled
    }
    m_options.SetStartTime(GetFirstTime()); // from here a request for more goes on
}

void CInternalTicSet::ShrinkToTime(int32_t time, bool release) {
    IAutoLock lock(this);
    const auto first = std::find_if(m_tics.begin(), m_tics.end(), [&](const CInternalTic& tic) { return tic.GetTime() >= time; });
    Shrink(size_t(first - m_tics.begin()), release);
}

void CInternalTicSet::ShrinkToCount(uint32_t count, bool release) {
    IAutoLock lock(this);
    Shrink(m_tics.size() - std::min<size_t>(count, m_tics.size()), release);
}
