#include "client/operators/depth/OpRegionals.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/operators/CustomPriceTypeOperator.h"
#include "client/operators/QuoteValues.h"
#include "client/operators/SessionServices.h"
#include "client/refdata/MarketTime.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "quillmod/include/Quillmod.h"

#include <cmath>
#include <utility>

using namespace LevelII;

static OperatorMakerFor<OpRegionals> s_regionals(OP_REGIONALS);

namespace {

constexpr uint32_t kPauseMs = 500; // between notices

constexpr struct {
    IQuote::EFIELD price, size, time, exchange;
} kQuoteFields[] = {{IQuote::FIELD_ASK, IQuote::FIELD_ASK_SIZE, IQuote::FIELD_ASK_TIME, IQuote::FIELD_ASK_EXCHANGE},
                    {IQuote::FIELD_BID, IQuote::FIELD_BID_SIZE, IQuote::FIELD_BID_TIME, IQuote::FIELD_BID_EXCHANGE}};

int8_t Direction(double before, double now) { return int8_t(before ? (now > before) - (now < before) : 0); }

// The finest that holds the price in 32 bits.
uint8_t PriceTypeFor(double price) {
    for (const uint8_t type : {kPriceDecimal4, kPriceDecimal2})
        if (std::abs(PriceToUnits(price, type)) <= INT32_MAX) return type;
    return kPriceWhole;
}

} // namespace

// Subscriptions

// After another logon the old manager has taken its quotes along.
bool OpRegionals::IsServed() const { return m_manager && m_manager == Globals().m_pQuillmod; }

bool OpRegionals::Start() {
    if (IsServed())
        ReplayBook();
    else if (m_symbol)
        OnSymbolNotif(nullptr, m_symbol, 0);
    return true;
}

bool OpRegionals::OnSymbolNotif(const char*, SymbolHandle symbol, uint8_t) {
    const DispatchGuard guard(*this);
    m_symbol = symbol;
    m_notFound = !symbol;
    RequestChain();
    NotifySets(kState, 0, 0, 0);
    return true;
}

void OpRegionals::OnTimer(uint32_t clock) {
    RequestChain();
    ExpireOnTimer(*this, m_deleteTimer, clock);
}

void OpRegionals::RequestChain() {
    std::string expression;
    if (IsServed() || !Globals().m_pQuillmod || Globals().m_bClientClosing || !m_symbol
        || !m_session.GetSymbolExpr(m_symbol, expression, false))
        return;
    const bool hadRows = !m_rows.empty();
    ReleaseDataManager();
    m_manager = Globals().m_pQuillmod;
    m_chain = m_manager->RequestOptionChain(DataManagerSymbol(expression.c_str()).c_str(), kChainRegional, this, 0);
    if (hadRows) NotifySets(kBook, 0, 0, 0);
}

void OpRegionals::ReleaseDataManager() {
    StopTimer();
    if (IsServed()) {
        for (const Row& row : m_rows) m_manager->UnsubscribeQuote(row.quote, this);
        if (m_chain) m_manager->ReleaseOptionChain(m_chain, this);
    }
    m_manager = nullptr;
    m_chain = nullptr;
    m_isComplete = false;
    m_rows.clear();
    for (std::vector<size_t>& listed : m_listed) listed.clear();
}

void OpRegionals::OnChainItem(IChain*, IChainItem* item) {
    IQuote* quote = m_manager->SubscribeQuote(item->GetSymbol(), this, 1);
    if (!quote || std::ranges::count(m_rows, quote, &Row::quote)) return;
    m_rows.push_back({quote, {}});
    OnQuoteUpdate(quote); // one that others follow already has its prices
}

bool OpRegionals::IsRequestPending() const {
    return !m_isComplete || std::ranges::any_of(m_rows, [](const Row& row) { return !row.quote->GetBool(IQuote::FIELD_FULL_SET); });
}

// Changes

void OpRegionals::ReadHalf(const IQuote& quote, int side, Half& half) {
    const auto& fields = kQuoteFields[side];
    const Half before = half;
    if (char text[16] = ""; quote.GetString(fields.exchange, text, sizeof text)) {
        half.exchange = uint32_t(std::ranges::find(m_exchanges, text) - m_exchanges.begin());
        if (half.exchange == m_exchanges.size()) m_exchanges.emplace_back(text);
    }
    double price = 0;
    if (!quote.GetDouble(fields.price, price)) price = 0;
    half.priceType = PriceTypeFor(price);
    half.price = DoubleToPrice(price, half.priceType);
    if (!quote.GetLong(fields.size, half.size)) half.size = 0;
    if (!quote.GetLong(fields.time, half.utc) && !quote.GetLong(IQuote::FIELD_SECOND_TIME, half.utc)) half.utc = 0;
    // A trade updates the quote too, and leaves both halves as they are.
    if (half.Value() == before.Value() && half.size == before.size && half.utc == before.utc && half.exchange == before.exchange) return;
    half.priceDirection = Direction(before.Value(), half.Value());
    half.sizeDirection = Direction(before.size, half.size);
    half.untold |= half.IsValid() || before.IsValid();
}

void OpRegionals::ListValidHalves(int side) {
    m_listed[side].clear();
    for (size_t i = 0; i < m_rows.size(); ++i)
        if (m_rows[i].halves[side].IsValid()) m_listed[side].push_back(i);
}

void OpRegionals::OnQuoteUpdate(IQuote* quote) {
    const auto row = std::ranges::find(m_rows, quote, &Row::quote);
    if (row == m_rows.end()) return;
    bool appeared = false, untold = false;
    for (const int side : {kBid, kAsk}) {
        Half& half = row->halves[side];
        const bool wasValid = half.IsValid();
        ReadHalf(*quote, side, half);
        if (half.IsValid() != wasValid) ListValidHalves(side);
        appeared |= half.IsValid() && !wasValid;
        untold |= half.untold;
    }
    if (!untold) return;
    const uint32_t passed = GetTickCount() - m_toldTick;
    if (appeared || passed >= kPauseMs) return TellChanges();
    if (!m_timer) m_timer = SetThreadTimer(kPauseMs - passed, [this] { TellChanges(); });
}

void OpRegionals::TellChanges() {
    const DispatchGuard guard(*this);
    StopTimer();
    m_toldTick = GetTickCount();
    for (size_t i = 0; i < m_rows.size(); ++i) {
        for (const int side : {kBid, kAsk}) {
            if (i >= m_rows.size() || !std::exchange(m_rows[i].halves[side].untold, false)) continue; // a set may have ended all rows
            const auto listed = std::ranges::find(m_listed[side], i);
            NotifySets(kRow, side, listed == m_listed[side].end() ? -1 : int32_t(listed - m_listed[side].begin()), 0);
        }
    }
}

void OpRegionals::StopTimer() {
    if (m_timer) KillThreadTimer(std::exchange(m_timer, 0));
}

// Reading

const OpRegionals::Half* OpRegionals::FindHalf(int side, int32_t row) const {
    return row >= 0 && row < GetCount(side) ? &m_rows[m_listed[side != 0][size_t(row)]].halves[side != 0] : nullptr;
}

bool OpRegionals::GetRecDWord(int side, int32_t row, int16_t field, uint32_t* out) const {
    const Half* half = FindHalf(side, row);
    if (!half) return false;
    switch (field) {
    case kTime: *out = UtcToMarket(half->utc).GetValue(); break;
    case kPrice: *out = uint32_t(half->price); break;
    case kSize: *out = uint32_t(half->size); break;
    case kId: *out = half->exchange; break;
    case kPriceType: *out = half->priceType; break;
    case kIndicator: *out = 0; break;
    case kSizeDirection: *out = uint32_t(half->sizeDirection); break;
    case kPriceDirection: *out = uint32_t(half->priceDirection); break;
    default: return false;
    }
    return true;
}

std::optional<std::string> OpRegionals::GetRecString(int side, int32_t row, int16_t field) const {
    const Half* half = FindHalf(side, row);
    if (!half) return std::nullopt;
    switch (field) {
    case kTime: return TimeText(UtcToMarket(half->utc), half->utc % kSecondsPerMinute);
    case kPrice: return PriceToText(half->price, half->priceType);
    case kSize: return PriceToText(half->size, kPriceCommas);
    case kId: return m_exchanges[half->exchange];
    case kIndicator: return "";
    default: return std::nullopt;
    }
}

std::string OpRegionals::GetTitle() const { return SymbolTitle() + (m_symbol ? " - Regionals" : ""); }
