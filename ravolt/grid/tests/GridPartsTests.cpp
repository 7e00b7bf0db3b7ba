// What serves without a window: columns, sorting, pages, colours and single cells.
#include "ravolt/base/ReadableColor.h"
#include "ravolt/grid/CellPainter.h"
#include "ravolt/grid/GridPages.h"
#include "ravolt/grid/SortRuns.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

ColumnStrip StripOf(std::vector<GridColumn> columns) {
    ColumnStrip strip;
    strip.SetStandardWidth(60);
    strip.Assign(std::move(columns));
    return strip;
}

struct Canvas {
    static constexpr COLORREF kGround = RGB(255, 255, 255), kOutside = RGB(1, 2, 3);
    Canvas() {
        bitmap.CreateCompatibleBitmap(200, 40);
        dc.CreateCompatibleDC();
        dc.SelectObject(&bitmap);
    }
    std::vector<COLORREF> Draw(const std::string& text, CellAlign align, int width) {
        dc.FillSolidRect({0, 0, 200, 40}, kOutside);
        CellPainter painter(dc, font);
        rect = {50, 10, 50 + width, 10 + painter.TextHeight()};
        painter.Draw(rect, {text, {0, kGround}, align});
        std::vector<COLORREF> pixels;
        for (int x = 0; x < 200; ++x)
            for (int y = 0; y < 40; ++y) {
                if (rect.PtInRect({x, y}))
                    pixels.push_back(dc.GetPixel(x, y));
                else
                    EXPECT_EQ(dc.GetPixel(x, y), kOutside) << text << " at " << x << "," << y;
            }
        return pixels;
    }
    CBitmap bitmap;
    CDC dc;
    CFont font{FactoryGridFont()};
    CRect rect;
};

} // namespace

TEST(ColumnStrip, CountsEdgesFromTheFirstVisibleColumn) {
    ColumnStrip strip = StripOf({{1, 100}, {2}, {3, 30}});
    strip.SetFirst(1);
    EXPECT_EQ(strip.Left(0), -100);
    EXPECT_EQ(strip.Right(2), 90);
    EXPECT_EQ(strip.UsedWidth(), 190);
    EXPECT_THAT((std::vector{strip.ColumnAt(59), strip.ColumnAt(60), strip.ColumnAt(1'000'000)}), ElementsAre(1, 2, 49));
    EXPECT_THAT((std::vector{strip.EdgeAt(1), strip.EdgeAt(56), strip.EdgeAt(57), strip.EdgeAt(63)}), ElementsAre(-1, -1, 1, 1));
}

TEST(ColumnStrip, OnlyColumnsOfTheStandardWidthFollowTheFont) {
    ColumnStrip strip = StripOf({{1, 100}, {2}, {3, 60}});
    strip.SetStandardWidth(80);
    EXPECT_THAT((std::vector{strip[0].width, strip[1].width, strip[2].width}), ElementsAre(100, 80, 80));
}

TEST(ColumnStrip, KeepsItsSlotsWhateverComes) {
    ColumnStrip strip = StripOf(std::vector<GridColumn>(70, {7, 30000}));
    EXPECT_EQ(strip.Count(), 50);
    EXPECT_EQ(strip[0].width, ColumnStrip::kWidest);
    EXPECT_TRUE(strip.SetField(49, 9) && strip.Insert(3));
    EXPECT_EQ(strip.Find(9), -1);
    EXPECT_EQ(strip.FieldAt(3), GridColumn::kEmpty);
    EXPECT_FALSE(strip.Delete(49) || strip.Insert(50) || strip.Clear(-1));
    EXPECT_TRUE(strip.Delete(3) && strip.Resize(0, -5));
    EXPECT_EQ(strip.LastUsed(), 48);
    EXPECT_EQ(strip[0].width, ColumnStrip::kNarrowest);
}

TEST(ColumnStrip, NarrowColumnPassesAWideOneOnlyWhenItWouldLieUnderThePointer) {
    const ColumnStrip strip = StripOf({{1, 20}, {2, 200}, {3, 20}});
    EXPECT_THAT((std::vector{strip.DragTarget(0, 199), strip.DragTarget(0, 200), strip.DragTarget(2, 40), strip.DragTarget(2, 39)}),
                ElementsAre(0, 1, 2, 1));
}

TEST(SortRuns, PutsMissingLastBreaksTiesAscendingAndPassesNoFixedRow) {
    using P = SortEntry::Place;
    const std::vector<SortEntry> rows{{P::Blank},
                                      {P::Sorted, {}, "A"},
                                      {P::Sorted, 2.0, "Z"},
                                      {P::Sorted, 2.0, "B"},
                                      {P::Trailing},
                                      {P::Sorted, -1.0, "C"},
                                      {P::Sorted, std::nan(""), "D"},
                                      {P::Fixed},
                                      {P::Sorted, "b", "E"},
                                      {P::Sorted, "a", "F"},
                                      {P::Sorted, "a", "F"}};
    EXPECT_THAT(SortRuns(rows, true), ElementsAre(5, 3, 2, 1, 6, 4, 0, 7, 9, 10, 8));
    EXPECT_THAT(SortRuns(rows, false), ElementsAre(3, 2, 5, 1, 6, 4, 0, 7, 8, 9, 10));
}

TEST(GridPages, RunAcrossThenDownAndCutNoColumn) {
    const GridPages pages(StripOf({{1}, {2}, {3}, {4, 500}, {5}}), 150, 30, 12);
    EXPECT_EQ(pages.Count(), 12);
    EXPECT_EQ(pages.Tile(1), (GridTile{0, 12, 0, 2}));
    EXPECT_EQ(pages.Tile(3), (GridTile{0, 12, 3, 4}));
    EXPECT_EQ(pages.Tile(12), (GridTile{24, 30, 4, 5}));
    EXPECT_EQ(pages.Tile(13), pages.Tile(1));
    EXPECT_EQ(pages.Note(6), "Page 6 of 12 (row 2 of 3, col 2 of 4)");
    EXPECT_EQ(GridPages(StripOf({}), 0, 0, 0).Count(), 1);

    const GridPages named(StripOf({{1}, {2}, {3}, {4, 500}, {5}}), 150, 30, 12, 0);
    EXPECT_EQ(named.Count(), 12);
    EXPECT_THAT((std::vector{named.NamingColumn(1), named.NamingColumn(2), named.NamingColumn(3), named.NamingColumn(4)}),
                ElementsAre(-1, 0, -1, 0))
        << "the wide one takes all room";
}

TEST(GridColors, FactoryHighlightsTintTheGroundAndChosenOnesReplaceIt) {
    GridColors colors = GridColors::Light();
    const CellColors plain{colors.text, colors.back};
    EXPECT_EQ(colors.Highlighted(plain, colors.high).back, MixColors(colors.back, colors.high, 20));
    EXPECT_EQ(colors.Highlighted(plain, RGB(255, 255, 0)).back, RGB(255, 255, 0));
    colors.highlightMode = HighlightMode::Text;
    EXPECT_EQ(colors.Highlighted(plain, RGB(255, 255, 0)), (CellColors{RGB(255, 255, 0), colors.back}));
    for (const GridColors& factory : {GridColors::Light(), GridColors::Dark()})
        for (const COLORREF highlight : {factory.change, factory.high, factory.low})
            EXPECT_GT(ContrastRatio(colors.Highlighted({factory.text, factory.back}, highlight).text, factory.back), 4.5);
}

TEST(GridColors, ATextStaysReadableOnAnotherGroundUnlessItIsChosenToo) {
    constexpr COLORREF kDarkBlue = RGB(0, 0, 128), kYellow = RGB(255, 255, 0), kRed = RGB(255, 0, 0);
    for (const GridColors& factory : {GridColors::Light(), GridColors::Dark()})
        for (const COLORREF back : {kDarkBlue, kYellow}) {
            const CellColors plain{factory.text, factory.back}, cell = Recolored(plain, kNoColor, back);
            EXPECT_EQ(cell.back, back);
            EXPECT_GT(ContrastRatio(cell.text, back), 4.5);
            EXPECT_EQ(Recolored(plain, kRed, back), (CellColors{kRed, back}));
            EXPECT_EQ(Recolored(plain, kNoColor, kNoColor), plain);
        }
}

// Windows of every kind store some of these colours, and tints that they make of them.
TEST(GridColors, FollowTheDesktopUntilOneIsChosen) {
    using C = GridColors;
    constexpr COLORREF C::*kStored[] = {&C::text, &C::back, &C::alternate, &C::grid, &C::high, &C::selectedBack};
    const GridColors desktop = GridColors::Factory();
    EXPECT_TRUE(desktop == GridColors::Light() || desktop == GridColors::Dark());
    for (const GridColors& saved : {GridColors::Light(), GridColors::Dark()}) {
        GridColors read = saved;
        FollowDesktop(read, kStored);
        for (const auto color : kStored) EXPECT_EQ(read.*color, desktop.*color);
        EXPECT_EQ(read.labelBack, saved.labelBack) << "not stored";

        GridColors chosen = saved;
        chosen.high = 0x00FFFF;
        read = chosen;
        FollowDesktop(read, kStored);
        EXPECT_EQ(read, chosen);
    }
}

TEST(CellPainter, NeverShowsANumberAsASmallerOne) {
    Canvas canvas;
    const CellPainter painter(canvas.dc, canvas.font);
    const int room = painter.Width("12345.6\x85");
    EXPECT_EQ(painter.Fitted("12345.67", painter.Width("12345.67"), true), "12345.67");
    EXPECT_EQ(painter.Fitted("12345.6789", room, true), "12345.6\x85");
    EXPECT_EQ(painter.Fitted("-1,234,567.00", room, true), "###");
    EXPECT_EQ(painter.Fitted("1234567890123", room, true), "###");
    EXPECT_EQ(painter.Fitted("++++++-=+-", painter.Width("-=+-"), true), "-=+-");
    EXPECT_THAT(painter.Fitted("International 3M", room, true), testing::AllOf(testing::StartsWith("Int"), testing::EndsWith("\x85")));
}

TEST(CellPainter, StaysInsideItsCell) {
    Canvas canvas;
    for (const CellAlign align : {CellAlign::Left, CellAlign::Center, CellAlign::Right, CellAlign::Fraction})
        for (const int width : {3, 11, 40, 66})
            for (const char* text : {"Wjy (quite long)", "1234 127/128"}) canvas.Draw(text, align, width);
}

TEST(CellPainter, LinesUpWholeNumbersAndFractions) {
    Canvas canvas;
    const auto draw = [&](const char* text) { return canvas.Draw(text, CellAlign::Fraction, 120); };
    const auto whole = draw("112");
    size_t inked = whole.size();
    while (whole[inked - 1] == Canvas::kGround) --inked;
    for (const char* text : {"112 1/2", "112 31/32"})
        EXPECT_TRUE(std::equal(whole.begin(), whole.begin() + long(inked), draw(text).begin())) << text;
    const auto both = draw("112 1/2"), fraction = draw("1/2");
    EXPECT_TRUE(std::equal(both.begin() + long(inked), both.end(), fraction.begin() + long(inked)));
    EXPECT_EQ(draw("112'28"), canvas.Draw("112'28", CellAlign::Right, 120));
}
