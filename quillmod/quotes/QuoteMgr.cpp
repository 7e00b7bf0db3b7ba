#include "quillmod/quotes/QuoteMgr.h"

#include "formats/records/IssueLayout.h"
#include "formats/records/RecordProtocol.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/include/Errors.h"
#include "quillmod/quotes/QuoteDeferredCalls.h"

#include <algorithm>
#include <utility>

enum QuoteMessage { kShortRecord = 19, kCompactRecord = 21, kFullRecord = 23, kRecords = 28, kOldStatus = 29, kStatus = 78 };

CQuoteMgr::CQuoteMgr(FeedOwner& manager, std::string server, std::string user, std::string password, std::string extra1, std::string extra2,
                     int flags)
    : CFeedMgr(manager, std::move(server), std::move(user), std::move(password), "QuoteMgr"),
      m_extra1(flags & kNoExtraTexts ? "" : std::move(extra1)), m_extra2(flags & kNoExtraTexts ? "" : std::move(extra2)), m_flags(flags),
      m_quoteMapLock(manager.IsSingleThreaded()), m_subscriptionLock(manager.IsSingleThreaded()), m_records(manager, *this),
      m_chains(manager, *this) {}

CQuoteMgr::~CQuoteMgr() { CQuoteMgr::Disconnect(); }

int CQuoteMgr::GetFeedKind() const { return m_flags & kOtherFeedKind ? 256 : kFeedQuotes; }

int CQuoteMgr::Connect(FeedPool& pool) { return OpenConnection(pool, tolbrin::kQuotes, m_flags); }

int CQuoteMgr::Disconnect() {
    CloseConnection();
    m_chains.Disconnect();
    for (auto& [key, quote] : std::exchange(m_quotes, {})) m_manager.KeepUntilEnd(std::move(quote)); // their listeners still hold them
    ReportStatus(kStatusDisconnected, 0);
    return 0;
}

int CQuoteMgr::OnMessage(int kind, int sub, const char* text, int, const void* data, int length) {
    if (TakeConnectionNotice(kind, sub)) return 0;
    const std::span bytes(static_cast<const uint8_t*>(data), data && length > 0 ? size_t(length) : 0);
    if (!text) text = "";
    switch (kind) {
    case kShortRecord: return sub == 0 && bytes.size() >= issue_layout::kShortSize ? m_records.ProcessShortRecord(text, bytes) : 0;
    case kCompactRecord: return sub == 0 && bytes.size() >= 106 ? m_records.ProcessCompactRecord(text, bytes) : 0;
    case kFullRecord: return sub == 0 && bytes.size() >= issue_layout::kFullSize ? m_records.ProcessFullRecord(text, bytes) : 0;
    case kRecords: return bytes.empty() ? 0 : m_records.ProcessRecordMessage(bytes.data(), int(bytes.size()));
    case kOldStatus:
    case kStatus: return OnRequestStatus(kind, text, bytes);
    default: return 0;
    }
}

void CQuoteMgr::OnConnected() {
    const int firstNewChain = m_chains.GetNextNumber(); // a host may ask as soon as it is told
    {
        const IAutoLock lock(&m_subscriptionLock);
        m_contractNames.clear(); // another account's trades may be delayed, and then lie before what was reached
    }
    ReportStatus(kStatusConnected, 0);
    if (!m_manager.GetConnectionProvider()) LogOn();
    if (m_manager.GetIntSettingOrZero(kSettingPingSymbol)) AskPingSymbol();
    if (m_manager.GetIntSettingOrZero(kSettingNoResubscribe)) return;
    ResubscribeAll();
    m_chains.AskAgain(firstNewChain);
}

void CQuoteMgr::ResubscribeAll() {
    IAutoLock lock(&m_quoteMapLock);
    std::vector<CInternalQuote*> quotes;
    for (const auto& [key, quote] : m_quotes) {
        quote->ForgetEntitlement(); // it may be another account's
        quotes.push_back(quote.get());
    }
    std::sort(quotes.begin(), quotes.end(), [](const auto* a, const auto* b) { return a->GetKey() < b->GetKey(); });
    for (const CInternalQuote* quote : quotes) {
        if (!IsHarmlessRequest(quote->GetRequestedText())) continue;
        if (quote->GetSubscriptionCount() > 0)
            RequestSymbol(quote->GetKey(), 1);
        else if (quote->HasSnapshots())
            SendCommand(quote->GetRequestedText());
    }
}

// What became of a request: its symbol's quote gets an error, or a chain has all its answers.
int CQuoteMgr::OnRequestStatus(int kind, const char* text, std::span<const uint8_t> data) {
    enum Code { kServiceState = 0, kOtherServiceState = 1, kInvalidSymbol = 2, kNoData = 3, kListEnded = 4, kListStopped = 10 };
    enum Detail { kUnknownSymbol = 1, kNotEntitled = 2 };
    constexpr uint32_t kHasDetail = 1 << 28;

    ByteReader in(data);
    std::string symbol = in.Text(tolbrin::request_status::kSymbolWidth);
    const std::string word = in.Text(tolbrin::request_status::kWordWidth);
    if (std::string_view(text).starts_with(symbol)) symbol = text; // the block has no room for a long one
    const int32_t code = in.I32();
    if (in.bad) return 0;
    const bool hasDetail = in.U32() & kHasDetail && kind == kStatus;
    const int32_t detail = in.I32();
    const bool ignored = m_manager.GetIntSettingOrZero(kSettingIgnoreStatusErrors) == 1;
    switch (code) {
    case kServiceState:
    case kOtherServiceState: SetConnected(word == "OK"); return 0;
    case kInvalidSymbol: NotifyQuoteError(symbol, kErrorUnknownSymbol); return 0;
    case kNoData:
        if (hasDetail && detail == kUnknownSymbol)
            NotifyQuoteError(symbol, kErrorUnknownSymbol);
        else if (hasDetail && detail == kNotEntitled)
            NotifyQuoteError(symbol, kErrorNotEntitled);
        else if (!hasDetail && !ignored)
            NotifyQuoteError(symbol, kind == kStatus ? kErrorNoData : kErrorUnknownSymbol);
        return 0;
    case kListEnded:
    case kListStopped: return m_chains.Complete(text, hasDetail ? detail : -1);
    default: return 0;
    }
}

// --- Subscriptions ---

// Quotes stand under the bare symbol, however it is written.
static std::string KeyOf(const std::string& request) { return Trim(request.substr(0, request.find("[FA]"))); }

static std::string RequestOf(const char* symbol) {
    std::string request = symbol ? symbol : "";
    std::replace_if(
        request.begin(), request.end(), [](char c) { return uint8_t(c) >= 0x80; }, ' ');
    return request;
}

CInternalQuote* CQuoteMgr::SubscribeQuote(const char* symbol, IQuoteListener* listener, int deliverNow) {
    return Subscribe(symbol, listener, deliverNow, false);
}

CInternalQuote* CQuoteMgr::SnapQuote(const char* symbol, IQuoteListener* listener, int deliverNow) {
    return Subscribe(symbol, listener, deliverNow, true);
}

CInternalQuote* CQuoteMgr::Subscribe(const char* symbol, IQuoteListener* listener, int deliverNow, bool snapshot) {
    if (!listener) listener = &m_noOpListener;
    const std::string request = RequestOf(symbol), key = KeyOf(request);
    const bool harmless = IsHarmlessRequest(request) && request.size() <= kLongestRequest; // no feed would answer a longer one
    // No symbol has a tab in it. A wildcard stands for the quotes of others, and what is in brackets tells the feed how to answer.
    const bool isName =
        !key.empty() && key.find_first_of("*[{") == key.npos && std::ranges::none_of(request, [](char c) { return c < ' '; });
    CInternalQuote* quote;
    bool first;
    {
        IAutoLock lock(&m_subscriptionLock); // without it another thread may end the quote, whose listener it is too
        quote = FindQuote(key);
        if (!quote) quote = MakeQuote(key, request);
        first = quote->GetSubscriptionCount() == 0;
        quote->AddListener(listener, snapshot, false);
        first = first && quote->GetSubscriptionCount() > 0;
        if (deliverNow && quote->GetBool(IQuote::FIELD_FULL_SET))
            m_manager.AddDeferredCall(std::make_unique<QuoteUpdateDeferredCall>(quote, listener));
        // The feed is asked for the first subscriber only; a later one would never hear that the symbol was refused.
        const int earlierError = first || snapshot ? 0 : quote->GetError();
        if (const int error = harmless && isName ? earlierError : kErrorUnknownSymbol)
            m_manager.AddDeferredCall(std::make_unique<QuoteUpdateDeferredCall>(quote, listener, error));
    }
    if (harmless && snapshot)
        SendCommand(request);
    else if (harmless && first)
        RequestSymbol(request, listener->OpensSymbol());
    return quote;
}

void CQuoteMgr::UnsubscribeQuote(const char* symbol, IQuoteListener* listener) {
    if (!listener) return;
    IAutoLock lock(&m_subscriptionLock);
    if (CInternalQuote* quote = FindQuote(KeyOf(RequestOf(symbol)))) DropListener(quote, listener);
}

void CQuoteMgr::UnsubscribeQuote(IQuote* quote, IQuoteListener* listener) {
    auto* const own = dynamic_cast<CInternalQuote*>(quote);
    if (!own || !listener) return;
    IAutoLock lock(&m_subscriptionLock);
    DropListener(own, listener);
}

void CQuoteMgr::DropListener(CInternalQuote* quote, IQuoteListener* listener) {
    const int subscriptions = quote->GetSubscriptionCount();
    quote->RemoveListener(listener);
    m_manager.RemoveQuoteUpdates(quote, listener);
    if (FindQuote(quote->GetKey()) != quote) return; // from before the manager's last start
    if (subscriptions > 0 && quote->GetSubscriptionCount() == 0 && IsHarmlessRequest(quote->GetKey())) ReleaseSymbol(quote->GetKey());
    if (quote->HasListeners()) return;
    {
        IAutoLock lock(&m_quoteMapLock);
        const auto found = m_quotes.find(quote->GetKey());
        m_leaving[quote] = std::move(found->second);
        m_quotes.erase(found);
    }
    m_manager.AddDeferredCall(std::make_unique<DeleteQuoteDeferredCall>(&m_manager, quote));
}

void CQuoteMgr::DestroyQuote(CInternalQuote* quote) {
    // A listener's dialog runs the deferred calls while the quote still waits for that listener.
    if (quote->IsNotifying()) return m_manager.AddDeferredCall(std::make_unique<DeleteQuoteDeferredCall>(&m_manager, quote));
    std::unique_ptr<CInternalQuote> ended; // after the lock
    IAutoLock lock(&m_quoteMapLock);
    const auto found = m_leaving.find(quote);
    if (found == m_leaving.end()) return;
    ended = std::move(found->second);
    m_leaving.erase(found);
}

CInternalQuote* CQuoteMgr::FindQuote(std::string_view key) const {
    IAutoLock lock(&m_quoteMapLock);
    const auto found = m_quotes.find(key);
    return found == m_quotes.end() ? nullptr : found->second.get();
}

CInternalQuote* CQuoteMgr::MakeQuote(const std::string& key, const std::string& request) {
    auto quote = std::make_unique<CInternalQuote>(m_manager, key, request);
    IAutoLock lock(&m_quoteMapLock);
    return (m_quotes[key] = std::move(quote)).get();
}

// --- Records ---

static bool IsTick(const FieldStore& record) {
    constexpr IQuote::EFIELD kChanges[] = {IQuote::FIELD_TRADE_CHANGED, IQuote::FIELD_SPECIAL_TRADE_CHANGED, IQuote::FIELD_BID_CHANGED,
                                           IQuote::FIELD_ASK_CHANGED};
    return std::ranges::any_of(kChanges, [&](IQuote::EFIELD change) { return record.IntOf(change) != 0; });
}

void CQuoteMgr::TickPlace::Advance(int32_t time) {
    if (time > second) *this = {time};
    ++count;
}

bool CQuoteMgr::BringsContract(const std::string& name, const std::string& contract) const {
    const CInternalQuote* const quote = FindQuote(name);
    char standsFor[64] = "";
    return quote && quote->GetSubscriptionCount() > 0 && !quote->GetError()
           && quote->GetString(IQuote::FIELD_SYMBOL, standsFor, sizeof standsFor - 1) && standsFor == contract;
}

// The feed may bring every trade of a contract by itself, for "ES 1!" and for "ES #F". The contract's own quote takes them under one of the
// other names, for as long as somebody has subscribed to that and it stands for the contract. When that name leaves, the others may still
// have to bring what it has brought already.
bool CQuoteMgr::IsRepeatedTick(const std::string& contract, const std::string& name, const FieldStore& record) {
    if (name.empty() && !m_contractNames.contains(contract)) return false;
    ContractNames& names = m_contractNames[contract];
    if (names.taken.empty()) names.taken = name;
    if (!IsTick(record)) return false; // images bring other names, too

    TickPlace& place = names.heard[name];
    place.Advance(record.IntOf(IQuote::FIELD_SECOND_TIME));
    if (name != names.taken) {
        if (BringsContract(names.taken, contract) || (place.second && place <= names.reached)) return true;
        if (!name.empty()) names.taken = name;
    }
    names.reached = std::max(names.reached, place);
    return false;
}

int CQuoteMgr::DeliverRecord(const std::string& symbol, UpdateKind kind, FieldStore& record, bool createIfMissing) {
    if (record.HasValue(IQuote::FIELD_CHAIN_REQUEST)) {
        m_chains.DeliverChainRecord(symbol, record);
        return 1;
    }
    const std::string second(record.TextOf(IQuote::FIELD_SECOND_SYMBOL));
    FieldStore copy = second.empty() ? FieldStore() : record;
    bool taken;
    {
        const IAutoLock lock(&m_subscriptionLock);
        const bool mayRepeat = !second.empty() || !m_contractNames.empty();
        const bool repeats = mayRepeat && IsRepeatedTick(symbol, second, record) && FindQuote(symbol);
        taken = repeats || UpdateQuote(symbol, kind, record, createIfMissing);
        if (!second.empty()) taken = UpdateQuote(second, kind, copy, createIfMissing) || taken;
    }
    return taken || HandleUnrequestedQuote(symbol, record);
}

// Under the subscription lock.
bool CQuoteMgr::UpdateQuote(const std::string& symbol, UpdateKind kind, FieldStore& record, bool createIfMissing) {
    CInternalQuote* quote = FindQuote(symbol);
    if (!quote && createIfMissing) {
        quote = MakeQuote(symbol, symbol);
        quote->AddListener(&m_noOpListener, false, true);
    }
    return quote && quote->ApplyUpdate(kind, record);
}

void CQuoteMgr::AddInternalListener(const std::string& symbol, const FieldStore& record, IQuoteListener* listener) {
    IAutoLock lock(&m_subscriptionLock);
    CInternalQuote* quote = FindQuote(symbol);
    if (!quote) {
        quote = MakeQuote(symbol, symbol);
        quote->LoadValues(record);
    }
    quote->AddListener(listener, false, true);
}

int CQuoteMgr::HandleUnrequestedQuote(const std::string& symbol, const FieldStore& record) {
    if (!m_manager.HasUnrequestedQuoteHandler() || symbol.find('#') != symbol.npos) return 0;
    CInternalQuote shown(m_manager, symbol, symbol);
    shown.LoadValues(record);
    IQuoteListener* const listener = m_manager.OnUnrequestedQuote(&shown);
    if (!listener) return 0;
    AddInternalListener(symbol, record, listener);
    return 1;
}

void CQuoteMgr::NotifyQuoteError(const std::string& symbol, int code) {
    IAutoLock lock(&m_subscriptionLock);
    if (CInternalQuote* quote = FindQuote(KeyOf(symbol))) quote->NotifyError(code);
}
