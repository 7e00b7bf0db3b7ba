// Depth windows on the sample market.
#include "ECommon/StreamData.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/depth/DepthCommands.h"
#include "ravolt/depth/DepthDialogs.h"
#include "ravolt/depth/LevelIIView.h"
#include "ravolt/tests/LiveFrame.h"

#include <gmock/gmock.h>

#include <set>

namespace {

constexpr DWORD kPatienceMs = 60'000;

class DepthWindow : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
        for (const ChildWindowKind kind : {kMarketDepthWindow, kRegionalsWindow}) SetWindowTemplate(kind, windows);
    }
    void TearDown() override {
        app.m_pMainWnd = nullptr; // its end is not the program's
        windows.CloseAllDocuments();
        ForgetWindowTemplates();
        Frame().SetWorkspaceDirty(false);
    }
    static CLevelIIView& Open(const char* symbol, ChildWindowKind kind = kMarketDepthWindow) {
        auto& view = dynamic_cast<CLevelIIView&>(*OpenWindowOfKind(kind, symbol)->Views()[0]);
        view.GetParentFrame()->MoveWindow(0, 0, 640, 420);
        return view;
    }
    static const DepthSide& Bids(const CLevelIIView& view) { return view.Book().Side(BookSide::Bid); }
    static bool WaitForBids(const CLevelIIView& view, int count) {
        return PumpFor(kPatienceMs, [&] { return Bids(view).Count() >= count; });
    }
    static CPoint CellOf(const CLevelIIView& view, int position, int column) { // where it has no text
        return {view.Layout().Left(BookSide::Bid, column) + 1, view.Layout().RowsRect(BookSide::Bid, {position, position + 1}).top + 1};
    }
    static void Command(CLevelIIView& view, UINT id) { view.SendMessage(WM_COMMAND, id); }
    static std::vector<COLORREF> Pixels(CLevelIIView& view) {
        std::vector<COLORREF> pixels;
        const CClientDC dc(&view);
        for (int y = view.Layout().Meter().top; y < view.Layout().Rows().bottom; ++y)
            for (int x = 0; x < view.Layout().Rows().right; ++x) pixels.push_back(dc.GetPixel(x, y));
        return pixels;
    }

    CWinApp app{"test"};
    LiveFrame live;
    CDocTemplate windows{kMarketDepthResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CLevelIIView>()};
};

} // namespace

TEST_F(DepthWindow, ShowsEachExchangesBookWithTheQuoteOnTop) {
    const struct {
        const char* symbol;
        ChildWindowKind kind;
        int rows;
    } cases[] = {{"xyz,5", kMarketDepthWindow, 8},   {"BUSY", kMarketDepthWindow, 100},  {"ES 1!-CME", kMarketDepthWindow, 10},
                 {"XYZ-LSE", kMarketDepthWindow, 8}, {"XYZ-TC", kMarketDepthWindow, 10}, {"XYZ-EUN", kMarketDepthWindow, 8},
                 {"XYZ", kRegionalsWindow, 4}};
    for (const auto& [symbol, kind, rows] : cases) {
        SCOPED_TRACE(symbol);
        CLevelIIView& view = Open(symbol, kind);
        ASSERT_TRUE(WaitForBids(view, rows));
        const std::unique_ptr<SnapshotSet> quote(pArkwellClient->CreateSnapshotSet(view.Book().Symbol().c_str()));
        quote->Init();
        const auto leads = [&](BookSide side, Snap::Id field) {
            const LevelIIFooer* best = view.Book().Side(side).At(0);
            return best && std::abs(best->price - quote->RetDouble(field)) < 1e-6;
        };
        EXPECT_TRUE(PumpFor(kPatienceMs, [&] { return leads(BookSide::Bid, Snap::BestBid) && leads(BookSide::Ask, Snap::BestAsk); }));
        EXPECT_EQ(Bids(view).At(0)->numbers.indicator, 0);
        EXPECT_EQ(view.SendMessage(WM_CHILDWINDOW_COMMAND, kReportKind), kind);

        CMenu menu;
        view.FillContextMenu(menu, CellOf(view, 0, 1));
        EXPECT_EQ(menu.GetMenuState(ID_IDENTIFY_MAKER) != UINT(-1), std::string_view(symbol) == "BUSY");
    }
}

TEST_F(DepthWindow, SaysWhyItIsEmpty) {
    const CLevelIIView &unknown = Open("ZZTOP"), &index = Open("$INDU"), &regionals = Open("$INDU", kRegionalsWindow);
    PumpFor(kPatienceMs, [&] {
        return unknown.Notice().ends_with("found.") && index.Notice().ends_with("book.") && regionals.Notice().ends_with("quotes.");
    });
    EXPECT_EQ(unknown.Notice(), "ZZTOP not found.");
    EXPECT_EQ(index.Notice(), "$INDU has no order book.");
    EXPECT_EQ(regionals.Notice(), "$INDU has no regional quotes.");

    const CLevelIIView& formula = Open("XYZ - IBM");
    EXPECT_EQ(formula.Notice(), "XYZ - IBM has no order book.");
    EXPECT_EQ(formula.Book().GetExpr(true), "XYZ - IBM") << "as workspaces and the expression bar get it";
}

TEST_F(DepthWindow, WaitsForABookWhileTheMarketIsSilent) {
    const std::unique_ptr<SnapshotSet> quote(pArkwellClient->CreateSnapshotSet("SPL")); // the symbol is known before
    quote->Init();
    ASSERT_TRUE(PumpFor(kPatienceMs, [&] { return quote->RetDouble(Snap::BestBid) > 0; }));
    live.Market().Freeze();
    const CLevelIIView &book = Open("SPL"), &regionals = Open("SPL", kRegionalsWindow);
    PumpFor(kPatienceMs, [&] { return !book.Notice().empty() && !regionals.Notice().empty(); });
    EXPECT_EQ(book.Notice(), "Waiting for the order book of SPL ...");
    EXPECT_EQ(regionals.Notice(), "Waiting for the regional quotes of SPL ...");
    live.Market().Kill();
    live.Market().Start();
    std::set<std::string> notices;
    EXPECT_TRUE(PumpFor(kPatienceMs, [&] {
        notices.insert({book.Notice(), regionals.Notice()});
        return Bids(book).Count() >= 8 && Bids(regionals).Count() >= 1;
    }));
    for (const std::string& notice : notices) EXPECT_FALSE(notice.ends_with("book.") || notice.ends_with("quotes.")) << notice;
}

TEST_F(DepthWindow, ChangedRowsLeaveTheScreenAsAWholePaintWould) {
    CLevelIIView& view = Open("BUSY");
    ASSERT_TRUE(WaitForBids(view, 100));
    for (int mode = 0; mode < 2; ++mode) {
        view.UpdateWindow();
        const DepthSide::LevelSizes before = Bids(view).Sizes();
        ASSERT_TRUE(PumpFor(kPatienceMs, [&] { return Bids(view).Sizes() != before; }));
        view.UpdateWindow();
        const std::vector<COLORREF> patched = Pixels(view);
        view.RedrawWindow();
        EXPECT_TRUE(patched == Pixels(view));
        EXPECT_EQ(drive::Pixel(view, CellOf(view, 0, 2)), view.Settings().colors.best);
        Command(view, ID_DEPTH_TRADITIONAL);
    }
}

TEST_F(DepthWindow, AQuoteStaledByHandIsShadedInEveryWindowOfTheSymbol) {
    CLevelIIView &one = Open("XYZ"), &other = Open("XYZ");
    ASSERT_TRUE(WaitForBids(one, 8) && WaitForBids(other, 8));
    CMenu menu;
    one.FillContextMenu(menu, CellOf(one, 1, 1));
    EXPECT_TRUE(menu.GetMenuState(ID_TOGGLE_STALENESS) & MF_GRAYED);

    Prefs().m_bStaling = 1;
    Prefs().m_bAutoStaling = Prefs().m_bSortStaledMMs = 0;
    const auto refresh = [&] { // without a turn of the loop, in which the maker might quote again
        live.frame->SendMessage(WM_REFRESH_DEPTH_WINDOWS);
        other.UpdateWindow();
        return drive::Pixel(other, CellOf(other, 1, 1));
    };
    const COLORREF plain = refresh();
    one.FillContextMenu(menu, {}); // no quote is there
    EXPECT_TRUE(menu.GetMenuState(ID_STALENESS_INFO) & MF_GRAYED);
    EXPECT_FALSE(menu.GetMenuState(ID_STALE_ALL) & MF_GRAYED);
    one.FillContextMenu(menu, CellOf(one, 1, 1));
    EXPECT_FALSE(menu.GetMenuState(ID_STALENESS_INFO) & MF_GRAYED);
    Command(one, ID_TOGGLE_STALENESS);
    EXPECT_NE(refresh(), plain);
    Command(other, ID_SHOW_STALING);
    EXPECT_EQ(refresh(), plain);
    EXPECT_EQ(Bids(one).At(1)->staleness, Staleness::Manual);
    Prefs() = {};
}

TEST_F(DepthWindow, TrackersColumnsAndDecimalsComeBackFromAWorkspaceAndTheDefaultLayout) {
    CLevelIIView& view = Open("XYZ");
    ASSERT_TRUE(WaitForBids(view, 8));
    const std::string maker = Bids(view).At(0)->maker;
    drive::OnNextDialog(CDlgMMIDTracker::kNumber, [](CDialog& dialog) {
        EXPECT_FALSE(dialog.GetDlgItem(CDlgMMIDTracker::kRemove));
        drive::Click(dialog, IDOK);
    });
    const auto clickBestBid = [](CLevelIIView& on) {
        on.SendMessage(WM_LBUTTONDBLCLK, 0, MAKELONG(CellOf(on, 0, 1).x, CellOf(on, 0, 1).y));
    };
    clickBestBid(view);
    ASSERT_TRUE(view.Settings().FindTracker(maker));
    drive::OnNextDialog(CDlgLevelIIColor::kNumber, [](CDialog& dialog) { drive::Click(dialog, IDOK); });
    for (const UINT id : {UINT(ID_COLORS), UINT(ID_DEPTH_4_DECIMALS), UINT(ID_DEPTH_TIME_COLUMN)}) Command(view, id);
    EXPECT_THAT(Bids(view).At(0)->priceText, testing::MatchesRegex("[0-9]+\\.[0-9]{2}00"));
    const int y = view.Layout().Header().top + 2;
    drive::Mouse(view, "press", {view.Layout().Left(BookSide::Bid, 1) + 5, y});
    for (const char* action : {"move", "release"}) drive::Mouse(view, action, {view.Layout().Right(BookSide::Bid, 2) - 5, y});
    EXPECT_EQ(view.Settings().columns.bid[2].field, DepthField::Maker);
    EXPECT_EQ(view.Settings().columns.ask[2].field, DepthField::Price);
    const PerSide<DepthColumns> moved = view.Settings().columns;
    drive::Mouse(view, "press", {view.Layout().Left(BookSide::Bid, 1) + 5, y});
    drive::Mouse(view, "move", {view.Layout().Right(BookSide::Bid, 2) - 5, y});
    EXPECT_NE(view.Settings().columns, moved);
    view.SendMessage(WM_KEYDOWN, VK_ESCAPE);
    drive::Mouse(view, "release", {view.Layout().Right(BookSide::Bid, 2) - 5, y});
    EXPECT_EQ(view.Settings().columns, moved);

    const std::string path = SuiteFolder() + "state";
    ASSERT_TRUE(WriteLayoutFile(path, [&](StreamData& out) { view.SendMessage(WM_CHILDWINDOW_COMMAND, kSaveState, LPARAM(&out)); }));
    CLevelIIView& restored = Open("IBM");
    StreamData in;
    ASSERT_TRUE(in.Open(path, false));
    restored.SendMessage(WM_CHILDWINDOW_COMMAND, kLoadState, LPARAM(&in));
    EXPECT_EQ(restored.Book().GetExpr(), view.Book().GetExpr());

    CreateUserFolders();
    Command(view, ID_LAYOUT_SET_DEFAULT);
    CLevelIIView& fresh = Open("MSFT");
    EXPECT_EQ(fresh.Book().Symbol(), "MSFT");
    for (const CLevelIIView* copy : {&restored, &fresh}) {
        EXPECT_EQ(copy->Settings().columns, view.Settings().columns);
        EXPECT_EQ(copy->Settings().trackers, view.Settings().trackers);
    }
    EXPECT_THAT(live.boxes, testing::IsEmpty());
}

TEST_F(DepthWindow, NoOldOrderIsLeftAfterTheMarketCameBack) {
    const CLevelIIView& view = Open("XYZ");
    ASSERT_TRUE(WaitForBids(view, 8));
    live.Market().Kill();
    ASSERT_TRUE(PumpFor(kPatienceMs, [] { return !Frame().IsReady(); }));
    const auto newest = [&] {
        uint32_t time = 0;
        for (int i = 0; i < Bids(view).Count(); ++i) time = std::max(time, Bids(view).At(i)->numbers.time);
        return time;
    };
    const uint32_t before = newest();
    live.Market().Start();
    ASSERT_TRUE(PumpFor(kPatienceMs, [&] { return newest() > before; }));
    std::set<std::string> makers; // each has one bid; one that it has left would be a second
    for (int i = 0; i < Bids(view).Count(); ++i) EXPECT_TRUE(makers.insert(Bids(view).At(i)->maker).second);
}
