#include "ravolt/sheet/HotlistWrapper.h"

#include "client/include/ArkwellClient.h"
#include "client/include/SnapshotSet.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/DeferredSnapshots.h"
#include "ravolt/base/SymbolText.h"

#include <algorithm>
#include <optional>

static constexpr int kExchangePatienceMs = 3000; // a symbol's exchange is looked up apart from its quote, and may come after it

// Holds its quote only until it is decided.
class CHotlistWrapperItem {
public:
    CHotlistWrapperItem(const std::string& symbol, bool filtered) : entry{symbol, ""} {
        if (filtered) m_set = pArkwellClient->CreateSnapshotSet(symbol.c_str());
        if (m_set)
            m_set->Init();
        else
            passes = !filtered;
    }
    ~CHotlistWrapperItem() { ReleaseQuote(); }
    CHotlistWrapperItem(const CHotlistWrapperItem&) = delete;
    CHotlistWrapperItem& operator=(const CHotlistWrapperItem&) = delete;

    void Evaluate(const HotListFilter& filter, int waitedMs) {
        if (!passes.has_value()) passes = Judge(filter, waitedMs);
        if (passes.has_value()) ReleaseQuote();
    }

    HotListEntry entry;
    std::optional<bool> passes;

private:
    std::optional<bool> Judge(const HotListFilter& filter, int waitedMs) const;
    void ReleaseQuote() {
        if (m_set) pArkwellClient->DeleteSnapshotSet(std::exchange(m_set, nullptr));
    }

    SnapshotSet* m_set = nullptr;
};

std::optional<bool> CHotlistWrapperItem::Judge(const HotListFilter& filter, int waitedMs) const {
    char expression[256] = "";
    if (!m_set->GetExpr(expression, sizeof expression, false, nullptr) || m_set->IsRequestPending()) return std::nullopt;
    const std::pair<const HotListRange&, int16_t> ranges[] = {
        {filter.price, Snap::Last}, {filter.volume, Snap::Volume}, {filter.averageVolume, Snap::AverageVolume}};
    for (const auto& [range, field] : ranges)
        if (double value; range.IsActive() && !(m_set->GetDouble(field, &value) && range.Holds(value))) return false;
    if (!filter.FiltersExchanges()) return true;
    const std::string exchange = GetSymbolPrefix(expression);
    if (exchange == expression && waitedMs < kExchangePatienceMs) return std::nullopt;
    return Upper(filter.exchanges).find(exchange) != std::string::npos;
}

CHotlistWrapper::CHotlistWrapper() = default;
CHotlistWrapper::~CHotlistWrapper() = default;

void CHotlistWrapper::SetFilter(const HotListFilter& filter) {
    m_filter = filter;
    m_items.clear();
}

void CHotlistWrapper::SetEntries(const std::vector<HotListEntry>& entries, uint32_t tick) {
    const DeferredSnapshotSetCreation deferred;
    auto old = std::exchange(m_items, {});
    for (const HotListEntry& entry : entries) {
        const auto isIt = [&](const auto& item) { return item && CompareNoCase(item->entry.symbol, entry.symbol) == 0; };
        if (std::ranges::any_of(m_items, isIt)) continue;
        const auto known = std::ranges::find_if(old, isIt);
        m_items.push_back(known != old.end() ? std::move(*known)
                                             : std::make_unique<CHotlistWrapperItem>(entry.symbol, m_filter.IsActive()));
        m_items.back()->entry.value = entry.value;
    }
    m_startTick = tick;
}

bool CHotlistWrapper::EvaluateFilters(uint32_t tick) {
    const int waitedMs = TickDiff(tick, m_startTick);
    for (const auto& item : m_items) item->Evaluate(m_filter, waitedMs);
    return std::ranges::all_of(m_items, [](const auto& item) { return item->passes.has_value(); })
           || (m_filter.showUnchecked && waitedMs > m_filter.timeLimitSeconds * 1000);
}

std::vector<HotListEntry> CHotlistWrapper::Passing() const {
    std::vector<HotListEntry> entries;
    for (const auto& item : m_items)
        if (item->passes.value_or(true)) entries.push_back(item->entry);
    return entries;
}
