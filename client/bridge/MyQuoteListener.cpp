#include "client/bridge/MyQuoteListener.h"

#include "ECommon/Globals.h"
#include "client/bridge/SessionText.h"
#include "client/operators/QuoteReader.h"
#include "client/refdata/RefData.h"
#include "client/refdata/Symbology.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "quillmod/include/Errors.h"
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/include/Quillmod.h"

namespace {

constexpr uint32_t kRecordPatienceMs = 2000; // quotes of plug-ins never say that they are whole
enum Region { kUnitedStates = 2, kCanada = 3 };
enum CurrencyCode { kNoCurrency = 1, kUsDollar = 2, kCanadianDollar = 3 };

uint16_t CurrencyOf(uint16_t exchange) {
    switch (Symbology::GetRegion(exchange)) {
    case kUnitedStates: return kUsDollar;
    case kCanada: return kCanadianDollar;
    default: return kNoCurrency;
    }
}

} // namespace

MyQuoteListener::MyQuoteListener(const std::string& requested, ServerKey key, const std::string& description)
    : MyListener(requested, key, 0, description) {}

MyQuoteListener::~MyQuoteListener() { Unsubscribe(); }

void MyQuoteListener::AddSymbolInfoRequest(std::unique_ptr<QSubscriber> subscriber) {
    m_symbolInfo.Add(std::move(subscriber));
    Touch();
    if (m_info.found) return AnswerSymbolInfo();
    if (m_unknown) return AnswerNotFound();
    Subscribe();
}

void MyQuoteListener::Subscribe() {
    if (m_quote) return;
    Quillmod* manager = Globals().m_pQuillmod;
    m_waitsForDataManager = !manager;
    if (!manager || Globals().m_bClientClosing) return;
    m_firstUpdate = 0;
    // The first record may arrive inside the call.
    IQuote* quote = manager->SubscribeQuote(TheRefData().a2z.Map(m_symbol.c_str()).c_str(), this, 1);
    if (m_unknown && quote)
        manager->UnsubscribeQuote(quote, this);
    else
        m_quote = quote;
}

// Only giving back the quote itself also cancels what is still on its way to this listener.
void MyQuoteListener::Unsubscribe() {
    IQuote* quote = std::exchange(m_quote, nullptr);
    if (Quillmod* manager = Globals().m_pQuillmod; manager && quote) manager->UnsubscribeQuote(quote, this);
}

void MyQuoteListener::Refresh() {
    if (m_quote) OnQuoteUpdate(m_quote);
}

void MyQuoteListener::OnTimer(uint32_t clock) {
    if (m_waitsForDataManager) Subscribe();
    if (m_quote && !m_info.found && m_firstUpdate && clock - m_firstUpdate > kRecordPatienceMs) Resolve(*m_quote);
}

void MyQuoteListener::OnQuoteUpdate(IQuote* quote) {
    Touch();
    if (!m_firstUpdate) m_firstUpdate = std::max(uint32_t(ClockMs()), 1u);
    if (!m_info.found && quote->GetBool(IQuote::FIELD_FULL_SET)) Resolve(*quote);
}

void MyQuoteListener::OnQuoteError(IQuote*, int code) {
    const bool final = code == kErrorNoData || code == kErrorUnknownSymbol || code == kErrorNotEntitled;
    if (!final || m_info.found) return;
    m_unknown = true;
    AnswerNotFound();
    Unsubscribe();
}

void MyQuoteListener::Resolve(const IQuote& quote) {
    RefData& data = TheRefData();
    std::string exchange = GetQuoteText(quote, IQuote::FIELD_EXCHANGE);
    if (exchange.empty()) exchange = "NONE";
    std::string symbol = GetQuoteText(quote, IQuote::FIELD_SYMBOL);
    if (symbol.empty()) symbol = quote.GetSymbol();
    const uint16_t code = Symbology::EnsureExchangePresence(exchange.c_str(), 255, 255);
    const std::string internal = char(code) + symbol;

    m_info.key = m_serverKey = data.serverKeys.AddZentrikAtom(internal.c_str(), data.serverKeys.GetZentrikKey(m_symbol.c_str()));
    m_info.official = "=" + internal;
    m_info.title = GetQuoteText(quote, IQuote::FIELD_DESCRIPTION);
    m_info.currencyCode = CurrencyOf(code);
    char category = 0;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    m_info.categoryCode = uint8_t(category);
    m_info.exchanges = std::to_string(code);
    m_info.delayMinutes = GetQuoteDelay(quote);
    if (Globals().m_pQuillmod)
        if (IMarketInfo* market = Globals().m_pQuillmod->GetMarketInfo()) m_info.sessions = MakeSessionText(*market, quote.GetSymbol());
    m_info.found = 1;

    QuoteListeners().SetInternalSymbol(internal, m_keyText);
    AnswerSymbolInfo();
}

void MyQuoteListener::AnswerSymbolInfo() {
    while (const std::unique_ptr<QSubscriber> subscriber = m_symbolInfo.PopFront()) {
        m_info.requested = subscriber->requested;
        KwoMain::Instance().ReceiveLocal(m_info);
    }
}

void MyQuoteListener::AnswerNotFound() {
    while (const std::unique_ptr<QSubscriber> subscriber = m_symbolInfo.PopFront()) {
        SymbolInfoAnswer answer;
        answer.requested = subscriber->requested;
        KwoMain::Instance().ReceiveLocal(answer);
    }
}

MyQuoteListener* MyListenerMap_Quotes::LookupListenerForInternalSymbol(const std::string& internal) const {
    const auto found = m_requested.find(internal);
    return found == m_requested.end() ? nullptr : LookupListenerByInternalSymbolBasedKey(found->second);
}

MyListenerMap_Quotes& QuoteListeners() {
    static MyListenerMap_Quotes listeners;
    return listeners;
}
