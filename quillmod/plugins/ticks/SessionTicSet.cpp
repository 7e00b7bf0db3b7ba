#include "quillmod/plugins/ticks/SessionTicSet.h"

#include "platform/core/include/Text.h"
#include "quillmod/plugins/ForwardingQuote.h"
#include "quillmod/quotes/SymbolValidator.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

constexpr int kMostEmptyRounds = 24; // four days of hours: more than any weekend with its holiday
constexpr int32_t kClocksApart = 60; // seconds by which the tick servers may lag behind our clock

// Where the set goes on in real time, its history ends now.
TicSubscriptionOptions UpToNow(TicSubscriptionOptions options, ManagerServices& manager) {
    if (options.GetRealTime()) options.SetEndTime(manager.GetServerTime());
    return options;
}

} // namespace

std::string SessionTicSet::Key(std::string_view symbol, const TicSubscriptionOptions& options) {
    return Format("%s,%d,%d,%d,%d,%d,%d,%d,%d,%d,%d", Trim(symbol), options.GetTicCount() == -1 ? options.GetStartTime() : -1,
                  options.GetRealTime() ? -1 : options.GetEndTime(), options.GetTicCount(), options.GetRealTime(), options.GetFilter(),
                  options.GetFormT(), options.GetTradesOnly(), options.GetQuotesOnly(), options.GetAdjust(), options.GetCID());
}

SessionTicSet::SessionTicSet(ManagerServices& manager, const char* symbol, const TicSubscriptionOptions& options)
    : ITicSet(manager.IsSingleThreaded()), m_manager(manager), m_base(Trim(ParseSessionSymbol(symbol)->base)),
      m_options(UpToNow(options, manager)), m_storage(ParseSessionSymbol(symbol)->window, m_options, IsSymbolValid(m_base.c_str())) {}

void SessionTicSet::AddListener(ITicListener* listener) {
    IAutoLock lock(this);
    if (m_listeners.Add(listener) && m_state == State::Failed) GoOnSoon();
}

bool SessionTicSet::Start() {
    const std::optional<TickRequest> request = m_storage.NextRequest();
    const bool hasRange = m_options.GetTicCount() == -1 && m_options.GetStartTime() >= 0; // which may hold no session yet
    if (!request && !hasRange) return false;
    if (m_options.GetRealTime()) {
        m_quote = m_manager.SubscribeQuote(m_base.c_str(), this, 0);
        if (!m_quote) return false;
    }
    return request ? Subscribe(*request) : GoOnSoon();
}

void SessionTicSet::Close() {
    m_state = State::Stopped;
    m_nextPump.Stop();
    m_gap.End();
    ReleaseSource();
    if (!m_quote) return;
    m_manager.UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
}

template <class Event, class... Arguments> void SessionTicSet::Tell(Event event, Arguments... arguments) {
    m_listeners.ForEach([&](ITicListener* listener) {
        if (!IsClosed()) (listener->*event)(this, arguments...);
    });
}

ITic* SessionTicSet::GetTic(int index) const {
    return index >= 0 && index < GetCount() ? const_cast<LiteTick*>(&GetTicks()[size_t(index)]) : nullptr; // ticks have no setters
}

void SessionTicSet::ShrinkToTime(int32_t time, bool) {
    IAutoLock lock(this);
    m_storage.ShrinkToTime(time);
    m_emptyRounds = 0;
}

void SessionTicSet::ShrinkToCount(uint32_t count, bool) {
    IAutoLock lock(this);
    if (count < GetTicks().size()) m_emptyRounds = 0;
    m_storage.ShrinkToCount(count);
}

// --- History ---

bool SessionTicSet::TakesRequests() const {
    return IsComplete() && !IsClosed() && m_emptyRounds < kMostEmptyRounds && !m_storage.IsAtEnd();
}

int SessionTicSet::RequestTicsBefore(int32_t endTime, int count) {
    IAutoLock lock(this);
    return TakesRequests() && m_storage.RequestTicksBack(endTime, count) && GoOnSoon();
}

int SessionTicSet::RequestTicsFrom(int32_t startTime) {
    IAutoLock lock(this);
    return TakesRequests() && m_storage.RequestRangeFrom(startTime) && GoOnSoon();
}

// A listener that asks for more while it is told of the completion need not wait for a pump.
int SessionTicSet::GoOnSoon() {
    m_state = State::Busy;
    m_error = 0;
    if (!m_goingOn) m_nextPump.Start();
    return 1;
}

bool SessionTicSet::Subscribe(const TickRequest& request) {
    TicSubscriptionOptions options = m_options;
    options.SetRealTime(0).SetEndTime(request.span.to - 1);
    if (request.count > 0)
        options.SetTicCount(request.count);
    else
        options.SetStartTime(request.span.from);
    ReleaseSource();
    m_source = m_manager.SubscribeTics(m_base.c_str(), this, &options);
    return m_source;
}

void SessionTicSet::ReleaseSource() {
    if (m_source) m_manager.UnsubscribeTics(std::exchange(m_source, nullptr), this);
}

void SessionTicSet::OnTicBackFillComplete(ITicSet*) {
    IAutoLock lock(this);
    if (m_state != State::Busy || !m_source) return;
    m_storage.BeginAnswer(*m_source);
    const int added = m_storage.AddHistory(*m_source);
    m_emptyRounds = added ? 0 : m_emptyRounds + 1;
    StartLive();
    if (added) Tell(&ITicListener::OnTicBackFill);
    GoOn();
}

void SessionTicSet::GoOn() {
    IAutoLock lock(this);
    m_goingOn = true;
    while (m_state == State::Busy) {
        if (m_source && m_storage.HasUnreadTicks() && m_storage.AddHistory(*m_source)) Tell(&ITicListener::OnTicBackFill);
        if (m_state != State::Busy) break;
        const std::optional<TickRequest> request = m_emptyRounds < kMostEmptyRounds ? m_storage.NextRequest() : std::nullopt;
        if (request && Subscribe(*request)) break;
        if (request) m_emptyRounds = kMostEmptyRounds; // nobody serves them any more
        StartLive();                                   // also when there was nothing to ask for
        m_state = State::Complete;
        Tell(&ITicListener::OnTicBackFillComplete);
    }
    m_goingOn = false;
}

void SessionTicSet::Fail(int code) {
    IAutoLock lock(this);
    if (IsClosed() || (m_state == State::Failed && code == m_error)) return; // quote and ticks fail alike
    m_state = State::Failed;
    m_error = code;
    ReleaseSource();
    Tell(&ITicListener::OnTicError, code);
}

// --- Live ticks ---

void SessionTicSet::StartLive() {
    if (m_quote && !std::exchange(m_live, true)) BeginGap(std::max(GetLastTime(), m_options.GetEndTime() - kClocksApart));
}

void SessionTicSet::BeginGap(int32_t from) {
    m_outage.Take();
    m_gapFrom = m_gap.IsOpen() ? std::min(m_gapFrom, from) : from;
    m_waiting.clear();
    m_gap.Begin(m_gapFrom);
    m_gap.OnQuote(*m_quote);
}

void SessionTicSet::OnQuoteUpdate(IQuote* quote) {
    IAutoLock lock(this);
    int32_t entitled = 0;
    if (!m_live || (quote->GetLong(IQuote::FIELD_ENTITLED, entitled) && !entitled)) return;
    if (m_outage.Take()) BeginGap(GetCount() ? GetLastTime() : m_gapFrom);
    m_gap.OnQuote(*quote);

    const std::optional<LiteTick> tick = LiteTick::FromQuote(*quote);
    if (tick && m_storage.Accepts(*tick) && tick->GetTime() > m_gapTo) m_waiting.push_back(*tick);
    if (m_gap.IsOpen()) return;
    AddLiveTicks(m_waiting); // more than one only when the gap could not be filled
    m_waiting.clear();
}

std::shared_ptr<CTicRequest> SessionTicSet::MakeGapRequest(int32_t heardFrom) {
    const std::string feedSymbol = TextOf(*m_quote, IQuote::FIELD_SYMBOL); // another one when a plug-in serves the base
    auto request = std::make_shared<CTicRequest>();
    request->Init(feedSymbol.empty() ? m_base.c_str() : feedSymbol.c_str(), m_gapFrom, heardFrom);
    request->m_filter = m_options.GetFilter();
    request->m_formT = m_options.GetFormT();
    request->m_tradesOnly = m_options.GetTradesOnly();
    request->m_quotesOnly = m_options.GetQuotesOnly();
    request->m_adjust = m_options.GetAdjust();
    m_gapTo = heardFrom;
    return request;
}

void SessionTicSet::OnGapFilled(const std::vector<CInternalTic>& tics) {
    IAutoLock lock(this);
    // Of the newest stored second some ticks or all are known.
    const int32_t newest = std::max(GetLastTime(), m_gapFrom);
    auto known = GetTicks().end() - std::ranges::lower_bound(GetTicks(), newest, {}, &LiteTick::GetTime);
    std::vector<LiteTick> ticks;
    for (const CInternalTic& tic : std::views::reverse(tics))
        if (tic.GetTime() >= newest && m_storage.Accepts(tic) && known-- <= 0) ticks.emplace_back(tic);
    for (const LiteTick& tick : std::exchange(m_waiting, {}))
        if (tick.GetTime() > m_gapTo) ticks.push_back(tick);
    AddLiveTicks(ticks);
}

void SessionTicSet::AddLiveTicks(const std::vector<LiteTick>& ticks) {
    for (LiteTick tick : ticks) {
        if (IsClosed()) return;
        m_storage.AddLiveTick(tick);
        Tell(&ITicListener::OnTicUpdate, &tick);
    }
}
