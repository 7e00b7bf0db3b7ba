#include "brimlet/dialogs/FilterProp.h"
#include "brimlet/dialogs/QueryControls.h"
#include "brimlet/dialogs/SettingsPage.h"
#include "brimlet/tests/ListWindow.h"
#include "platform/ui/include/Edit.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Pump.h"

#include <gmock/gmock.h>

namespace {

using testing::Contains;
using testing::ElementsAre;
using Bar = CFilterBar;
using Page = CFilterProp;

void Type(const CWnd& window, UINT id, const std::string& text) {
    auto& box = dynamic_cast<CComboBox&>(*window.GetDescendantWindow(id));
    box.SetEditSel(0, -1);
    box.GetEditCtrl()->ReplaceSel(text);
}

void PressKey(CWnd& control, UINT key) { control.SendMessage(WM_KEYDOWN, key); }

class QueryDialogs : public testing::Test, protected RunningBrimlet {
protected:
    void SetUp() override {
        news.Send({{"Oil merger", "IBM", "MERG", "MW"}, {"oil price", "IBM", "ECON", "SN"}, {"Gold's turmoil", "XYZ", "EARN", "SN"}});
        ASSERT_TRUE(Soon([&] { return Docked().ConnectionState() == QueryState::Connected; }));
    }
    static Bar& Docked() { return dynamic_cast<Bar&>(*AfxGetMainWnd()->GetDescendantWindow(Bar::kId)); }

    CHeaderDoc& Newest() { return dynamic_cast<CHeaderDoc&>(*app->Documents().AllDocuments().back()); }
    ListWindow::Texts Listed() { return Settle(Newest()) ? ListWindow(&Newest()).Listed() : ListWindow::Texts{"never settled"}; }
    ListWindow::Texts Go(Bar& bar) {
        bar.SendMessage(WM_COMMAND, Bar::kGo);
        return Listed();
    }
    static void InSheet(UINT command, std::function<void(CDialog&)> work) {
        drive::OnNextDialog(command == ID_SETTINGS ? CSettingsPage::kNumber : Page::kNumber, [work](CDialog& page) {
            CDialog& sheet = *static_cast<CPropertyPage&>(page).GetSheet();
            work(sheet);
            sheet.SendMessage(WM_COMMAND, IDOK);
        });
        GiveCommand(command);
    }
};

TEST_F(QueryDialogs, EachFieldOfTheBarNarrowsAndCanBeTakenBack) {
    SetSettingInt(SettingId::UpdateCurrentOnGo, 1);
    Bar& bar = Docked();
    EXPECT_EQ(Go(bar).size(), 3u);
    EXPECT_TRUE(Newest().Fields().Flag(QueryField::All));

    Type(bar, Bar::kSymbols, "ibm");
    EXPECT_THAT(Go(bar), ElementsAre("oil price", "Oil merger"));
    ASSERT_TRUE(drive::Select(bar, Bar::kSource, "Market Wire (MW)"));
    EXPECT_THAT(Go(bar), ElementsAre("Oil merger"));
    ASSERT_TRUE(drive::Select(bar, Bar::kSource, "All Sources") && drive::Select(bar, Bar::kCategory, "Economy"));
    EXPECT_THAT(Go(bar), ElementsAre("oil price"));
    ASSERT_TRUE(drive::Select(bar, Bar::kCategory, "All Categories"));
    Type(bar, Bar::kSymbols, "");
    Type(bar, Bar::kKeywords, "gold's");
    EXPECT_THAT(Go(bar), ElementsAre("Gold's turmoil"));

    bar.GetDlgItem(Bar::kDaysBack)->SetFocus();
    for (const char* days : {"", "abc", "-3"}) {
        Type(bar, Bar::kDaysBack, days);
        EXPECT_THAT(Go(bar), ElementsAre("Gold's turmoil")) << days;
        EXPECT_EQ(bar.GetDlgItemText(Bar::kDaysBack), "10");
    }
    Type(bar, Bar::kDaysBack, "0");
    EXPECT_THAT(Go(bar), ElementsAre("Gold's turmoil"));
    EXPECT_EQ(bar.GetDlgItemText(Bar::kDaysBack), "1");

    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
    EXPECT_THAT(GetHistory("Sample", HistoryField::Symbol), ElementsAre("IBM"));
    EXPECT_THAT(GetHistory("Sample", HistoryField::Keyword), ElementsAre("gold's"));
}

TEST_F(QueryDialogs, TheNextSymbolTakesThePlaceOfTheLastOne) {
    SetSettingInt(SettingId::UpdateCurrentOnGo, 1);
    ASSERT_TRUE(OpenList());
    Docked().GetDlgItem(Bar::kSymbols)->SetFocus();
    for (const char* keys : {"IBM", "XYZ"}) {
        for (const char* key = keys; *key; ++key) {
            drive::Key({*key});
            PumpUntilIdle();
        }
        drive::Key("Return");
        EXPECT_TRUE(Soon([&] { return Newest().Fields().Text(QueryField::Symbol) == keys; }));
        EXPECT_FALSE(Docked().IsChild(CWnd::GetFocus())) << "an arrow would take another symbol";
    }
}

TEST_F(QueryDialogs, TheBarBeginsWithTheQueryOfTheFirstList) {
    for (const auto& [itemName, symbol] : {std::pair(kAllHeadlines, ""), {"!sym='XYZ'", "XYZ"}}) {
        SetSettingText(SettingId::Symbol, "IBM"); // the last time's
        End();
        ASSERT_TRUE(Start({itemName}));
        EXPECT_TRUE(Soon([&, wanted = symbol] { return Docked().GetDlgItemText(Bar::kSymbols) == wanted; })) << itemName;
    }
}

TEST_F(QueryDialogs, AWindowsOwnBarShowsAndChangesItsQuery) {
    SetSettingInt(SettingId::FilterPane, 1);
    const ListWindow list(OpenList("!sym='IBM' src='MW' cat='MERG' days_back='30'"));
    auto& bar = dynamic_cast<Bar&>(*list.view.GetDescendantWindow(Bar::kId));
    ASSERT_TRUE(Soon([&] { return bar.GetDlgItemText(Bar::kCategory) == "Mergers"; }));
    EXPECT_EQ(bar.GetDlgItemText(Bar::kSymbols), "IBM");
    EXPECT_EQ(bar.GetDlgItemText(Bar::kDaysBack), "30");
    EXPECT_EQ(Docked().GetDlgItemText(Bar::kSymbols), "");

    const CRect window = list.view.GetWindowRect(), go = bar.GetDlgItem(Bar::kGo)->GetWindowRect();
    EXPECT_LE(go.right, window.right); // the window is too narrow for one line
    EXPECT_GT(go.top, bar.GetDlgItem(Bar::kSymbols)->GetWindowRect().bottom);
    EXPECT_LE(go.bottom, list.table.GetWindowRect().top);

    list.view.SelectHeadline(list.table.Rows().IdAt(0), false);
    ASSERT_TRUE(drive::Select(bar, Bar::kSource, "All Sources") && drive::Select(bar, Bar::kCategory, "All Categories"));
    bar.GetDlgItem(Bar::kSymbols)->SetFocus();
    drive::Key("Return"); // is Go here, not Open
    ASSERT_TRUE(list.SoonHas(2));
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
}

TEST_F(QueryDialogs, OnlyLeavesOfTheCategoryTreeCanBeChosen) {
    CComboTree& tree = TreeOf(Docked(), Bar::kCategory);
    tree.InsertPath("Companies|Deals|Bonds", "BOND");
    std::vector<std::string> entries;
    for (int i = 0; i < tree.GetCount(); ++i) entries.push_back(tree.GetLBText(i));
    EXPECT_THAT(entries, ElementsAre("All Categories", "Companies", "Earnings", "Mergers", "Deals", "Bonds", "Markets", "Economy"));

    ASSERT_TRUE(tree.SelectByData(""));
    for (const char* code : {"EARN", "MERG", "BOND", "ECON", "ECON"}) {
        PressKey(tree, VK_DOWN);
        EXPECT_EQ(tree.GetSelectedData(), code);
    }
    EXPECT_FALSE(tree.SelectByData("none"));
    tree.ShowDropDown();
    PressKey(tree, VK_UP);
    EXPECT_EQ(tree.GetWindowText(), "Economy") << "and not the heading above it, which is marked now";
    PressKey(tree, VK_RETURN); // on "Markets"
    EXPECT_FALSE(tree.GetDroppedState());
    EXPECT_EQ(tree.GetWindowText(), "Economy");
}

TEST(TypedKeywords, ArePartedByBlanksOutsideOfQuotationMarks) {
    const std::pair<const char*, const char*> cases[] = {
        {"merger dividend", "merger,dividend"},
        {" oil; gas,,coal\t", "oil,gas,coal"},
        {"\"interest rate\" gold's", "interest rate,gold's"},
        {"fed \"interest rate", "fed,interest rate"},
        {"", ""},
    };
    for (const auto& [typed, keywords] : cases) {
        EXPECT_EQ(KeywordsOfTyped(typed), keywords);
        EXPECT_EQ(KeywordsOfTyped(TypedKeywords(keywords)), keywords);
    }
}

TEST_F(QueryDialogs, TheWordListsInsertOnceDeleteAndHandBack) {
    Type(Docked(), Bar::kKeywords, ",gas,,oil,");
    drive::OnNextDialog(CKeywordDlg::kNumber, [](CDialog& dialog) {
        EXPECT_FALSE(dialog.GetDlgItem(CKeywordDlg::kInsert)->IsWindowEnabled());
        Type(dialog, CKeywordDlg::kEntry, "oil,, Oil coal");
        drive::Click(dialog, CKeywordDlg::kInsert);
        EXPECT_EQ(dialog.GetDlgItemText(CKeywordDlg::kEntry), "");
        auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(CKeywordDlg::kList));
        for (const auto& removes : {std::function([&] { drive::Click(dialog, CKeywordDlg::kDelete); }), {[] { drive::Key("Delete"); }}}) {
            list.SetItemState(0, LVIS_SELECTED, LVIS_SELECTED);
            removes();
            PumpUntilIdle();
        }
        drive::Click(dialog, CKeywordDlg::kCaseSensitive);
        drive::Click(dialog, CKeywordDlg::kAnyWord);
        dialog.SendMessage(WM_COMMAND, IDOK);
    });
    drive::Click(Docked(), Bar::kKeywordList);
    EXPECT_EQ(Docked().GetDlgItemText(Bar::kKeywords), "Oil,coal");
    EXPECT_THAT(GetHistory("Sample", HistoryField::Keyword), ElementsAre("Oil", "coal"));
    EXPECT_THAT(Go(Docked()), ElementsAre("Oil merger"));
    for (const char* typed : {"O", "OI", "OIL"}) Type(Docked(), Bar::kKeywords, typed);
    EXPECT_EQ(Go(Docked()).size(), 3u) << "the switches were for the other words";

    drive::OnNextDialog(CSymbolDlg::kNumber, [](CDialog& dialog) {
        Type(dialog, CSymbolDlg::kEntry, "IBM");
        drive::Click(dialog, CSymbolDlg::kInsert);
        dialog.SendMessage(WM_COMMAND, IDCANCEL);
    });
    drive::Click(Docked(), Bar::kSymbolList);
    EXPECT_EQ(Docked().GetDlgItemText(Bar::kSymbols), "");
}

TEST_F(QueryDialogs, TheSheetMakesAQueryAndEditsIt) {
    InSheet(ID_NEW_QUERY, [](CDialog& sheet) {
        Type(sheet, Page::kKeywords, "oil");
        Type(sheet, Page::kDaysBack, "15");
        drive::Click(sheet, Page::kWholeWord);
        drive::Click(sheet, Page::kAlert);
    });
    EXPECT_THAT(Listed(), ElementsAre("oil price", "Oil merger"));
    EXPECT_EQ(Newest().Fields().Number(QueryField::DaysBack), 15);
    EXPECT_TRUE(Newest().IsAlertEnabled());

    std::vector<std::string> told(2);
    InSheet(ID_EDIT_QUERY, [&](CDialog& sheet) {
        for (size_t i = 0; i < told.size(); ++i) {
            Type(sheet, Page::kDaysBack, i ? "-5" : "abc");
            drive::OnNextMessageBox(IDOK, &told[i]);
            sheet.SendMessage(WM_COMMAND, IDOK);
        }
        Type(sheet, Page::kDaysBack, "0");
        drive::Select(sheet, Page::kCategory, "Mergers");
    });
    EXPECT_THAT(told, testing::Each("Enter an integer."));
    EXPECT_THAT(Listed(), ElementsAre("Oil merger"));
    InSheet(ID_EDIT_QUERY, [](CDialog& sheet) {
        drive::Click(sheet, Page::kAllHeadlines);
        EXPECT_FALSE(sheet.GetDescendantWindow(Page::kCategory)->IsWindowEnabled());
    });
    EXPECT_EQ(Listed().size(), 3u);
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
}

TEST_F(QueryDialogs, ANewQueryForAllHeadlinesLeavesTheLastListAlone) {
    const CHeaderDoc* last = OpenList("!sym='IBM'");
    InSheet(ID_NEW_QUERY, [](CDialog& sheet) { drive::Click(sheet, Page::kAllHeadlines); });
    EXPECT_EQ(app->Documents().AllDocuments().size(), 2u);
    EXPECT_EQ(last->Fields().Text(QueryField::Symbol), "IBM");
}

TEST_F(QueryDialogs, SymbolsAreTakenInCapitalsFromTheirList) {
    InSheet(ID_NEW_QUERY, [](CDialog& sheet) {
        drive::OnNextDialog(CSymbolDlg::kNumber, [](CDialog& dialog) {
            Type(dialog, CSymbolDlg::kEntry, "ibm msft");
            drive::Click(dialog, CSymbolDlg::kInsert);
            Type(dialog, CSymbolDlg::kEntry, "xyz");
            dialog.SendMessage(WM_COMMAND, IDOK); // without Insert
        });
        sheet.GetDescendantWindow(Page::kSymbolList)->SetFocus();
        drive::Click(sheet, Page::kSymbolList);
        EXPECT_TRUE(sheet.GetDescendantWindow(Page::kSymbols)->IsChild(CWnd::GetFocus())) << "Enter would open the list again";
    });
    EXPECT_EQ(Newest().Fields().Text(QueryField::Symbol), "IBM,MSFT,XYZ");
    EXPECT_THAT(GetHistory("Sample", HistoryField::Symbol), Contains("XYZ"));
}

TEST_F(QueryDialogs, APickedSymbolJoinsAListAndReplacesASingleOne) {
    constexpr UINT kSearchDialog = 190, kSought = 1000;
    const MarketProcess market;
    for (const auto& [before, after] : {std::pair("IBM,XYZ,", "IBM,XYZ,MSFT"), {"IBM,MSFT", "IBM,MSFT"}, {"IBM", "MSFT"}}) {
        Type(Docked(), Bar::kSymbols, before);
        drive::OnNextDialog(kSearchDialog, [](CDialog& dialog) {
            drive::Set(dialog, kSought, "MSFT");
            EXPECT_TRUE(Soon([&] { return dialog.GetDlgItem(IDOK)->IsWindowEnabled(); }));
            drive::Click(dialog, IDOK);
        });
        drive::Click(Docked(), Bar::kSymbolSearch);
        EXPECT_EQ(Docked().GetDlgItemText(Bar::kSymbols), after);
        int start = -1, end = -1;
        ComboOf(Docked(), Bar::kSymbols).GetEditSel(start, end);
        EXPECT_EQ(std::pair(start, end), std::pair(0, int(std::string_view(after).size()))) << "what is typed next replaces it";
    }
}

TEST_F(QueryDialogs, TheSheetLeavesAnUntouchedQueryAsItIs) {
    for (const char* query : {"!kwd='Oil' kwd_cs='-1' src='XX' max='-1'", "!all='-1' hours_back='24'"}) {
        CHeaderDoc* document = OpenList(query);
        const std::string before = document->Link().Text();
        InSheet(ID_EDIT_QUERY, [](CDialog&) {});
        EXPECT_EQ(document->Link().Text(), before);
    }
}

TEST_F(QueryDialogs, TheSettingsPageChecksTheHoursAndStoresAll) {
    std::string told;
    InSheet(ID_SETTINGS, [&](CDialog& sheet) {
        Type(sheet, UINT(SettingId::Limit), "abc");
        Type(sheet, UINT(SettingId::HoursBack), "30");
        drive::Select(sheet, UINT(SettingId::TimeInGmt), "GMT");
        drive::OnNextMessageBox(IDOK, &told);
        sheet.SendMessage(WM_COMMAND, IDOK);
        EXPECT_EQ(GetSettingInt(SettingId::TimeInGmt), 0);
        Type(sheet, UINT(SettingId::HoursBack), "5");
    });
    EXPECT_EQ(told, "Enter an integer between 1 and 24.");
    const std::pair<SettingId, int> stored[] = {{SettingId::Limit, -1},        {SettingId::HoursBack, 5},   {SettingId::TimeInGmt, 1},
                                                {SettingId::FilterToolbar, 1}, {SettingId::MarkTimeout, 2}, {SettingId::SinglePreview, 0}};
    for (const auto& [id, value] : stored) EXPECT_EQ(GetSettingInt(id), value) << UINT(id);
}

TEST_F(QueryDialogs, AHiddenBarStaysHiddenAfterARestart) {
    GiveCommand(ID_VIEW_QUERY_BAR);
    End();
    ASSERT_TRUE(Start());
    EXPECT_EQ(drive::Update(ID_VIEW_QUERY_BAR), "enabled");
    GiveCommand(ID_VIEW_QUERY_BAR);
    EXPECT_TRUE(Docked().IsWindowVisible());
}

TEST_F(QueryDialogs, TypingAfterTheStartReplacesTheLastSymbols) {
    SetSettingText(SettingId::Symbol, "XYZ");
    End();
    ASSERT_TRUE(Start());
    EXPECT_EQ(Docked().GetDlgItemText(Bar::kSymbols), "XYZ");
    drive::Key("A");
    EXPECT_TRUE(Soon([] { return Docked().GetDlgItemText(Bar::kSymbols) == "A"; }));
}

TEST_F(QueryDialogs, AnUnderlinedLetterLeadsFromAListToTheBarAndEscapeBack) {
    const ListWindow list(OpenList());
    list.table.SetFocus();
    drive::Key("Alt+K");
    const CWnd* keywords = Docked().GetDlgItem(Bar::kKeywords);
    EXPECT_TRUE(Soon([&] { return keywords->IsChild(CWnd::GetFocus()); }));
    drive::Key("Esc");
    EXPECT_TRUE(Soon([&] { return CWnd::GetFocus() == &list.table; }));
}

TEST_F(QueryDialogs, WhatIsGivenUpWithEscapeLeavesTheBarAsItWas) {
    SetSettingInt(SettingId::UpdateCurrentOnGo, 1);
    const ListWindow list(OpenList());
    Type(Docked(), Bar::kSymbols, "IBM");
    Go(Docked());
    list.table.SetFocus();
    drive::Key("M"); // begins a symbol
    EXPECT_TRUE(Soon([] { return Docked().GetDlgItemText(Bar::kSymbols) == "M"; }));
    drive::Key("Esc");
    EXPECT_TRUE(Soon([] { return Docked().GetDlgItemText(Bar::kSymbols) == "IBM"; }));
    EXPECT_THAT(Go(Docked()), ElementsAre("oil price", "Oil merger"));
}

TEST_F(QueryDialogs, TheMainWindowComesBackAsItWasLeft) {
    const CRect place(60, 50, 760, 550);
    AfxGetMainWnd()->MoveWindow(place);
    for (const int shown : {SW_SHOWNORMAL, SW_SHOWMAXIMIZED}) {
        AfxGetMainWnd()->ShowWindow(shown);
        AfxGetMainWnd()->SendMessage(WM_CLOSE);
        End();
        ASSERT_TRUE(Start());
        WINDOWPLACEMENT now;
        ASSERT_TRUE(AfxGetMainWnd()->GetWindowPlacement(now));
        EXPECT_EQ(now.showCmd, shown);
        EXPECT_EQ(CRect(now.rcNormalPosition), place);
    }
}

TEST_F(QueryDialogs, AFloatingBarFloatsAgainAfterARestart) {
    const auto frame = [] { return static_cast<CFrameWnd*>(AfxGetMainWnd()); };
    frame()->FloatControlBar(&Docked(), {40, 300});
    End();
    ASSERT_TRUE(Start());
    EXPECT_TRUE(frame()->GetControlBar(Bar::kId)->IsFloating());
}

} // namespace
