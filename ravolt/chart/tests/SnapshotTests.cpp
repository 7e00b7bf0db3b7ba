#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/commands.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/chart/Snapshot.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/tests/LiveFrame.h"
#include "ravolt/tests/ScriptedQuotes.h"

#include <gtest/gtest.h>

namespace {

std::vector<FieldId> Fields(const ESnapshot& bar) { return {bar.GetCellField(0), bar.GetCellField(1), bar.GetCellField(2)}; }

class SnapshotBar : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(parent.Create("", "", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {0, 0, 900, 400}, nullptr) && bar.Create(parent));
    }
    void MoveTo(int x) { drive::Mouse(bar, "move", {x, 5}); }

    ScriptedQuotes quotes;
    CWnd parent;
    ESnapshot bar;
};

TEST_F(SnapshotBar, AChangeRepaintsAndMarksOnlyItsCell) {
    bar.SetSymbol("AAA");
    quotes.Send("AAA", {{IQuote::FIELD_BID, 10}, {IQuote::FIELD_HIGH, 11}});
    bar.UpdateWindow();
    quotes.Send("AAA", {{IQuote::FIELD_HIGH, 12}});
    CRect stale;
    ASSERT_TRUE(bar.GetUpdateRect(stale));
    EXPECT_EQ(stale, bar.GetCellRect(1));
    bar.UpdateWindow();
    const GridColors colors = GridColors::Factory();
    EXPECT_EQ(drive::Pixel(bar, {stale.right - 1, stale.top}), QuietGround(colors.back, colors.high));
}

TEST_F(SnapshotBar, CellsAreMovedAndSized) {
    const auto pull = [&] {
        drive::Mouse(bar, "press", bar.GetCellRect(0).CenterPoint());
        MoveTo(bar.GetCellRect(1).right - 6);
        MoveTo(bar.GetCellRect(2).right - 6);
        drive::Mouse(bar, "release", bar.GetCellRect(2).CenterPoint());
    };
    ChooseTool(ID_TOOL_LINE);
    pull();
    ChooseTool(ID_TOOL_POINTER);
    EXPECT_EQ(Fields(bar), std::vector<FieldId>({Snap::Open, Snap::High, Snap::Low}));
    pull();
    EXPECT_EQ(Fields(bar), std::vector<FieldId>({Snap::High, Snap::Low, Snap::Open}));

    const int edge = bar.GetCellRect(0).right, width = bar.GetClientRect().Width();
    drive::Mouse(bar, "press", {edge, 5});
    MoveTo(edge + 10);
    MoveTo(edge + 30);
    EXPECT_EQ(bar.GetClientRect().Width(), width + 30);
    MoveTo(-500);
    EXPECT_GE(bar.GetCellRect(0).Width(), 12);
}

TEST_F(SnapshotBar, ALayoutComesBackAndAForeignOneChangesNothing) {
    const std::string path = TempFolder() + "bar.ssl";
    bar.InsertCell(1);
    bar.SendMessage(WM_COMMAND, ESnapshot::kVertical);
    drive::OnNextDialog(1576, [](CDialog& dialog) { drive::Click(dialog, IDOK); });
    bar.SendMessage(WM_COMMAND, ID_COLORS);
    bar.SetWindowPos(nullptr, 40, 30, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
    bar.SaveLayoutFile(path);
    ESnapshot other;
    ASSERT_TRUE(other.Create(parent) && other.LoadLayoutFile(path));
    EXPECT_EQ(Fields(other), std::vector<FieldId>({Snap::Open, Field::None, Snap::High}));
    EXPECT_EQ(other.GetWindowRect(), bar.GetWindowRect());

    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(path, bytes) && WriteWholeFile(path, bytes.substr(0, bytes.size() / 2)));
    EXPECT_FALSE(other.LoadLayoutFile(path));
    ASSERT_TRUE(WriteLayoutFile(path, [](StreamData& stream) {
        const StreamBlock foreign(stream);
        stream.PutLong(100);
    }));
    EXPECT_FALSE(other.LoadLayoutFile(path));
    EXPECT_EQ(other.GetWindowRect(), bar.GetWindowRect());
}

TEST(SnapshotBarOfAChart, FollowsTheSymbolAndKeepsItsCellsWhileHidden) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    app.m_pMainWnd = live.frame;
    CDocTemplate charts(kChartResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EChartView>());
    auto& chart = dynamic_cast<EChartView&>(*charts.OpenDocumentFile("IBM,D")->Views()[0]);
    ASSERT_TRUE(chart.IsSnapshotBarShown());
    ASSERT_TRUE(PumpFor(20000, [&] { return chart.GetSnapshotBar()->Quote().GetTitle() == "IBM Common Stock"; }));

    // What only ends like a symbol has no quote, and takes none away from that symbol.
    ESnapshot& bar = *chart.GetSnapshotBar();
    for (const auto& [before, symbol] : {std::pair("NYSE:IBM / NYSE:ABC", "ABC"), std::pair("NYSE:NYSE:DEF", "DEF")}) {
        bar.SetSymbol(before);
        EXPECT_TRUE(PumpFor(20000, [&] { return !bar.Quote().GetTitle().ends_with("(Looking up..)"); }));
        for (const std::string& text : {std::string(symbol), "NYSE:" + std::string(symbol)}) {
            bar.SetSymbol(text);
            EXPECT_TRUE(PumpFor(20000, [&] { return bar.Quote().GetSet()->RetDouble(Snap::Last) > 0; })) << text;
        }
    }

    chart.GetSnapshotBar()->SetCellField(0, Snap::Vwap);
    chart.SendMessage(WM_COMMAND, ID_SNAPSHOT_BAR);
    const std::string path = TempFolder() + "layout";
    StreamData in;
    ASSERT_TRUE(WriteLayoutFile(path, [&](StreamData& out) { chart.m_files.SaveLayout(out, true); }) && in.Open(path, false));
    auto& restored = dynamic_cast<EChartView&>(*charts.OpenDocumentFile("XYZ,D")->Views()[0]);
    ASSERT_TRUE(restored.m_files.LoadLayout(in));
    EXPECT_FALSE(restored.IsSnapshotBarShown());
    EXPECT_EQ(restored.GetSnapshotBar()->GetCellField(0), Snap::Vwap);
    Frame().SetWorkspaceDirty(false);
    app.m_pMainWnd = nullptr; // its end is not the program's
    charts.CloseAllDocuments();
}

} // namespace
