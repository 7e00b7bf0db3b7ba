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

Quillmod* OpBidAskSales2::Manager() { return ServingManager(m_manager, m_set, m_quote); }

void OpBidAskSales2::ReleaseDataManager() {
    if (Quillmod* manager = Manager()) {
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
    if (!Manager()) return Open(*manager, from);
    m_wantedFrom = {};
    if (!m_set || !m_set->RequestTicsFrom(MarketToUtc(from))) Refused();
}

void OpBidAskSales2::Open(Quillmod& manager, ETime from) {
    const CGlobals& globals = Globals();
    const bool isLive = !IsHistoric();
    m_manager = &manager;
    m_wantedFrom = {};
    const std::string symbol = DataManagerSymbol(m_request.GetSymbol());
    m_quote = manager.SubscribeQuote(symbol.c_str(), this, 1);
    ITicSubscriptionOptions* options = manager.CreateTicSubscriptionOptions();
    options->SetStartTime(MarketToUtc(from));
    options->SetEndTime(isLive ? manager.GetServerTime() : MarketToUtc(m_request.GetTimeRange().eTimeZ));
    options->SetRealTime(isLive && globals.m_bTicSet_EnableRealTime);
    options->SetFilter(globals.m_bTicSet_EnableFilter);
    options->SetFormT(globals.m_bTicSet_EnableFormT);
    // Quotes come even when the filter drops them: only by them is it known which trades hit the bid or the ask.
    m_set = manager.SubscribeTics(symbol.c_str(), this, options);
    manager.DestroyTicSubscriptionOptions(options);
    if (!m_set) Refused();
}

void OpBidAskSales2::Refused() {
    m_pending = false;
    TellHost(false);
}

void OpBidAskSales2::TellHost(bool begun) {
    if (std::exchange(m_begun, begun) != begun) m_session.PostItem(begun ? kItemTicksBegun : kItemTicksComplete, 0);
}

void OpBidAskSales2::OnTimer(uint32_t clock) {
    if (std::exchange(m_isOtherContract, false) && Manager()) {
        ReleaseDataManager();
        m_extremes.clear();
        m_reader.reset();
        m_pending = true;
        Open(*m_manager, m_requestedFrom);
    }
    if (m_wantedFrom != ETime()) RequestFrom(m_wantedFrom);
    if (std::exchange(m_corrected, false)) Load();
    TickOperator::OnTimer(clock);
}

// Ticks

uint8_t OpBidAskSales2::PriceType() const { return m_priceType == kPriceUndefined ? uint8_t(kPriceDecimal4) : m_priceType; }

static uint64_t TimeAndPrice(const ITic& tic) {
    return uint64_t(uint32_t(tic.GetTime())) << 32 | uint32_t(DoubleToPrice(tic.GetPrice(), kPriceDecimal4));
}

void OpBidAskSales2::AddTic(const ITic& tic, std::vector<ETrade>& out) {
    m_buffer.clear();
    m_reader->Read(tic, m_buffer);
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

// Corrections and requests move the ticks of a set, so they are read anew.
void OpBidAskSales2::Load() {
    if (!Manager() || !m_set) return;
    std::vector<ETrade> ticks;
    {
        const IAutoLock lock(m_set);
        m_reader = std::make_unique<TicReader>(PriceType());
        for (int i = 0, count = m_set->GetCount(); i < count; ++i) AddTic(*m_set->GetTic(i), ticks);
    }
    Replace(0, ticks);
}

void OpBidAskSales2::OnTicBackFillComplete(ITicSet* set) {
    if (!m_set) m_set = set; // it may tell so inside its subscription; later it may be one within ours
    m_corrected = false;
    const bool wasRequested = m_pending;
    m_pending = false; // while the sets are told
    Load();
    if (!wasRequested) return;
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
    if (m_pending || !m_reader) return; // comes with the rest
    std::vector<ETrade> ticks;
    AddTic(*tic, ticks);
    for (const ETrade& tick : ticks) Append(tick);
}

void OpBidAskSales2::OnQuoteUpdate(IQuote* quote) {
    uint8_t type = 0;
    if (!GetQuotePriceType(*quote, type) || type == m_priceType) return;
    m_priceType = type;
    m_corrected = m_reader != nullptr;
}
