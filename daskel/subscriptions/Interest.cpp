#include "daskel/subscriptions/Interest.h"

#include "daskel/Daskel.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Symbols.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/DDE.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/subscriptions/Vesk.h"

using namespace interest;

namespace {

// By record kind.
// clang-format off
constexpr std::string_view kAllLists[] = {
    "ALL_STOCK", "ALL_FUTURE", "ALL_FUTUREOPTION", "ALL_CURRENCYOPTION", "ALL_INDICE", "ALL_MUTUAL", "ALL_MONEY", "ALL_STOCKOPTION",
    "ALL_SPORT", "ALL_HEADLINE", "ALL_FILE", "ALL_GAINER", "ALL_NEWSALERT", "ALL_PASS", "ALL_NYSE", "ALL_AMEX",
    "ALL_NASD", "ALL_CME", "ALL_COMX", "ALL_CBT", "ALL_KCBT", "ALL_NYME", "ALL_MIDA", "ALL_CEC",
    "ALL_TC", "ALL_VC", "ALL_MC", "ALL_AC", "ALL_LF", "ALL_MA", "ALL_LM", "ALL_LC",
    "ALL_IP", "ALL_SI", "ALL_ATA", "ALL_FX", "ALL_GB", "ALL_TS", "ALL_TG", "ALL_TO",
    "ALL_SA", "ALL_SM", "ALL_SZ", "ALL_SH", "ALL_MX", "ALL_OC", "ALL_HK", "ALL_FX",
    "ALL_GB", "ALL_LSE", "ALL_WCE", "ALL_DTB", "ALL_NEWSSTORY", "ALL_BOND", "ALL_ZB", "ALL_TICK",
    "ALL_CLOSE", "ALL_OTHER", "ALL_1C", "ALL_NQ", "ALL_CIDR", "ALL_SPREAD", "ALL_QUESTION"};
// clang-format on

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

constexpr int kFirstWildcard = 1, kSecondWildcard = 2;
constexpr int kFeedWithSideExchanges = 4;

uint64_t s_generation = 1;

const SubscriptionEntry* EntryOf(std::string_view name, InterestMode mode) {
    return g_vesk && mode != InterestMode::Clients ? g_vesk->FindEntry(name) : nullptr;
}
bool HasLink(std::string_view name, InterestMode mode) { return g_dde && mode != InterestMode::Entries && g_dde->HasLinks(name); }
bool HasSocket(std::string_view name) { return g_socks && g_socks->IsSymbolWanted(name); }

bool IsTakenWithoutSubscriber(int recordKind) {
    for (const auto& row : kTakeAll)
        if (row.recordKind == recordKind) return g_main && Options().*row.setting;
    return false;
}

bool IsDroppedFuture(char exchange, int recordKind) {
    return recordKind == kFutureList && (exchange == '.' || exchange == '=') && Options().feedType == kFeedWithSideExchanges
           && Options().futuresDrop;
}

} // namespace

void interest::Changed() { ++s_generation; }

DerivedNames::DerivedNames(std::string_view name, char exchangeCode, int kind)
    : symbol(name), chainList(MakeChainListSymbol(exchangeCode, name, kind)), kindList(GetAllListName(kind)), exchange(exchangeCode),
      recordKind(kind) {
    if (!AcceptsDerivedForms(name, kind)) return;
    const std::string suffixed = MakeSuffixedChainWildcard(name, kind);
    wildcard = kind == kStockList && Options().regionals ? MakeChainWildcard(name, kind, kFirstWildcard) : suffixed;
    if (!suffixed.empty()) filteredChain = suffixed + '(';
    if (kind == kStockOptionList || kind == kIndexOptionList || kind == kOtherOptionList)
        secondWildcard = MakeChainWildcard(name, kind, kSecondWildcard);
}

uint32_t DerivedNames::Interest(InterestMode mode) const {
    if (m_generation != s_generation || m_mode != mode) {
        m_mask = Gather(mode);
        m_generation = s_generation;
        m_mode = mode;
    }
    if (IsDroppedFuture(exchange, recordKind)) return 0;
    return mode != InterestMode::Clients && IsTakenWithoutSubscriber(recordKind) ? m_mask | KindListEntry : m_mask;
}

uint32_t DerivedNames::Gather(InterestMode mode) const {
    uint32_t mask = 0;
    for (const auto& row : kNames) {
        const std::string& name = this->*row.name;
        if (name.empty()) continue;
        const SubscriptionEntry* entry = EntryOf(name, mode);
        if (entry && entry->IsActive()) mask |= row.entry;
        if ((entry && entry->ddeMark) || HasLink(name, mode)) mask |= row.dde;
        if (HasSocket(name)) mask |= row.socket;
    }
    if (!filteredChain.empty()) {
        if (g_vesk && mode != InterestMode::Clients && g_vesk->Filters().Find(wildcard)) mask |= WildcardEntry;
        if (HasSocket(filteredChain)) mask |= FilteredChainSocket;
    }

    // The list of all ticks carries only what is subscribed for some other reason.
    const bool subscribed = mask & kEntries;
    const SubscriptionEntry* ticks = subscribed && !kindList.empty() ? EntryOf(kAllTick, mode) : nullptr;
    if ((ticks && ticks->ddeMark && ticks->IsActive()) || HasLink(kAllTick, mode)) mask |= TickDde;
    if (subscribed && HasSocket(kAllTick)) mask |= TickSocket;
    return mask;
}

uint32_t GetSymbolInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode) {
    return DerivedNames(symbol, exchange, recordKind).Interest(mode);
}

uint32_t GetRecordInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode) {
    uint32_t mask = GetSymbolInterest(symbol, exchange, recordKind, mode);
    if (!g_db || (recordKind != kFutureList && recordKind != kFutureOptionList)) return mask;
    if (const std::string forward = g_db->GetForwardSymbolBySymbol(symbol); !forward.empty())
        mask |= GetSymbolInterest(forward, kNoExchange, kNoRecordKind, mode) & (SymbolEntry | SymbolDde | SymbolSocket);
    return mask;
}

uint32_t GetAllCloseInterest() {
    uint32_t mask = 0;
    if (HasLink(kAllClose, InterestMode::All)) mask |= CloseDde;
    if (HasSocket(kAllClose)) mask |= CloseSocket;
    return mask;
}

std::string_view GetAllListName(int recordKind) {
    return recordKind >= 0 && recordKind < std::ssize(kAllLists) ? kAllLists[recordKind] : std::string_view();
}
