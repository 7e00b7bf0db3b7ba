#include "quillmod/depth/InternalMarketDepth.h"

#include "platform/core/include/Text.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/FeedMgr.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <utility>

InternalMarketDepth::InternalMarketDepth(CInternalManager& manager, std::string symbol, Quillmod::DEPTHTYPE type)
    : IMarketDepth(manager.IsSingleThreaded()), m_manager(manager), m_symbol(std::move(symbol)), m_type(type) {
    for (const DepthSource& source : DepthSources()) m_enabled[size_t(source.kind)] = source.depthType == type;
    m_manager.AddLiveSet(this);
    SubscribeQuote();
}

InternalMarketDepth::~InternalMarketDepth() {
    m_manager.RemoveLiveSet(this);
    InternalMarketDepth::Close();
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

void InternalMarketDepth::Refresh() {
    Close();
    SubscribeQuote();
}

void InternalMarketDepth::OnQuoteUpdate(IQuote* quote) {
    const IAutoLock lock(this);
    char official[64] = {}, exchange[8] = {};
    if (quote != m_quote || !quote->GetString(IQuote::FIELD_SYMBOL, official, sizeof official) || !*official || *official == '$'
        || !quote->GetString(IQuote::FIELD_EXCHANGE, exchange, sizeof exchange))
        return;
    ReleaseQuote();
    ChooseBooks(exchange);
    RequestBooks(official);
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

void InternalMarketDepth::RequestBooks(const std::string& official) {
    const CFeedMgr* feed = m_manager.GetFeed(kFeedDepth);
    if (!feed) return;
    for (const DepthSource& source : DepthSources()) {
        if (!source.requested || !m_enabled[size_t(source.kind)] || (source.tsxOnly && !IsTsxSymbol(official))) continue;
        if (IConnectionProvider* provider = m_manager.GetConnectionProvider())
            provider->RequestBook(feed->GetHandle(), ProviderKey(source).c_str());
        tolbrin::OpenBook(feed->GetHandle(), source.book, official.c_str(), source.flag);
        m_requested.set(size_t(source.kind));
    }
    m_official = official;
}

void InternalMarketDepth::ReleaseBooks() {
    const CFeedMgr* feed = m_manager.GetFeed(kFeedDepth);
    const std::string official = std::exchange(m_official, "");
    if (official.empty() || !feed) return;
    for (const DepthSource& source : DepthSources()) {
        if (!m_requested[size_t(source.kind)]) continue;
        IConnectionProvider* provider = m_manager.GetConnectionProvider();
        if (provider && !provider->ReleaseBook(feed->GetHandle(), ProviderKey(source).c_str())) continue;
        tolbrin::CloseBook(feed->GetHandle(), source.book, official.c_str(), source.flag);
        m_requested.reset(size_t(source.kind));
    }
}

// Rows

int InternalMarketDepth::Count(int side) const {
    const IAutoLock lock(this);
    return int(m_rows[side].size());
}

const IMarketDepthData* InternalMarketDepth::GetRow(int side, int index) const {
    const IAutoLock lock(this);
    return index >= 0 && size_t(index) < m_rows[side].size() ? &m_rows[side][size_t(index)] : nullptr;
}

bool InternalMarketDepth::Apply(const CSuperMontageData& row, Rows& rows) {
    const auto old = std::ranges::find(rows, row.key, &CSuperMontageData::key);
    if (row.action == CSuperMontageData::kDelete) {
        if (old == rows.end()) return false;
        rows.erase(old);
    } else if (old == rows.end()) {
        rows.push_back(row);
    } else {
        const CSuperMontageData before = std::exchange(*old, row);
        old->Follow(before);
    }
    return true;
}

void InternalMarketDepth::Take(const std::string& symbol, const DepthMessage& message) {
    const IAutoLock lock(this);
    if (symbol.empty() || symbol != m_official || !(m_enabled.to_ulong() & message.sources)) return;
    bool changed[2] = {};
    for (const CSuperMontageData& row : message.rows) changed[row.side] |= Apply(row, m_rows[row.side]);
    if (!changed[0] && !changed[1]) return;
    for (const int side : {0, 1})
        if (changed[side])
            std::sort(m_rows[side].begin(), m_rows[side].end(),
                      [](const CSuperMontageData& a, const CSuperMontageData& b) { return a.IsBefore(b); });
    m_listeners.ForEach([this](IMarketDepthListener* listener) { listener->OnMarketDepthUpdate(this); });
}
