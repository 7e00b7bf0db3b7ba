#include "daskel/tests/DeliveryRig.h"

#include <gtest/gtest.h>

namespace {
thread_local size_t s_allocations = 0;
}

void* operator new(size_t size) {
    ++s_allocations;
    if (void* memory = std::malloc(size ? size : 1)) return memory;
    throw std::bad_alloc();
}
void* operator new(size_t size, const std::nothrow_t&) noexcept { return std::malloc(size ? size : 1); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

TEST(Database, AnUpdateOfAStoredRecordAllocatesNothing) {
    DeliveryRig rig;
    for (const auto& [letter, symbol] : {std::pair('B', "IBM"), {'A', "$INDU"}, {'H', "GC Z8"}, {'G', "IBM AT"}, {'K', "SAMPX"}}) {
        rig.vesk.SubscribeSymbol(symbol, 0);
        FeedRecord trade(letter, symbol, FeedRecord::kTrade);
        const auto block = trade.Price(fields::Last, 100).Real(fields::Beta, 1).Text(fields::LastVenue, "NYSE").ToBlock();
        for (int warm = 0; warm < 2; ++warm) rig.db.LoadFlatDB(block, kFromLink);
        const size_t before = s_allocations;
        rig.db.LoadFlatDB(block, kFromLink);
        EXPECT_EQ(s_allocations, before) << symbol;
        EXPECT_NE(rig.db.FindQuote(symbol), nullptr);
    }
}
