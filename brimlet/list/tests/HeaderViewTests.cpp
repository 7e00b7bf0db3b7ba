#include "brimlet/app/MainFrame.h"
#include "brimlet/list/ColumnsPage.h"
#include "brimlet/list/SplitterWndEx.h"
#include "brimlet/query/HeadlineCommands.h"
#include "brimlet/tests/ListWindow.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/Clipboard.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/MessageBoxHook.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Texts = ListWindow::Texts;
using enum HeadlineField;

class HeaderView : public testing::Test, protected RunningBrimlet {
protected:
    HeaderView() { SetSettingInt(SettingId::MarkTimeout, 3600); }

    void Send(const Texts& oldestFirst) {
        for (const std::string& text : oldestFirst) news.SendOne({text});
    }
    void SendNumbered(const char* name, int count) {
        for (int i = 0; i < count; ++i) news.SendOne({Format("%s %02d", name, i)});
    }
    ListWindow ListOf(const Texts& newestFirst) {
        Send({newestFirst.rbegin(), newestFirst.rend()});
        return ListWindow(OpenList());
    }
    static std::vector<HeadlineField> Fields(const ColumnTable& columns) {
        std::vector<HeadlineField> fields;
        for (const ColumnInfo& column : columns) fields.push_back(column.field);
        return fields;
    }
};

TEST(ListOptions, MakeTheSelectionText) {
    ListOptions options;
    EXPECT_EQ(options.Selection(17), "4==17;-10");
    options.ToggleReadFilter(ListOptions::ReadFilter::Unread);
    options.CycleOrder(Time);
    EXPECT_EQ(options.Selection(17), "4==17 AND 2==0;5 -10");
    const int32_t headlines[] = {501, 502};
    EXPECT_EQ(options.Selection(17, headlines), "4==17 AND 2==0 OR 4==17 AND 11==501 OR 4==17 AND 11==502;5 -10");
    options.flaggedOnly = true;
    options.ToggleReadFilter(ListOptions::ReadFilter::Read);
    options.CycleOrder(Time);
    EXPECT_EQ(options.Selection(17), "4==17 AND 3==1 AND 2==1;-5 -10");
    EXPECT_EQ(options.Selection(17, {}, headlines), "4==17 AND 3==1 AND 2==1 OR 4==17 AND 11==501 OR 4==17 AND 11==502;-5 -10");
    options.ToggleReadFilter(ListOptions::ReadFilter::Read);
    options.CycleOrder(Time);
    EXPECT_EQ(options.Selection(17), "4==17 AND 3==1;-10");
    options.CycleOrder(Time);
    EXPECT_EQ(options.Selection(17), "4==17 AND 3==1;5 -10");

    EXPECT_EQ(options.WhyEmpty(261), "None of the 261 headlines is flagged.");
    options.ToggleReadFilter(ListOptions::ReadFilter::Unread);
    EXPECT_EQ(options.WhyEmpty(1), "The only headline is not flagged and unread.");

    EXPECT_EQ(ForHeadlines(SetCommand(Read, true), headlines), "SET;2=1;11==501 OR 11==502");
}

TEST_F(HeaderView, NothingMovesWhenHeadlinesComeIntoAScrolledList) {
    SendNumbered("old", 60);
    const ListWindow list(OpenList());
    list.table.SetSelection({{21, 22}, {40, 40}}, 40);
    list.table.SetTopIndex(20);
    const Texts selected = list.Selected();

    SendNumbered("new", 7);
    ASSERT_TRUE(list.SoonHas(67));
    EXPECT_EQ(list.TextAt(list.table.GetTopIndex()), "old 39");
    EXPECT_EQ(list.Selected(), selected);
    EXPECT_EQ(list.TextAt(list.table.FocusedRow()), "old 19");

    list.table.SetTopIndex(0);
    Send({"newest"});
    ASSERT_TRUE(list.SoonHas(68));
    EXPECT_EQ(list.TextAt(list.table.GetTopIndex()), "newest");
    EXPECT_EQ(list.Selected(), selected);
}

TEST_F(HeaderView, AClickRightBehindANewHeadlineMeansTheRowThatStoodThere) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    Send({"new"});
    ASSERT_TRUE(list.SoonHas(5));
    list.Mouse("double", 1);
    EXPECT_THAT(list.Selected(), ElementsAre("b"));
    ASSERT_EQ(app->Documents().AllDocuments().size(), 2u);
    EXPECT_EQ(app->Documents().AllDocuments()[1]->GetTitle(), "b");

    list.document.Frame()->ActivateFrame();
    std::string told;
    drive::OnNextMessageBox(IDNO, &told);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_EQ(told, "Delete this headline from all lists?\nb");
    EXPECT_THAT(list.Listed(), ElementsAre("new", "a", "b", "c", "d"));

    PumpFor(1000);
    list.Mouse("click", 1);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_THAT(list.Listed(), ElementsAre("new", "b", "c", "d"));
}

TEST_F(HeaderView, ShiftGoesOnFromTheFirstChosenHeadlineBehindANewOne) {
    const ListWindow list = ListOf({"a", "b", "c", "d", "e"});
    list.Mouse("click", 1);
    for (int i = 0; i < 2; ++i) drive::Key("Shift+Down");
    ASSERT_TRUE(Soon([&] { return list.Selected() == Texts{"b", "c", "d"}; }));
    Send({"new"});
    ASSERT_TRUE(list.SoonHas(6));
    EXPECT_THAT(list.Selected(), ElementsAre("b", "c", "d"));
    drive::Key("Shift+Up");
    EXPECT_TRUE(Soon([&] { return list.Selected() == Texts{"b", "c"}; })) << list.Selected().size();
}

TEST_F(HeaderView, AHeadlineDeletedElsewhereAddsNothingToTheSelection) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    list.table.SetSelection({{0, 0}, {2, 2}}, 2);
    const int32_t focused = list.table.Rows().IdAt(2);
    ASSERT_TRUE(list.document.Link().Execute(ForHeadlines(kDeleteCommand, {&focused, 1})));
    ASSERT_TRUE(list.SoonHas(3));
    EXPECT_THAT(list.Selected(), ElementsAre("a"));
    EXPECT_EQ(list.TextAt(list.table.FocusedRow()), "d");

    list.table.SelectOnly(2);
    const int32_t only = list.table.Rows().IdAt(2);
    ASSERT_TRUE(list.document.Link().Execute(ForHeadlines(kDeleteCommand, {&only, 1})));
    ASSERT_TRUE(list.SoonHas(2));
    EXPECT_THAT(list.Selected(), ElementsAre());
    EXPECT_EQ(list.TextAt(list.table.FocusedRow()), "b");
}

TEST_F(HeaderView, DeleteMovesOnToTheNextRowOrTheOneAbove) {
    const ListWindow list = ListOf({"a", "b", "c", "d", "e", "f"});
    EXPECT_EQ(drive::Update(ID_DELETE_HEADLINES), "disabled");
    list.Mouse("click", 1);
    drive::Key("Del");
    ASSERT_TRUE(list.SoonHas(5));
    EXPECT_THAT(list.Selected(), ElementsAre("c"));

    list.table.SetSelection({{3, 4}}, 4);
    GiveCommand(ID_DELETE_HEADLINES);
    ASSERT_TRUE(list.SoonHas(3));
    EXPECT_THAT(list.Listed(), ElementsAre("a", "c", "d"));
    EXPECT_THAT(list.Selected(), ElementsAre("d"));

    GiveCommand(ID_TOGGLE_FLAGGED);
    std::string told;
    drive::OnNextMessageBox(IDNO, &told);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_EQ(told, "Delete this flagged headline from all lists?\nd");
    GiveCommand(ID_SELECT_ALL);
    drive::OnNextMessageBox(IDNO, &told);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_EQ(told, "Delete 3 headlines, 1 flagged, from all lists?");
}

TEST_F(HeaderView, DeleteAsksForAHeadlineThatLiesOutOfSight) {
    SendNumbered("old", 60);
    const ListWindow list(OpenList());
    list.Mouse("click", 1);
    list.table.SetTopIndex(20);
    std::string told;
    drive::OnNextMessageBox(IDNO, &told);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_EQ(told, "Delete this headline from all lists?\nold 58");
    list.table.SetSelection({{1, 20}}, 20);
    drive::OnNextMessageBox(IDNO, &told);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_EQ(told, "Delete 20 headlines from all lists?");
    list.table.SetTopIndex(1);
    list.Mouse("click", 1);
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_TRUE(list.SoonHas(59));
}

TEST_F(HeaderView, DeleteTakesTheHeadlineForWhichItHasAskedThoughAnotherWasChosenMeanwhile) {
    const ListWindow list = ListOf({"a", "b", "c"});
    list.Mouse("click", 0, 0);
    ASSERT_TRUE(list.SoonMarked(Flagged, {"a"})); // so that it asks
    list.Mouse("click", 0);
    SetMessageBoxHook([&](const std::string&, UINT, int& answer) {
        list.view.SelectHeadline(list.table.Rows().IdAt(2), true); // as by a click in the alerts
        return answer = IDYES, true;
    });
    GiveCommand(ID_DELETE_HEADLINES);
    SetMessageBoxHook({});
    EXPECT_THAT(list.Listed(), ElementsAre("b", "c"));
    EXPECT_THAT(list.Selected(), ElementsAre("c"));
}

TEST_F(HeaderView, DeleteMovesOnToTheNextHeadlineThoughANewOneCameWhileTheMenuWasOpen) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    UINT timer = 0;
    timer = SetThreadTimer(20, [&] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) return;
        KillThreadTimer(timer);
        Send({"new"});
        EXPECT_TRUE(Soon([&] { return list.document.Link().Count() == 5; }));
        EXPECT_THAT(list.Listed(), ElementsAre("a", "b", "c", "d"));
        QKeyEvent key(QEvent::KeyPress, Qt::Key_D, Qt::NoModifier, QStringLiteral("d"));
        QCoreApplication::sendEvent(menu, &key);
    });
    list.Mouse("right", 1);
    EXPECT_TRUE(Soon([&] { return list.Listed() == Texts{"new", "a", "c", "d"}; }));
    EXPECT_THAT(list.Selected(), ElementsAre("c"));
}

TEST_F(HeaderView, ADoubleClickOnTheBinDeletesOneHeadline) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    for (int i = 0; i < 2; ++i) {
        list.Mouse("click", 1);
        for (int click = 0; click < 2; ++click) GiveCommand(ID_DELETE_HEADLINES);
        PumpFor(500);
    }
    EXPECT_THAT(list.Listed(), ElementsAre("a", "d"));
}

TEST_F(HeaderView, KeysThatFollowEachOtherQuicklyEachMeanTheNextHeadline) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    list.Mouse("click", 0);
    drive::Key("Down");
    ASSERT_TRUE(Soon([&] { return list.Selected() == Texts{"b"}; }));
    for (int i = 0; i < 2; ++i) GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_THAT(list.Listed(), ElementsAre("a", "d"));
    EXPECT_THAT(list.Selected(), ElementsAre("d"));
    for (int i = 0; i < 2; ++i) GiveCommand(ID_TOGGLE_FLAGGED);
    EXPECT_TRUE(list.SoonMarked(Flagged, {}));
}

TEST_F(HeaderView, ASymbolTypedOnTheRowsGoesToTheQuerysField) {
    const ListWindow list = ListOf({"a", "b"});
    list.Mouse("click", 1);
    GiveCommand(ID_VIEW_QUERY_BAR); // hides it
    for (const char* key : {"x", "y"}) {
        drive::Key(key);
        PumpFor(0);
    }
    EXPECT_EQ(dynamic_cast<CMainFrame&>(*AfxGetMainWnd()).FilterBar().GetDlgItemText(CFilterBar::kSymbols), "XY");
    EXPECT_THAT(list.Selected(), ElementsAre("b"));
}

TEST_F(HeaderView, TheSelectedHeadlinesAreCopied) {
    const ListWindow list = ListOf({"a", "b", "c"});
    list.Mouse("click", 0);
    list.table.SetSelection({{0, 0}, {2, 2}}, 2);
    drive::Key("Ctrl+C");
    ASSERT_TRUE(Soon([] { return !GetCopiedText().empty(); }));
    const std::string copied = GetCopiedText();
    const auto lines = Split(copied, '\n');
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_THAT(Split(lines[1], '\t'), testing::Contains("c"));

    list.table.SetSelection({}, 1);
    drive::Key("Ctrl+C");
    drive::Key("Down");
    ASSERT_TRUE(Soon([&] { return list.table.FocusedRow() == 2; }));
    EXPECT_EQ(GetCopiedText(), copied) << "nothing was selected";
}

TEST_F(HeaderView, MarksAndTheDisplayFilters) {
    const ListWindow list = ListOf({"a", "b", "c", "d"});
    list.Mouse("click", 2, 0);
    ASSERT_TRUE(list.SoonMarked(Flagged, {"c"}));
    list.table.SetSelection({{1, 2}}, 1);
    GiveCommand(ID_TOGGLE_FLAGGED); // the first selected row decides
    ASSERT_TRUE(list.SoonMarked(Flagged, {"b", "c"}));
    GiveCommand(ID_SELECT_ALL);
    GiveCommand(ID_MARK_READ);
    ASSERT_TRUE(list.SoonMarked(Read, {"a", "b", "c", "d"}));
    list.table.SetSelection({{0, 1}}, 0);
    GiveCommand(ID_MARK_UNREAD);
    ASSERT_TRUE(list.SoonMarked(Read, {"c", "d"}));

    const std::pair<UINT, Texts> steps[] = {{ID_DISPLAY_UNREAD, {"a", "b"}},
                                            {ID_DISPLAY_FLAGGED, {"b"}},
                                            {ID_DISPLAY_READ, {"c"}},
                                            {ID_DISPLAY_READ, {"b", "c"}},
                                            {ID_DISPLAY_ALL, {"a", "b", "c", "d"}}};
    for (const auto& [command, listed] : steps) {
        GiveCommand(command);
        EXPECT_EQ(list.Listed(), listed);
        EXPECT_THAT(list.document.GetTitle(), HasSubstr(Format(listed.size() < 4 ? " - %zu of 4, only " : " - %zu", listed.size())));
        EXPECT_THAT(list.Selected(), IsEmpty());
    }
    EXPECT_EQ(drive::Update(ID_DISPLAY_ALL), "enabled checked");

    GiveCommand(ID_DISPLAY_UNREAD);
    EXPECT_TRUE(OpenList("!sym='XYZ'")->GetTitle().ends_with(", only unread")) << "a new list leaves the read ones out too";
    GiveCommand(ID_DISPLAY_ALL);
    EXPECT_TRUE(app->Documents().AllDocuments().back()->GetTitle().ends_with(" - 4"));
}

TEST_F(HeaderView, AmongUnreadHeadlinesThoseThatWereReadStayWhileTheyAreSelected) {
    const ListWindow list = ListOf({"a", "b", "c", "d", "e"});
    GiveCommand(ID_DISPLAY_UNREAD);
    list.Mouse("click", 0);
    for (const Texts& selected : {Texts{"a", "b"}, Texts{"a", "b", "c"}}) {
        GiveCommand(ID_MARK_READ); // as a look at its story does
        drive::Key("Shift+Down");
        ASSERT_TRUE(Soon([&] { return list.Selected() == selected; }));
    }
    Send({"new"});
    ASSERT_TRUE(list.SoonHas(6));
    EXPECT_THAT(list.Selected(), ElementsAre("a", "b", "c"));

    drive::Key("Down");
    EXPECT_TRUE(list.SoonHas(4));
    EXPECT_THAT(list.Listed(), ElementsAre("new", "c", "d", "e"));
}

TEST_F(HeaderView, WhatACommandHasMarkedStaysForTheNextOneUntilAnotherIsChosen) {
    const std::tuple<UINT, UINT, UINT> filters[] = {{ID_DISPLAY_FLAGGED, ID_TOGGLE_FLAGGED, ID_TOGGLE_FLAGGED},
                                                    {ID_DISPLAY_UNREAD, ID_MARK_READ, ID_MARK_UNREAD},
                                                    {ID_DISPLAY_READ, ID_MARK_UNREAD, ID_MARK_READ}};
    const Texts all = {"a", "b", "c", "d", "e"};
    const ListWindow list = ListOf(all);
    for (const auto& [filter, slip, back] : filters) {
        GiveCommand(ID_DISPLAY_ALL);
        GiveCommand(ID_SELECT_ALL);
        GiveCommand(back);
        GiveCommand(filter);
        ASSERT_EQ(list.Listed(), all);
        list.table.SetSelection({{1, 3}}, 3);
        GiveCommand(slip);
        PumpFor(200); // the library reports it
        EXPECT_EQ(list.Listed(), all);
        EXPECT_THAT(list.Selected(), ElementsAre("b", "c", "d"));
        GiveCommand(back);
        list.Mouse("click", 0);
        PumpFor(200);
        EXPECT_EQ(list.Listed(), all);

        list.table.SetSelection({{1, 3}}, 3);
        GiveCommand(slip);
        list.Mouse("click", 0);
        EXPECT_TRUE(list.SoonHas(2));
        EXPECT_THAT(list.Selected(), ElementsAre("a"));
    }
}

TEST_F(HeaderView, ADoubleClickThatTakesAFlaggedHeadlineAwayOpensNoOther) {
    const ListWindow list = ListOf({"a", "b"});
    for (const int row : {0, 1}) list.Mouse("click", row, 0);
    ASSERT_TRUE(list.SoonMarked(Flagged, {"a", "b"}));
    GiveCommand(ID_DISPLAY_FLAGGED);
    list.Mouse("click", 0, 0);
    ASSERT_TRUE(list.SoonHas(1));
    NMLISTVIEW secondClick;
    secondClick.idFrom = CHeadlineTable::kId;
    secondClick.code = NM_DBLCLK;
    list.view.SendMessage(WM_NOTIFY, CHeadlineTable::kId, LPARAM(static_cast<NMHDR*>(&secondClick)));
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
    list.Mouse("double", 0);
    EXPECT_EQ(app->Documents().AllDocuments().size(), 2u);
}

TEST_F(HeaderView, TheOrderCyclesKeepsTheSelectionAndComesBack) {
    const ListWindow list = ListOf({"b", "c", "a"});
    list.table.SetSelection({{0, 0}, {2, 2}}, 2);
    GiveCommand(ID_SORT_BY_HEADLINE);
    EXPECT_THAT(list.Listed(), ElementsAre("a", "b", "c"));
    EXPECT_THAT(list.Selected(), ElementsAre("a", "b"));
    drive::Mouse(*list.table.GetHeaderCtrl(), "click", {200, 8});
    EXPECT_THAT(list.Listed(), ElementsAre("c", "b", "a"));
    EXPECT_EQ(drive::Update(ID_SORT_BY_HEADLINE), "enabled checked");

    End();
    ASSERT_TRUE(Start());
    const ListWindow again(OpenList());
    EXPECT_THAT(again.Listed(), ElementsAre("c", "b", "a"));
    EXPECT_TRUE(again.document.GetTitle().ends_with(" - 3, by headline")) << again.document.GetTitle();
    GiveCommand(ID_SORT_BY_HEADLINE);
    EXPECT_THAT(again.Listed(), ElementsAre("b", "c", "a"));
}

TEST_F(HeaderView, FindSearchesFromTheSelectionAndDoesNotWrap) {
    enum : UINT { kText = 1152, kWholeWord = 1040 };
    const ListWindow list = ListOf({"Oil rises", "Turmoil ends", "Cheap OIL, again", "Gold"});
    GiveCommand(ID_FIND_NEXT); // without a text it asks for one
    CWnd* dialog = drive::Find("1540");
    ASSERT_TRUE(dialog);
    drive::Set(*dialog, kText, "oil");
    dialog->CheckDlgButton(kWholeWord, 1);
    dialog->SendMessage(WM_COMMAND, IDOK);
    EXPECT_THAT(list.Selected(), ElementsAre("Oil rises"));
    GiveCommand(ID_FIND_NEXT);
    EXPECT_THAT(list.Selected(), ElementsAre("Cheap OIL, again"));

    std::string told;
    drive::OnNextMessageBox(IDOK, &told);
    GiveCommand(ID_FIND_NEXT);
    EXPECT_EQ(told, "Finished Searching the document.");
    GiveCommand(ID_FIND_PREVIOUS);
    EXPECT_THAT(list.Selected(), ElementsAre("Oil rises"));

    const ListWindow other(OpenList("!sym='XYZ'"));
    dialog->SendMessage(WM_COMMAND, IDOK);
    EXPECT_THAT(other.Selected(), ElementsAre("Oil rises")) << "it searches the active list";
    GiveCommand(ID_FIND_NEXT);
    EXPECT_THAT(other.Selected(), ElementsAre("Cheap OIL, again"));
    EXPECT_THAT(list.Selected(), ElementsAre("Oil rises"));

    list.document.OnCloseDocument();
    EXPECT_FALSE(drive::Find("1540"));
}

TEST_F(HeaderView, TheColumnsSheetOrdersAndHidesButNotAll) {
    const ListWindow list = ListOf({"a"});
    std::string told;
    drive::OnNextDialog(CColumnsPage::kNumber, [&](CDialog& page) {
        CWnd& sheet = *page.GetParent();
        auto& rows = dynamic_cast<CListCtrl&>(*sheet.GetDescendantWindow(CColumnsPage::kList));
        EXPECT_FALSE(sheet.GetDescendantWindow(CColumnsPage::kHide)->IsWindowEnabled());
        rows.SetItemState(-1, LVIS_SELECTED, LVIS_SELECTED);
        EXPECT_FALSE(sheet.GetDescendantWindow(CColumnsPage::kMoveUp)->IsWindowEnabled());
        drive::Click(sheet, CColumnsPage::kHide);
        drive::OnNextMessageBox(IDOK, &told);
        sheet.SendMessage(WM_COMMAND, IDOK);

        rows.SetCheck(1);
        rows.SetCheck(2);
        rows.SetCheck(3);
        rows.SetItemState(-1, 0, LVIS_SELECTED);
        for (const int row : {2, 3}) rows.SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
        drive::Click(sheet, CColumnsPage::kMoveUp);
        sheet.SendMessage(WM_COMMAND, IDOK);
    });
    GiveCommand(ID_COLUMNS);
    EXPECT_EQ(told, "No columns are checked. Please, select one and repeat once more.");
    EXPECT_THAT(Fields(list.table.Columns()), ElementsAre(Headline, Time, Source));
    EXPECT_EQ(list.table.GetHeaderCtrl()->GetItemText(0), "Headline");
    EXPECT_EQ(LoadColumns(), list.table.Columns());
}

TEST_F(HeaderView, ADividerIsDraggedOrFitsTheVisibleTexts) {
    const ListWindow list = ListOf({"short"});
    CHeaderCtrl& header = *list.table.GetHeaderCtrl();
    drive::Mouse(header, "double", {25 + 50 + 300 - 1, 8});
    EXPECT_LT(list.table.GetColumnWidth(2), 60);
    drive::Mouse(header, "double", {25 - 1, 8}); // no text there
    EXPECT_EQ(list.table.GetColumnWidth(0), 25);
    EXPECT_EQ(LoadColumns()->at(2).width, list.table.GetColumnWidth(2));
}

TEST_F(HeaderView, RowsGrowWithTheFont) {
    const ListWindow list = ListOf({"a"});
    const int timeColumn = 3, before = list.table.GetColumnWidth(timeColumn);
    LOGFONT font = GetListFont();
    font.lfHeight = -30;
    SetSettingBinary(SettingId::Font, &font, sizeof font);
    CRect row;
    ASSERT_TRUE(list.table.GetItemRect(0, row));
    EXPECT_GT(row.Height(), 30);
    EXPECT_GT(list.table.GetColumnWidth(timeColumn), 2 * before);
}

TEST_F(HeaderView, DamagedProfileValuesAreBounded) {
    std::vector<uint8_t> columns(56 * 2 + 11, 0x7F);
    ASSERT_TRUE(Profile().WriteBinary(kListSection, "Columns", columns.data(), columns.size()));
    for (const char* entry : {"Readen", "Order By", "Sorted"}) ASSERT_TRUE(Profile().WriteInt(kListSection, entry, 77));
    for (const auto& [entry, value] : {std::pair{"RowCount", 2}, {"ColumnCount", 1}, {"RowCur0", INT32_MIN}, {"RowMin0", INT32_MAX}})
        ASSERT_TRUE(Profile().WriteInt("Splitter", entry, value));
    const ListWindow list = ListOf({"a", "b"});
    EXPECT_THAT(list.Listed(), ElementsAre("a", "b"));
    ASSERT_EQ(list.table.Columns().size(), 2u);
    const ColumnInfo column = list.table.Columns()[0];
    EXPECT_LE(column.width, 4000);
    EXPECT_EQ(column.title.size(), 31u);
    EXPECT_FALSE(column.Picture());
    EXPECT_TRUE(list.view.IsWindowVisible());
    drive::Mouse(*list.table.GetHeaderCtrl(), "click", {200, 8});
    EXPECT_TRUE(CaptureWindow(list.view).IsValid());
    EXPECT_THAT(list.Listed(), ElementsAre("a", "b"));
}

TEST_F(HeaderView, TheSplitterIsSharedAndSinglePreviewHidesTheStory) {
    const ListWindow list = ListOf({"a"});
    CWnd& splitter = *list.view.GetParent();
    drive::Mouse(splitter, "press", {100, 152});
    drive::Mouse(splitter, "release", {100, 262});
    EXPECT_EQ(list.view.GetClientRect().Height(), 260);

    list.document.Frame()->SetActiveView(&list.pane);
    GiveCommand(ID_VIEW_SINGLE_PREVIEW);
    EXPECT_FALSE(list.pane.IsWindowVisible());
    EXPECT_EQ(list.view.GetClientRect(), splitter.GetClientRect());
    EXPECT_EQ(list.document.Frame()->GetActiveView(), &list.view);
    GiveCommand(ID_VIEW_SINGLE_PREVIEW);
    EXPECT_TRUE(list.pane.IsWindowVisible());

    const ListWindow other(OpenList("!sym='XYZ'"));
    EXPECT_EQ(other.view.GetClientRect().Height(), 260);
    for (const ListWindow* each : {&list, &other}) {
        each->document.Frame()->MoveWindow(0, 0, 700, 230); // as among tiled ones
        EXPECT_GT(each->pane.GetClientRect().Height(), 80);
        each->document.Frame()->MoveWindow(0, 0, 700, 450);
        EXPECT_EQ(each->view.GetClientRect().Height(), 260);
    }
}

TEST_F(HeaderView, OneClickOpensOnlyWithHotTracking) {
    const ListWindow list = ListOf({"a", "b"});
    list.Mouse("click", 0);
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
    SetSettingInt(SettingId::SinglePreview, 1);
    SetSettingInt(SettingId::SingleClickActivate, 1);
    list.Mouse("click", 0, 0);
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u) << "it only sets the flag";
    for (const int row : {1, 0}) {
        list.Mouse("click", row);
        ASSERT_EQ(app->Documents().AllDocuments().size(), 2u);
        EXPECT_EQ(app->Documents().AllDocuments()[1]->GetTitle(), list.TextAt(row));
    }
}

} // namespace
