// How a quote takes a record in, and whom it tells.
#include "platform/core/include/Clock.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/CIDEvent.h"
#include "quillmod/quotes/FeedPrice.h"
#include "quillmod/quotes/InternalQuote.h"
#include "quillmod/quotes/QuoteMgr.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <cmath>
#include <utility>

using Field = IQuote::EFIELD;

enum MarketStatus { kKeepFormT = 1, kKeepBid = 2, kKeepAsk = 4, kNewDay = 1 << 15, kClearQuotes = 1 << 16 };
enum ClearRequest { kClearTrade = 1, kClearBidAndAsk = 2 };

static constexpr Field kDayFields[] = {
    IQuote::FIELD_LAST,       IQuote::FIELD_LAST_SIZE,       IQuote::FIELD_TRADE,      IQuote::FIELD_TRADE_SIZE,
    IQuote::FIELD_HIGH,       IQuote::FIELD_HIGH_TIME,       IQuote::FIELD_LOW,        IQuote::FIELD_LOW_TIME,
    IQuote::FIELD_OPEN,       IQuote::FIELD_OPEN_TIME,       IQuote::FIELD_PRICE_43,   IQuote::FIELD_PRICE_23,
    IQuote::FIELD_CLOSE,      IQuote::FIELD_CLOSE_TIME,      IQuote::FIELD_PRICE_42,   IQuote::FIELD_PRICE_41,
    IQuote::FIELD_SETTLEMENT, IQuote::FIELD_SETTLEMENT_TIME, IQuote::FIELD_NET_CHANGE, IQuote::FIELD_CHANGE_SINCE_OPEN,
    IQuote::FIELD_HAS_LAST,
};
static constexpr Field kFormTFields[] = {IQuote::FIELD_FORMT_TRADE, IQuote::FIELD_FORMT_SIZE, IQuote::FIELD_FORMT_TIME};
static constexpr Field kAskFields[] = {
    IQuote::FIELD_ASK,
    IQuote::FIELD_ASK_SIZE,
    IQuote::FIELD_ASK_TIME,
    IQuote::FIELD_FURTHER_ASK_1,
    IQuote::FIELD_FURTHER_ASK_2,
    IQuote::FIELD_FURTHER_ASK_3,
    IQuote::FIELD_FURTHER_ASK_1_TIME,
    IQuote::FIELD_FURTHER_ASK_2_TIME,
    IQuote::FIELD_FURTHER_ASK_3_TIME,
};
static constexpr Field kBidFields[] = {
    IQuote::FIELD_BID,
    IQuote::FIELD_BID_SIZE,
    IQuote::FIELD_BID_TIME,
    IQuote::FIELD_FURTHER_BID_1,
    IQuote::FIELD_FURTHER_BID_2,
    IQuote::FIELD_FURTHER_BID_3,
    IQuote::FIELD_FURTHER_BID_1_TIME,
    IQuote::FIELD_FURTHER_BID_2_TIME,
    IQuote::FIELD_FURTHER_BID_3_TIME,
};
static constexpr Field kClosingFields[] = {IQuote::FIELD_CLOSE, IQuote::FIELD_PRICE_42, IQuote::FIELD_PRICE_41, IQuote::FIELD_CLOSE_TIME};
static constexpr Field kRequestedTradeFields[] = {
    IQuote::FIELD_LAST,       IQuote::FIELD_LAST_SIZE,  IQuote::FIELD_TRADE,     IQuote::FIELD_TRADE_SIZE,
    IQuote::FIELD_TRADE_TIME, IQuote::FIELD_TRADE_CODE, IQuote::FIELD_LAST_CODE,
};
static constexpr Field kRequestedQuoteFields[] = {
    IQuote::FIELD_ASK, IQuote::FIELD_ASK_SIZE, IQuote::FIELD_ASK_TIME, IQuote::FIELD_ASK_EXCHANGE, IQuote::FIELD_ASK_CODE,
    IQuote::FIELD_BID, IQuote::FIELD_BID_SIZE, IQuote::FIELD_BID_TIME, IQuote::FIELD_BID_EXCHANGE, IQuote::FIELD_BID_CODE,
};

QuoteDeleteListenerBase::QuoteDeleteListenerBase(CInternalQuote* quote) : m_registeredQuote(quote) {
    if (!quote) return;
    IAutoLock lock(quote);
    quote->m_deleteListeners.push_back(this);
}

QuoteDeleteListenerBase::~QuoteDeleteListenerBase() {
    if (!m_registeredQuote) return;
    IAutoLock lock(m_registeredQuote);
    std::erase(m_registeredQuote->m_deleteListeners, this);
}

CInternalQuote::~CInternalQuote() {
    for (QuoteDeleteListenerBase* listener : m_deleteListeners) {
        listener->OnQuoteDeleted(this);
        listener->m_registeredQuote = nullptr;
    }
}

int CInternalQuote::ApplyUpdate(UpdateKind kind, FieldStore& incoming) {
    IAutoLock lock(this);
    if (kind == UpdateKind::Correction) {
        ApplyCorrection(incoming);
        return 1;
    }
    m_error = 0;
    m_changed.clear();
    m_cleared.clear();
    if (IsOfOtherContract(incoming)) ForgetContract();
    ApplyStatusRules(incoming);
    ComputeCurrentValues(incoming);
    ApplyClearRequest(incoming);
    FollowBaseCode(incoming);
    if (kind == UpdateKind::Full) ForgetLastTime(incoming);
    m_fields.MergeFrom(incoming, m_changed);
    if (kind == UpdateKind::Trade) ProcessTrade();
    std::erase_if(m_cleared, [this](Field field) { return m_fields.HasValue(field); });
    if (!m_cleared.empty()) {
        std::sort(m_cleared.begin(), m_cleared.end());
        m_changed.push_back(FIELD_FIELDS_CLEARED);
    }
    m_changed.push_back(FIELD_NONE);
    m_cleared.push_back(FIELD_NONE);
    if (kind == UpdateKind::Full) {
        TakeIdentity();
        ComputeChanges(nullptr);
        m_fields.SetInt(FIELD_FULL_SET, 1);
    }
    if (!m_entitlementChecked) CheckEntitlement();
    NotifyListeners();
    return 1;
}

// "ES 1!" rolls, a year later "IBM AT" is another option, and a contract that has ended has no prices left. Only contracts tell their end.
bool CInternalQuote::IsOfOtherContract(const FieldStore& incoming) const {
    if (incoming.IntOf(FIELD_EXPIRATION_STATE) < 0 && m_fields.IntOf(FIELD_EXPIRATION_STATE) >= 0) return true;
    const int32_t expiry = m_fields.IntOf(FIELD_EXPIRATION_DATE), newExpiry = incoming.IntOf(FIELD_EXPIRATION_DATE);
    if (!expiry) return false;
    double strike = 0, newStrike = 0; // a split of its stock changes an option's
    if (m_fields.GetDoubleValue(FIELD_STRIKE, strike) && incoming.GetDoubleValue(FIELD_STRIKE, newStrike) && newStrike != strike)
        return true;
    if (newExpiry) return newExpiry != expiry;
    const std::string_view symbol = incoming.TextOf(FIELD_SYMBOL);
    return !symbol.empty() && symbol != m_fields.TextOf(FIELD_SYMBOL);
}

void CInternalQuote::ForgetContract() {
    std::vector<Field> known;
    m_fields.ForEachSlot([&](int slot) { known.push_back(FieldOfSlot(slot)); });
    std::erase(known, FIELD_ENTITLED);
    ClearFields(known, nullptr);
}

// Behind a night asleep it is yesterday's, and an image tells that of its last price only as the current trade's.
void CInternalQuote::ForgetLastTime(const FieldStore& incoming) {
    static constexpr Field kLastTime[] = {FIELD_LAST_TIME};
    const bool isImage = incoming.HasValue(FIELD_LAST) && incoming.HasValue(FIELD_TRADE_TIME) && !incoming.HasValue(FIELD_LAST_TIME);
    if (isImage) ClearFields(kLastTime, nullptr);
}

int CInternalQuote::LoadValues(const FieldStore& incoming) {
    m_changed.clear();
    FollowBaseCode(incoming);
    m_fields.MergeFrom(incoming, m_changed);
    m_changed.push_back(FIELD_NONE);
    TakeIdentity();
    ComputeChanges(nullptr);
    m_fields.SetInt(FIELD_FULL_SET, 1);
    return 1;
}

// Corrections change the past, so they pass through and leave the values alone.
void CInternalQuote::ApplyCorrection(FieldStore& incoming) {
    int32_t beacon;
    if (GetBool(FIELD_QUOTE_ONLY) && incoming.IntOf(FIELD_CID_TYPE) & CID::kInsert && incoming.GetInt(FIELD_BEACON_TIME, beacon))
        for (const Field time : {FIELD_BID_TIME, FIELD_ASK_TIME})
            if (incoming.HasValue(time)) incoming.SetInt(time, beacon);
    CIDEvent event(incoming);
    RunPass(nullptr, [&](Listener& entry) { entry.listener->OnQuoteCID(this, &event); });
    m_manager.NotifyGlobalQuoteListeners(this);
}

void CInternalQuote::ClearFields(std::span<const EFIELD> fields, FieldStore* incoming) {
    for (const Field field : fields) {
        if (m_fields.ClearValue(field)) m_cleared.push_back(field);
        if (incoming) incoming->ClearValue(field);
    }
}

void CInternalQuote::ApplyStatusRules(FieldStore& incoming) {
    const char category = char(incoming.IntOf(FIELD_CATEGORY));
    const bool stock = category == 'B';
    if (m_manager.GetIntSettingOrZero(kSettingNewDayRules)) {
        const int32_t market = incoming.IntOf(FIELD_MARKET_STATUS);
        const auto keeps = [&](MarketStatus flag, IntSetting setting) {
            return stock && market & flag && m_manager.GetIntSettingOrZero(setting);
        };
        if (market & kNewDay) ApplyNewDay(incoming, category, keeps(kKeepFormT, kSettingKeepFormT));
        if (market & kClearQuotes) {
            if (!keeps(kKeepAsk, kSettingKeepAsk)) ClearFields(kAskFields, &incoming);
            if (!keeps(kKeepBid, kSettingKeepBid)) ClearFields(kBidFields, &incoming);
        }
    }
    if (m_manager.GetIntSettingOrZero(kSettingClearCloseInSession) && incoming.IntOf(FIELD_STATUS) & kSessionOpen)
        ClearFields(kClosingFields, &incoming);
}

// The old day's last price or settlement becomes the previous close.
void CInternalQuote::ApplyNewDay(FieldStore& incoming, char category, bool keepFormT) {
    const auto close = [&](Field price, Field time) {
        if (!incoming.CopyField(price, FIELD_PREVIOUS_CLOSE)) return false;
        if (!incoming.CopyField(time, FIELD_PREVIOUS_CLOSE_TIME)) incoming.SetInt(FIELD_PREVIOUS_CLOSE_TIME, 0);
        return true;
    };
    if (incoming.IntOf(FIELD_STATUS) & kSettlementPresent) {
        if (!close(FIELD_SETTLEMENT, FIELD_SETTLEMENT_TIME)) close(FIELD_LAST, FIELD_LAST_TIME);
        if (incoming.HasValue(FIELD_HAS_SETTLEMENT)) incoming.SetInt(FIELD_HAS_SETTLEMENT, 0);
    } else if (category == 'A' || category == 'B' || category == 'G' || category == 'J') {
        close(FIELD_LAST, FIELD_LAST_TIME);
    }
    ClearFields(kDayFields, &incoming);
    if (category == 'B' && !keepFormT) ClearFields(kFormTFields, &incoming);
}

void CInternalQuote::ApplyClearRequest(const FieldStore& incoming) {
    const int32_t request = incoming.IntOf(FIELD_CLEAR_REQUEST);
    if (request & kClearTrade) ClearFields(kRequestedTradeFields, nullptr);
    if (request & kClearBidAndAsk) ClearFields(kRequestedQuoteFields, nullptr);
}

void CInternalQuote::ComputeCurrentValues(FieldStore& incoming) const {
    // Both are no price fields, whose integers the base code explains to readers, so they hold the price itself.
    char code = m_baseCode;
    incoming.GetChar(FIELD_BASE_CODE, code);
    const auto price = [&](Field field) {
        double value = 0;
        int32_t units;
        if (incoming.GetInt(field, units)) return FeedPrice(units, code);
        incoming.GetDoubleValue(field, value);
        return value;
    };
    const int32_t bidTime = incoming.IntOf(FIELD_BID_TIME), askTime = incoming.IntOf(FIELD_ASK_TIME);
    double current = 0;
    if (std::max(bidTime, askTime) > incoming.IntOf(FIELD_LAST_TIME)) current = price(askTime > bidTime ? FIELD_ASK : FIELD_BID);
    if (current == 0 && incoming.HasValue(FIELD_LAST_TIME)) current = price(FIELD_LAST);
    if (current != 0) incoming.SetDouble(FIELD_CURRENT_PRICE, current);
    if (IsCurrentSettlement(incoming)) incoming.SetDouble(FIELD_CURRENT_SETTLEMENT, price(FIELD_SETTLEMENT));
}

bool CInternalQuote::IsCurrentSettlement(const FieldStore& incoming) const {
    const char category = char(incoming.IntOf(FIELD_CATEGORY));
    if ((category != 'H' && category != 'I') || !incoming.HasValue(FIELD_SETTLEMENT)) return false;
    int32_t time, tradingDay;
    if (!incoming.GetInt(FIELD_SETTLEMENT_TIME, time)) return incoming.IntOf(FIELD_STATUS) & kSettlementPresent;
    if (!incoming.GetInt(FIELD_TRADING_DAY, tradingDay)) return false;
    const std::string_view symbol = incoming.TextOf(FIELD_SYMBOL);
    CSOLSymbolDefaultCollection& tables = SymbolDefaults();
    const int offset = tables.GetExchangeOffset(tables.GetTimeZoneName(symbol.empty() ? std::string_view(m_key) : symbol));
    std::tm day;
    return UtcTime(int64_t(time) + offset * 60, day) && day.tm_mday == tradingDay % 100;
}

// The current trade is the latest one, regular or not.
void CInternalQuote::ProcessTrade() {
    static constexpr struct {
        Field regular, formT, current;
    } kTradeFields[] = {
        {FIELD_LAST, FIELD_FORMT_TRADE, FIELD_TRADE},          {FIELD_LAST, FIELD_FORMT_TRADE, FIELD_EXTENDED_LAST},
        {FIELD_LAST_SIZE, FIELD_FORMT_SIZE, FIELD_TRADE_SIZE}, {FIELD_LAST_EXCHANGE, FIELD_FORMT_EXCHANGE, FIELD_TRADE_EXCHANGE},
        {FIELD_LAST_TIME, FIELD_FORMT_TIME, FIELD_TRADE_TIME}, {FIELD_LAST_CODE, FIELD_FORMT_CODE, FIELD_TRADE_CODE},
    };
    const bool formT = m_fields.IntOf(FIELD_FORMT);
    // An image tells the time of its last price only as that of the current trade, which is about to become another.
    if (formT && m_fields.HasValue(FIELD_FORMT_TIME) && !m_fields.HasValue(FIELD_LAST_TIME))
        m_fields.CopyField(FIELD_TRADE_TIME, FIELD_LAST_TIME);
    m_fields.ClearValue(FIELD_TRADE_CODE); // never the one of an older trade
    for (const auto& row : kTradeFields)
        if (m_fields.CopyField(formT ? row.formT : row.regular, row.current)) m_changed.push_back(row.current);
    ComputeChanges(&m_changed);
}

void CInternalQuote::ComputeChanges(FieldList* changed) {
    const auto store = [&](Field field, double value) {
        m_fields.SetDouble(field, value);
        if (changed) changed->push_back(field);
    };
    const auto percent = [](double change, double of) { return change / std::fabs(of) * 100; }; // a spread may lie below zero
    double last, previous, open;
    if (!GetDouble(FIELD_LAST, last)) return;
    if (GetDouble(FIELD_PREVIOUS_CLOSE, previous) && previous != 0) store(FIELD_PERCENT_CHANGE, percent(last - previous, previous));
    if (!GetDouble(FIELD_OPEN, open)) return;
    store(FIELD_CHANGE_SINCE_OPEN, last - open);
    if (open != 0) store(FIELD_PERCENT_SINCE_OPEN, percent(last - open, open));
}

// A trade at a finer price may change the unit in which whole prices are told. Those from before keep their value. Where a trade comes
// before the first full record, only it tells the unit.
void CInternalQuote::FollowBaseCode(const FieldStore& incoming) {
    char code;
    if (!incoming.GetChar(FIELD_BASE_CODE, code) || code == m_baseCode) return;
    for (int32_t field = FIELD_TRADE; m_baseCode && IsPriceField(field); ++field)
        if (int32_t units; m_fields.GetInt(field, units)) m_fields.SetDouble(field, FeedPrice(units, m_baseCode));
    m_baseCode = code;
}

void CInternalQuote::TakeIdentity() {
    constexpr size_t kLongestExchange = 126;
    GetChar(FIELD_BASE_CODE, m_baseCode);
    GetChar(FIELD_CATEGORY, m_category);
    m_exchange = m_fields.TextOf(FIELD_EXCHANGE).substr(0, kLongestExchange);
}

// Users with end-of-day entitlements see only those exchanges live whose delay code names their number.
void CInternalQuote::CheckEntitlement() {
    const CQuoteMgr* const feed = m_manager.GetQuoteMgr();
    if (!feed || feed->GetEntitlementCount(0) == 0) return; // not known yet
    const std::string_view exchange = m_fields.TextOf(FIELD_EXCHANGE);
    int32_t number;
    const bool hasNumber = m_fields.GetInt(FIELD_EXCHANGE_NUMBER, number);
    bool entitled = true;
    m_entitlementChecked = true;
    if (feed->FindEntitlement(0, "EODP") && (m_fields.IntOf(FIELD_CATEGORY) != 'A' || !exchange.empty())) {
        if (hasNumber && !exchange.empty()) {
            const int first = SymbolDefaults().GetRtDelCodeFirst(exchange);
            entitled = first != 0 && SymbolDefaults().GetRtDelCodeSecond(exchange) != 0 && first == number;
        } else {
            entitled = false;
            m_entitlementChecked = hasNumber;
        }
    }
    m_fields.SetInt(FIELD_ENTITLED, entitled);
}

// Who leaves during a pass keeps an empty place until it ends, so that indexes hold.
template <class Call> void CInternalQuote::RunPass(IQuoteListener* only, Call call) {
    struct Pass {
        explicit Pass(CInternalQuote& quote) : quote(quote) { ++quote.m_passes; }
        ~Pass() {
            if (--quote.m_passes == 0) std::erase_if(quote.m_listeners, [](const Listener& entry) { return !entry.listener; });
        }
        CInternalQuote& quote;
    } pass(*this);
    const size_t count = m_listeners.size();
    for (size_t i = 0; i < count; ++i)
        if (m_listeners[i].listener && (!only || m_listeners[i].listener == only)) call(m_listeners[i]);
}

// Listeners give quotes back inside their calls, which takes this lock: it comes before the quote's own.
const ILock* CInternalQuote::GetSubscriptionLock() const {
    const CQuoteMgr* const feed = m_manager.GetQuoteMgr();
    return feed ? &feed->GetSubscriptionLock() : nullptr;
}

void CInternalQuote::NotifyListeners(IQuoteListener* only) {
    IAutoLock subscriptions(GetSubscriptionLock()), lock(this);
    RunPass(only, [this](Listener& entry) {
        if (!std::exchange(entry.delivered, true) || !entry.snapshot) entry.listener->OnQuoteUpdate(this);
    });
    m_manager.NotifyGlobalQuoteListeners(this);
}

void CInternalQuote::NotifyError(int code, IQuoteListener* only) {
    IAutoLock subscriptions(GetSubscriptionLock()), lock(this);
    if (!only) m_error = code;
    RunPass(only, [&](Listener& entry) { entry.listener->OnQuoteError(this, code); });
}

CInternalQuote::Listener* CInternalQuote::FindListener(IQuoteListener* listener) {
    const auto found =
        std::find_if(m_listeners.begin(), m_listeners.end(), [&](const Listener& entry) { return entry.listener == listener; });
    return listener && found != m_listeners.end() ? &*found : nullptr;
}

bool CInternalQuote::HasListeners() const {
    return std::any_of(m_listeners.begin(), m_listeners.end(), [](const Listener& entry) { return entry.listener; });
}

bool CInternalQuote::HasSnapshots() const {
    return std::any_of(m_listeners.begin(), m_listeners.end(), [](const Listener& entry) { return entry.snapshot && entry.listener; });
}

void CInternalQuote::Leave(Listener& entry) {
    m_subscriptions -= entry.Subscribes();
    if (m_passes > 0)
        entry.listener = nullptr;
    else
        m_listeners.erase(m_listeners.begin() + (&entry - m_listeners.data()));
}

void CInternalQuote::AddListener(IQuoteListener* listener, bool snapshot, bool internal) {
    if (!listener) return;
    IAutoLock lock(this);
    if (Listener* const entry = FindListener(listener)) {
        const bool oneMore = snapshot && entry->snapshot && entry->delivered;
        const bool subscribesNow = !snapshot && !internal && !entry->Subscribes();
        if (!oneMore && !subscribesNow) return;
        Leave(*entry);
    }
    m_listeners.push_back({listener, snapshot, internal});
    m_subscriptions += m_listeners.back().Subscribes();
}

void CInternalQuote::RemoveListener(IQuoteListener* listener) {
    IAutoLock lock(this);
    if (Listener* const entry = FindListener(listener)) Leave(*entry);
}
