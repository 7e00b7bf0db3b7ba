// Hot lists and industries in their windows, on a running market.
#include "ECommon/StreamData.h"
#include "platform/core/include/IniFile.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListCtrl.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/sheet/HotListView.h"
#include "ravolt/sheet/SheetCommands.h"
#include "ravolt/sheet/tests/SheetSupport.h"
#include "ravolt/tests/LiveFrame.h"

#include <gmock/gmock.h>

#include <ranges>

namespace {

constexpr DWORD kPatience = 30000;
constexpr UINT kNames = 1025;

struct LiveLists : testing::Test {
    void SetUp() override {
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
        live.globals.m_nZentrikHotlistRefreshInterval = 1;
    }
    void TearDown() override {
        Frame().SetWorkspaceDirty(false); // or closing would ask
        app.m_pMainWnd = nullptr;
        EXPECT_TRUE(live.Close());
    }
    EQuoteView& NewSheet() { return *dynamic_cast<EQuoteView*>(sheets.OpenDocumentFile(nullptr)->Views()[0]); }
    CHotListView& NewHotList(const std::string& name) {
        drive::OnNextDialog(1564, [&](CDialog& dialog) {
            EXPECT_TRUE(PumpFor(kPatience, [&] { return dialog.GetDlgItem(IDOK)->IsWindowEnabled(); }));
            EXPECT_TRUE(drive::Select(dialog, kNames, name));
            drive::Click(dialog, IDOK);
        });
        return *dynamic_cast<CHotListView*>(hotLists.OpenDocumentFile(nullptr)->Views()[0]);
    }
    template <class View> static void CopyState(const View& from, View& to) {
        const std::string path = TempFolder() + "state";
        ASSERT_TRUE(SaveStream(path, "The state", [&](StreamData& stream) { from.SaveState(stream); }));
        StreamData stream;
        ASSERT_TRUE(stream.Open(path, false) && to.LoadState(stream));
    }

    CWinApp app{"test"};
    CDocTemplate sheets{kQuoteResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EQuoteView>()};
    CDocTemplate hotLists{kHotListResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<CHotListView>()};
    LiveFrame live;
};

} // namespace

TEST_F(LiveLists, AHotListWindowFillsBrowsesAndComesBackAsItWas) {
    CHotListView& view = NewHotList("US Stocks: Volume");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view.LineCount() == 100; }));
    EXPECT_EQ(view.ColumnTitle(1), "Volume");
    EXPECT_EQ(view.Cell(99, 2).text, "100");
    view.SendMessage(WM_KEYDOWN, VK_F1 + 8);
    EXPECT_EQ(view.GetListName(), "US Stocks: Trades");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view.LineCount() == 100; }));

    for (const bool named : {true, false}) {
        view.SendMessage(WM_COMMAND, ID_SHOW_SYMBOLS);
        EXPECT_TRUE(PumpFor(kPatience, [&] { return view.Cell(0, 0).text.ends_with("Common Stock") == named; }));
    }

    const int edge = view.Columns().Right(0), next = view.Columns().Right(1);
    drive::Mouse(view, "press", {edge - 1, 5});
    drive::Mouse(view, "move", {edge - 41, 5}, MK_LBUTTON);
    drive::Mouse(view, "release", {edge - 41, 5});
    EXPECT_NEAR(view.Columns().Right(0), edge - 40, 1);
    EXPECT_NEAR(view.Columns().Right(1), next, 1);

    const auto chosen = [](const CHotListView& list) { return list.Cell(list.CursorLine(), 0).text; };
    view.SetCursorLine(50);
    const std::string symbol = chosen(view);
    CHotListView& other = NewHotList("NYSE Stocks: Pct Losers");
    CopyState(view, other);
    EXPECT_EQ(other.GetListName(), "US Stocks: Trades");
    EXPECT_EQ(other.Columns().All(), view.Columns().All());
    EXPECT_TRUE(PumpFor(kPatience, [&] { return chosen(other) == symbol; })) << symbol << " was framed";
}

TEST_F(LiveLists, AClickInAHotListMeansTheStockThatStoodThereAsTheHandSetOut) {
    CHotListView& view = NewHotList("US Stocks: Pct Gainers");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view.LineCount() == 100; }));
    const auto symbolAt = [&](int line) { return view.Cell(line, 0).text; };
    const CPoint place = view.CellRect(2, 0).CenterPoint();
    std::string meant = symbolAt(2);
    const auto hasMoved = [&] { return symbolAt(2) != meant; };
    ASSERT_TRUE(PumpFor(120000, hasMoved));
    drive::Mouse(view, "click", place);
    EXPECT_EQ(symbolAt(view.CursorLine()), meant);

    PumpFor(750, [] { return false; }); // by then a click means what stands there
    meant = symbolAt(2);
    drive::Mouse(view, "press", place);
    EXPECT_FALSE(PumpFor(4000, hasMoved)) << "the button is still down";
    drive::Mouse(view, "release", place);
    EXPECT_EQ(symbolAt(view.CursorLine()), meant);
    EXPECT_TRUE(PumpFor(120000, hasMoved));
}

TEST_F(LiveLists, ASheetFollowsAFilteredListWithoutGoingBlank) {
    EQuoteView& sheet = NewSheet();
    ShowFields(sheet, {Snap::Symbol, Snap::Last}); // it begins as the last sheet looked
    drive::OnNextDialog(669, [&](CDialog& dialog) {
        for (const UINT box : {1026, 1229, 2111, 2100, 2101}) drive::Click(dialog, box);
        drive::Set(dialog, 2113, "100");
        drive::Set(dialog, 2103, "1,000");
        EXPECT_TRUE(PumpFor(kPatience, [&] { return drive::Select(dialog, kNames, "US Stocks: Volume"); }));
        drive::Click(dialog, IDOK);
    });
    sheet.SendMessage(WM_COMMAND, ID_HOT_LISTS);
    const auto isPriced = [&](int line) { return !Shown(sheet, line, Snap::Last).empty(); };
    ASSERT_TRUE(
        PumpFor(kPatience, [&] { return sheet.LineCount() > 1 && std::ranges::all_of(std::views::iota(0, sheet.LineCount()), isPriced); }));
    EXPECT_LT(sheet.LineCount(), live.globals.m_nHotlistItems);
    for (int line = 0; line < sheet.LineCount(); ++line) EXPECT_GT(ParseDouble(Shown(sheet, line, Snap::Last)), 99);
    const std::string title = sheet.GetDocument()->GetTitle();
    EXPECT_THAT(title, testing::MatchesRegex(R"(US Stocks: Volume at ..:..:.. \(Filtered by Prc, AvgVol\))"));

    const QuoteRecord* first = sheet.Rows().At(0);
    sheet.Rows().At(0)->SetComment(Field::Comment, "stays");
    ASSERT_TRUE(PumpFor(kPatience, [&] {
        EXPECT_GT(sheet.LineCount(), 1);
        return sheet.GetDocument()->GetTitle() != title;
    }));
    EXPECT_EQ(first->GetComment(), "stays");

    live.globals.m_LogonSettings.hotListSrv = "127.0.0.1:1";
    live.globals.m_LogonSettings.UserSupplied_hotListSrv = 1;
    const auto isAwaited = [&] { return sheet.GetDocument()->GetTitle().find("(Requesting...)") != std::string::npos; };
    ASSERT_TRUE(PumpFor(kPatience, isAwaited));
    ASSERT_GT(sheet.LineCount(), 1);
    EXPECT_EQ(first->GetComment(), "stays");
    live.globals.m_LogonSettings.UserSupplied_hotListSrv = 0;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return !isAwaited(); }));
    EXPECT_EQ(first->GetComment(), "stays");

    ASSERT_TRUE(PumpFor(kPatience, [&] { return first->GetExpr().find(':') != std::string::npos; }));
    sheet.GetParentFrame()->ShowWindow(SW_MINIMIZE);
    sheet.GetParentFrame()->ShowWindow(SW_RESTORE);
    sheet.Rows().At(0)->m_hotListRank = 0;
    ASSERT_TRUE(PumpFor(kPatience, [&] { return sheet.Rows().At(0)->m_hotListRank == 1; }));
    int commented = 0;
    for (int line = 0; line < sheet.LineCount(); ++line) commented += sheet.Rows().At(line)->GetComment() == "stays";
    EXPECT_EQ(commented, 1);

    EQuoteView& restored = NewSheet();
    CopyState(sheet, restored);
    EXPECT_EQ(restored.GetState().hotList, sheet.GetState().hotList);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return restored.LineCount() > 1; }));
    Load(restored, {"IBM"});
    EXPECT_THAT(live.boxes, testing::ElementsAre("Please disable the hot list before importing symbols."));

    HotListChoice none = sheet.GetState().hotList;
    none.filter.price.minimum = 1e6;
    sheet.SetHotList(none);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return sheet.Cell(0, 0).text.ends_with("Filtered hot list contains no items"); }));
    EXPECT_EQ(sheet.LineCount(), 2); // the row with a comment stays
}

TEST_F(LiveLists, WhatIsTypedBelowAHotListOutlivesItsRenewalAndTheNight) {
    EQuoteView &sheet = NewSheet(), &restored = NewSheet();
    ShowFields(sheet, {Snap::Symbol, Snap::Last});
    sheet.SetHotList({.on = true, .name = "US Stocks: Pct Gainers"});
    ASSERT_TRUE(PumpFor(kPatience, [&] { return sheet.LineCount() > 1; }));
    sheet.SendMessage(WM_COMMAND, ID_INSERT_TOTAL);
    for (const char* text : {"#Mine", "$indu"}) {
        sheet.SetCurrentRow(sheet.LineCount(), false);
        Type(sheet, text);
    }
    EXPECT_EQ(Labels(sheet)[0], "Total");

    const auto isRenewed = [](EQuoteView& renewed) {
        const std::vector<std::string> labels = Labels(renewed);
        return labels.size() > 4 && labels[0] != "Total"
               && std::vector(labels.end() - 3, labels.end()) == std::vector<std::string>{"Total", "#Mine", "$INDU"};
    };
    EXPECT_TRUE(PumpFor(kPatience, [&] { return isRenewed(sheet); })) << testing::PrintToString(Labels(sheet));

    const auto isRenewedAgain = [&] { return sheet.Rows().At(0)->m_hotListRank > 0; };
    sheet.Rows().At(0)->m_hotListRank = 0;
    const std::string title = sheet.GetDocument()->GetTitle();
    int x = 0;
    EXPECT_FALSE(PumpFor(4000, [&] {
        drive::Mouse(sheet, "move", {50 + ++x % 9, sheet.CellRect(sheet.TopLine(), 0).CenterPoint().y});
        return isRenewedAgain();
    })) << "a click may be on its way";
    EXPECT_EQ(sheet.GetDocument()->GetTitle(), title) << "with the time of the old ranking";
    EXPECT_TRUE(PumpFor(kPatience, isRenewedAgain));

    sheet.SetCurrentRow(0, false); // which the list may lose
    CopyState(sheet, restored);
    EXPECT_EQ(restored.LineCount(), 4);
    EXPECT_FALSE(restored.Rows().At(0)->OutlivesHotList());
    EXPECT_TRUE(PumpFor(kPatience, [&] { return isRenewed(restored); })) << testing::PrintToString(Labels(restored));
}

TEST_F(LiveLists, AnIndustryIsInsertedAtTheCursor) {
    EQuoteView& sheet = NewSheet();
    Load(sheet, {"AAA", "BBB"});
    sheet.SetCurrentRow(1, false);
    drive::OnNextDialog(1762, [&](CDialog& dialog) {
        auto& tree = *static_cast<CTreeCtrl*>(dialog.GetDlgItem(1165));
        EXPECT_TRUE(PumpFor(kPatience, [&] { return tree.ItemHasChildren(tree.GetRootItem()); }));
        const HTREEITEM sector = tree.GetChildItem(tree.GetRootItem());
        drive::Click(dialog, 1246);
        tree.SelectItem(sector);
        drive::Click(dialog, IDOK); // takes no sector
        tree.SelectItem(tree.GetChildItem(sector));
        drive::Click(dialog, IDOK);
    });
    sheet.SendMessage(WM_COMMAND, ID_SECTOR_LISTS);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return sheet.LineCount() > 2; }));
    const std::vector<std::string> labels = Labels(sheet);
    EXPECT_THAT(labels.front(), testing::EndsWith("AAA"));
    EXPECT_THAT(labels.back(), testing::EndsWith("BBB"));
    EXPECT_THAT(labels, testing::Contains(testing::EndsWith("ABC")));
}

TEST_F(LiveLists, AnIndustryNamesTheSheetOnlyOnceItsSymbolsHaveCome) {
    EQuoteView& sheet = NewSheet();
    Load(sheet, {"AAA"});
    const auto setServer = [](const char* server) {
        EXPECT_TRUE(WritePrivateProfileString("ArkwellClient", "ContentServerAddress", server, "ArkwellClient.ini"));
    };
    drive::OnNextDialog(1762, [=](CDialog& dialog) {
        auto& tree = *static_cast<CTreeCtrl*>(dialog.GetDlgItem(1165));
        EXPECT_TRUE(PumpFor(kPatience, [&] { return tree.ItemHasChildren(tree.GetRootItem()); }));
        setServer("127.0.0.1:1");
        drive::Click(dialog, 1245);
        tree.SelectItem(tree.GetChildItem(tree.GetChildItem(tree.GetRootItem())));
        drive::Click(dialog, IDOK);
    });
    sheet.SendMessage(WM_COMMAND, ID_SECTOR_LISTS);
    EXPECT_FALSE(PumpFor(1000, [&] { return sheet.GetDocument()->GetTitle() != "Test"; }));
    EXPECT_TRUE(live.boxes.empty());

    setServer("");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return sheet.GetDocument()->GetTitle() == "Media"; }));
    EXPECT_GT(sheet.LineCount(), 1);
}
