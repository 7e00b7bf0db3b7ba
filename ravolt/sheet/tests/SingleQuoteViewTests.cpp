#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/messages.h"
#include "ravolt/sheet/SingleQuoteView.h"
#include "ravolt/tests/LiveFrame.h"

#include <gtest/gtest.h>

namespace {

using Pane = CSingleQuotePane;

class SingleQuote : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
    }
    void TearDown() override {
        Frame().SetWorkspaceDirty(false);
        app.m_pMainWnd = nullptr; // its end is not the program's
        windows.CloseAllDocuments();
    }
    CSingleQuoteView& Open(const char* symbol) { return dynamic_cast<CSingleQuoteView&>(*windows.OpenDocumentFile(symbol)->Views()[0]); }
    static std::vector<FieldId> FirstRow(const Pane& pane) {
        return {pane.GetCellField(0, 0), pane.GetCellField(1, 0), pane.GetCellField(2, 0), pane.GetCellField(3, 0)};
    }
    static void Drag(CWnd& view, CPoint from, CPoint to) {
        drive::Mouse(view, "press", from);
        drive::Mouse(view, "move", to);
        drive::Mouse(view, "release", to);
    }

    CWinApp app{"test"};
    LiveFrame live;
    CDocTemplate windows{kSingleQuoteResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CSingleQuoteView>()};
};

TEST_F(SingleQuote, ShowsAStocksFundamentalsAndFollowsOtherSymbols) {
    CSingleQuoteView& view = Open("IBM,5");
    const SnapshotSet* set = view.Pane().GetSet();
    ASSERT_TRUE(set && PumpFor(20000, [&] { return view.GetDocument()->GetTitle().find("IBM Common Stock") != std::string::npos; }));
    ASSERT_TRUE(PumpFor(20000, [&] { return set->RetDouble(Snap::Last) > 0; }));
    using namespace Snap;
    for (const Id field : {AverageVolume,  Vwap,           DayValue,       FinancialsDate,   Beta,
                           SharesOut,      Dividend,       AnnualDividend, DividendYield,    EarningsPerShare,
                           PriceEarnings,  EarningsGrowth, RevenueGrowth,  CashFlowPerShare, BookValuePerShare,
                           ReturnOnEquity, ReturnOnAssets, CurrentRatio,   LongDebtToEquity, MarketCapitalization})
        EXPECT_NE(set->RetDouble(field), 0) << FindQuoteField(field).name;
    const double prices[] = {set->RetDouble(YearLow), set->RetDouble(Low), set->RetDouble(Vwap), set->RetDouble(High),
                             set->RetDouble(YearHigh)};
    EXPECT_TRUE(prices[0] > 0 && std::ranges::is_sorted(prices));
    EXPECT_NEAR(set->RetDouble(DayValue), set->RetDouble(Vwap) * set->RetDouble(Volume) / 1000, set->RetDouble(DayValue) / 1000);

    const auto shows = [&](const char* symbol) { return view.Pane().GetExpr().ends_with(symbol); };
    view.SendMessage(WM_CHILDWINDOW_COMMAND, kChangeExpression, LPARAM("XYZ,D"));
    EXPECT_TRUE(shows("XYZ"));
    CDataObject dropped;
    dropped.SetData(CF_TEXT, "MSFT,15");
    EXPECT_TRUE(view.OnDrop(dropped, DROPEFFECT_COPY, {}));
    EXPECT_TRUE(shows("MSFT"));
    Open("ABC");
    view.SendMessage(WM_CHILDWINDOW_COMMAND, kChangeExpression, LPARAM("XYZ"));
    EXPECT_TRUE(shows("MSFT")); // it is not the topmost one any more
}

TEST_F(SingleQuote, CellsAreArrangedAndComeBackFromAWorkspace) {
    CSingleQuoteView& view = Open("IBM");
    Pane& pane = view.Pane();
    view.GetParentFrame()->MoveWindow(0, 0, 900, 400);
    Drag(view, pane.CellRect(0, 2).CenterPoint(), pane.CellRect(1, 0).CenterPoint());
    EXPECT_EQ(FirstRow(pane), std::vector<FieldId>({Snap::Symbol, Snap::Last, Snap::TradeExchange, Snap::BestBid}));
    EXPECT_EQ(pane.GetCellField(0, 2), Field::None);
    view.SendMessage(WM_COMMAND, Pane::kDelete);
    view.SendMessage(WM_COMMAND, Pane::kInsert);
    EXPECT_EQ(FirstRow(pane), std::vector<FieldId>({Snap::Symbol, Field::None, Snap::TradeExchange, Snap::BestBid}));
    const int width = pane.CellRect(0, 0).right;
    Drag(view, {width, 5}, {5, 5});
    EXPECT_EQ(pane.CellRect(0, 0).right, width);
    Drag(view, {width, 5}, {90, 5});
    EXPECT_EQ(pane.CellRect(1, 0).left, 90);
    drive::OnNextDialog(1561, [](CDialog& dialog) {
        drive::Click(dialog, 1699);
        drive::Click(dialog, IDOK);
    });
    view.SendMessage(WM_COMMAND, Pane::kColors);

    const std::string path = TempFolder() + "state";
    StreamData out, in;
    ASSERT_TRUE(out.Open(path, true));
    view.SaveState(out);
    ASSERT_TRUE(out.Commit() && in.Open(path, false));
    CSingleQuoteView& restored = Open("XYZ");
    restored.LoadState(in);
    EXPECT_EQ(FirstRow(restored.Pane()), FirstRow(pane));
    EXPECT_EQ(restored.Pane().CountCells(), pane.CountCells());
    EXPECT_EQ(restored.Pane().CellRect(3, 3), pane.CellRect(3, 3));
    EXPECT_EQ(restored.Pane().m_colors.highlightMode, HighlightMode::Text);
    EXPECT_TRUE(restored.Pane().GetExpr().ends_with("IBM"));
}

TEST_F(SingleQuote, ADefaultLayoutServesNewWindowsAndACutOneChangesNothing) {
    Pane& pane = Open("IBM").Pane();
    const std::string path = DefaultLayoutPath({"", "sql"});
    CreateUserFolders();
    pane.SetCellField(0, 0, Snap::Beta);
    pane.OnCommand(Pane::kSaveDefaultLayout);
    EXPECT_EQ(Open("XYZ").Pane().GetCellField(0, 0), Snap::Beta);

    pane.SetCellField(0, 0, Snap::Gap);
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(path, bytes));
    for (const size_t kept : {bytes.size() - 1, bytes.size() / 2, size_t(3)}) {
        ASSERT_TRUE(WriteWholeFile(path, bytes.substr(0, kept)));
        live.boxes.clear();
        pane.OnCommand(Pane::kLoadDefaultLayout);
        EXPECT_EQ(live.boxes.size(), 1u);
        EXPECT_EQ(pane.GetCellField(0, 0), Snap::Gap);
    }
    DeleteFile(path);
}

} // namespace
