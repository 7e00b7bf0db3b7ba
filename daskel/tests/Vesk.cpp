#include "daskel/tests/DeliveryRig.h"

#include <gmock/gmock.h>

using namespace interest;

namespace {
struct Subscriptions : testing::Test, DeliveryRig {};
} // namespace

TEST_F(Subscriptions, OnlySymbolsAndListsOfRecordsGetAnEntry) {
    const std::pair<const char*, SubscribeResult> cases[] = {
        {"LIST_STOCK", SubscribeResult::List}, {"ALL_FILE", SubscribeResult::Category}, {"MESSAGE_STATUS", SubscribeResult::Message},
        {"IBM", SubscribeResult::New},         {"IBM", SubscribeResult::Known},         {"ALL_STOCK", SubscribeResult::New},
        {"$DKSYMCNT", SubscribeResult::New}};
    for (const auto& [symbol, result] : cases) EXPECT_EQ(vesk.SubscribeSymbol(symbol, 0), result) << symbol;
    EXPECT_EQ(vesk.CountUserSymbols(false), 3);
    EXPECT_EQ(vesk.CountUserSymbols(true), 2);
}

TEST_F(Subscriptions, TheRememberedInterestFollowsEveryChange) {
    const DerivedNames names("IBM", 'N', kStockList);
    EXPECT_EQ(vesk.Interest(names, InterestMode::Entries), 0u);
    vesk.Subscribe("IBM", {.flags = SubscriptionEntry::kPassive}, true);
    EXPECT_EQ(vesk.Interest(names, InterestMode::Entries), 0u);
    auto client = Connect({"IBM", "ALL_NYSE"});
    EXPECT_EQ(vesk.Interest(names, InterestMode::Entries), SymbolEntry | SymbolSocket | ChainListEntry | ChainListSocket);
    EXPECT_EQ(vesk.Interest(names, InterestMode::Clients), SymbolSocket | ChainListSocket);
    EXPECT_FALSE(vesk.Unsubscribe("IBM"));
    client.reset();
    EXPECT_TRUE(PumpFor(kPatience, [&] { return vesk.Interest(names, InterestMode::Entries) == 0; }));
}

TEST_F(Subscriptions, TheFeedIsToldInOrderAndNothingTwice) {
    vesk.RequestStory("IBM");
    vesk.RequestStory("IBM");
    vesk.Release("IBM");
    vesk.ProcessDropQueue();
    vesk.RequestStory("IBM");
    Tick();
    EXPECT_THAT(toFeed, testing::ElementsAre("+IBM", "-IBM", "+IBM"));
}

TEST_F(Subscriptions, ARecordStaysWhileItServesAnotherName) {
    for (const char* other : {"IBM=N", "ALL_STOCK"}) {
        vesk.SubscribeSymbol("IBM", 0);
        vesk.SubscribeSymbol(other, 0);
        StockTrade("IBM", 1).Load();
        vesk.Release("IBM");
        Tick();
        EXPECT_TRUE(db.FindRecord("IBM", kStock)) << other;
        vesk.Release(other);
        Tick();
    }
}
