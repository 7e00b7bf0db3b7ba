// Montages, their toolbar and chains in sheets, on a running market.
#include "platform/core/include/Calendar.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ChildFrame.h"
#include "ravolt/base/Document.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/options/OptionView.h"
#include "ravolt/sheet/tests/SheetSupport.h"
#include "ravolt/tests/LiveFrame.h"
#include "vantriq/include/Requests.h"

#include <gmock/gmock.h>

using S = MontageSettings;

namespace {

constexpr DWORD kPatience = 60000;

struct Follower : CQView {
    bool FollowOption(const std::string& symbol, SymbolLink side) override { return (side == kLinkCalls ? call : put) = symbol, true; }
    void OnDraw(CDC&) override {}
    std::string call, put;
};

struct LiveMontage : testing::Test {
    void SetUp() override {
        ASSERT_TRUE(Kvr_VantriqInit(7) && live.WaitUntilReady());
        app.m_pMainWnd = live.frame;
    }
    void TearDown() override {
        ForgetWindowTemplates();
        Frame().SetWorkspaceDirty(false); // or closing would ask
        app.m_pMainWnd = nullptr;
        EXPECT_TRUE(live.Close());
    }
    template <class View> View& Open(const char* text) {
        auto& kind = *kinds.emplace_back(
            std::make_unique<CDocTemplate>(kOptionMontageResource, MakeDoc<EDocument>(), MakeFrame<CChildFrame>(), MakeView<View>()));
        return *dynamic_cast<View*>(kind.OpenDocumentFile(text)->Views()[0]);
    }
    static bool WaitForGreeks(EOptionView& view, int lines) {
        return PumpFor(kPatience, [&] {
            for (int line = 0; line < view.LineCount(); ++line)
                for (const int side : {OpRecType_Call, OpRecType_Put})
                    if (const OptionRecord* row = view.RowAt(line, side); !row || !row->OwnNumber(Field::Delta)) return false;
            return view.LineCount() == lines;
        });
    }
    CWnd& ToolBar() const { return *live.frame->GetControlBar(kOptionToolBarId); }
    bool WaitForToolBar(bool enabled) const {
        return PumpFor(kPatience, [&] { return ToolBar().GetDlgItem(kExpirationPickerId)->IsWindowEnabled() == enabled; });
    }

    CWinApp app{"test"};
    std::vector<std::unique_ptr<CDocTemplate>> kinds;
    LiveFrame live;
};

} // namespace

TEST_F(LiveMontage, ShowsTheClosestMonthsWithGreeksForAStockAndAnIndex) {
    for (const char* symbol : {"IBM", "$INDU"}) {
        EOptionView& view = Open<EOptionView>(symbol);
        ASSERT_TRUE(PumpFor(kPatience, [&] { return view.Chain().Records().Count() > 2; })) << symbol;
        const int lines = view.Chain().Records().Count() / 2;
        ASSERT_TRUE(WaitForGreeks(view, lines)) << symbol;
        EXPECT_EQ(view.RowAt(0, OpRecType_Call)->OwnText(Field::Expiration), "Mar12");
        EXPECT_EQ(view.RowAt(0, OpRecType_Call)->OwnNumber(Field::DaysLeft), 9);
        const double price = view.Chain().ReadMarket().price;
        int near = 0;
        for (int line = 0; line < lines; ++line) {
            const OptionRecord &call = *view.RowAt(line, OpRecType_Call), &put = *view.RowAt(line, OpRecType_Put);
            EXPECT_NEAR(*call.OwnNumber(Field::Delta) - *put.OwnNumber(Field::Delta), 100, 1);
            if (call.Contract().month != 4 || std::abs(call.Contract().strike / price - 1) > 0.03) continue;
            ++near;
            EXPECT_NEAR(call.OwnNumber(Field::ImpliedVolatility).value_or(0), 25, 2.5) << call.GetExpr();
            EXPECT_GT(call.GetSet()->RetDouble(Snap::Settlement), 0);
        }
        EXPECT_GT(near, 0);
    }
}

TEST_F(LiveMontage, OptionsOfANightFutureLiveAnHourLongerThanThoseOfAStock) {
    const auto leftOfDay = [&](const char* symbol) {
        const OptionChain& chain = Open<EOptionView>(symbol).Chain();
        EXPECT_TRUE(PumpFor(kPatience, [&] { return chain.ReadMarket().price > 0; }));
        return chain.ReadMarket().leftOfDay;
    };
    EXPECT_NEAR(leftOfDay("NGT 1!") - leftOfDay("XYZ"), 1 / 24.0, 0.001);
}

TEST_F(LiveMontage, AsksForTheChainAgainWhenItsOptionsHaveExpired) {
    EOptionView& view = Open<EOptionView>("XYZ");
    const auto hasChain = [&] { return view.Chain().Records().Count() > 2; };
    ASSERT_TRUE(PumpFor(kPatience, hasChain));
    view.Chain().SetRows({"O:XYZ 12B50"});
    view.RowsChanged();
    EXPECT_TRUE(PumpFor(kPatience, hasChain));
}

TEST_F(LiveMontage, TheChosenOptionStaysWhenTheChainIsRenewed) {
    EOptionView& view = Open<EOptionView>("XYZ");
    const auto count = [&] { return view.Chain().Records().Count(); };
    ASSERT_TRUE(PumpFor(kPatience, [&] { return count() > 2; }));
    view.Chain().SetRows({"O:XYZ 12B50", "O:XYZ 12D999"}); // the first one is over
    view.RowsChanged();
    view.MoveCursor(view.Chain().At(1)->m_shownLine, OpRecType_Call, false);
    const OptionRecord* chosen = view.CursorRow();
    ASSERT_TRUE(chosen && PumpFor(kPatience, [&] { return count() > 2; }));
    EXPECT_EQ(view.CursorRow(), chosen);

    S settings = view.Settings();
    settings.type = S::kPuts;
    view.ChangeSettings(settings); // he wants to see others
    EXPECT_TRUE(PumpFor(kPatience, [&] { return view.CursorRow() != chosen; }));
}

TEST_F(LiveMontage, ShowsAPositionWithItsGreeksAlsoWhereNothingIsListed) {
    S settings{.strikes = S::kAtTheMoney};
    settings.KeepAsLastChosen();
    EOptionView& view = Open<EOptionView>("ES 2!");
    ASSERT_TRUE(WaitForGreeks(view, 1));
    view.Chain().At(0)->SetPosition({.shares = 3, .basis = 2});
    const std::string held = GetSymbolWithoutPrefix(view.Chain().At(0)->GetExpr()); // which may not be known yet
    const auto showsOnlyThat = [&] {
        return PumpFor(kPatience, [&] {
            const OptionRecord* row = view.Chain().Records().Count() == 1 ? view.Chain().At(0) : nullptr;
            return row && GetSymbolWithoutPrefix(row->GetExpr()) == held && row->OwnNumber(Field::Delta);
        });
    };
    settings.months.SetFromCode("00100000000000000000"); // January
    view.ChangeSettings(settings);
    EXPECT_TRUE(showsOnlyThat());
    for (const std::string& name : {std::string("ES 2!"), FutureOfOption(held)}) {
        view.ChangeUnderlying("XYZ");
        view.ChangeUnderlying(name);
        EXPECT_TRUE(showsOnlyThat()) << name;
    }
}

TEST_F(LiveMontage, TheToolbarComesWithTheFirstOneAndGoesWithTheLast) {
    const auto isShown = [&](bool shown) { return PumpFor(kPatience, [&] { return bool(ToolBar().IsWindowVisible()) == shown; }); };
    const auto close = [](EOptionView& view) { view.GetParentFrame()->SendMessage(WM_CLOSE); };
    EXPECT_FALSE(ToolBar().IsWindowVisible());
    EOptionView &first = Open<EOptionView>("XYZ"), &second = Open<EOptionView>("IBM");
    ASSERT_TRUE(isShown(true));
    close(second);
    ToolBar().SendMessage(WM_FETCH_OPTION_SETTINGS);
    EXPECT_TRUE(ToolBar().IsWindowVisible());
    close(first);
    ASSERT_TRUE(isShown(false));

    live.frame->SendMessage(WM_COMMAND, ID_VIEW_OPTIONS_BAR); // the user wants it always
    close(Open<EOptionView>("XYZ"));
    ToolBar().SendMessage(WM_FETCH_OPTION_SETTINGS);
    EXPECT_TRUE(ToolBar().IsWindowVisible());
}

TEST_F(LiveMontage, FollowsItsToolbarAndTheRateAndTellsLinkedWindows) {
    const Follower& follower = Open<Follower>("X");
    ASSERT_TRUE(WaitForToolBar(false));
    EOptionView& view = Open<EOptionView>("XYZ");
    ASSERT_TRUE(WaitForToolBar(true));
    ASSERT_TRUE(drive::Select(ToolBar(), 1339, "At the Money"));
    ASSERT_TRUE(WaitForGreeks(view, 2));
    EXPECT_EQ(S::LastChosen().strikes, S::kAtTheMoney);

    auto& picker = *dynamic_cast<COptionExpirationCheckedComboBox*>(ToolBar().GetDlgItem(kExpirationPickerId));
    for (const UINT key : {VK_SPACE, VK_DOWN, VK_SPACE}) picker.SendMessage(WM_KEYDOWN, key); // opens it, and ticks "All Listed"
    EXPECT_TRUE(picker.GetDroppedState());
    picker.SendMessage(WM_KEYDOWN, VK_RETURN);
    EXPECT_EQ(view.Settings().months.GetCode(), "01111111111111000000");
    ASSERT_TRUE(WaitForGreeks(view, 4));

    view.SendMessage(WM_KEYDOWN, VK_SPACE);
    EXPECT_EQ(follower.call, view.RowAt(1, OpRecType_Call)->GetExpr());
    EXPECT_EQ(follower.put, view.RowAt(1, OpRecType_Put)->GetExpr());

    const OptionRecord& june = *view.RowAt(3, OpRecType_Call);
    const double rho = *june.OwnNumber(Field::Rho), value = *june.OwnNumber(Field::TheoreticalValue);
    live.globals.m_dSymbolInterestRateFactor = 3;
    view.SendMessage(WM_CHILDWINDOW_COMMAND, kOptionSettingsChanged);
    EXPECT_TRUE(
        PumpFor(kPatience, [&] { return june.OwnNumber(Field::TheoreticalValue) > value + 0.2 && june.OwnNumber(Field::Rho) != rho; }));
    live.globals.m_dSymbolInterestRateFactor = 20; // as much as a stock costs, which is no rate
    view.SendMessage(WM_CHILDWINDOW_COMMAND, kOptionSettingsChanged);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return june.OwnNumber(Field::TheoreticalValue) < value; }));

    const std::string chosen = view.CursorRow()->GetExpr();
    for (const auto& [strikes, rows] : {std::pair("Near the Money", 80), {"At the Money", 8}}) {
        ASSERT_TRUE(drive::Select(ToolBar(), 1339, strikes));
        EXPECT_TRUE(PumpFor(kPatience, [&] { return view.Chain().Records().Count() == rows; })) << view.Chain().Records().Count();
        EXPECT_EQ(view.CursorRow()->GetExpr(), chosen);
    }
    ASSERT_TRUE(drive::Select(ToolBar(), 1338, "Puts"));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return view.Chain().Records().Count() == 4 && !view.RowAt(0, OpRecType_Call); }));
}

TEST_F(LiveMontage, LoadsAThousandOptionsAndForgetsThemForAnUnknownSymbol) {
    S settings{.strikes = S::kAllStrikes};
    settings.months.SetFromCode("11111111111111000000");
    settings.KeepAsLastChosen();
    Open<EOptionView>("WIDE").GetParentFrame()->SendMessage(WM_CLOSE);
    EOptionView& view = Open<EOptionView>("IBM");
    for (const char* symbol : {"X", "XYZ", "WIDE"}) view.ChangeUnderlying(symbol);
    ASSERT_TRUE(WaitForGreeks(view, 500));
    EXPECT_EQ(view.RowAt(499, OpRecType_Put)->OwnText(Field::Expiration), "Jan15");

    LiveRows sheet([] {});
    LiveRow clicked(sheet);
    clicked.Open("WIDE RT");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return ParseOptionTitle(clicked.GetTitle()).IsKnown(); }));
    view.ChangeUnderlying(clicked.GetExpr());
    EXPECT_TRUE(PumpFor(kPatience, [&] { return view.CursorRow()->Contract() == ParseOptionTitle(clicked.GetTitle()); }))
        << "the chain has it as O:WIDE 12R200";

    view.ChangeUnderlying("IBM AI");
    EXPECT_THAT(view.Chain().Underlying().GetExpr(), testing::EndsWith("IBM"));
    view.ChangeUnderlying("ZZTOP");
    EXPECT_EQ(view.LineCount(), 0);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return view.GetDocument()->GetTitle().find("(Not Found!)") != std::string::npos; }));
    EXPECT_EQ(view.LineCount(), 0);
}

TEST_F(LiveMontage, ATypedOptionIsFramedAndStaysInTheExpressionBar) {
    S settings{.strikes = S::kAtTheMoney, .style = S::kSingle};
    settings.KeepAsLastChosen();
    Follower& follower = Open<Follower>("X");
    EOptionView& view = Open<EOptionView>("XYZ");
    const auto type = [&](const std::string& text) {
        Frame().ShowExpressionInToolbar(text);
        view.FollowExpression(text);
    };
    const auto named = [] {
        std::string symbol;
        return Frame().GetToolbarExpression(symbol, false, false) ? GetSymbolWithoutPrefix(symbol) : "";
    };
    const auto isOn = [&](const std::string& stock) { // and its quote has come, which once took the bar
        return PumpFor(kPatience, [&] {
            const OptionRecord* row = view.RowAt(0, OpRecType_Call);
            return row && row->GetExpr().find(stock + " ") != std::string::npos && row->OwnNumber(Field::Delta);
        });
    };
    ASSERT_TRUE(isOn("XYZ"));
    ASSERT_TRUE(PumpFor(kPatience, [&] { // until it has come, another one may stand there
        const OptionRecord* second = view.RowAt(1, OpRecType_PutCall);
        return second && second->Contract().IsKnown() && !second->Contract().call;
    }));
    const OptionRecord& row = *view.RowAt(1, OpRecType_PutCall);
    const std::string put = GetSymbolWithoutPrefix(row.GetExpr());
    const std::string longName = Format("XYZ %s%gP", UpperMonthName(row.Contract().month), row.Contract().strike);
    for (const int style : {S::kSingle, S::kDouble}) {
        settings.style = style;
        view.ChangeSettings(settings);
        type("IBM");
        ASSERT_TRUE(isOn("IBM"));
        EXPECT_FALSE(IsCommandEnabled(view, ID_ROW_ADD_ALERT)) << "nobody has chosen the first one";
        follower.put.clear();
        type(put);
        ASSERT_TRUE(isOn("XYZ"));
        ASSERT_TRUE(PumpFor(kPatience, [&] { return GetSymbolWithoutPrefix(view.CursorRow()->GetExpr()) == put; }));
        EXPECT_EQ(named(), put);
        EXPECT_EQ(GetSymbolWithoutPrefix(follower.put), put);
        EXPECT_TRUE(IsCommandEnabled(view, ID_ROW_ADD_ALERT));
        type("IBM");
        type(longName);
        ASSERT_TRUE(PumpFor(kPatience, [&] { return view.CursorRow() && GetSymbolWithoutPrefix(view.CursorRow()->GetExpr()) == put; }));
        EXPECT_TRUE(IsCommandEnabled(view, ID_EDIT_POSITION));
        type("XYZ"); // which it shows already
        for (const UINT id : {UINT(ID_ROW_ADD_ALERT), UINT(ID_EDIT_SYMBOL)}) EXPECT_FALSE(IsCommandEnabled(view, id)) << id;
    }
    type("IBM AI"); // whose strike isn't shown
    ASSERT_TRUE(isOn("IBM"));
    EXPECT_EQ(named(), "IBM AI");
}

TEST_F(LiveMontage, OpensFurtherOptionWindowsForItsUnderlyingNotForTheCursorsOption) {
    Open<EQuoteView>("");
    SetWindowTemplate(kQuoteWindow, *kinds.back());
    EOptionView& view = Open<EOptionView>("XYZ");
    SetWindowTemplate(kOptionMontageWindow, *kinds.back());
    Frame().ShowExpressionInToolbar("XYZ");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return view.CursorRow() != nullptr; }));

    view.SendMessage(WM_COMMAND, ID_SYMBOL_OPTION_MONTAGE);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return Frame().GetTopView() != &view; }));
    EXPECT_THAT(dynamic_cast<EOptionView&>(*Frame().GetTopView()).Chain().Underlying().GetExpr(), testing::EndsWith("XYZ"));
    view.SendMessage(WM_COMMAND, ID_SYMBOL_OPTION_CHAIN);
    EXPECT_TRUE(PumpFor(kPatience, [&] {
        const auto* sheet = dynamic_cast<EQuoteView*>(Frame().GetTopView());
        return sheet && sheet->LineCount() == 104;
    }));
}

TEST_F(LiveMontage, ASheetTakesChainsOfEachKind) {
    EQuoteView& sheet = Open<EQuoteView>("StockOptions,XYZ AI,,,,,,,1"); // that of one of its options is the whole chain
    ASSERT_TRUE(PumpFor(kPatience, [&] { return sheet.LineCount() == 104; }));
    EXPECT_EQ(sheet.ColumnTitle(7), "Open Int");

    std::string proposed;
    const auto ask = [&](const char* root, const char* kind, const char* side, UINT place, int lines) {
        drive::OnNextDialog(1780, [&](CDialog& dialog) {
            proposed = dialog.GetDlgItemText(1000);
            drive::Set(dialog, 1000, root);
            drive::Select(dialog, 1068, kind);
            drive::Select(dialog, 1067, side);
            drive::Set(dialog, 1164, "abc");
            drive::Click(dialog, place);
            drive::Click(dialog, IDOK);
        });
        sheet.SendMessage(WM_COMMAND, ID_OPTION_CHAINS);
        EXPECT_TRUE(PumpFor(kPatience, [&] { return sheet.LineCount() == lines; })) << kind << ' ' << sheet.LineCount();
    };
    constexpr UINT kReplace = 1245, kInsert = 1246;
    ask("ES", "Futures", "[any]", kReplace, 2);
    EXPECT_EQ(proposed, "XYZ"); // the cursor is on one of its options
    EXPECT_THAT(Labels(sheet), testing::ElementsAre("ES H2", "ES M2"));
    ask("ES", "Future Options", "Puts", kInsert, 2 + 26);
    ask("IBM", "Stock Options", "Calls", kReplace, 26);
    EXPECT_EQ(proposed, "ES H2") << "the chosen row, which the others came above";
    EXPECT_EQ(sheet.GetState().listRequest.m_putCall, "Calls");

    drive::OnNextMessageBox(IDOK); // nothing fits
    drive::OnNextDialog(1780, [&](CDialog& dialog) {
        drive::Set(dialog, 1164, "9000");
        drive::Click(dialog, kInsert);
        drive::Click(dialog, IDOK);
    });
    sheet.SendMessage(WM_COMMAND, ID_OPTION_CHAINS);
    std::string entered;
    drive::OnNextDialog(1780, [&](CDialog& dialog) {
        entered = dialog.GetDlgItemText(1164);
        drive::Click(dialog, IDCANCEL);
    });
    EXPECT_TRUE(PumpFor(kPatience, [&] { return !entered.empty(); }));
    EXPECT_EQ(entered, "9000");
}
