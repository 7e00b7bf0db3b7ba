#include "platform/core/include/Registry.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/tests/TestGrid.h"

#include <gmock/gmock.h>

#include <random>

using testing::ElementsAre;

namespace {

struct Grid : testing::Test {
    ShownView<TestGrid> grid{{400, 200}};

    std::vector<COLORREF> Picture() {
        const CClientDC dc(&*grid);
        std::vector<COLORREF> pixels;
        const CRect client = grid->GetClientRect();
        for (int y = 0; y < client.bottom; ++y)
            for (int x = 0; x < client.right; ++x) pixels.push_back(dc.GetPixel(x, y));
        return pixels;
    }
    void DragTitle(int from, int to) {
        drive::Mouse(*grid, "press", {from, 5});
        drive::Mouse(*grid, "release", {to, 5});
    }
};

} // namespace

TEST_F(Grid, SingleCellsLeaveThePictureOfAWholePaint) {
    std::mt19937 random(1);
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    for (int round = 0; round < 12; ++round) {
        grid->SetGridLines(round % 2);
        grid->SetGroupLine(round % 3 == 0);
        grid->ScrollTo(below(3));
        grid->ScrollToColumn(below(2));
        grid->UpdateWindow();
        for (int change = 0; change < 40; ++change) {
            const int line = below(14), column = below(8);
            grid->cells[{line, column}] = {std::string(size_t(below(14)), char('1' + below(9))),
                                           {RGB(below(99), 0, 0), RGB(200, 200 + below(50), 200)},
                                           CellAlign(below(4)),
                                           below(4) ? kNoColor : RGB(0, 0, 255),
                                           below(4) ? kNoColor : RGB(255, 0, 0),
                                           column == grid->Columns().First() && below(2)};
            grid->RefreshCell(line, column);
            if (below(5) == 0) grid->DrawRefreshed();
        }
        grid->DrawRefreshed();
        const auto pieced = Picture();
        grid->RedrawWindow();
        ASSERT_TRUE(pieced == Picture()) << "round " << round;
        std::erase_if(grid->cells, [](const auto& cell) { return cell.second.spansLine; });
    }
}

TEST_F(Grid, AsksOnlyForRefreshedCellsThatAreVisible) {
    grid->asked.clear();
    grid->RefreshCell(2, 1);
    grid->RefreshCell(2, 1);
    grid->RefreshCell(2, 11);
    grid->RefreshLine(90);
    ASSERT_TRUE(PumpFor(10000, [&] { return !grid->asked.empty(); }));
    EXPECT_THAT(grid->asked, ElementsAre(testing::Pair(std::pair(2, 1), 1)));
}

TEST_F(Grid, LeavesACellAloneThatShowsTheSame) {
    const CPoint corner = grid->CellRect(3, 1).TopLeft();
    CClientDC(&*grid).SetPixel(corner.x, corner.y, RGB(9, 9, 9));
    grid->RefreshLines();
    grid->DrawRefreshed();
    EXPECT_EQ(CClientDC(&*grid).GetPixel(corner.x, corner.y), RGB(9, 9, 9));
}

TEST_F(Grid, TitlesAreClickedMovedAndSized) {
    const int width = grid->Columns().StandardWidth();
    DragTitle(width + 20, width + 22);
    DragTitle(20, 2 * width + 40);
    DragTitle(width, width + 25);
    EXPECT_THAT(grid->clicked, ElementsAre(1));
    EXPECT_THAT(grid->Columns().Fields(), testing::ElementsAre(1, 2, 0, 3, 4, 5, 6, 7, 8, 9, 10, 11));
    EXPECT_EQ(grid->Columns()[0].width, width + 25);
}

TEST_F(Grid, EscapePutsADraggedTitleBack) {
    const int width = grid->Columns().StandardWidth();
    for (const int from : {20, width}) { // moved, and sized
        drive::Mouse(*grid, "press", {from, 5});
        drive::Mouse(*grid, "move", {2 * width + 40, 5});
        EXPECT_TRUE(grid->Columns().Fields()[0] != 0 || grid->Columns()[0].width != width);
        grid->SendMessage(WM_KEYDOWN, VK_ESCAPE);
        drive::Mouse(*grid, "release", {2 * width + 50, 5});
        EXPECT_THAT(grid->Columns().Fields(), testing::ElementsAre(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11));
        EXPECT_EQ(grid->Columns()[0].width, width);
    }
    EXPECT_TRUE(grid->clicked.empty());
}

TEST_F(Grid, ATitleLetGoBesideTheWindowStaysInSight) {
    const int width = grid->Columns().StandardWidth(), end = grid->GetClientRect().right;
    DragTitle(20, end + width);
    EXPECT_EQ(grid->Columns().Fields()[0], 0);
    DragTitle(width, end + width); // its edge: as wide as he likes
    EXPECT_EQ(grid->Columns()[0].width, end + width);
}

TEST_F(Grid, KeysTakeTheCursorAlongAndTheWheelLeavesIt) {
    const int visible = grid->VisibleLines();
    const auto place = [&] { return std::pair(grid->TopLine(), grid->CursorLine()); };
    for (int i = 0; i < visible; ++i) grid->SendMessage(WM_KEYDOWN, VK_DOWN);
    EXPECT_EQ(place(), std::pair(1, visible));
    grid->SendMessage(WM_KEYDOWN, VK_END);
    EXPECT_EQ(place(), std::pair(100 - visible, 99));
    EXPECT_EQ(grid->GetScrollPos(SB_VERT), 100 - visible);
    grid->SendMessage(WM_KEYDOWN, VK_NEXT);
    EXPECT_EQ(place(), std::pair(100 - visible, 99)) << "the last page stays full";
    grid->SendMessage(WM_KEYDOWN, VK_HOME);
    EXPECT_EQ(place(), std::pair(0, 0));
    grid->SendMessage(WM_KEYDOWN, VK_NEXT);
    EXPECT_EQ(place(), std::pair(visible, visible));
    grid->SendMessage(WM_KEYDOWN, VK_PRIOR);
    EXPECT_EQ(place(), std::pair(0, visible - 1));
    grid->SendMessage(WM_KEYDOWN, VK_PRIOR);
    EXPECT_EQ(place(), std::pair(0, 0)) << "no page is left to turn";
    for (int i = 0; i < 3; ++i) drive::Mouse(*grid, "wheel -80", {50, 50});
    EXPECT_EQ(place(), std::pair(2, 0));
}

TEST_F(Grid, AFrameIsMeantWhileTheBarNamesItsSymbolAlsoWhenThatComesLater) {
    grid->DoubtCursor(Doubt::Typed);
    grid->symbol = "IBM"; // as in a montage, until its options are there
    grid->NoteNamed("NYSE:IBM");
    EXPECT_TRUE(grid->IsFramedMeant());
    grid->symbol = "IBM XB";
    EXPECT_FALSE(grid->IsFramedMeant());
    grid->NoteNamed("NYSE:IBM XB");
    EXPECT_TRUE(grid->IsFramedMeant());
}

TEST_F(Grid, ASecondPressThatIsPulledAwayIsNoDoubleClick) {
    const CPoint place{50, grid->LinesTop() + 2 * grid->LineHeight() + 2};
    for (const auto& [way, line] : {std::pair(60, -1), {1, 2}}) {
        grid->SendMessage(WM_LBUTTONDBLCLK, 0, MAKELONG(place.x, place.y));
        EXPECT_EQ(grid->doubleClicked, -1);
        grid->SendMessage(WM_LBUTTONUP, 0, MAKELONG(place.x, place.y + way));
        EXPECT_EQ(grid->doubleClicked, line) << way;
    }
}

TEST_F(Grid, AClickOnALineThatIsCutOffLeavesTheViewWhereItIs) {
    const int cut = grid->VisibleLines(); // the window's edge hides its lower part
    const CPoint place{50, grid->LinesTop() + cut * grid->LineHeight() + 2};
    ASSERT_TRUE(grid->GetClientRect().PtInRect(place));
    const auto shown = [&] { return std::pair(grid->TopLine(), grid->CursorLine()); };
    for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_LBUTTONUP, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_RBUTTONUP}) {
        grid->SendMessage(message, 0, MAKELONG(place.x, place.y));
        EXPECT_EQ(grid->TopLine(), 0);
    }
    EXPECT_EQ(std::pair(grid->CursorLine(), grid->doubleClicked), std::pair(cut, cut));
    grid->LinesChanged(true);
    EXPECT_EQ(shown(), std::pair(0, cut));
    EXPECT_TRUE(grid->IsCursorInSight()) << "so Delete means it";
    for (const UINT key : {VK_UP, VK_DOWN}) grid->SendMessage(WM_KEYDOWN, key);
    EXPECT_EQ(shown(), std::pair(1, cut)) << "keys show all of it";
    grid->SendMessage(WM_KEYDOWN, VK_HOME);
    drive::Mouse(*grid, "click", place);
    grid->BeginEdit(cut, 0, "", true);
    EXPECT_EQ(shown(), std::pair(1, cut)) << "what he types can be seen";
}

TEST_F(Grid, CursorKeepsItsLineWhenTheBarsAppear) {
    constexpr int kWhole = 9;
    ShownView<TestGrid> exact{{400, grid->LinesTop() + kWhole * grid->LineHeight()}};
    exact->lines = 1;
    exact->strip.Assign({{0, 130}, {1, 130}, {2, 130}}); // they fit as long as there is no vertical bar
    exact->ColumnsChanged();
    ASSERT_EQ(exact->VisibleLines(), kWhole);
    for (int i = 0; i < kWhole + 1; ++i) exact->SendMessage(WM_KEYDOWN, VK_DOWN);
    EXPECT_LT(exact->VisibleLines(), kWhole);
    EXPECT_EQ(exact->CursorLine(), kWhole + 1);
}

TEST_F(Grid, NoLineStaysHiddenAboveFreeRoom) {
    const int visible = grid->VisibleLines();
    const auto topWith = [&](int lines) {
        grid->lines = lines;
        grid->LinesChanged();
        return grid->TopLine();
    };
    grid->ScrollTo(90);
    EXPECT_EQ(topWith(visible + 5), 5);
    EXPECT_EQ(topWith(visible + 2), 2);
    grid->MoveWindow({0, 0, 400, 200 + 2 * grid->LineHeight()});
    EXPECT_EQ(grid->TopLine(), 0) << "in a larger window";

    grid->MoveWindow({0, 0, 400, 200});
    EXPECT_EQ(topWith(visible), 0);
    for (const UINT key : {VK_END, VK_DOWN}) grid->SendMessage(WM_KEYDOWN, key);
    EXPECT_EQ(std::pair(grid->TopLine(), grid->CursorLine()), std::pair(0, visible)) << "on the empty line for the next symbol";
    grid->SendMessage(WM_KEYDOWN, VK_DOWN);
    EXPECT_EQ(topWith(visible), 1) << "the cursor stays in sight";

    grid->lines = visible + 3;
    grid->SendMessage(WM_KEYDOWN, VK_END);
    ASSERT_GT(grid->TopLine(), 0);
    LOGFONT font = grid->GridFont();
    font.lfHeight /= 2;
    grid->SetGridFont(font);
    EXPECT_EQ(grid->TopLine(), 0) << "in a smaller font";
}

TEST_F(Grid, EmptyLinesHideNoRow) {
    const int visible = grid->VisibleLines(), cut = grid->LinesTop() + visible * grid->LineHeight() + 2;
    const struct { int lines, top; } kCases[] = {{3, 0}, {visible, 0}, {visible + 4, 5}}; // a long list leaves a free line for the next row
    for (const auto& [lines, top] : kCases) {
        grid->lines = lines;
        grid->ResetView();
        for (int i = 0; i < 9; ++i) drive::Mouse(*grid, "wheel -120", {50, 50});
        EXPECT_EQ(grid->TopLine(), top) << lines << " lines, wheel";
        grid->LinesChanged();
        EXPECT_EQ(grid->TopLine(), top) << lines << " lines, a position was stored in one";
        for (int i = 0; i < 3; ++i) drive::Mouse(*grid, "click", {50, cut});
        EXPECT_EQ(std::pair(grid->TopLine(), grid->CursorLine()), std::pair(top, top + visible)) << lines << " lines, clicks";
        grid->SendMessage(WM_KEYDOWN, VK_DOWN);
        for (int i = 0; i < 3; ++i) drive::Mouse(*grid, "click", {50, cut});
        EXPECT_EQ(grid->TopLine(), top + 1) << lines << " lines, clicks behind a key";
    }
}

TEST_F(Grid, BarsThatOnlyNeedEachOtherHideNoLine) {
    constexpr int kWhole = 9;
    ShownView<TestGrid> exact{{400, grid->LinesTop() + kWhole * grid->LineHeight()}};
    exact->strip.Assign({{0, 130}, {1, 130}, {2, 130}});
    exact->lines = kWhole + 1;
    exact->ColumnsChanged();
    exact->SendMessage(WM_KEYDOWN, VK_END);
    ASSERT_GT(exact->TopLine(), 0);
    exact->lines = kWhole;
    exact->SendMessage(WM_KEYDOWN, VK_UP);
    exact->LinesChanged();
    EXPECT_EQ(std::pair(exact->TopLine(), exact->VisibleLines()), std::pair(0, kWhole));
}

TEST_F(Grid, ColumnsThatFitStayAndTheLastOnesAreNeverScrolledAway) {
    for (int i = 0; i < 30; ++i) grid->SendMessage(WM_KEYDOWN, VK_RIGHT);
    const ColumnStrip& columns = grid->Columns();
    const int width = grid->GetClientRect().right, free = TestGrid::kColumns;
    EXPECT_GT(columns.First(), 0);
    EXPECT_LE(columns.Right(free), width) << "room for the next column";
    EXPECT_GT(columns.Right(free) - columns.Left(columns.First() - 1), width);
    EXPECT_EQ(grid->GetScrollLimit(SB_HORZ), columns.First());
    grid->MoveWindow({0, 0, 2 * columns.UsedWidth(), 200});
    EXPECT_EQ(columns.First(), 0) << "in a larger window";
    grid->MoveWindow({0, 0, 400, 200});
    for (int i = 0; i < 30; ++i) grid->SendMessage(WM_KEYDOWN, VK_RIGHT);

    grid->strip.Assign({{0, 130}, {1, 130}});
    grid->ColumnsChanged();
    EXPECT_LT(columns.First(), 2) << "of columns that were removed";
    grid->ScrollToColumn(0);
    grid->SendMessage(WM_KEYDOWN, VK_RIGHT);
    EXPECT_EQ(columns.First(), 0);
    EXPECT_EQ(grid->GetScrollLimit(SB_HORZ), 0);
}

TEST_F(Grid, AnEditorOutOfSightScrollsNoFurtherThanNeeded) {
    const ColumnStrip& columns = grid->Columns();
    const int column = TestGrid::kColumns - 1, width = grid->GetClientRect().right;
    grid->BeginEdit(0, column, "", true);
    ASSERT_GT(columns.First(), 0);
    EXPECT_LE(columns.Right(column), width);
    EXPECT_GT(columns.Right(column) - columns.Left(columns.First() - 1), width);
    grid->SendMessage(WM_KEYDOWN, VK_RETURN);
    EXPECT_EQ(columns.First(), 0) << "its row shows its name again";
}

TEST_F(Grid, PrintsEachCellOnce) {
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr"));
    ASSERT_EQ(key.SetText("Printer", "file:" + TempFolder() + "grid.pdf"), kRegOk);
    grid->lines = 25;
    grid->ScrollTo(7);
    grid->ScrollToColumn(2);
    grid->UpdateWindow();
    grid->asked.clear();
    grid->OnFilePrint();
    EXPECT_EQ(grid->asked.size(), 25u * TestGrid::kColumns);
    EXPECT_THAT(grid->asked, testing::Each(testing::Pair(testing::_, 2))); // once for the widths on paper
}
