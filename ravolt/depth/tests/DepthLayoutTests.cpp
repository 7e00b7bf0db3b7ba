#include "ravolt/depth/DepthLayout.h"
#include "ravolt/depth/DepthPainter.h"
#include "tests/support/PageText.h"

#include <gtest/gtest.h>

constexpr DepthLayout::Metrics kMetrics{.textHeight = 14, .characterWidth = 7, .paneHeight = 51, .scrollBarWidth = 15};

// Nothing erases the window, so a pixel that belongs to no row would keep what was there.
TEST(DepthLayout, EveryPointIsTheDividersOrThatOfTheVisibleRowThatIsHitThere) {
    constexpr PerSide<int> kCounts{40, 25};
    DepthSettings settings;
    for (const bool traditional : {true, false}) {
        settings.traditional = traditional;
        for (const CSize client : {CSize(400, 333), CSize(301, 100), CSize(60, 90)}) {
            DepthLayout layout(settings, kMetrics, client);
            for (auto [scroll, end] = layout.ScrollRange(kCounts); scroll < end; ++scroll) {
                layout.ScrollTo(scroll, kCounts);
                for (int y = layout.Rows().top; y < client.cy; ++y) {
                    for (const int x : {0, layout.Rows().right / 2, layout.Rows().right - 1}) {
                        const auto place = layout.RowAt({x, y});
                        ASSERT_NE(place.has_value(), bool(layout.Divider().PtInRect({x, y}))) << x << ' ' << y << ' ' << scroll;
                        if (!place) continue;
                        const auto visible = layout.VisiblePositions(place->side);
                        ASSERT_TRUE(place->index >= std::max(visible.first, 0) && place->index < visible.end) << y << ' ' << scroll;
                        ASSERT_TRUE(layout.RowsRect(place->side, {place->index, place->index + 1}).PtInRect({x, y}));
                    }
                }
            }
        }
    }
}

TEST(DepthLayout, ASingleListScrollsFromItsLastAskToItsLastBid) {
    DepthSettings settings;
    settings.traditional = false;
    DepthLayout layout(settings, kMetrics, {400, 333});
    layout.ScrollTo(-1000, {40, 25});
    EXPECT_GE(layout.VisiblePositions(BookSide::Ask).end, 25);
    EXPECT_EQ(layout.Divider().bottom, 333);
    layout.ScrollTo(1000, {40, 25});
    EXPECT_EQ(layout.VisiblePositions(BookSide::Bid).first, 39);
    layout.ScrollTo(1000, {});
    EXPECT_EQ(layout.Scroll(), 0);
}

TEST(DepthLayout, ANarrowColumnSwapsOnlyWhenThePointerWillBeOnIt) {
    DepthSettings settings;
    settings.SetVisible(DepthField::Maker, false);
    const DepthLayout layout(settings, kMetrics, {400, 333});
    constexpr DepthLayout::Place kIndicator{BookSide::Ask, 0}, kPrice{BookSide::Ask, 2};
    const int edge = layout.Right(BookSide::Ask, 0), width = edge - layout.Left(BookSide::Ask, 0), far = layout.Right(BookSide::Ask, 2);
    EXPECT_EQ(layout.ColumnAt(edge - 1), kIndicator);
    EXPECT_EQ(layout.ColumnAt(edge), kPrice);
    EXPECT_FALSE(layout.ColumnAt(layout.Divider().left));
    EXPECT_FALSE(layout.ReachesColumn(kIndicator, 2, far - width - 1));
    EXPECT_TRUE(layout.ReachesColumn(kIndicator, 2, far - width));
}

TEST(DepthLayout, InANarrowWindowTheTimeGivesWayToThePrice) {
    constexpr int kPrice = 2, kTime = 4;
    const auto widthOf = [](int column, int window) {
        const DepthLayout layout(DepthSettings(), kMetrics, {window, 333});
        return layout.Right(BookSide::Ask, column) - layout.Left(BookSide::Ask, column);
    };
    for (const int window : {350, 400, 450}) EXPECT_GE(widthOf(kPrice, window), 8 * kMetrics.characterWidth) << window;
    EXPECT_LT(widthOf(kTime, 350), widthOf(kTime, 450));
    EXPECT_NEAR(widthOf(kTime, 900), widthOf(kPrice, 900), 1);
}

TEST(DepthTitle, HelpHasWhatTheirHintsSay) {
    std::string rows;
    for (const DepthColumn& column : kFactoryDepthColumns)
        if (const DepthTitle title = TitleOf(column.field, BookSide::Bid, true); *title.meaning) rows += HelpRow(title.text, title.meaning);
    ExpectInPage("ravolt/help/market-depth.html", rows);
}
