#include "daskel/delivery/ListWalk.h"

#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/records/QuoteRecord.h"

namespace {

constexpr std::string_view kListPrefix = "LIST_";

// The keys of a chain's members all begin alike, except in the chains of a whole exchange.
std::string ChainPrefix(std::string_view wildcard, int kind) {
    if (wildcard.starts_with('*')) return "";
    const std::string root(GetSymbolRoot(wildcard));
    if (kind == kStock) return root;
    return (kind == kIndexOption || kind == kOtherOption ? "O:" : "") + root + ' ';
}

} // namespace

ListWalk::ListWalk(const Delivery& home, std::string_view name) : m_home(home), m_regional(GetRegionalSuffix(Before(name, '('))) {
    const std::string_view subject = name.starts_with(kListPrefix) ? name.substr(kListPrefix.size()) : name;
    int kind = GetListTypeSymbolKind(name);
    std::string prefix;
    if (Contains(subject, '*')) {
        m_wildcard = ChainWildcard(subject);
        m_filter.Add(subject);
        prefix = ChainPrefix(m_wildcard, kind);
    } else if (GetListType(name) == ListType::None) { // the stocks that begin so
        kind = kStock;
        prefix = subject;
    } else {
        m_exchanges = GetListExgFromName(name);
    }
    if (kind != kNoSymbol) m_records = {.kind = kind, .prefix = std::move(prefix)};
}

const CDBBase* ListWalk::Next() {
    if (!m_records || m_home.host.IsUnderMaintenance(m_records->kind)) return nullptr;
    const CDBBase* record = m_home.db.NextRecord(*m_records);
    if (!record) GoOnWithNextKind();
    return record && Takes(*record) ? record : nullptr;
}

// An exchange's list goes on with what else is traded there.
void ListWalk::GoOnWithNextKind() {
    const int kind = m_records->kind;
    m_records.reset();
    if (kind == kStock && m_exchanges.letter == kIndexExchange) m_records = {.kind = kIndex};
    if (kind == kFuture && m_exchanges.letter) m_records = {.kind = kFutureOption};
}

bool ListWalk::Takes(const CDBBase& record) const {
    const auto* quote = dynamic_cast<const CQuoteRecord*>(&record);
    if (!quote) return m_wildcard.empty();
    if (m_wildcard.empty()) return m_exchanges.Accepts(record.ExchangeLetter()) || (record.kind == kStock && !record.ExchangeLetter());

    // A chain's list holds what its subscribers get.
    const DerivedNames& names = quote->Names();
    const bool wholeKind = m_wildcard.starts_with('*') && GetExchangeSuffix(m_wildcard).empty();
    if (!wholeKind && m_wildcard != names.wildcard && m_wildcard != names.secondWildcard && m_wildcard != names.chainList) return false;
    return !m_filter.Find(m_wildcard) || m_filter.Takes(m_wildcard, quote->GetChainValues());
}
