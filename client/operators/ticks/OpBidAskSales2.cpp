#include "client/operators/ticks/OpBidAskSales2.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/QuoteValues.h"
#include "client/operators/ServingManager.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/MarketTime.h"
#include "client/refdata/Property.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/Quillmod.h"

#include <cstdlib>
#include <utility>

static OperatorMakerFor<OpBidAskSales2> s_ticks(OP_BASALES, DataPath::DataManager);

// An export names its span in full: "&StartETime2=...&EndETime2=...".
bool OpBidAskSales2::Parse(const OpRequest& request) {
    OpRequest own = request;
    ETimeRange& range = own.TimeRange();
    if (const std::string from = GetPropertyText(request.GetParms(), "&StartETime2"); !from.empty()) {
        range.type = ETimeRange::ETRT_RANGE;
        range.eTimeA = uint32_t(std::strtoul(from.c_str(), nullptr, 10));
    }
    if (const std::string to = GetPropertyText(request.GetParms(), "&EndETime2"); !to.empty())
        range.eTimeZ = range.eTime0 = uint32_t(std::strtoul(to.c_str(), nullptr, 10));
    return TickOperator::Parse(own);
}

// Subscriptions

Quillmod* OpBidAskSales2::Manager() { return ServingManager(m_manager, m_set, m_older.set, m_quote); }

void OpBidAskSales2::ReleaseDataManager() {
    if (Quillmod* manager = Manager()) {
        ReleaseOlder();
        if (m_set) manager->UnsubscribeTics(std::exchange(m_set, nullptr), this);
        if (m_quote) manager->UnsubscribeQuote(std::exchange(m_quote, nullptr), this);
    }
    m_pending = false;
}

void OpBidAskSales2::RequestFrom(ETime from) {
    m_pending = true;
    TellHost(true);
    m_wantedFrom = m_requestedFrom = from;
    Quillmod* manager = Globals().m_pQuillmod;
    if (!manager || Globals().m_bClientClosing) return; // the timer tries again
    if (m_newestFrom == ETime()) m_newestFrom = from;
    if (!Manager()) return Open(*manager);
    m_wantedFrom = {};
    if (m_reader) return RequestOlder(MarketToUtc(from));
    m_begin = MarketToUtc(from);
    if (!m_set || !m_set->RequestTicsFrom(m_begin)) Refused();
}

void OpBidAskSales2::Open(Quillmod& manager) {
    m_manager = &manager;
    m_wantedFrom = {};
    m_reader.reset();
    m_olderTicks = 0;
    m_begin = MarketToUtc(m_newestFrom);
    const bool isLive = !IsHistoric();
    m_quote = manager.SubscribeQuote(DataManagerSymbol(m_request.GetSymbol()).c_str(), this, 1);
    if (m_quote) GetQuotePriceType(*m_quote, m_priceType);
    m_set = Subscribe(m_begin, isLive ? manager.GetServerTime() : MarketToUtc(m_request.GetTimeRange().eTimeZ), isLive, *this);
    if (!m_set) Refused();
}

ITicSet* OpBidAskSales2::Subscribe(int32_t from, int32_t to, bool live, ITicListener& listener) {
    const CGlobals& globals = Globals();
    ITicSubscriptionOptions* options = m_manager->CreateTicSubscriptionOptions();
    options->SetStartTime(from);
    options->SetEndTime(to);
    options->SetRealTime(live && globals.m_bTicSet_EnableRealTime);
    options->SetFilter(globals.m_bTicSet_EnableFilter);
    options->SetFormT(globals.m_bTicSet_EnableFormT);
    // Quotes come even when the filter drops them: only by them is it known which trades hit the bid or the ask.
    ITicSet* set = m_manager->SubscribeTics(DataManagerSymbol(m_request.GetSymbol()).c_str(), &listener, options);
    m_manager->DestroyTicSubscriptionOptions(options);
    return set;
}

void OpBidAskSales2::RequestOlder(int32_t from) {
    ReleaseOlder();
    m_older.answered = false;
    m_older.set = Subscribe(from, m_begin - 1, false, m_older);
    if (!m_older.set) return Refused();
    if (m_older.answered) TakeOlder(); // inside its subscription
}

void OpBidAskSales2::ReleaseOlder() {
    if (m_older.set) m_manager->UnsubscribeTics(std::exchange(m_older.set, nullptr), &m_older);
}

void OpBidAskSales2::OlderTics::OnTicBackFillComplete(ITicSet*) {
    answered = true;
    if (set && owner.Manager()) owner.TakeOlder();
}

void OpBidAskSales2::TakeOlder() {
    TicReader reader(PriceType());
    const std::vector<ETrade> ticks = Read(*m_older.set, reader);
    ReleaseOlder();
    m_begin = MarketToUtc(m_requestedFrom);
    m_olderTicks += ticks.size();
    m_pending = false; // while the sets are told
    Prepend(ticks);
    EndRequest();
    if (!m_pending) TellHost(false);
}

void OpBidAskSales2::Refused() {
    m_pending = false;
    TellHost(false);
}

void OpBidAskSales2::TellHost(bool begun) {
    if (std::exchange(m_begun, begun) != begun) m_session.PostItem(begun ? kItemTicksBegun : kItemTicksComplete, 0);
}

void OpBidAskSales2::OnTimer(uint32_t clock) {
    if (std::exchange(m_isOutdated, false) && Manager()) {
        ReleaseDataManager();
        m_extremes.clear();
        m_pending = true;
        Open(*m_manager);
    }
    if (m_wantedFrom != ETime()) RequestFrom(m_wantedFrom);
    if (std::exchange(m_corrected, false) && m_reader) Load();
    TickOperator::OnTimer(clock);
}

// Ticks

uint8_t OpBidAskSales2::PriceType() const { return m_priceType == kPriceUndefined ? uint8_t(kPriceDecimal4) : m_priceType; }

static uint64_t TimeAndPrice(const ITic& tic) {
    return uint64_t(uint32_t(tic.GetTime())) << 32 | uint32_t(DoubleToPrice(tic.GetPrice(), kPriceDecimal4));
}

void OpBidAskSales2::AddTic(const ITic& tic, TicReader& reader, std::vector<ETrade>& out) {
    m_buffer.clear();
    reader.Read(tic, m_buffer);
    const auto extreme = m_extremes.find(TimeAndPrice(tic));
    for (ETrade& tick : m_buffer) {
        if (extreme != m_extremes.end() && (tick.wFlags & kTradeLast)) tick.wFlags |= extreme->second;
        if (Accepts(tick)) out.push_back(tick);
    }
}

// Only while a trade is new does the quote tell whether it was the day's highest or lowest. The set may be read anew later.
void OpBidAskSales2::MarkExtreme(const ITic& tic) {
    if (!m_quote || tic.IsQuote() || tic.IsFormT()) return;
    const auto units = [this](double price) { return DoubleToPrice(price, PriceType()); };
    const int32_t price = units(tic.GetPrice());
    double high = 0, low = 0; // the quote may hear of this trade only afterwards
    const bool isHigh = m_quote->GetDouble(IQuote::FIELD_HIGH, high) && high != 0 && units(high) <= price;
    const bool isLow = m_quote->GetDouble(IQuote::FIELD_LOW, low) && units(low) >= price;
    if (isHigh || isLow) m_extremes[TimeAndPrice(tic)] = uint16_t((isHigh ? kTradeHigh : 0) | (isLow ? kTradeLow : 0));
}

// The trades before that are compared with those of their day until then. Of the day in which the ticks begin the first ones are missing.
void OpBidAskSales2::MarkEarlierExtremes() {
    OpRequest request = m_request;
    EInterval interval = request.GetInterval();
    interval.ySessionMap = 1;
    if (interval.wSessionID == 0) interval.wSessionID = m_session.GetSessionInfoID(m_symbol);
    request.SetInterval(interval);
    Hours hours;
    if (!hours.Init(request)) return;

    const ETime begin = UtcToMarket(m_begin);
    ETime day;
    double high = 0, low = 0;
    const IAutoLock lock(m_set);
    for (int i = 0, count = m_set->GetCount(); i < count; ++i) {
        const ITic& tic = *m_set->GetTic(i);
        if (tic.IsQuote() || tic.IsFormT() || tic.GetCIDType() & CID::kDelete) continue;
        if (!hours.Contains(UtcToMarket(tic.GetTime())) || hours.GetOpen() < begin) continue;
        const double price = tic.GetPrice();
        if (day != hours.GetOpen()) high = low = price;
        day = hours.GetOpen();
        const int flags = (price >= high ? kTradeHigh : 0) | (price <= low ? kTradeLow : 0);
        if (flags) m_extremes[TimeAndPrice(tic)] |= uint16_t(flags);
        high = std::max(high, price);
        low = std::min(low, price);
    }
}

std::vector<ETrade> OpBidAskSales2::Read(ITicSet& set, TicReader& reader) {
    std::vector<ETrade> ticks;
    const IAutoLock lock(&set);
    for (int i = 0, count = set.GetCount(); i < count; ++i) AddTic(*set.GetTic(i), reader, ticks);
    return ticks;
}

// Corrections move the ticks of a set, so they are read anew.
void OpBidAskSales2::Load() {
    if (!Manager() || !m_set) return;
    MarkEarlierExtremes();
    m_reader = std::make_unique<TicReader>(PriceType());
    Replace(m_olderTicks, Read(*m_set, *m_reader));
}

void OpBidAskSales2::OnTicBackFillComplete(ITicSet* set) {
    if (!m_set) m_set = set; // it may tell so inside its subscription; later it may be one within ours
    m_corrected = false;
    const int32_t from = MarketToUtc(m_requestedFrom);
    const bool wasRequested = m_pending && !m_reader, lacksOlder = from < m_begin; // these have been here before
    if (wasRequested) m_pending = lacksOlder;                                      // while the sets are told
    Load();
    if (!wasRequested) return;
    if (lacksOlder) return RequestOlder(from);
    EndRequest();
    if (!m_pending) TellHost(false);
}

void OpBidAskSales2::OnTicError(ITicSet*, int code) {
    if (code == kErrorNoAnswer) m_wantedFrom = m_requestedFrom; // the timer tries again
    Refused();
    NotifyReset(true);
}

void OpBidAskSales2::OnTicUpdate(ITicSet*, ITic* tic) {
    MarkExtreme(*tic);
    if (!m_reader) return; // comes with the rest
    std::vector<ETrade> ticks;
    AddTic(*tic, *m_reader, ticks);
    for (const ETrade& tick : ticks) Append(tick);
}

void OpBidAskSales2::OnQuoteUpdate(IQuote* quote) {
    uint8_t type = 0;
    if (!GetQuotePriceType(*quote, type) || type == m_priceType) return;
    m_priceType = type;
    m_isOutdated |= m_olderTicks > 0;
    m_corrected = true;
}
