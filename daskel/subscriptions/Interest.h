// Who wants a symbol? The answer is a mask over three consumers (subscription entries, DDE links, socket clients) and the names under
// which the symbol is delivered.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

namespace interest {

// clang-format off
enum Bit : uint32_t {
    SymbolEntry = 0x1,    ChainListEntry = 0x2,    KindListEntry = 0x4,     WildcardEntry = 0x8,     SecondWildcardEntry = 0x80000,
    SymbolDde = 0x10,     ChainListDde = 0x20,     KindListDde = 0x40,      WildcardDde = 0x80,      SecondWildcardDde = 0x100000,
    SymbolSocket = 0x400, ChainListSocket = 0x800, KindListSocket = 0x1000, WildcardSocket = 0x2000, SecondWildcardSocket = 0x200000,
    TickDde = 0x4000, TickSocket = 0x8000, CloseDde = 0x10000, CloseSocket = 0x20000,
    FilteredChainSocket = 0x40000
};
// clang-format on
constexpr uint32_t kEntries = SymbolEntry | ChainListEntry | KindListEntry | WildcardEntry | SecondWildcardEntry;
constexpr uint32_t kDde = SymbolDde | ChainListDde | KindListDde | WildcardDde | SecondWildcardDde;
constexpr uint32_t kSockets = SymbolSocket | ChainListSocket | KindListSocket | WildcardSocket | SecondWildcardSocket | FilteredChainSocket;
constexpr uint32_t kClients = kDde | kSockets; // a symbol without any of these is dropped

// Consumers call this whenever they gain or lose a name, so that remembered masks are made again.
void Changed();

} // namespace interest

enum class InterestMode {
    Entries = 0, // entries and sockets; DDE shows through marked entries
    All = 1,
    Clients = 2 // DDE links and sockets
};
constexpr char kNoExchange = char(255);
constexpr int kNoRecordKind = -1;
constexpr std::string_view kAllTick = "ALL_TICK", kAllClose = "ALL_CLOSE";

// The names under which a symbol is delivered. A stored record keeps them, and with them its last mask: while no subscription changes,
// asking again costs one comparison.
class DerivedNames {
public:
    DerivedNames() = default;
    DerivedNames(std::string_view symbol, char exchange, int recordKind);

    uint32_t Interest(InterestMode mode) const;

    std::string symbol;
    std::string chainList, kindList;
    std::string wildcard, secondWildcard;
    std::string filteredChain; // the wildcard followed by "(", under which clients with a filter are filed
    char exchange = kNoExchange;
    int recordKind = kNoRecordKind;

private:
    uint32_t Gather(InterestMode mode) const;

    mutable uint64_t m_generation = 0;
    mutable uint32_t m_mask = 0;
    mutable InterestMode m_mode = InterestMode::Entries;
};

uint32_t GetSymbolInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode = InterestMode::Entries);
// Also counts those who want a future under the name of its forward.
uint32_t GetRecordInterest(std::string_view symbol, char exchange, int recordKind, InterestMode mode);
uint32_t GetAllCloseInterest();
std::string_view GetAllListName(int recordKind); // empty for kinds without a list
