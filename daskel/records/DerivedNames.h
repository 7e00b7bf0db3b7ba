// The names under which a symbol is delivered, and the mask that tells who wants them: three consumers (subscription entries, DDE links,
// socket clients) and each name.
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

} // namespace interest

enum class InterestMode {
    Entries = 0, // entries and sockets; DDE shows through marked entries
    All = 1,
    Clients = 2 // DDE links and sockets
};
constexpr char kNoExchange = char(255);
constexpr int kNoRecordKind = -1;
constexpr std::string_view kAllTick = "ALL_TICK", kAllClose = "ALL_CLOSE";

struct DerivedNames {
    DerivedNames() = default;
    DerivedNames(std::string_view symbol, char exchange, int recordKind);

    std::string symbol;
    std::string chainList, kindList;
    std::string wildcard, secondWildcard;
    std::string filteredChain; // the wildcard followed by "(", under which clients with a filter are filed
    char exchange = kNoExchange;
    int recordKind = kNoRecordKind;

    // A stored record keeps its names, and with them the last mask: while no subscription changes, asking again costs one comparison.
    struct Remembered {
        uint64_t generation = 0;
        uint32_t mask = 0;
        InterestMode mode = InterestMode::Entries;
    };
    mutable Remembered remembered;
};
