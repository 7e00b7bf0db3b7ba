#include "quillmod/depth/InternalMarketDepth.h"

#include "platform/core/include/Text.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <utility>

InternalMarketDepth::InternalMarketDepth(ManagerServices& manager, std::shared_ptr<All> all, std::string symbol, Quillmod::DEPTHTYPE type)
    : IMarketDepth(manager.IsSingleThreaded()), m_manager(manager), m_all(std::move(all)), m_symbol(std::move(symbol)), m_type(type) {
    m_all->insert(this);
    for (const DepthSource& source : DepthSources()) m_enabled[size_t(source.kind)] = source.depthType == type;
    m_manager.AddLiveSet(this);
    SubscribeQuote();
}

InternalMarketDepth::~InternalMarketDepth() {
    m_manager.RemoveLiveSet(this);
    InternalMarketDepth::Close();
    const IAutoLock lock(this);
    m_all->erase(this);
}

void InternalMarketDepth::Close() {
    const IAutoLock lock(this);
    ReleaseBooks();
    ReleaseQuote();
}

void InternalMarketDepth::SubscribeQuote() {
    if (!m_quote) m_quote = m_manager.SubscribeQuote(m_symbol.c_str(), this, 1);
}

void InternalMarketDepth::ReleaseQuote() {
    if (IQuote* quote = std::exchange(m_quote, nullptr)) m_manager.UnsubscribeQuote(quote, this);
}

void InternalMarketDepth::AddListener(IMarketDepthListener* listener) {
    const IAutoLock lock(this);
    m_listeners.Add(listener);
    if (m_isKnown) listener->OnMarketDepthUpdate(this);
}

void InternalMarketDepth::Refresh() {
    Close();
    m_isKnown = false;
    SubscribeQuote();
}

void InternalMarketDepth::OnQuoteUpdate(IQuote* quote) {
    const IAutoLock lock(this);
    char official[64] = {}, exchange[8] = {};
    if (quote != m_quote || !quote->GetString(IQuote::FIELD_SYMBOL, official, sizeof official) || !*official || official == m_official)
        return;
    if (*official == '$' || !quote->GetString(IQuote::FIELD_EXCHANGE, exchange, sizeof exchange)) {
        if (!m_isKnown) TellListeners();
        return;
    }
    if (official == m_symbol)
        ReleaseQuote();
    else
        ReleaseBooks(); // "ES 1!" goes on to the next contract, so its quote is followed
    ChooseBooks(exchange);
    RequestBooks(official);
    if (m_requested.none()) TellListeners(); // no answer will
}

// Books of one exchange name it from the start.
void InternalMarketDepth::ChooseBooks(std::string exchange) {
    if (m_type != Quillmod::kLevel2) return;
    if (const std::string actual = SymbolDefaults().GetMontageActualExchanges(exchange); !actual.empty()) exchange = actual;
    m_enabled.set(size_t(SourceOfExchange(exchange)));
}

std::string InternalMarketDepth::ProviderKey(const DepthSource& source) const {
    return Format("%s,%s,%s", m_symbol, Quillmod::DT2S(m_type), source.name);
}

// "ES 1!" and the contract behind it, or two depth types of a stock, read the same book. The feed knows it only once.
bool InternalMarketDepth::Reads(const DepthSource& source, const std::string& official) const {
    return m_official == official && m_requested[size_t(source.kind)];
}

void InternalMarketDepth::RequestBooks(const std::string& official) {
    const IFeed* feed = m_manager.GetFeed(kFeedDepth);
    if (!feed) return;
    m_official = official;
    for (const DepthSource& source : DepthSources()) {
        if (!source.requested || !m_enabled[size_t(source.kind)] || (source.tsxOnly && !IsTsxSymbol(official))) continue;
        if (IConnectionProvider* provider = m_manager.GetConnectionProvider())
            provider->RequestBook(feed->GetHandle(), ProviderKey(source).c_str());
        tolbrin::OpenBook(feed->GetHandle(), source.book, official.c_str(), source.flag);
        m_requested.set(size_t(source.kind));
        for (InternalMarketDepth* book : *m_all) // the feed begins anew for all of them
            if (book->Reads(source, official)) book->m_unanswered.set(size_t(source.kind));
    }
}

void InternalMarketDepth::ReleaseBooks() {
    const IFeed* feed = m_manager.GetFeed(kFeedDepth);
    const std::string official = std::exchange(m_official, "");
    if (official.empty() || !feed) return;
    for (const DepthSource& source : DepthSources()) {
        if (!m_requested[size_t(source.kind)]) continue;
        IConnectionProvider* provider = m_manager.GetConnectionProvider();
        if (provider && !provider->ReleaseBook(feed->GetHandle(), ProviderKey(source).c_str())) continue;
        if (std::ranges::none_of(*m_all, [&](const InternalMarketDepth* book) { return book->Reads(source, official); }))
            tolbrin::CloseBook(feed->GetHandle(), source.book, official.c_str(), source.flag);
        m_requested.reset(size_t(source.kind));
    }
}

// Rows

int InternalMarketDepth::Count(int side) const {
    const IAutoLock lock(this);
    return m_rows[side].Count();
}

const IMarketDepthData* InternalMarketDepth::GetRow(int side, int index) const {
    const IAutoLock lock(this);
    return m_rows[side].At(index);
}

void InternalMarketDepth::Take(const std::string& symbol, const DepthMessage& message) {
    const IAutoLock lock(this);
    if (symbol.empty() || symbol != m_official || !(m_enabled.to_ulong() & message.sources)) return;
    bool changed = DropOldRows(message.sources);
    for (const CSuperMontageData& row : message.rows) changed |= m_rows[row.side].Apply(row);
    if (changed) TellListeners();
}

void InternalMarketDepth::TakeStatus(const std::string& symbol) {
    const IAutoLock lock(this);
    if (symbol.empty() || symbol != m_official) return;
    DropOldRows(~0u); // of an empty book nothing else comes
    TellListeners();
}

// Answers whether there were any.
bool InternalMarketDepth::DropOldRows(uint32_t sources) {
    sources &= uint32_t(m_unanswered.to_ulong());
    if (!sources) return false;
    m_unanswered &= ~sources;
    const bool bids = m_rows[CSuperMontageData::kBid].RemoveFrom(sources), asks = m_rows[CSuperMontageData::kAsk].RemoveFrom(sources);
    return bids || asks;
}

void InternalMarketDepth::TellListeners() {
    m_isKnown = true;
    m_listeners.ForEach([this](IMarketDepthListener* listener) { listener->OnMarketDepthUpdate(this); });
}
