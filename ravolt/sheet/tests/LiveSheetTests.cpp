// A sheet in the main frame on a running market.
#include "ECommon/StreamData.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/ExprLink.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/messages.h"
#include "ravolt/sheet/tests/SheetSupport.h"
#include "ravolt/tests/LiveFrame.h"

#include <QApplication>
#include <QWidget>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct LiveSheet : testing::Test {
    void SetUp() override {
        ASSERT_TRUE(live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
        sheet = dynamic_cast<EQuoteView*>(sheets.OpenDocumentFile(nullptr)->Views()[0]);
        ShowFields(*sheet, {Snap::Symbol, Snap::Title, Snap::Last, Snap::NetPercent, Field::Profit, Field::Value, Field::PositionDate});
    }
    void TearDown() override {
        Frame().SetWorkspaceDirty(false); // or closing would ask
        app.m_pMainWnd = nullptr;
        EXPECT_TRUE(live.Close());
    }
    bool HasPrice(int line) const { return !Shown(*sheet, line, Snap::Last).empty(); }
    int64_t Cents(int line, FieldId field) const {
        std::string text = Shown(*sheet, line, field);
        std::erase(text, ',');
        return std::llround(ParseDouble(text) * 100);
    }
    void EnterPosition(int line, std::function<void(CDialog&)> fill) {
        sheet->SetCurrentRow(line, false);
        drive::OnNextDialog(220, [fill](CDialog& dialog) {
            fill(dialog);
            drive::Click(dialog, IDOK);
        });
        sheet->SendMessage(WM_COMMAND, ID_EDIT_POSITION);
    }

    CWinApp app{"test"};
    CDocTemplate sheets{kQuoteResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<EQuoteView>()};
    LiveFrame live;
    EQuoteView* sheet = nullptr;
};

} // namespace

TEST_F(LiveSheet, PositionsAndSumsFollowTheTradesToTheCent) {
    for (const char* text : {"ibm", "subtotal", "xyz", "zzq", "total"}) Type(*sheet, text);
    sheet->SetCurrentRow(0, false);
    sheet->SendMessage(WM_COMMAND, ID_EDIT_SYMBOL);
    WriteInEditor(*sheet, "^GSPC"); // can be no symbol
    EXPECT_EQ(Labels(*sheet)[0], "IBM");
    ASSERT_TRUE(PumpFor(20000, [&] { return HasPrice(0) && HasPrice(2) && Shown(*sheet, 3, Snap::Title).ends_with("(Not Found!)"); }));
    EXPECT_FALSE(HasPrice(3));

    EnterPosition(0, [](CDialog& dialog) {
        dialog.SendMessage(WM_CONTROL_MINUS); // and then a plus
        drive::Set(dialog, 1004, "+30000"), drive::Set(dialog, 1088, "20.06"), drive::Set(dialog, 1005, "9.95");
    });
    EnterPosition(2, [&](CDialog& dialog) {
        for (const char* shares : {"3000000000", "4e3", "5"}) {
            drive::Set(dialog, 1004, shares);
            if (*shares == '5') {
                static_cast<CEdit&>(*dialog.GetDlgItem(1004)).SetSel(1, 1);
                dialog.SendMessage(WM_CONTROL_MINUS, 1); // typed behind it
            }
            drive::Click(dialog, IDOK);
        }
        drive::Set(dialog, 1004, "");
        drive::Set(dialog, 1088, "50");
        drive::Click(dialog, IDOK);
        drive::Set(dialog, 1004, "200");
        for (const char* price : {"fifty", "-5"}) {
            drive::Set(dialog, 1088, price);
            drive::Click(dialog, IDOK);
        }
        drive::Set(dialog, 1088, "50");
        dialog.SendMessage(WM_CONTROL_MINUS);
        for (const auto& [control, text] : {std::pair(1089u, "12"), {1090u, "31"}, {1091u, "2010"}}) drive::Set(dialog, control, text);
        // The spin steps the part that had the focus last, and a dialog that is not active yet tells of none.
        dialog.SendMessage(WM_COMMAND, MAKELONG(1090, EN_SETFOCUS), LPARAM(dialog.GetDlgItem(1090)->m_hWnd));
        NMUPDOWN step{{dialog.GetDlgItem(1095)->m_hWnd, 1095, UDN_DELTAPOS}, 0, 1};
        dialog.SendMessage(WM_NOTIFY, 1095, LPARAM(&step));
    });
    constexpr char kShares[] = "Enter a number of shares, 2147483647 at most. A minus in front means short.";
    EXPECT_THAT(live.boxes, ElementsAre(kShares, kShares, kShares, "Enter the number of shares, too.", "Enter a price.",
                                        "A stock's price is always above 0."));
    EXPECT_EQ(Shown(*sheet, 2, Field::PositionDate), "01/01/2011");

    for (int trades = 0; trades < 2; ++trades) {
        const auto prices = [&] { return std::pair(Cents(0, Snap::Last), Cents(2, Snap::Last)); };
        const auto before = prices();
        ASSERT_TRUE(PumpFor(60000, [&] { return prices() != before; }));
        pArkwellClient->Invoke(kInvokeSnapshots);
        sheet->PumpChanges();
        const int64_t bought = (Cents(0, Snap::Last) - 2006) * 30000 - 995, sold = (5000 - Cents(2, Snap::Last)) * 200;
        EXPECT_THAT((std::vector{Cents(0, Field::Profit), Cents(1, Field::Profit), Cents(2, Field::Profit), Cents(4, Field::Profit)}),
                    ElementsAre(bought, bought, sold, bought + sold));
        EXPECT_EQ(Cents(4, Field::Value), Cents(0, Snap::Last) * 30000 - Cents(2, Snap::Last) * 200);
    }
}

TEST_F(LiveSheet, ARowSaysThatItWaitsUntilItsSymbolIsKnownOrUnknown) {
    ShowFields(*sheet, {Snap::Symbol, Field::Comment, Snap::Open, Snap::Last});
    Load(*sheet, {"IBM", "ZZQ", "Total"});
    sheet->Rows().QuoteAt(1)->SetPosition({.shares = 100, .basis = 10});
    const auto opens = [&] {
        return std::vector{Shown(*sheet, 0, Snap::Open), Shown(*sheet, 1, Snap::Open), Shown(*sheet, 2, Snap::Open)};
    };
    EXPECT_THAT(opens(), ElementsAre(EQuoteView::kWaitingNotice, EQuoteView::kWaitingNotice, ""));
    EXPECT_FALSE(HasPrice(0));

    const auto onScreen = [&] {
        const CRect cell = sheet->CellRect(1, sheet->Columns().Find(Snap::Open));
        std::vector<COLORREF> pixels;
        for (int x = cell.left; x < cell.right; ++x) pixels.push_back(drive::Pixel(*sheet, {x, cell.CenterPoint().y}));
        return pixels;
    };
    sheet->RedrawWindow();
    const auto waiting = onScreen();
    ASSERT_TRUE(PumpFor(20000, [&] { return HasPrice(0) && onScreen() != waiting; }));
    EXPECT_GT(ParseDouble(opens()[0]), 0);
    EXPECT_EQ(opens()[1], EQuoteView::kUnknownNotice);
    EXPECT_EQ(opens()[2], "1 not found") << "a position that the sums lack";

    ShowFields(*sheet, {Snap::Symbol, Field::Comment, Field::Shares, Field::Profit});
    EXPECT_EQ(Shown(*sheet, 1, Field::Profit), EQuoteView::kUnknownNotice) << "a sheet of positions says it, too";
    EXPECT_EQ(sheet->Cell(2, 4).text, "1 not found") << "behind the last column, since the sums fill all others";
    EXPECT_EQ(sheet->Cell(0, 4).text + sheet->Cell(1, 4).text + sheet->Cell(2, 5).text, "");
}

TEST_F(LiveSheet, AFormulaKeepsItsTextThoughItHasNoQuote) {
    Load(*sheet, {"IBM / XYZ", "IBM - XYZ"});
    ASSERT_TRUE(PumpFor(20000, [&] { return Shown(*sheet, 1, Snap::Title).ends_with("(Not Found!)"); }));
    EXPECT_EQ(WriteSymbolList(sheet->Rows(), SymbolList::Symbols), "IBM / XYZ\r\nIBM - XYZ\r\n");
}

TEST_F(LiveSheet, AnExportSumsThePricesThatItShowsAndShortensNoNumber) {
    const FieldId average = FindQuoteFieldIdByName("Volume, 10 Day Average");
    ShowFields(*sheet, {Snap::Volume, Snap::Last, average});
    Load(*sheet, {"BUSY", "Total"});
    const auto isAhead = [&] { // of the notices that the sums go by
        return HasPrice(0) && sheet->Rows().At(0)->GetSet()->RetDouble(Snap::Volume) != sheet->Rows().At(1)->OwnNumber(Snap::Volume);
    };
    ASSERT_TRUE(PumpFor(60000, [&] { return isAhead() && Shown(*sheet, 0, average).ends_with('M'); }));
    std::string text;
    ASSERT_TRUE(sheet->ExportData(TempFolder() + "busy.csv", ',', true) && ReadWholeFile(TempFolder() + "busy.csv", text));
    const auto lines = Split(text, '\n');
    EXPECT_EQ(ParseDouble(lines[1]), ParseDouble(lines[2])) << text;
    EXPECT_TRUE(IsNumber(Trim(lines[1].substr(lines[1].rfind(',') + 1)))) << text;
}

TEST_F(LiveSheet, ADoubleClickOnADividerSendsItsPairToAllWindows) {
    struct Listener : CQView {
        void OnDraw(CDC&) override {}
        void FollowPair(const std::string& request) override { BuildPairExpression(ratio, request, 3); }
        std::string ratio;
    };
    CDocTemplate listeners{kQuoteResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<Listener>()};
    const auto& listener = dynamic_cast<Listener&>(*listeners.OpenDocumentFile(nullptr)->Views()[0]);
    Load(*sheet, {"# PAIR IBM 1 XYZ 2"});
    const CPoint point = sheet->CellRect(0, 2).CenterPoint();
    for (const UINT message : {WM_LBUTTONDBLCLK, WM_LBUTTONUP}) sheet->SendMessage(message, 0, MAKELONG(point.x, point.y));
    EXPECT_EQ(listener.ratio, "((IBM * 1) / (XYZ * 2)),");
}

TEST_F(LiveSheet, OthersSetAndReadItsCaption) {
    std::string caption;
    EXPECT_TRUE(sheet->SendMessage(WM_VIEW_NOTICE, kSetCaption, LPARAM("Banks")));
    EXPECT_TRUE(sheet->SendMessage(WM_VIEW_NOTICE, kGetCaption, LPARAM(&caption)));
    EXPECT_EQ(caption, "Banks");
    EXPECT_EQ(sheet->GetParentFrame()->GetWindowText(), "Banks");
}

TEST_F(LiveSheet, OnlyWhatChangesFlashes) {
    const auto ground = [&](FieldId field) { return drive::Pixel(*sheet, sheet->CellRect(1, sheet->Columns().Find(field)).TopLeft()); };
    const COLORREF plain = sheet->Colors().back, flash = QuietGround(plain, sheet->Colors().change);
    Load(*sheet, {"", "IBM"});
    ASSERT_TRUE(PumpFor(20000, [&] { return HasPrice(1); }));
    ASSERT_TRUE(PumpFor(60000, [&] { return ground(Snap::Symbol) == plain && ground(Snap::Last) == flash; }));

    pArkwellClient->SetParam(Param::CheckClearDown); // as the frame does every few seconds
    pArkwellClient->Invoke(kInvokeSnapshots);
    sheet->PumpChanges();
    EXPECT_FALSE(sheet->Rows().At(1)->IsFlashing(Snap::Symbol));
}

// Also in a sheet that nobody has touched since it was filled.
TEST_F(LiveSheet, SortedRowsTakeTheFrameAlongAndRestUnderAMovingMouse) {
    Load(*sheet, {"XYZ", "IBM", "MSFT", "ABC", "WIDE"});
    sheet->SetOrder({.sorted = true, .ascending = false, .field = Snap::TradeTime});
    ASSERT_TRUE(PumpFor(20000, [&] { return sheet->IsCursorPlaced(); }));
    const std::string framed = Labels(*sheet)[size_t(sheet->CursorLine())];
    ASSERT_TRUE(PumpFor(60000, [&] { return Labels(*sheet)[0] != framed; }));
    EXPECT_EQ(Labels(*sheet)[size_t(sheet->CursorLine())], framed);

    constexpr DWORD kLongerThanASort = 4000;
    const auto aimedAt = Labels(*sheet);
    int x = 0;
    EXPECT_FALSE(PumpFor(kLongerThanASort, [&] {
        sheet->SendMessage(WM_MOUSEMOVE, 0, MAKELONG(50 + ++x % 9, sheet->CellRect(2, 0).CenterPoint().y));
        return Labels(*sheet) != aimedAt;
    }));
    EXPECT_TRUE(PumpFor(60000, [&] { return Labels(*sheet)[2] != aimedAt[2]; })) << "a resting hand holds nothing up";

    sheet->SendMessage(WM_KEYDOWN, VK_SPACE);
    const auto steppedThrough = Labels(*sheet);
    EXPECT_FALSE(PumpFor(kLongerThanASort, [&] { return Labels(*sheet) != steppedThrough; })) << "his next step would miss a row";
    EXPECT_TRUE(PumpFor(60000, [&] { return Labels(*sheet) != steppedThrough; }));
}

TEST_F(LiveSheet, AClickMeansTheRowThatStoodThereAsTheHandSetOut) {
    Load(*sheet, {"XYZ", "IBM", "MSFT", "ABC", "WIDE"});
    sheet->SetOrder({.sorted = true, .ascending = false, .field = Snap::TradeTime});
    ASSERT_TRUE(PumpFor(20000, [&] { return sheet->IsCursorPlaced(); }));
    const CPoint place = sheet->CellRect(2, sheet->Columns().Find(Field::PositionDate)).CenterPoint();
    const auto send = [&](UINT message, int x) { return sheet->SendMessage(message, 0, MAKELONG(x, place.y)); };
    std::string meant;
    send(WM_MOUSEMOVE, place.x);
    for (const int x : {place.x, place.x + 5}) { // it rests there, or comes from another window
        meant = Labels(*sheet)[2];
        ASSERT_TRUE(PumpFor(60000, [&] { return Labels(*sheet)[2] != meant; }));
        send(WM_LBUTTONDOWN, x);
        send(WM_LBUTTONUP, x);
        EXPECT_EQ(Labels(*sheet)[size_t(sheet->CursorLine())], meant);
    }
    drive::OnNextDialog(220, [](CDialog& dialog) {
        drive::Set(dialog, 1004, "5"), drive::Set(dialog, 1088, "20");
        drive::Click(dialog, IDOK);
    });
    send(WM_LBUTTONDBLCLK, place.x + 5);
    send(WM_LBUTTONUP, place.x + 5);
    for (int line = 0; line < 5; ++line)
        EXPECT_EQ(sheet->Rows().QuoteAt(line)->GetPosition().IsHeld(), Labels(*sheet)[size_t(line)] == meant);
}

TEST_F(LiveSheet, AnArrowJustBehindAMoveMeansTheNeighbourThatStoodThere) {
    Load(*sheet, {"XYZ", "IBM", "MSFT", "ABC", "WIDE"});
    sheet->SetOrder({.sorted = true, .ascending = false, .field = Snap::TradeTime});
    ASSERT_TRUE(PumpFor(20000, [&] { return sheet->IsCursorPlaced(); }));
    sheet->SetCurrentRow(1, false);
    const std::string chosen = Labels(*sheet)[1];
    const auto below = [&](const std::vector<std::string>& labels) {
        const auto next = std::ranges::find(labels, chosen) + 1;
        return next == labels.end() ? "" : *next;
    };
    std::string seen;
    ASSERT_TRUE(PumpFor(60000, [&] {
        const std::string before = std::exchange(seen, below(Labels(*sheet)));
        return !before.empty() && !seen.empty() && before != seen && (seen = before, true);
    }));
    sheet->SendMessage(WM_KEYDOWN, VK_DOWN);
    EXPECT_EQ(Labels(*sheet)[size_t(sheet->CursorLine())], seen);
}

TEST_F(LiveSheet, DeleteAsksForARowThatCameUnderTheMouseJustBeforeTheClick) {
    constexpr UINT kToRightButton = WM_RBUTTONDOWN - WM_LBUTTONDOWN;
    Load(*sheet, {"XYZ", "IBM", "MSFT", "ABC", "Total"});
    sheet->SetOrder({.sorted = true, .ascending = false, .field = Snap::TradeTime});
    ASSERT_TRUE(PumpFor(20000, [&] { return sheet->IsCursorPlaced(); }));
    const auto deletes = [&](int line, bool byMenu = false) {
        const LPARAM place = MAKELONG(50, sheet->CellRect(line, 0).CenterPoint().y);
        const std::string aimedAt = Labels(*sheet)[2];
        sheet->SendMessage(WM_MOUSEMOVE, 0, place);
        EXPECT_TRUE(PumpFor(60000, [&] { return Labels(*sheet)[2] != aimedAt; }));
        PumpFor(750, [] { return false; }); // by then a click means what stands there
        live.boxes.clear();
        const UINT closesMenu = SetThreadTimer(1500, [] { // he reads it first
            if (QWidget* menu = QApplication::activePopupWidget()) menu->close();
        });
        for (const UINT message : {WM_LBUTTONDOWN, WM_LBUTTONUP}) sheet->SendMessage(byMenu ? message + kToRightButton : message, 0, place);
        KillThreadTimer(closesMenu);
        const size_t before = Labels(*sheet).size();
        if (byMenu)
            sheet->SendMessage(WM_COMMAND, ID_DELETE_ROW);
        else
            sheet->SendMessage(WM_KEYDOWN, VK_DELETE);
        return Labels(*sheet).size() < before;
    };
    for (const bool byMenu : {false, true}) {
        EXPECT_FALSE(deletes(2, byMenu));
        EXPECT_THAT(live.boxes, ElementsAre(testing::EndsWith(Labels(*sheet)[2] + "?"))) << byMenu;
    }
    EXPECT_TRUE(deletes(4)) << "the total has stood still";
    EXPECT_THAT(live.boxes, ElementsAre());
}

TEST_F(LiveSheet, KeepsItselfSortedAndLosesNothingWhileMinimized) {
    std::vector<std::string> lines{"Total"};
    for (int i = 0; i < 200; ++i) lines.push_back(Format("Q%c%c", 'A' + i / 20, 'A' + i % 20));
    Load(*sheet, lines);
    ClickTitle(*sheet, Snap::NetPercent);
    EXPECT_EQ(sheet->GetParentFrame()->GetWindowText(), "Test (Sorted by Net% Ascending)");
    const auto isSorted = [&] {
        for (int line = 0; line < 200; ++line)
            if (!HasPrice(line) || (line > 0 && Cents(line - 1, Snap::NetPercent) > Cents(line, Snap::NetPercent))) return false;
        return true;
    };
    ASSERT_TRUE(PumpFor(60000, isSorted));
    sheet->SetCurrentRow(3, true);
    std::string linked;
    EXPECT_TRUE(PumpFor(5000, [&] { return Frame().GetToolbarExpression(linked, false, false) && linked.ends_with(Labels(*sheet)[3]); }))
        << linked;

    sheet->GetParentFrame()->ShowWindow(SW_MINIMIZE);
    const auto labels = Labels(*sheet);
    EXPECT_EQ(labels.back(), "Total");
    SaveStream(TempFolder() + "minimized.quo", "The sheet", [&](StreamData& out) { sheet->SaveState(out); });
    sheet->ImportQuoteFile(TempFolder() + "minimized.quo");
    sheet->SortRows();
    EXPECT_EQ(Labels(*sheet), labels);
    for (int line = 0; line < 200; ++line) ASSERT_FALSE(sheet->Rows().At(line)->GetSet());
    sheet->GetParentFrame()->ShowWindow(SW_RESTORE);
    EXPECT_TRUE(PumpFor(60000, isSorted));
}

TEST_F(LiveSheet, AnUnknownSymbolLeavesTheStockThatItWasTypedOver) {
    Load(*sheet, {"IBM", "XYZ"});
    ASSERT_TRUE(PumpFor(20000, [&] { return HasPrice(0) && HasPrice(1); }));
    sheet->SetCurrentRow(1, false);
    sheet->SendMessage(WM_COMMAND, ID_EDIT_SYMBOL);
    WriteInEditor(*sheet, "ZZTOP");
    EXPECT_THAT(Labels(*sheet), ElementsAre("IBM", "ZZTOP")) << "nobody knows yet";
    sheet->SetCurrentRow(1, false);
    sheet->SendMessage(WM_COMMAND, ID_EDIT_SYMBOL);
    WriteInEditor(*sheet, "ZZQ");
    sheet->SetCurrentRow(0, false);
    sheet->SendMessage(WM_COMMAND, ID_EDIT_SYMBOL);
    WriteInEditor(*sheet, "ZZW");
    ASSERT_TRUE(PumpFor(20000, [&] { return HasPrice(0) && HasPrice(1); }));
    EXPECT_THAT(Labels(*sheet), ElementsAre("IBM", "XYZ"));
}
