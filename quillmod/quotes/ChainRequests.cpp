#include "quillmod/quotes/ChainRequests.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/feeds/FeedOwner.h"
#include "quillmod/quotes/ContractCode.h"
#include "quillmod/quotes/QuoteMgr.h"

#include <algorithm>
#include <utility>

// What follows the root in a request, and the answer that is asked for.
static constexpr struct {
    const char* contracts;
    const char* answer;
} kChainKinds[] = {
    {" *O", "[B100]"},            // kChainOptionList
    {},                           // kChainOptionRoots has a command of its own
    {" *F", " [FA]"},             // kChainFutures
    {" *FO", " [FA]"},            // kChainFutureOptions
    {" *S", " [FA]"},             // kChainSpreads
    {" *F", "(SUFX:#RS) [FA]"},   // kChainRolled
    {" *F", "(SUFX:#RSW) [FA]"},  // kChainRolledWeekly
    {" *F", "(SUFX:#RSCW) [FA]"}, // kChainRolledContinuous
    {"=*", " [FP]"},              // kChainRegional
};

static constexpr std::string_view kList = "LIST_";

// One answer serves all listeners.
static bool IsAskedOnce(int kind) { return kind == kChainOptionList || kind == kChainOptionRoots; }

static std::string Without(std::string text, std::string_view part) {
    for (size_t at; (at = text.find(part)) != text.npos;) text.erase(at, part.size());
    return text;
}

static std::string ListText(const std::string& symbol, const char* contracts) {
    const SymbolText parts = SplitSymbolText(symbol);
    return Format("LIST_%s%s%s%s", parts.root, contracts, parts.dash, parts.equals);
}

ChainRequests::ChainRequests(FeedOwner& manager, CQuoteMgr& feed)
    : m_manager(manager), m_feed(feed), m_chainLock(manager.IsSingleThreaded()) {}

void ChainRequests::Disconnect() {
    IAutoLock lock(&m_chainLock);
    for (auto& [symbol, chain] : std::exchange(m_chains, {})) m_manager.KeepUntilEnd(std::move(chain));
}

int ChainRequests::NextRequestNumber() {
    IAutoLock lock(&m_chainLock);
    return std::exchange(m_nextNumber, m_nextNumber == INT32_MAX - 1 ? 1 : m_nextNumber + 1);
}

ChainRequests::RequestTexts ChainRequests::BuildChainRequest(const std::string& symbol, int kind, int number) const {
    if (kind == kChainOptionRoots) return {"VESKCOMMAND_OPT(" + symbol + ")", ""};
    const auto& row = kChainKinds[kind];
    std::string base = ListText(symbol, row.contracts);
    if (kind == kChainFutureOptions) {
        if (const ContractMonth contract = ReadContractMonth(ContractCode(symbol)); contract.month)
            base += Format(" (UNDER:%s%d)", UpperMonthName(contract.month), contract.year);
    }
    base += row.answer;

    // Numbers of record fields: all that a chain reads from the answers.
    const char* fields = "";
    if (kind == kChainRegional)
        fields = "|1|13|141|166";
    else if (m_manager.GetIntSettingOrZero(kSettingLongChainFields))
        fields = "|1|13|119|123|350|274|141";
    base.pop_back();
    RequestTexts texts{Format("%s|R%d%s]", base, number, fields), ""};
    texts.subscription = texts.request.substr(kList.size());
    if (kind != kChainRegional) texts.subscription.resize(texts.subscription.find('['));
    return texts;
}

IChain* ChainRequests::RequestOptionChain(const char* symbol, int kind, IChainListener* listener, int live) {
    const std::string text = symbol ? symbol : "";
    if (size_t(kind) >= std::size(kChainKinds) || text.find_first_of("(),") != text.npos || !CQuoteMgr::IsHarmlessRequest(text))
        return nullptr;
    ChainPointer chain = FindChain(text, kind);
    const bool isNew = !chain;
    if (isNew) {
        chain = std::make_shared<CInternalChain>(m_manager, text, kind);
        IAutoLock lock(&m_chainLock);
        m_chains.emplace(text, chain);
    }
    const int number = NextRequestNumber();
    const RequestTexts texts = BuildChainRequest(text, kind, number);
    chain->AddListener(listener, number, live, texts.subscription);
    if (isNew && !IsAskedOnce(kind) && kind != kChainRegional) chain->AddPendingText(texts.request);
    Send(texts, kind, isNew || !IsAskedOnce(kind), live);
    return chain.get();
}

void ChainRequests::Send(const RequestTexts& texts, int kind, bool whole, bool live) {
    if (kind == kChainRegional) { // an image comes with the subscription
        if (live)
            m_feed.RequestSymbol(texts.subscription, 1);
        else if (whole)
            m_feed.SendCommand(texts.subscription);
        return;
    }
    if (whole) m_feed.SendCommand(texts.request);
    if (live && !IsAskedOnce(kind)) m_feed.RequestSymbol(texts.subscription, 1);
}

void ChainRequests::AskAgain(int end) {
    for (const ChainPointer& chain : GetChains()) {
        const int kind = chain->GetKind();
        bool asked = false;
        for (const CInternalChain::Request& request : chain->GetRequests()) {
            if (request.id >= end) continue;
            const bool whole = request.waits && !(asked && IsAskedOnce(kind));
            asked = asked || whole;
            if (whole && kind == kChainOptionRoots) chain->ClearPendingTexts(); // the roots come again
            Send(BuildChainRequest(chain->GetText(), kind, request.id), kind, whole, request.live);
        }
    }
}

std::vector<ChainRequests::ChainPointer> ChainRequests::GetChains() const {
    IAutoLock lock(&m_chainLock);
    std::vector<ChainPointer> chains;
    for (const auto& [symbol, chain] : m_chains) chains.push_back(chain);
    return chains;
}

template <class Test> ChainRequests::ChainPointer ChainRequests::FindFirst(Test test) const {
    for (const ChainPointer& chain : GetChains())
        if (test(*chain)) return chain;
    return nullptr;
}

void ChainRequests::ReleaseOptionChain(IChain* chain, IChainListener* listener) {
    const ChainPointer own = listener ? FindFirst([&](const CInternalChain& each) { return &each == chain; }) : nullptr;
    if (!own) return;
    const std::string subscription = own->GetListenerText(listener);
    own->RemoveListener(listener);
    if (own->GetListenerCount() == 0) {
        IAutoLock lock(&m_chainLock);
        std::erase_if(m_chains, [&](const auto& entry) { return entry.second == own; });
    }
    if (subscription.empty()) return;
    own->RunAfterCalls([this, subscription, symbol = std::string(own->GetText()), kind = own->GetKind()] {
        const ChainPointer current = FindChain(symbol, kind); // it may have been asked for anew
        if (!current || current->GetLiveListenerCount() == 0) m_feed.ReleaseSymbol(subscription);
    });
}

ChainRequests::ChainPointer ChainRequests::FindChain(std::string_view symbol, int kind) const {
    IAutoLock lock(&m_chainLock);
    if (m_chains.empty()) return nullptr; // every regional quote asks
    const auto [first, last] = m_chains.equal_range(kind == kChainRegional ? Without(std::string(symbol), "=*") : std::string(symbol));
    const auto found = std::find_if(first, last, [&](const auto& entry) { return entry.second->GetKind() == kind; });
    return found == last ? nullptr : found->second;
}

bool ChainRequests::Complete(std::string_view text, int number) {
    std::string pending(text);
    const auto waits = [&](const CInternalChain& chain) { return chain.IsPendingText(pending); };
    ChainPointer chain = FindFirst(waits);
    if (!chain) {
        pending = Trim(text) + " [FA]";
        chain = FindFirst(waits);
    }
    if (!chain && number >= 0) chain = FindFirst([&](const CInternalChain& each) { return each.HasRequestId(number); });
    if (!chain) return false;
    if (chain->GetKind() == kChainOptionList) {
        chain->Deliver();
    } else if (number >= 0) {
        chain->CompleteRequest(number);
    } else {
        chain->RemovePendingText(pending);
        if (chain->GetPendingCount() == 0) chain->Deliver();
    }
    return true;
}

// The answer names only the root, so the chain of a contract or a foreign stock is known by its request's number alone.
void ChainRequests::CompleteRegional(std::string_view key, int number) {
    const ChainPointer named = FindChain(key, kChainRegional);
    const ChainPointer asking =
        FindFirst([&](const CInternalChain& each) { return each.GetKind() == kChainRegional && each.HasRequestId(number); });
    if (named) named->Deliver();
    if (asking && asking != named) asking->Deliver();
}

std::string ChainRequests::RequestRootInfo(const std::string& root) {
    const std::string list = ListText(root, " *");
    for (const std::string& text : {root + " *", list})
        if (m_feed.SendCommand(text) != tolbrin::kOk) TraceMessage("Error requesting Root Info symbol!\n");
    return list;
}

void ChainRequests::TakeItems(const std::string& key, const std::vector<std::string>& texts) {
    const std::string symbol = Without(Without(key, kList), " *O");
    const ChainPointer chain = FindChain(symbol, kChainOptionList);
    if (!chain) return;
    for (const std::string& text : texts) {
        auto item = std::make_unique<CInternalBundledChainItem>(chain->IsSingleThreaded(), text, symbol);
        if (!chain->FindItem(item->GetSymbol())) chain->AddItem(std::move(item)); // it has been asked for again
    }
    chain->DeliverNewItems();
}

// --- Quotes that belong to a chain ---

// Rolled contracts come from a request for all of a family, whose text ends in a star.
static std::string RolledChainText(const std::string& symbol) {
    const size_t dash = symbol.find('-'), slash = symbol.find('/');
    const std::string ending = dash == symbol.npos ? "" : symbol.substr(dash);
    if (slash != symbol.npos) return symbol.substr(0, slash) + "/*" + ending;
    const size_t at = symbol.find('@');
    return (at == symbol.npos ? "" : symbol.substr(0, at)) + "@*" + ending;
}

void ChainRequests::DeliverChainRecord(const std::string& symbol, FieldStore record) {
    const auto add = [&](const std::string& text, int kind) {
        if (const ChainPointer chain = FindChain(text, kind)) AddChainRecord(*chain, text, symbol, record);
    };
    const SymbolText parts = SplitSymbolText(symbol);
    switch (record.IntOf(IQuote::FIELD_CATEGORY)) {
    case 'Y': return add(parts.full, kChainSpreads);
    case 'H':
        if (symbol.find("#R") == symbol.npos) return add(parts.full, kChainFutures);
        if (symbol.find("#RSCW") != symbol.npos) return add(RolledChainText(symbol), kChainRolledContinuous);
        if (symbol.find("#RSW") != symbol.npos) return add(RolledChainText(symbol), kChainRolledWeekly);
        if (symbol.find("#RS") != symbol.npos) return add(RolledChainText(symbol), kChainRolled);
        return;
    case 'I': {
        const std::string underlying(record.TextOf(IQuote::FIELD_UNDERLYING));
        const size_t blank = underlying.find(' ');
        if (blank == underlying.npos || underlying.size() < blank + 3) return;
        add(Format("%s %s%s", parts.root, underlying.substr(blank + 1, 2), parts.dash), kChainFutureOptions);
        return add(parts.full, kChainFutureOptions);
    }
    }
}

void ChainRequests::AddChainRecord(CInternalChain& chain, const std::string& itemKey, const std::string& symbol, const FieldStore& record) {
    const bool regional = chain.GetKind() == kChainRegional;
    const std::string& itemSymbol = regional ? itemKey : symbol;
    ChainItemBase* item = chain.FindItem(itemSymbol);
    if (!item) {
        auto made = std::make_unique<CInternalChainItem>(chain.IsSingleThreaded(), chain.GetText(), itemSymbol);
        if (record.IntOf(IQuote::FIELD_CATEGORY) == 'H') made->SetUnderlyingText(itemKey);
        item = made.get();
        chain.AddItem(std::move(made));
    }
    if (const std::string_view text = record.TextOf(IQuote::FIELD_UNDERLYING); !text.empty()) item->SetUnderlyingText(std::string(text));
    for (const int32_t field : {IQuote::FIELD_EXPIRATION_DATE, IQuote::FIELD_EXPIRATION_DATE_2}) {
        const int32_t date = record.IntOf(field);
        if (date == 0) continue;
        item->SetExpiration(std::to_string(date));
        break;
    }
    double strike;
    if (record.GetDoubleValue(IQuote::FIELD_STRIKE, strike)) item->SetItemPrice(strike);

    int32_t number;
    const bool asked = record.GetInt(IQuote::FIELD_CHAIN_REQUEST, number);
    if (!asked && !regional) return chain.DeliverNewItems();
    CInternalQuote shown(m_manager, symbol, symbol);
    shown.LoadValues(record);
    IQuoteListener* const listener = asked ? chain.DeliverItemQuoteToRequest(item, &shown, number) : chain.DeliverItemQuotes(&shown);
    if (listener) m_feed.AddInternalListener(symbol, record, listener);
}
