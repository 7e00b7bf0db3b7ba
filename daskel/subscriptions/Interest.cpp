// Who wants a symbol: the entries of the subscriptions, DDE links and socket clients.
#include "daskel/subscriptions/Vesk.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Kinds.h"
#include "daskel/db/ND.h"

using namespace interest;

namespace {

constexpr struct {
    std::string DerivedNames::*name;
    uint32_t entry, dde, socket;
} kNames[] = {
    {&DerivedNames::symbol, SymbolEntry, SymbolDde, SymbolSocket},
    {&DerivedNames::chainList, ChainListEntry, ChainListDde, ChainListSocket},
    {&DerivedNames::kindList, KindListEntry, KindListDde, KindListSocket},
    {&DerivedNames::wildcard, WildcardEntry, WildcardDde, WildcardSocket},
    {&DerivedNames::secondWildcard, SecondWildcardEntry, SecondWildcardDde, SecondWildcardSocket},
};

// Records of these kinds are stored without any subscriber while their setting is on.
constexpr struct {
    ListKind recordKind;
    int Settings::*setting;
} kTakeAll[] = {{kHeadlineList, &Settings::headlineOutput},
                {kNewsStoryList, &Settings::newsStoryOutput},
                {kGainerList, &Settings::gainerOutput},
                {kNewsAlertList, &Settings::newsAlertOutput}};

constexpr int kFeedWithSideExchanges = 4;

bool HasName(const ClientNames* clients, std::string_view name) { return clients && clients->HasName(name); }

bool IsTakenWithoutSubscriber(int recordKind) {
    for (const auto& row : kTakeAll)
        if (row.recordKind == recordKind) return Options().*row.setting;
    return false;
}

bool IsDroppedFuture(char exchange, int recordKind) {
    return recordKind == kFutureList && (exchange == '.' || exchange == '=') && Options().feedType == kFeedWithSideExchanges
           && Options().futuresDrop;
}

} // namespace

uint32_t CVesk::Interest(const DerivedNames& names, InterestMode mode) const {
    DerivedNames::Remembered& last = names.remembered;
    if (last.generation != m_generation || last.mode != mode) last = {m_generation, GatherInterest(names, mode), mode};
    if (IsDroppedFuture(names.exchange, names.recordKind)) return 0;
    return mode != InterestMode::Clients && IsTakenWithoutSubscriber(names.recordKind) ? last.mask | KindListEntry : last.mask;
}

uint32_t CVesk::GatherInterest(const DerivedNames& names, InterestMode mode) const {
    const auto entryOf = [&](std::string_view name) { return mode != InterestMode::Clients ? FindEntry(name) : nullptr; };
    const auto hasLink = [&](std::string_view name) { return mode != InterestMode::Entries && HasName(m_links, name); };
    uint32_t mask = 0;
    for (const auto& row : kNames) {
        const std::string& name = names.*row.name;
        if (name.empty()) continue;
        const SubscriptionEntry* entry = entryOf(name);
        if (entry && entry->IsActive()) mask |= row.entry;
        if ((entry && entry->ddeMark) || hasLink(name)) mask |= row.dde;
        if (HasName(m_sockets, name)) mask |= row.socket;
    }
    if (!names.filteredChain.empty()) {
        if (mode != InterestMode::Clients && m_filters.Find(names.wildcard)) mask |= WildcardEntry;
        if (HasName(m_sockets, names.filteredChain)) mask |= FilteredChainSocket;
    }

    // The list of all ticks carries only what is subscribed for some other reason.
    const bool subscribed = mask & kEntries;
    const SubscriptionEntry* ticks = subscribed && !names.kindList.empty() ? entryOf(kAllTick) : nullptr;
    if ((ticks && ticks->ddeMark && ticks->IsActive()) || hasLink(kAllTick)) mask |= TickDde;
    if (subscribed && HasName(m_sockets, kAllTick)) mask |= TickSocket;
    return mask;
}

uint32_t CVesk::GetSymbolInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode) const {
    return Interest(DerivedNames(symbol, exchange, recordKind), mode);
}

uint32_t CVesk::GetRecordInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode) const {
    uint32_t mask = GetSymbolInterest(symbol, exchange, recordKind, mode);
    if (recordKind != kFutureList && recordKind != kFutureOptionList) return mask;
    if (const std::string forward = m_db.GetForwardSymbolBySymbol(symbol); !forward.empty())
        mask |= GetSymbolInterest(forward, kNoExchange, kNoRecordKind, mode) & (SymbolEntry | SymbolDde | SymbolSocket);
    return mask;
}

uint32_t CVesk::GetAllCloseInterest() const {
    return (HasName(m_links, kAllClose) ? CloseDde : 0u) | (HasName(m_sockets, kAllClose) ? CloseSocket : 0u);
}
