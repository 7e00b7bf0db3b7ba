#include "client/bridge/MyQuoteListener.h"

#include "ECommon/Currency.h"
#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "client/bridge/AdapterSession.h"
#include "client/bridge/SessionText.h"
#include "client/operators/OperatorMgr.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "platform/core/include/Clock.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/include/Quillmod.h"

namespace {

constexpr uint32_t kRecordPatienceMs = 2000; // quotes of plug-ins never say that they are whole
constexpr uint32_t kJoinMs = 10000;          // in which the receivers of an answer have joined
enum Region { kUnitedStates = 2, kCanada = 3 };

// The data manager has names of its own for these. Its TSE is Tokyo; in the table of codes that is Toronto.
constexpr std::pair<std::string_view, const char*> kCurrencyOfExchange[] = {
    {"NASD", "USD"}, {"PSE", "USD"}, {"BOS", "USD"}, {"TSX", "CAD"}, {"EUN2", "EUR"}, {"FSE", "EUR"}, {"LSE", "GBP"}, {"TSE", "JPY"}};

// "USDJPY-FX" names the same pair as "USDJPY A0-FX", but has the form of a share.
std::string WithPeriod(std::string symbol) {
    const bool isPair = symbol.ends_with("-FX") || symbol.ends_with("-PM");
    return isPair && symbol.find(' ') == symbol.npos ? symbol.insert(symbol.size() - 3, " A0") : symbol;
}

uint16_t CurrencyOf(const std::string& symbol, std::string_view name, uint16_t exchange) {
    if (const auto parsed = ParseSymbol(WithPeriod(symbol)); parsed && parsed->GetKind() == kSymbolForex)
        return CurrencyCode(std::get<ForexParts>(parsed->parts).second); // EURUSD is so many dollars
    for (const auto& [known, currency] : kCurrencyOfExchange)
        if (name == known) return CurrencyCode(currency);
    switch (Symbology::GetRegion(exchange)) {
    case kUnitedStates: return CurrencyCode("USD");
    case kCanada: return CurrencyCode("CAD");
    default: return kNoCurrency;
    }
}

} // namespace

MyQuoteListener::MyQuoteListener(const std::string& requested, ServerKey key, const std::string& description)
    : MyListener(requested, key, 0, description), m_reader(TheSession()) {}

MyQuoteListener::~MyQuoteListener() { Unsubscribe(); }

void MyQuoteListener::AddSymbolInfoRequest(std::unique_ptr<QSubscriber> subscriber) {
    m_symbolInfo.Add(std::move(subscriber));
    Touch();
    if (std::exchange(m_isOtherName, false)) { // a split may have given it to another option
        Unsubscribe();
        m_info.found = 0;
    }
    if (m_info.found) return AnswerSymbolInfo();
    if (IsRefused()) return AnswerNotFound();
    Subscribe();
}

void MyQuoteListener::ResolveAnew() {
    Unsubscribe();
    m_info.found = 0;
    auto subscriber = std::make_unique<QSubscriber>();
    subscriber->requested = m_symbol;
    AddSymbolInfoRequest(std::move(subscriber));
}

void MyQuoteListener::AddSnapshotRequest(std::unique_ptr<QSubscriber> subscriber) {
    m_snapshots.push_back(std::move(subscriber));
    Touch();
    Subscribe();
    AnswerSnapshots();
}

void MyQuoteListener::Follow() {
    Touch();
    Subscribe();
    m_followedAt = std::max(uint32_t(ClockMs()), 1u);
    ReadAnew();
}

// The next update is then a change, whose trade goes to the tick series.
void MyQuoteListener::ReadAnew() {
    m_reader.Restart();
    if (m_quote && m_info.found) ReadQuote(*m_quote);
}

std::optional<uint8_t> MyQuoteListener::GetPriceType() const {
    uint8_t type = kPriceDecimal4;
    const bool isKnown = m_quote && GetQuotePriceType(*m_quote, type);
    if (!isKnown && !m_refusedAt && uint32_t(ClockMs()) - m_subscribed < kRecordPatienceMs) return {};
    return type == kPriceDecimal4 && TheSession().GetParam(Param::ConvertPrices) ? uint8_t(kPriceDecimal2) : type;
}

bool MyQuoteListener::IsRefused() const {
    return m_refusedAt && uint32_t(ClockMs()) - *m_refusedAt < uint32_t(Globals().m_nNonexistentSymbolsTimeoutCheckMsec);
}

void MyQuoteListener::Subscribe() {
    if (m_quote || IsRefused()) return;
    Quillmod* manager = Globals().m_pQuillmod;
    m_waitsForDataManager = !manager;
    if (!manager || Globals().m_bClientClosing) return;
    m_firstUpdate = 0;
    m_refusedAt.reset();
    m_subscribed = uint32_t(ClockMs());
    // The first record may arrive inside the call.
    IQuote* quote = manager->SubscribeQuote(TheRefData().a2z.Map(m_symbol.c_str()).c_str(), this, 1);
    if (m_refusedAt && quote)
        manager->UnsubscribeQuote(quote, this);
    else
        m_quote = quote;
}

// Only giving back the quote itself also cancels what is still on its way to this listener.
void MyQuoteListener::Unsubscribe() {
    m_reader.Restart();
    IQuote* quote = std::exchange(m_quote, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && quote) manager->UnsubscribeQuote(quote, this);
}

// Whoever shows a name that goes on to other contracts wants to hear of it, and may get his data elsewhere.
void MyQuoteListener::OnHalt() {
    if (m_contract.empty()) Unsubscribe();
}

void MyQuoteListener::Refresh() {
    if (m_answered.empty()) return; // most only told what their symbol is
    ReadAnew();
    for (std::unique_ptr<QSubscriber>& subscriber : m_answered) m_snapshots.push_back(std::move(subscriber));
    m_answered.clear();
    AnswerSnapshots();
}

void MyQuoteListener::OnTimer(uint32_t clock) {
    if (m_waitsForDataManager) Subscribe();
    if (m_quote && !m_info.found && m_firstUpdate && clock - m_firstUpdate > kRecordPatienceMs) Resolve(*m_quote);
    if (m_followedAt && clock - m_followedAt > kJoinMs) m_followedAt = 0;
    if (m_quote && m_info.found && m_contract.empty() && IsIdle(clock) && !IsWanted(kRealTimeList) && !IsWanted(kDelayedList))
        Unsubscribe();
}

void MyQuoteListener::OnQuoteUpdate(IQuote* quote) {
    if (!m_firstUpdate) m_firstUpdate = std::max(uint32_t(ClockMs()), 1u);
    if (!m_info.found && quote->GetBool(IQuote::FIELD_FULL_SET)) Resolve(*quote);
    if (!m_contract.empty()) FollowContract(*quote);
    if (!m_info.found || (!IsWanted(kRealTimeList) && !IsWanted(kDelayedList))) return m_reader.Restart();
    ReadQuote(*quote);
    SendRecords();
}

void MyQuoteListener::FollowContract(const IQuote& quote) {
    const std::string contract = GetQuoteText(quote, IQuote::FIELD_SYMBOL);
    if (contract.empty() || contract == m_contract || !quote.GetBool(IQuote::FIELD_FULL_SET)) return;
    Resolve(quote);
    SendSymbolInfo(m_symbol); // its title is the contract's
}

bool MyQuoteListener::IsWanted(int list) const { return m_followedAt || TheSession().IsWanted(m_serverKey, list); }

void MyQuoteListener::ReadQuote(const IQuote& quote) {
    SummaryChanges changed;
    m_reader.Read(quote, m_summary, changed);
}

void MyQuoteListener::SendRecords() {
    TradeMsg message;
    message.type = KWOMSG_BASALE_ZENTRIK;
    message.key = m_serverKey;
    for (const ETrade& record : m_reader.GetRecords()) {
        message.trade = record;
        for (const int list : {kRealTimeList, kDelayedList}) {
            message.m_bDelayed = list == kDelayedList;
            if (IsWanted(list)) TheSession().ReceiveLocal(message);
        }
    }
}

void MyQuoteListener::AnswerSnapshots() {
    if (m_snapshots.empty() || !m_quote || !m_info.found) return;
    Follow();
    constexpr uint8_t kFirstParts = kPricePart | kTurnoverPart | kCompanyPart | kStatePart;
    const OperatorMgr* operators = TheSession().FindOperatorMgr();
    for (std::unique_ptr<QSubscriber>& subscriber : std::exchange(m_snapshots, {})) {
        if (!operators || !operators->IsOperator(subscriber->m_pOperator)) continue;
        SnapshotAnswer answer;
        answer.yUpdate = subscriber->m_hUpdate;
        answer.yDelay = subscriber->m_yDelayedInverted;
        answer.yChunk = subscriber->chunkMask ? subscriber->chunkMask : kFirstParts;
        answer.pOperator = subscriber->m_pOperator;
        answer.key = m_serverKey;
        ByteWriter out;
        m_summary.Save(out, answer.yChunk);
        const std::vector<uint8_t> summary = out.Release();
        answer.summary = summary;
        TheSession().ReceiveLocal(answer);
        m_answered.push_back(std::move(subscriber));
    }
}

void MyQuoteListener::OnQuoteError(IQuote*, int code) {
    if (!EndsQuote(code) || m_info.found) return;
    m_refusedAt = uint32_t(ClockMs());
    AnswerNotFound();
    Unsubscribe();
}

void MyQuoteListener::Resolve(const IQuote& quote) {
    RefData& data = TheRefData();
    std::string exchange = GetQuoteText(quote, IQuote::FIELD_EXCHANGE);
    if (exchange.empty()) exchange = "NONE";
    // An option has several names, of which the feed's own counts. For "ES 1!" the feed names today's contract, which would never roll.
    std::string symbol = quote.GetBool(IQuote::FIELD_IS_OPTION) ? GetQuoteText(quote, IQuote::FIELD_SYMBOL) : "";
    m_isOtherName = !symbol.empty() && symbol != m_symbol;
    if (symbol.empty()) symbol = data.a2z.Map(m_symbol.c_str());
    if (!quote.GetBool(IQuote::FIELD_IS_OPTION)) m_contract = GetQuoteText(quote, IQuote::FIELD_SYMBOL);
    if (m_contract == quote.GetSymbol()) m_contract.clear();
    const uint16_t code = Symbology::EnsureExchangePresence(exchange.c_str(), 255, 255);
    const std::string internal = char(code) + symbol;

    m_info.key = m_serverKey = data.serverKeys.AddZentrikAtom(internal.c_str(), data.serverKeys.GetZentrikKey(m_symbol.c_str()));
    m_info.official = "=" + internal;
    m_info.title = GetQuoteTitle(quote);
    m_info.currencyCode = CurrencyOf(m_symbol, exchange, code);
    char category = 0;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    m_info.categoryCode = uint8_t(category);
    m_info.exchanges = std::to_string(code);
    m_info.delayMinutes = GetQuoteDelay(quote);
    if (Globals().m_pQuillmod)
        if (IMarketInfo* market = Globals().m_pQuillmod->GetMarketInfo()) m_sessions = MakeSessionText(*market, quote.GetSymbol());
    m_info.found = 1;

    if (!m_isOtherName) QuoteListeners().SetInternalSymbol(internal, m_keyText); // the short name's live data are its own adapter's
    AnswerSymbolInfo();
    AnswerSnapshots();
}

void MyQuoteListener::AnswerSymbolInfo() {
    while (const std::unique_ptr<QSubscriber> subscriber = m_symbolInfo.PopFront()) SendSymbolInfo(subscriber->requested);
}

void MyQuoteListener::SendSymbolInfo(const std::string& requested) const {
    SymbolInfoAnswer answer = m_info;
    answer.requested = requested;
    answer.sessions = m_sessions;
    TheSession().ReceiveLocal(answer);
}

void MyQuoteListener::AnswerNotFound() {
    while (const std::unique_ptr<QSubscriber> subscriber = m_symbolInfo.PopFront()) {
        SymbolInfoAnswer answer;
        answer.requested = subscriber->requested;
        TheSession().ReceiveLocal(answer);
    }
}

MyQuoteListener* MyListenerMap_Quotes::LookupListenerForInternalSymbol(const std::string& internal) const {
    const auto found = m_requested.find(internal);
    return found == m_requested.end() ? nullptr : LookupListenerByInternalSymbolBasedKey(found->second);
}

MyQuoteListener& MyListenerMap_Quotes::GetAdapter(ServerKey key) {
    const char* internal = TheRefData().serverKeys.GetSymbol(key);
    if (!internal) internal = "";
    if (MyQuoteListener* known = LookupListenerForInternalSymbol(internal)) return *known;
    const std::string symbol = *internal ? internal + 1 : "";
    return FindOrMake(symbol, [&] { return std::make_unique<MyQuoteListener>(symbol, key, "Created for other adapters"); });
}

MyListenerMap_Quotes& QuoteListeners() {
    static MyListenerMap_Quotes listeners;
    return listeners;
}
