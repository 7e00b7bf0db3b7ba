// The order of a side's rows, their levels and what becomes of stale ones.
#include "ravolt/depth/DepthSide.h"
#include "ravolt/tests/ScriptedBook.h"

#include <gmock/gmock.h>

namespace {

struct Bids : testing::Test {
    ScriptedBook book;
    DepthSide side{BookSide::Bid};
    StalingPass pass{.expression = "NYSE:XYZ", .resort = true};
    Bids() { PenaltyBox() = {}; }

    // The makers from the top; "m" and "a" behind those staled by hand and automatically.
    std::string After(const std::vector<ScriptedOrder>& orders, bool byTime = false) {
        book.Send(orders);
        side.Read(book.Set(), "XYZ", {});
        side.Sort(byTime, &pass);
        std::string makers;
        for (int i = 0; i < side.Count(); ++i) makers += side.At(i)->maker + std::array{"", "m", "a"}[size_t(side.At(i)->staleness)];
        return makers;
    }
    MakerQuote QuoteAt(int position) const { return side.At(position)->Quote(BookSide::Bid, "nyse:xyz"); }
};

} // namespace

TEST_F(Bids, StandByPriceThenSizeOrTimeAndThoseThatTheDataCallStaleLast) {
    EXPECT_EQ(After({{"D", 999}, {"E", 1005, 100, 0, 'L'}, {"B", 1000, 100, 1}, {"A", 1000, 900, 3}, {"C", 1000, 100, 2}}), "ABCDE");
    EXPECT_EQ(After({}, true), "BCADE");
    EXPECT_EQ(After({{"A", 1000, 0}, {"D", 1001}}), "DBCE");
    EXPECT_EQ(side.At(0)->priceText, "10.01");
    EXPECT_EQ(side.At(0)->numbers.priceTick, 1);

    DepthSide asks(BookSide::Ask);
    book.Send({{.maker = "Y", .cents = 5, .side = kTradeAsk}, {.maker = "X", .cents = -5, .side = kTradeAsk}});
    asks.Read(book.Set(), "XYZ", 3);
    asks.Sort(false, nullptr);
    EXPECT_EQ(asks.At(0)->priceText, "-0.050");
}

TEST_F(Bids, SizesAddUpByLevelBeyondThirtyTwoBits) {
    constexpr uint32_t kHuge = 2'000'000'000;
    After({{"A", 9, kHuge}, {"B", 9, kHuge}, {"C", 9, kHuge}, {"D", 8, 2}, {"E", 7, 3}, {"F", 6, 4}, {"G", 5, 5}, {"H", 4, 6}});
    EXPECT_THAT(side.Sizes(), testing::ElementsAre(3 * int64_t(kHuge), 2, 3, 4, 11));
}

TEST_F(Bids, AStaledQuoteStaysSoUntilItsMakerQuotesAgain) {
    After({{"A", 1002}, {"B", 1001}, {"C", 1000}});
    PenaltyBox().ToggleManual(QuoteAt(0));
    EXPECT_EQ(After({{"B", 1001, 200, 1}}), "BCAm");
    pass.resort = false;
    EXPECT_EQ(After({}), "AmBC");
    EXPECT_THAT(PenaltyBox().GetStalenessInfo(QuoteAt(0)), testing::StartsWith("Manually staled: Y\r\nAuto-staled: N\r\n"));
    EXPECT_EQ(After({{"A", 1002, 100, 1}}), "ABC");
    EXPECT_EQ(PenaltyBox().GetStalenessInfo(QuoteAt(0)), "Ravolt has not\r\nmarked MMID A's\r\nbid stale.");

    pass.staleAll = true;
    EXPECT_EQ(After({}), "AmBmCm");
    pass.staleAll = false;
    PenaltyBox().ToggleManual(QuoteAt(1));
    EXPECT_EQ(After({{"C", 999}}), "AmBC"); // another price within the same step of time
    PenaltyBox().UnstaleExpression("NYSE:xyz");
    EXPECT_EQ(After({}), "ABC");
}

TEST_F(Bids, OnlyThoseBeyondTheQuoteAreStaledAutomatically) {
    pass.best.bid = 10.01;
    EXPECT_EQ(After({{"A", 1003}, {"B", 1002}, {"C", 1001}}), "CAaBa");
    pass.best = {};
    PenaltyBox().ToggleManual(QuoteAt(1));
    EXPECT_EQ(After({}), "CAmBa");
    PenaltyBox().ClearAuto();
    EXPECT_EQ(After({}), "BCAm");
    PenaltyBox().Shutdown();
    PenaltyBox().ToggleManual(QuoteAt(0));
    EXPECT_EQ(After({}), "ABC");
}

TEST_F(Bids, RowsWithTheSameNameAreStaledOneByOneOrAll) {
    After({{"T", 1002}, {"T", 1001, 100, 0, 0, 1}, {"T", 1000, 100, 0, 0, 2}});
    PenaltyBox().ToggleManual(QuoteAt(1));
    PenaltyBox().ToggleManual(QuoteAt(0));
    for (int sort = 0; sort < 2; ++sort) EXPECT_EQ(After({}), "TTmTm");

    pass.staleAll = true;
    After({});
    pass.staleAll = false;
    EXPECT_EQ(After({}), "TmTmTm");
    EXPECT_EQ(After({{"T", 1003, 100, 0, 0, 1}}), "TTmTm");
}

TEST_F(Bids, AChangeIsMarkedForThreeSecondsAlsoWhenTheTickCountWraps) {
    After({{"A", 1000}});
    constexpr uint32_t kLate = UINT32_MAX - 3500;
    side.NoteChange(side.At(0)->numbers.code, kLate);
    side.NoteChange(side.At(0)->numbers.code, kLate + 2000);
    EXPECT_FALSE(side.ExpireChanges(kLate + 3400));
    After({});
    EXPECT_TRUE(side.At(0)->changed);
    EXPECT_TRUE(side.ExpireChanges(kLate + 5001));
    After({});
    EXPECT_FALSE(side.At(0)->changed);
}
