// The order book of a running market as a host sees it.
#include "client/bridge/MyQuoteListener.h"
#include "client/include/LevelIIIds.h"
#include "tests/support/LiveHost.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

namespace {

struct DepthSink : ILevelIISetSink {
    int books = 0, rows = 0;
    void OnChange(LevelIISet* set, int code, int side, int32_t pos, int32_t) override {
        books += code == 1;
        if (code != 2) return;
        ++rows;
        EXPECT_LT(pos, side ? set->GetNBids() : set->GetNAsks());
    }
};

std::vector<uint32_t> Prices(int count, bool (LevelIISet::*read)(int32_t, int16_t, uint32_t*) const, const LevelIISet& set) {
    std::vector<uint32_t> prices(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) EXPECT_TRUE((set.*read)(i, 1, &prices[size_t(i)]));
    return prices;
}

} // namespace

TEST(LiveDepth, ABookComesWholeAndThenRowByRow) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());

    LevelIISet* set = pArkwellClient->CreateLevelIISet("XYZ");
    ASSERT_TRUE(set);
    DepthSink sink;
    set->SetSink(&sink);
    set->Init();
    ASSERT_TRUE(PumpFor(15000, [&] { return sink.books > 0 && sink.rows > 3; })) << sink.books << " books, " << sink.rows << " rows";
    EXPECT_FALSE(set->IsRequestPending());
    const std::vector<uint32_t> bids = Prices(set->GetNBids(), &LevelIISet::GetBidRecDWord, *set);
    const std::vector<uint32_t> asks = Prices(set->GetNAsks(), &LevelIISet::GetAskRecDWord, *set);
    ASSERT_FALSE(bids.empty());
    ASSERT_FALSE(asks.empty());
    EXPECT_LT(*std::max_element(bids.begin(), bids.end()), *std::min_element(asks.begin(), asks.end()));
    char maker[16] = {};
    EXPECT_TRUE(set->GetBidRecString(0, 3, maker, sizeof maker));
    EXPECT_EQ(std::string(maker).size(), 4u);

    // A second set of the symbol has the book at once.
    LevelIISet* second = pArkwellClient->CreateLevelIISet("XYZ");
    EXPECT_EQ(second->GetNBids(), set->GetNBids());
    pArkwellClient->DeleteLevelIISet(second);
    pArkwellClient->DeleteLevelIISet(set);
}

// Nobody else may want the quote that tells it.
TEST(LiveDepth, ABookKeepsTheNotationOfItsPrices) {
    if (RunsInOwnProcess()) return;
    LiveHost host;
    ASSERT_TRUE(host.Connect());
    LevelIISet* set = pArkwellClient->CreateLevelIISet("BND H2");
    ASSERT_TRUE(set);
    DepthSink sink;
    set->SetSink(&sink);
    set->Init();
    const auto changes = [&](int count) { return PumpFor(20000, [&, end = sink.rows + count] { return sink.rows >= end; }); };
    const auto lastBid = [&] {
        char text[32] = "";
        set->GetBidRecString(set->GetNBids() - 1, LevelII::kPrice, text, sizeof text);
        return std::string(text);
    };
    ASSERT_TRUE(changes(3));
    EXPECT_NE(lastBid().find('\''), std::string::npos) << lastBid();
    QuoteListeners().ForEach([](MyListener& quote) { quote.Unsubscribe(); }); // as when they have been idle
    ASSERT_TRUE(changes(10));
    EXPECT_NE(lastBid().find('\''), std::string::npos) << lastBid();
    pArkwellClient->DeleteLevelIISet(set);
}
