// A montage whose quotes come from the test.
#include "ravolt/options/OptionView.h"

#include "ECommon/StreamData.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/tests/ScriptedQuotes.h"
#include "ravolt/tests/TestGrid.h"
#include "tests/support/Pump.h"

#include <gmock/gmock.h>

#include <map>

using testing::ElementsAre;
using S = MontageSettings;

namespace {

struct Montage : testing::Test {
    Montage() {
        SetTestClock(1355000000); // 8 December 2012
        Choose(&S::style, S::kDouble);
        view->Chain().SetRows({"O:X 13A50", "O:X 14M50", "O:X 12X55", "O:X 13M50", "O:X 12L55", "O:X 12L47.5", "UNTITLED"});
        view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
        view->Resort();
    }
    ~Montage() override { ClearTestClock(); }

    void Choose(int S::*member, int value) {
        S settings = view->Settings();
        settings.*member = value;
        view->ChangeSettings(settings);
    }
    void Quote(const std::string& symbol, double last, double ask = 1) {
        quotes.Send(symbol, {{IQuote::FIELD_LAST, last}, {IQuote::FIELD_ASK, ask}});
        view->PumpChanges();
    }
    std::optional<double> IntrinsicValue(int index, const std::string& symbol, double strike) {
        view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
        quotes.Send(symbol,
                    {{IQuote::FIELD_LAST, 12}, {IQuote::FIELD_ASK, 1}, {IQuote::FIELD_IS_OPTION, 1}, {IQuote::FIELD_STRIKE, strike}});
        view->PumpChanges();
        view->Chain().MarkAnalyticsDue();
        view->Chain().RunAnalytics({}, std::chrono::minutes(1));
        return view->Chain().At(index)->OwnNumber(Field::IntrinsicValue);
    }
    int Column(FieldId field, int side) const {
        const auto& all = view->Columns().All();
        return int(std::ranges::find_if(all, [&](const GridColumn& c) { return c.field == field && c.side == side; }) - all.begin());
    }
    CPoint TitleOf(FieldId field, int side) const { return {view->CellRect(0, Column(field, side)).CenterPoint().x, view->LinesTop() - 5}; }
    void ClickTitle(FieldId field, int side) { drive::Mouse(*view, "click", TitleOf(field, side)); }
    void Pick(int column, FieldId field) {
        drive::Mouse(*view, "click", view->CellRect(view->CursorLine(), column).CenterPoint());
        Command(ID_OPTION_FIELD_FIRST + UINT(field - Field::Comment5));
    }
    void Command(UINT id) { view->SendMessage(WM_COMMAND, id); }
    std::vector<std::string> Lines() const {
        std::vector<std::string> lines;
        const auto name = [&](int line, int side) { return view->RowAt(line, side) ? view->RowAt(line, side)->GetExpr() : "-"; };
        for (int line = 0; line < view->LineCount(); ++line)
            lines.push_back(view->Settings().IsSideBySide()
                                ? name(line, OpRecType_Call) + '|' + name(line, OpRecType_Put)
                                : view->Chain().Records().Label(view->RowAt(line, 0) ? view->RowAt(line, 0)->m_line : -1));
        return lines;
    }

    ScriptedQuotes quotes;
    ShownView<EOptionView> view{{1600, 500}};
};

} // namespace

TEST_F(Montage, PairsByYearMonthAndStrike) {
    EXPECT_THAT(Lines(), ElementsAre("O:X 12L47.5|-", "O:X 12L55|O:X 12X55", "O:X 13A50|O:X 13M50", "-|O:X 14M50"));
    EXPECT_EQ(view->Cell(0, Column(Field::Strike, OpRecType_Shared)).text, "47.50");
    EXPECT_EQ(view->Cell(3, Column(Field::Expiration, OpRecType_Shared)).text, "Jan14"); // of the put
    drive::Mouse(*view, "press", TitleOf(Field::Expiration, OpRecType_Shared)); // it may not go to the puts, and has not been clicked
    drive::Mouse(*view, "move", TitleOf(Snap::Last, OpRecType_Put), MK_LBUTTON);
    drive::Mouse(*view, "release", TitleOf(Snap::Last, OpRecType_Put));
    EXPECT_EQ(Lines().front(), "O:X 12L47.5|-");
    ClickTitle(Field::Expiration, OpRecType_Shared);
    EXPECT_THAT(Lines(), ElementsAre("-|O:X 14M50", "O:X 13A50|O:X 13M50", "O:X 12L47.5|-", "O:X 12L55|O:X 12X55"));
    ClickTitle(Field::Strike, OpRecType_Shared);
    EXPECT_THAT(Lines(), ElementsAre("O:X 12L47.5|-", "O:X 13A50|O:X 13M50", "-|O:X 14M50", "O:X 12L55|O:X 12X55"));
}

TEST_F(Montage, OneALineMonthsAndStrikesHaveTheirOrderAndCallsStandBeforePuts) {
    Choose(&S::style, S::kSingle);
    view->Chain().SetRows({"O:X 13A50", "O:X 12X95", "O:X 12L100", "O:X 12L95"});
    view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
    view->SetOrder({});
    const auto inOrder = ElementsAre("O:X 12L95", "O:X 12X95", "O:X 12L100", "O:X 13A50");
    EXPECT_THAT(Lines(), inOrder);
    view->SetOrder({.bSort = false});
    Choose(&S::style, S::kDouble);
    Choose(&S::style, S::kSingle);
    EXPECT_THAT(Lines(), inOrder) << "the other style must not leave its own";
}

TEST_F(Montage, SortsLinesByOneSideAndKeepsTheCursorOnItsOption) {
    Quote("O:X 12X55", 5);
    Quote("O:X 13M50", 3);
    Quote("O:X 13A50", 9);
    view->MoveCursor(1, OpRecType_Put, false);
    ClickTitle(Snap::Last, OpRecType_Put);
    EXPECT_THAT(Lines(), ElementsAre("O:X 13A50|O:X 13M50", "O:X 12L55|O:X 12X55", "-|O:X 14M50", "O:X 12L47.5|-"));

    Quote("O:X 12X55", 1);
    EXPECT_TRUE(PumpFor(10000, [&] { return Lines().front() == "O:X 12L55|O:X 12X55"; }));
    EXPECT_EQ(view->CursorLine(), 0);
    ClickTitle(Snap::Last, OpRecType_Put); // those without a price stay last
    EXPECT_THAT(Lines(), ElementsAre("O:X 13A50|O:X 13M50", "O:X 12L55|O:X 12X55", "-|O:X 14M50", "O:X 12L47.5|-"));
    EXPECT_EQ(view->CursorRow()->GetExpr(), "O:X 12X55");

    ClickTitle(Snap::Last, OpRecType_Put);
    EXPECT_THAT(Lines(), ElementsAre("O:X 12L47.5|-", "O:X 12L55|O:X 12X55", "O:X 13A50|O:X 13M50", "-|O:X 14M50")) << "as before the sort";
    EXPECT_EQ(view->CursorRow()->GetExpr(), "O:X 12X55");

    Command(ID_SORT_LOCKED);
    ClickTitle(Snap::Last, OpRecType_Put);
    EXPECT_EQ(Lines().front(), "O:X 12L47.5|-");
}

TEST_F(Montage, OptionsWithoutTheSortedFigureStandByMonthAndStrike) {
    Choose(&S::style, S::kSingle);
    view->Chain().SetRows({"O:X 13A155", "O:X 13A95", "O:X 12L5", "O:X 12L45"});
    view->SetOrder({.bSort = true, .bSortAscending = false, .fIxSort = Field::Delta});
    EXPECT_THAT(Lines(), ElementsAre("O:X 12L5", "O:X 12L45", "O:X 13A95", "O:X 13A155"));
}

TEST_F(Montage, HidesAnOptionThatNobodyTrades) {
    Quote("O:X 14M50", 2, 0);
    EXPECT_EQ(view->LineCount(), 3);
    Command(ID_INACTIVE_OPTIONS);
    EXPECT_EQ(view->LineCount(), 4);
    Command(ID_INACTIVE_OPTIONS);
    Quote("O:X 14M50", 2, 2.1);
    EXPECT_EQ(view->LineCount(), 4);
}

TEST_F(Montage, ColumnsKeepToTheirSidesAndEachSetItsOwn) {
    ColumnSet set = view->GetLayout().sets[0];
    const int strike = set.Find(Field::Strike);
    EXPECT_FALSE(set.Insert(strike + 1) || set.Delete(strike) || set.Clear(strike) || set.Swap(strike - 1, strike));
    EXPECT_TRUE(set.Swap(strike, strike + 1) && set.Insert(strike + 2) && set.Insert(strike));
    EXPECT_EQ(std::pair(set.SideAt(strike), set.SideAt(strike + 3)), std::pair(int(OpRecType_Call), int(OpRecType_Put)));
    EXPECT_FALSE(set.SetField(ColumnSet::kLastColumn + 1, Snap::Last));
    EXPECT_TRUE(set.SetField(ColumnSet::kLastColumn, Snap::Last));
    EXPECT_FALSE(set.Insert(0));

    Pick(1, Field::Rho);
    Choose(&S::detail, S::kDetailed);
    EXPECT_EQ(view->ColumnTitle(1), "Last");
    const int before = view->Columns().LastUsed();
    Pick(1, Field::AllOptionFields);
    EXPECT_EQ(view->Columns().LastUsed(), before + 19);
    EXPECT_EQ(view->Columns()[19].side, OpRecType_Call);
    Choose(&S::detail, S::kBasic);
    EXPECT_EQ(view->ColumnTitle(1), "Rho");
}

TEST_F(Montage, TheNextUnderlyingWaitsForARowsDialog) {
    Choose(&S::style, S::kSingle);
    Quote("O:X 12L47.5", 2.5);
    Pick(2, Field::Profit);
    drive::OnNextDialog(220, [&](CDialog& dialog) {
        view->ChangeUnderlying("IBM");
        drive::Set(dialog, 1004, "10");
        drive::Click(dialog, IDOK);
    });
    Command(ID_EDIT_POSITION);
    EXPECT_EQ(view->CursorRow()->GetPosition().shares, 10);
    EXPECT_TRUE(PumpFor(5000, [&] { return view->Chain().Underlying().GetOpenedExpr() == "IBM"; }));
}

TEST_F(Montage, ItsCommandBeginsAPositionWithTheShares) {
    Choose(&S::style, S::kSingle);
    Pick(2, Field::Basis); // a number of contracts typed there would become the price
    UINT first = 0;
    drive::OnNextDialog(220, [&](CDialog& dialog) {
        for (const UINT id : {1004, 1088})
            if (CWnd::GetFocus() == dialog.GetDlgItem(id)) first = id;
        drive::Click(dialog, IDCANCEL);
    });
    Command(ID_EDIT_POSITION);
    EXPECT_EQ(first, 1004);
}

TEST_F(Montage, SingleTakesCommentsPositionsAndATotalWhichANewChainKeeps) {
    Choose(&S::style, S::kSingle);
    Quote("O:X 12L47.5", 2.5);
    Pick(1, Field::Comment);
    Pick(2, Field::Profit);
    ASSERT_EQ(view->CursorRow()->GetExpr(), "O:X 12L47.5");
    drive::OnNextDialog(220, [](CDialog& dialog) {
        drive::Set(dialog, 1004, "10");
        drive::Set(dialog, 1088, "2");
        drive::Set(dialog, 1179, "100");
        drive::Click(dialog, IDOK);
    });
    Command(ID_EDIT_POSITION);
    Command(ID_EDIT_COMMENT);
    view->GetDlgItem(500)->SetWindowText("mine, all");
    view->GetDlgItem(500)->SendMessage(WM_KEYDOWN, VK_RETURN);
    Command(ID_INSERT_TOTAL);
    Command(ID_INSERT_ROW);
    EXPECT_THAT(std::vector(Lines()), testing::IsSupersetOf({"Total", ""}));
    Quote("O:X 12L47.5", 3);
    EXPECT_EQ(view->Cell(2, 2).text, "1,000.00");

    view->Chain().SetRows({"O:X 13A60", "O:X 12L47.5"});
    view->RowsChanged();
    EXPECT_THAT(Lines(), ElementsAre("O:X 13A60", "O:X 12L47.5", "Total"));
    const FieldId fields[] = {Snap::Symbol, Snap::Last, Field::None, Snap::Last, Field::Comment, Field::Profit, Field::Expiration};
    EXPECT_THAT(Split(WriteOptionData(view->Chain().Records(), fields, ',').Text(), '\n'),
                ElementsAre(testing::EndsWith(",ExpMo,Type\r"), "O:X 13A60,,,,Jan13,Call\r",
                            "O:X 12L47.5,3.00,\"mine, all\",1000.00,Dec12,Call\r", "Total,,,1000.00,,\r", ""));

    view->Chain().SetRows({"O:X 13A60"}); // as another choice of strikes does
    view->RowsChanged();
    EXPECT_THAT(Lines(), testing::UnorderedElementsAre("O:X 13A60", "O:X 12L47.5", "Total"));
}

TEST_F(Montage, WhatTheUserEntersComesBackWithItsSymbolAndFromTheWorkspace) {
    Choose(&S::style, S::kSingle);
    view->ChangeUnderlying("X");
    const auto list = [](EOptionView& montage, std::vector<std::string> symbols) {
        montage.Chain().SetRows(symbols);
        montage.RowsChanged();
    };
    const auto entries = [](EOptionView& montage) {
        std::string text;
        for (const auto& [underlying, rows] : montage.Chain().Entries())
            for (const QuoteRecord* row : rows)
                text +=
                    Format("%s %s%s %g;", underlying, row->GetOpenedExpr(), row->Label(), row->GetPosition().shares) + row->GetComment();
        return text;
    };
    list(*view, {"O:X 13A50", "O:X 13A60"});
    view->Chain().At(0)->SetPosition({.shares = 5, .basis = 2});
    view->MoveCursor(1, OpRecType_PutCall, false);
    Command(ID_INSERT_TOTAL);
    const std::string ofX = "X O:X 13A50 5;X Total 0;";
    EXPECT_EQ(entries(*view), ofX);

    view->ChangeUnderlying("Y");
    list(*view, {"O:Y 13A50"});
    EXPECT_THAT(Lines(), ElementsAre("O:Y 13A50"));
    view->Chain().At(0)->SetComment(Field::Comment, "mine");
    const std::string all = ofX + "Y O:Y 13A50 0;mine";
    EXPECT_EQ(entries(*view), all);

    constexpr int32_t kNextWindow = 77; // in a workspace its state follows
    const std::string path = TempFolder() + "entered.opc";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) {
        view->SaveState(stream);
        const StreamBlock next(stream);
        stream.PutLong(kNextWindow);
    }));
    const ShownView<EOptionView> other{{800, 500}};
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
    EXPECT_EQ(entries(*other), all);
    const StreamBlock next(stream);
    EXPECT_EQ(stream.GetLong(), kNextWindow);
    other->ChangeUnderlying("NYSE:X");
    list(*other, {"O:X 13A55"}); // other strikes than before
    EXPECT_EQ(other->LineCount(), 3);
    EXPECT_EQ(other->Chain().At(1)->GetPosition().basis, 2);
}

TEST_F(Montage, APositionBelongsToItsFutureUnderAllItsNames) {
    Choose(&S::style, S::kSingle);
    const std::vector<std::string> march{"ES H3C50", "ES H3C55"}, june{"ES M3C50", "ES M3C55"};
    const auto list = [](EOptionView& montage, const std::vector<std::string>& symbols) {
        montage.Chain().SetRows(symbols);
        montage.RowsChanged();
        std::string held;
        for (int index = 0; index < montage.Chain().Records().Count(); ++index)
            if (const OptionRecord& row = *montage.Chain().At(index); row.HasEntries())
                held += Format("%s %g;", row.GetOpenedExpr(), row.GetPosition().shares);
        return held;
    };
    const auto show = [&](EOptionView& montage, const char* underlying, const std::vector<std::string>& symbols) {
        montage.ChangeUnderlying(underlying);
        return list(montage, symbols);
    };
    view->ChangeUnderlying("ES 1!");
    SheetRows& rows = view->Chain().Records();
    rows.Put(0, rows.Make(march[0]));
    view->Chain().At(0)->SetPosition({.shares = 3, .basis = 2});
    ASSERT_EQ(view->Chain().Entries()[0].underlying, "ES 1!"); // as in older files
    const std::string path = TempFolder() + "rolling.opc";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));

    const ShownView<EOptionView> other{{800, 500}};
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
    const std::string held = "ES H3C50 3;";
    EXPECT_EQ(show(*other, "ES 1!", june), "") << "it was opened after the roll";
    for (const char* name : {"CME:ES H3", "ES 1!", "ES #F", "ES H3"}) EXPECT_EQ(show(*other, name, march), held) << name;

    EXPECT_EQ(show(*other, "ES 1!", march), held);
    EXPECT_EQ(list(*other, june), held) << "the roll doesn't take it out of sight";
    EXPECT_EQ(show(*other, "ES M3", june), "");
    EXPECT_EQ(show(*other, "ES 1!", june), "");
    EXPECT_EQ(show(*other, "ES H3", {}), held) << "it is over";
}

TEST_F(Montage, WhatWasHeldToAContractsEndIsThereWhenItIsOpenedAfterTheRoll) {
    Choose(&S::style, S::kSingle);
    view->ChangeUnderlying("ES 1!");
    view->Chain().SetRows({"ES H3C50"});
    view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
    quotes.Send("ES H3C50", {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_ASK, 1}, {IQuote::FIELD_EXPIRATION_DATE, 19690117}});
    view->PumpChanges();
    view->Chain().At(0)->SetPosition({.shares = 3, .basis = 2});
    const std::string path = TempFolder() + "ended.opc";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));

    const ShownView<EOptionView> other{{800, 500}};
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
    const auto held = [&](const char* underlying, const char* listed) {
        other->ChangeUnderlying(underlying);
        other->Chain().SetRows({listed});
        return other->Chain().At(0)->GetTitle();
    };
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(held("ES 1!", "ES M3C50"), "ES H3C50 Expired 01/17/1969");
        EXPECT_EQ(other->Chain().Entries()[0].underlying, "ES H3");
        for (const auto& [underlying, listed] : {std::pair{"ES M3", "ES M3C50"}, {"BND 1!", "BND M3C50"}})
            EXPECT_EQ(held(underlying, listed), "") << underlying;
    }
}

TEST_F(Montage, AnImportedFileReplacesOnlyItsOwnSymbolsEntriesAndAsksFirst) {
    Choose(&S::style, S::kSingle);
    const auto enter = [&](const std::string& underlying, double shares) {
        view->ChangeUnderlying(underlying);
        view->Chain().SetRows({"O:" + underlying + " 13A50"});
        view->RowsChanged();
        view->Chain().At(0)->SetPosition({.shares = shares, .basis = 2});
    };
    const std::string path = TempFolder() + "held.opc";
    enter("X", 3);
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));
    enter("X", 8);
    enter("Y", 7);
    std::string question;
    const auto import = [&](int chosen) {
        SetMessageBoxHook([&, chosen](const std::string& asked, UINT, int& answer) {
            question = asked;
            answer = chosen;
            return true;
        });
        view->ImportContentFile(path);
        SetMessageBoxHook({});
        std::map<std::string, double> held;
        for (const auto& [underlying, rows] : view->Chain().Entries())
            for (const QuoteRecord* row : rows) held[underlying] += row->GetPosition().shares;
        return held;
    };
    using Held = std::map<std::string, double>;
    EXPECT_EQ(import(IDNO), (Held{{"X", 8}, {"Y", 7}}));
    EXPECT_THAT(question, testing::HasSubstr("options on X."));
    EXPECT_EQ(import(IDYES), (Held{{"X", 3}, {"Y", 7}}));
}

TEST_F(Montage, ASymbolTypedOverAHeldOptionAsksFirst) {
    Choose(&S::style, S::kSingle);
    std::string question;
    const auto retype = [&](const char* text, int chosen) {
        SetMessageBoxHook([&, chosen](const std::string& asked, UINT, int& answer) {
            question = asked;
            answer = chosen;
            return true;
        });
        view->MoveCursor(0, OpRecType_PutCall, false);
        Command(ID_EDIT_SYMBOL);
        view->SetDlgItemText(500, text);
        view->SendMessage(WM_KEYDOWN, VK_RETURN);
        SetMessageBoxHook({});
        return view->RowAt(0, OpRecType_PutCall)->GetExpr() + Format(" %g", view->RowAt(0, OpRecType_PutCall)->GetPosition().shares);
    };
    view->RowAt(0, OpRecType_PutCall)->SetPosition({.shares = 8, .basis = 2});
    EXPECT_EQ(retype("e", IDYES), "O:X 12L47.5 8");
    EXPECT_EQ(question, "") << "a stock has no place there";
    EXPECT_EQ(retype("es h3c50", IDCANCEL), "O:X 12L47.5 8");
    EXPECT_EQ(view->CursorLine(), 0) << "the next try would replace another row";
    EXPECT_THAT(question, testing::StartsWith("Take the position in O:X 12L47.5 over to ES H3C50?"));
    EXPECT_EQ(retype("", IDNO), "O:X 12L47.5 8");
    EXPECT_EQ(question, "Delete the position in O:X 12L47.5 (8 shares at 2)?");
    EXPECT_EQ(retype("O:X 12L48", IDYES), "O:X 12L48 8");
}

TEST_F(Montage, CommandsForARowWaitUntilOneIsChosen) {
    Choose(&S::style, S::kSingle);
    Pick(1, Field::Comment);
    const auto enabled = [&] {
        std::vector<bool> all;
        for (const UINT id : {UINT(ID_EDIT_POSITION), UINT(ID_EDIT_COMMENT), UINT(ID_DELETE_ROW), UINT(ID_CLEAR_ROW)})
            all.push_back(IsCommandEnabled(*view, id));
        return all;
    };
    EXPECT_THAT(enabled(), testing::Each(true));
    view->ResetView(); // as behind a typed stock
    EXPECT_THAT(enabled(), testing::Each(false));
    view->SendMessage(WM_KEYDOWN, VK_DOWN);
    EXPECT_THAT(enabled(), testing::Each(true));
    view->ChangeUnderlying("O:X 13A99"); // has no row
    EXPECT_THAT(enabled(), testing::Each(false));
}

TEST_F(Montage, AnInsertedTotalIsChosenAndStaysSoWhenSorted) {
    Choose(&S::style, S::kSingle);
    std::string question;
    SetMessageBoxHook([&](const std::string& asked, UINT, int& answer) {
        question = asked;
        answer = IDNO;
        return true;
    });
    Command(ID_INSERT_TOTAL);
    ASSERT_EQ(Lines().front(), "Total");
    view->SetOrder({});
    ASSERT_EQ(Lines().back(), "Total");
    EXPECT_EQ(view->CursorLine(), view->LineCount() - 1);
    Command(ID_DELETE_ROW);
    if (!view->IsCursorInSight()) Command(ID_DELETE_ROW);
    EXPECT_THAT(Lines(), testing::Not(testing::Contains("Total")));
    const int left = view->LineCount();
    Command(ID_DELETE_ROW);
    SetMessageBoxHook({});
    EXPECT_EQ(view->LineCount(), left);
    EXPECT_EQ(question, "Delete UNTITLED?");

    view->MoveCursor(0, OpRecType_PutCall, false);
    drive::Mouse(*view, "click", view->CellRect(left, 0).CenterPoint()); // the free line below them
    Command(ID_INSERT_TOTAL);
    EXPECT_EQ(Lines().back(), "Total");
    EXPECT_EQ(view->CursorLine(), left);
}

TEST_F(Montage, AnOptionTypedIntoASortedListStaysInSight) {
    Choose(&S::style, S::kSingle);
    std::vector<std::string> symbols;
    for (int strike = 10; strike < 90; ++strike) symbols.push_back(Format("O:X 13A%d", strike));
    view->Chain().SetRows(symbols);
    view->SetOrder({});
    view->MoveCursor(1, OpRecType_PutCall, false);
    Command(ID_EDIT_SYMBOL);
    view->SetDlgItemText(500, "O:X 13A99");
    view->SendMessage(WM_KEYDOWN, VK_RETURN);
    view->Resort();
    EXPECT_EQ(view->CursorLine(), 79);
    EXPECT_TRUE(view->IsCursorInSight());
}

TEST_F(Montage, TheChosenOptionStaysInSightInTheOtherStyle) {
    std::vector<std::string> symbols;
    for (int strike = 10; strike < 40; ++strike)
        for (const char side : {'A', 'M'}) symbols.push_back(Format("O:X 13%c%d", side, strike));
    view->Chain().SetRows(symbols);
    view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
    view->Resort();
    view->MoveCursor(view->LineCount() - 1, OpRecType_Call, false);
    for (const int style : {S::kSingle, S::kDouble, S::kSingle}) {
        Choose(&S::style, style);
        EXPECT_EQ(view->CursorRow()->GetExpr(), "O:X 13A39");
        EXPECT_TRUE(view->IsCursorInSight()) << style;
    }
}

TEST_F(Montage, ARowThatIsOverSaysWhichOptionItWas) {
    view->Chain().SetRows({"X AJ"});
    view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
    quotes.manager.quotes.at("X AJ").quote->texts[IQuote::FIELD_DESCRIPTION] = "X JAN13 50 Call";
    quotes.Send("X AJ", {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_EXPIRATION_DATE, 19690117}});
    view->PumpChanges();
    EXPECT_EQ(view->Chain().At(0)->FullName(), "X AJ (X JAN13 50 Call)");
    quotes.manager.quotes.at("X AJ").quote->texts[IQuote::FIELD_DESCRIPTION] = "X JAN14 50 Call"; // by now the name means the next one
    quotes.Send("X AJ", {{IQuote::FIELD_LAST, 3}, {IQuote::FIELD_EXPIRATION_DATE, 19700116}});
    view->PumpChanges();
    OptionRecord& row = *view->Chain().At(0);
    row.SetPosition({.shares = 1, .basis = 2});
    EXPECT_TRUE(row.FollowDay());
    EXPECT_EQ(row.GetTitle(), "X JAN13 50 Call Expired 01/17/1969");
    EXPECT_EQ(row.NameEntries(), "the position in X AJ (X JAN13 50 Call Expired 01/17/1969, 1 shares at 2.00)");

    StreamData stream;
    const std::string path = TempFolder() + "Row.dat";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& out) { row.Save(out); }) && stream.Open(path, false));
    const SheetRows::Row restarted = view->Chain().Records().Make("X AJ");
    restarted->Load(stream);
    EXPECT_EQ(restarted->GetTitle(), row.GetTitle());
    EXPECT_EQ(restarted->OwnText(Field::Expiration), "Jan13"); // by which it is sorted
}

TEST_F(Montage, ACommentTellsItsOptionWhenASplitGivesTheNameToAnother) {
    OptionRecord& row = *view->Chain().At(0);
    ASSERT_TRUE(row.Open("X AJ"));
    const auto quote = [&](int strike) {
        quotes.manager.quotes.at("X AJ").quote->texts[IQuote::FIELD_DESCRIPTION] = Format("X JAN13 %d Call", strike);
        quotes.Send("X AJ", {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_STRIKE, strike}, {IQuote::FIELD_EXPIRATION_DATE, 20130118}});
        view->PumpChanges();
    };
    quote(150);
    row.SetComment(Field::Comment, "roll it");
    quote(50);
    EXPECT_EQ(row.GetComment(), "X JAN13 150 Call: roll it");
    EXPECT_EQ(row.OwnNumber(Field::Strike), 50);
}

TEST_F(Montage, SaysThatItsUnderlyingHasNoPrices) {
    view->ChangeUnderlying("X");
    EXPECT_EQ(view->Chain().Notice(), "");
    quotes.Send("X", {{IQuote::FIELD_TOTAL_VOLUME, 0}});
    EXPECT_EQ(view->Chain().Notice(), "No recent prices of X.");
    quotes.Send("X", {{IQuote::FIELD_LAST, 60}});
    view->Chain().Work();
    EXPECT_EQ(view->Chain().Notice(), "");
}

TEST_F(Montage, KeepsTwoPositionsInOneOptionAndThoseOfOptionsThatAreOver) {
    Choose(&S::style, S::kSingle);
    SheetRows& rows = view->Chain().Records();
    view->ChangeUnderlying("X");
    view->Chain().SetRows({"O:X 13A50", "O:X 13A60"});
    rows.Put(rows.Count(), rows.Make("O:X 13A60"));
    rows.OpenWaitingRows(0, std::chrono::minutes(1));
    quotes.Send("O:X 13A50", {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_ASK, 1}, {IQuote::FIELD_EXPIRATION_DATE, 19690117}});
    view->PumpChanges();
    for (int index = 0; index < rows.Count(); ++index) view->Chain().At(index)->SetPosition({.shares = index + 1.0, .basis = 2});

    view->Chain().SetRows({"O:X 13A50"}); // the next option of that name
    std::vector<std::string> held;
    for (int index = 0; index < rows.Count(); ++index)
        held.push_back(Format("%g %s", view->Chain().At(index)->GetPosition().shares, view->Chain().At(index)->GetTitle()));
    using testing::StartsWith;
    EXPECT_THAT(held,
                testing::UnorderedElementsAre(StartsWith("0 "), "1 O:X 13A50 Expired 01/17/1969", StartsWith("2 "), StartsWith("3 ")));

    EXPECT_EQ(held.front(), "1 O:X 13A50 Expired 01/17/1969"); // as before its end

    std::string question;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) {
        question = text;
        answer = IDNO;
        return true;
    });
    view->RowsChanged();
    EXPECT_EQ(view->Cell(0, view->Columns().Find(Snap::Last)).text, "Expired");
    for (int line = 0; line < 2; ++line) { // one of them at least has a position
        view->MoveCursor(line, OpRecType_PutCall, false);
        Command(ID_DELETE_ROW);
    }
    SetMessageBoxHook({});
    EXPECT_THAT(question, StartsWith("Delete this row, with the position in O:X 13A"));
    EXPECT_GE(rows.Count(), 3);

    view->ChangeUnderlying("O:X 13A50"); // typed
    view->Chain().SetRows({"O:X 13A50"});
    view->RowsChanged();
    ASSERT_TRUE(view->CursorRow());
    EXPECT_EQ(view->CursorRow()->GetExpr(), "O:X 13A50");
    EXPECT_FALSE(view->CursorRow()->QuoteRecord::HasExpired());
}

TEST_F(Montage, FramesTheExpiredOptionAgainThatItFramedAndNotTheNextOneOfThatName) {
    Choose(&S::style, S::kSingle);
    const std::vector<std::string> listed{"O:X 13A50", "O:X 13A60"};
    view->ChangeUnderlying("X");
    view->Chain().SetRows(listed);
    view->Chain().Records().OpenWaitingRows(0, std::chrono::minutes(1));
    quotes.Send(listed[0], {{IQuote::FIELD_LAST, 2}, {IQuote::FIELD_ASK, 1}, {IQuote::FIELD_EXPIRATION_DATE, 19690117}});
    view->PumpChanges();
    view->Chain().At(0)->SetPosition({.shares = 1, .basis = 2});
    view->Chain().SetRows(listed);
    view->RowsChanged();
    const std::string path = TempFolder() + "expired.opc";
    for (int line = 0; line < 2; ++line) {
        view->MoveCursor(line, OpRecType_PutCall, false);
        ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));
        const ShownView<EOptionView> other{{600, 300}};
        StreamData stream;
        ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
        other->Chain().SetRows(listed);
        other->RowsChanged();
        ASSERT_TRUE(other->CursorRow());
        EXPECT_EQ(other->CursorRow()->GetTitle(), view->CursorRow()->GetTitle());
    }
}

TEST_F(Montage, DeleteOnATitleAsksWhoHasChosenAnOptionSince) {
    std::vector<std::string> questions;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) {
        questions.push_back(text);
        answer = IDNO;
        return true;
    });
    view->SetFocus();
    const int last = view->Columns().LastUsed();
    view->MoveCursor(1, OpRecType_Call, false);
    const auto press = [&](UINT key, CPoint title) {
        drive::Mouse(*view, "move", title);
        view->SendMessage(WM_KEYDOWN, key);
    };
    const CPoint title = TitleOf(Snap::Last, OpRecType_Call);
    for (const CPoint at : {TitleOf(Field::Strike, OpRecType_Shared), title, title}) press(VK_DELETE, at); // the first can't go anyway
    SetMessageBoxHook({});
    EXPECT_THAT(questions, testing::Each("Delete the column Last, and not O:X 12L55?"));
    EXPECT_EQ(questions.size(), 2u) << "the keys go on meaning the title";
    EXPECT_EQ(view->Columns().LastUsed(), last);
    press(VK_INSERT, title);
    EXPECT_EQ(view->Columns().LastUsed(), last + 1);
}

TEST_F(Montage, TheSortStaysWithTheNextSymbol) {
    Choose(&S::style, S::kSingle);
    EXPECT_EQ(view->Columns().Find(Field::Expiration), -1); // by which it is sorted all the same
    view->SetOrder({.bSortAscending = false, .fIxSort = Field::Strike, .recTypeSort = OpRecType_PutCall});
    const OptionOrder order = view->GetLayout().sets[SlotOf(view->Settings())].order;
    view->ChangeUnderlying("Y");
    view->Chain().SetRows({"O:Y 13A50", "O:Y 13A60"});
    view->RowsChanged();
    view->Resort();
    EXPECT_THAT(Lines(), ElementsAre("O:Y 13A60", "O:Y 13A50"));
    EXPECT_EQ(view->GetLayout().sets[SlotOf(view->Settings())].order, order);
}

TEST_F(Montage, OnlyOptionsOfItsUnderlyingHaveFigures) {
    Choose(&S::style, S::kSingle);
    constexpr struct {
        const char *underlying, *listed50, *typed55, *ofAnother;
    } kCases[] = {
        {"X", "O:X 13A50", "O:X 13A55", "O:Y 13A55"},
        {"ES 1!", "ES H3C50", "ES H3C55", "ES M3C55"},
        {"ES", "O:ES 13A50", "O:ES 13A55", "ES H3C55"}, // the stock
    };
    for (const auto& [underlying, listed50, typed55, ofAnother] : kCases) {
        view->ChangeUnderlying(underlying);
        quotes.Send(underlying, {{IQuote::FIELD_LAST, 60}});
        view->Chain().SetRows({listed50});
        for (const char* typed : {typed55, ofAnother})
            view->Chain().Records().Put(view->Chain().Records().Count(), view->Chain().Records().Make(typed));
        EXPECT_EQ(IntrinsicValue(0, listed50, 50), 10);
        EXPECT_EQ(IntrinsicValue(1, typed55, 55), 5);
        EXPECT_EQ(IntrinsicValue(2, ofAnother, 55), std::nullopt);
    }
}

TEST_F(Montage, AHeldOptionHasNoFiguresOfTheNextFuture) {
    Choose(&S::style, S::kSingle);
    view->ChangeUnderlying("ES 2!");
    quotes.Send("ES 2!", {{IQuote::FIELD_LAST, 60}});
    view->Chain().SetRows({"ES H3C50"});
    view->Chain().At(0)->SetPosition({.shares = 5, .basis = 2});
    EXPECT_EQ(IntrinsicValue(0, "ES H3C50", 50), 10);
    view->Chain().SetRows({"ES H3C55"}); // other strikes
    EXPECT_EQ(IntrinsicValue(1, "ES H3C50", 50), 10);
    view->Chain().SetRows({"ES M3C55"}); // after a roll
    EXPECT_EQ(IntrinsicValue(1, "ES H3C50", 50), std::nullopt);
}

TEST_F(Montage, ComesBackFromItsFileAndRefusesEveryCutOne) {
    Choose(&S::strikes, S::kOutOfTheMoney);
    Choose(&S::exercise, S::kEuropean);
    Choose(&S::detail, S::kAdvanced);
    Pick(0, Field::Vega);
    ClickTitle(Snap::Net, OpRecType_Put);
    Command(ID_SHOW_UNDERLYING);
    view->ChangeUnderlying("IBM,5");
    const std::string path = TempFolder() + "montage.opc";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));
    std::string bytes;
    ASSERT_TRUE(ReadWholeFile(path, bytes));

    S().KeepAsLastChosen();
    const ShownView<EOptionView> other{{800, 500}};
    const auto loads = [&](const std::string& content) {
        StreamData stream;
        return WriteWholeFile(path, content) && stream.Open(path, false) && other->LoadState(stream);
    };
    const int linesTop = other->LinesTop();
    for (size_t size = 0; size < bytes.size(); size += size < 40 || bytes.size() - size < 700 ? 3 : 97)
        ASSERT_FALSE(loads(bytes.substr(0, size))) << size;
    EXPECT_FALSE(other->LoadLayoutFile(path));
    EXPECT_EQ(other->Settings(), S());
    EXPECT_EQ(other->LinesTop(), linesTop);

    ASSERT_TRUE(loads(bytes));
    EXPECT_EQ(other->Settings(), view->Settings());
    EXPECT_EQ(other->Chain().Underlying().GetOpenedExpr(), "IBM");
    EXPECT_LT(other->LinesTop(), linesTop);
    for (size_t slot = 0; slot < ColumnSets().size(); ++slot) {
        EXPECT_EQ(other->GetLayout().sets[slot].Fields(), view->GetLayout().sets[slot].Fields());
        EXPECT_EQ(other->GetLayout().sets[slot].UsedWidth(), view->GetLayout().sets[slot].UsedWidth());
        EXPECT_EQ(other->GetLayout().sets[slot].order, view->GetLayout().sets[slot].order);
    }
}

TEST_F(Montage, FramesItsOptionAgainWhenItsChainComes) {
    const auto list = [](EOptionView& montage, const std::vector<std::string>& symbols) {
        montage.Chain().SetRows(symbols);
        montage.RowsChanged();
    };
    view->ChangeUnderlying("X");
    list(*view, {"O:X 13A50", "O:X 13A55", "O:X 13M55"});
    view->MoveCursor(1, OpRecType_Put, false);
    const std::string path = TempFolder() + "framed.opc";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { view->SaveState(stream); }));

    const ShownView<EOptionView> other{{800, 500}};
    StreamData stream;
    ASSERT_TRUE(stream.Open(path, false) && other->LoadState(stream));
    list(*other, {"O:X 13A45", "O:X 13A50", "O:X 13A55", "O:X 13M55"});
    ASSERT_TRUE(other->CursorRow());
    EXPECT_EQ(other->CursorRow()->GetExpr(), "O:X 13M55");
}

TEST_F(Montage, BoundsWhatALayoutSays) {
    OptionLayout layout = view->GetLayout();
    layout.settings = {.type = -1, .strikes = 9, .style = 2, .detail = 3, .exercise = 77};
    layout.sets[0].order.recTypeSort = 99;
    struct Host : PaneHost {
        CWnd* GetWnd() override { return nullptr; }
        void InvalidateArea(const CRect&) override {}
    } host;
    const std::string path = TempFolder() + "odd.opl";
    ASSERT_TRUE(SaveStream(path, "It", [&](StreamData& stream) { WriteOptionLayout(stream, layout, CSingleQuotePane(host)); }));
    Choose(&S::style, S::kSingle);
    ASSERT_TRUE(view->LoadLayoutFile(path));
    EXPECT_EQ(view->Settings(), S());
    EXPECT_EQ(view->GetLayout().sets[0].order.recTypeSort, OpRecType_Shared);
}
