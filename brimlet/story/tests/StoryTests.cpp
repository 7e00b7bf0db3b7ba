#include "brimlet/story/AlertPopup.h"
#include "brimlet/story/HdlProp.h"
#include "brimlet/tests/ListWindow.h"
#include "platform/core/include/Xml.h"
#include "tests/support/RecordedShell.h"
#include "tests/support/TestWebServer.h"

#include <QCursor>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using enum HeadlineField;

constexpr char kMarkup[] = "<b>100% \"up\" & <a href='link:0'>more</a>";

class Story : public testing::Test, protected RunningBrimlet {
protected:
    Story() { SetSettingInt(SettingId::MarkTimeout, 3600); }

    [[nodiscard]] static bool ShowRow(const ListWindow& list, int row) {
        const int32_t headline = list.table.Rows().IdAt(row);
        list.view.SelectHeadline(headline, true);
        return Soon([&] { return list.pane.ShownHeadline() == headline; });
    }
    [[nodiscard]] static bool SoonLoaded(const ListWindow& list) {
        return Soon([&] {
            const auto* story = dynamic_cast<const CWebView*>(list.pane.GetDlgItem(CPreviewPane::kStoryId));
            return story && story->GetReadyState() == WebState::Complete
                   && story->GetLocationURL() == list.table.Rows().Text(list.table.FocusedRow(), Location);
        });
    }
    static WebRecorder& Banner(const ListWindow& list) { return PageOf(list.pane, CPreviewPane::kBannerId); }
    static WebRecorder& StoryPage(const ListWindow& list) { return PageOf(list.pane, CPreviewPane::kStoryId); }
    static CWnd* Popup() { return drive::Find(CAlertPopup::kClass); }
    static std::string PopupPage() { return Popup() ? PageOf(*Popup(), CAlertPopup::kPageId).html : ""; }
    [[nodiscard]] static bool SoonInPopup(const std::string& text) {
        return Soon([&] { return PopupPage().find(text) != std::string::npos; });
    }
};

TEST_F(Story, FollowsTheArrowKeysAndIsMarkedReadInEveryList) {
    news.Send({{"first"}, {"second"}});
    const ListWindow other(OpenList()), list(OpenList("!sym='XYZ'"));
    EXPECT_EQ(drive::Update(ID_PRINT_HEADLINE), "disabled");
    list.Mouse("click", 0);
    ASSERT_TRUE(SoonLoaded(list));
    EXPECT_THAT(Banner(list).html, HasSubstr("second"));

    SetSettingInt(SettingId::MarkTimeout, 0);
    drive::Key("Down");
    ASSERT_TRUE(other.SoonMarked(Read, {"first"}));
    ASSERT_TRUE(list.SoonMarked(Read, {"first"}));
    EXPECT_THAT(Banner(list).html, HasSubstr("first"));
    EXPECT_EQ(StoryPage(list).addresses.back(), list.table.Rows().Text(1, Location));
    EXPECT_EQ(other.pane.ShownHeadline(), kNoHeadline);
}

TEST_F(Story, WhatIsMarkedAsUnreadByHandStaysSoUntilItIsChosenAnew) {
    news.Send({{"first"}, {"second"}});
    const ListWindow list(OpenList());
    SetSettingInt(SettingId::MarkTimeout, 1);
    for (const bool wasRead : {false, true}) {
        list.Mouse("click", 0);
        ASSERT_TRUE(SoonLoaded(list));
        EXPECT_TRUE(!wasRead || list.SoonMarked(Read, {"second"}));
        GiveCommand(ID_MARK_UNREAD);
        GiveCommand(ID_TOGGLE_FLAGGED);
        PumpFor(1300);
        EXPECT_THAT(list.Marked(Read), IsEmpty());
        ASSERT_TRUE(ShowRow(list, 1));
    }
    ASSERT_TRUE(ShowRow(list, 0));
    EXPECT_TRUE(list.SoonMarked(Read, {"second"}));
}

TEST_F(Story, IsListedAmongTheUnreadOnesUntilAnotherIsChosen) {
    const std::vector<int32_t> ids = news.Send({{"first"}, {"second"}, {"third"}});
    SetSettingInt(SettingId::MarkTimeout, 0);
    const ListWindow list(OpenList());
    GiveCommand(ID_DISPLAY_UNREAD);
    list.Mouse("click", 1);
    ASSERT_TRUE(list.SoonMarked(Read, {"second"}));
    news.SendOne({"fourth"});
    ASSERT_TRUE(list.SoonHas(4));
    EXPECT_THAT(list.Selected(), ElementsAre("second"));
    EXPECT_EQ(list.pane.ShownHeadline(), ids[1]);
    SetSettingInt(SettingId::MarkTimeout, 3600);
    drive::Key("Down");
    EXPECT_TRUE(Soon([&] { return list.pane.ShownHeadline() == ids[0]; }));
    ASSERT_TRUE(list.SoonHas(3));
    EXPECT_THAT(list.Selected(), ElementsAre("first"));
}

TEST_F(Story, AHiddenPaneLoadsAndMarksNothingUntilItIsShown) {
    news.Send({{"first"}, {"second"}});
    SetSettingInt(SettingId::MarkTimeout, 0);
    SetSettingInt(SettingId::SinglePreview, 1);
    const ListWindow list(OpenList());
    ASSERT_TRUE(ShowRow(list, 0));
    ASSERT_TRUE(ShowRow(list, 1));
    EXPECT_EQ(list.pane.GetDlgItem(CPreviewPane::kStoryId), nullptr);
    SetSettingInt(SettingId::SinglePreview, 0);
    EXPECT_TRUE(list.SoonMarked(Read, {"first"}));
}

TEST_F(Story, APaneThatIsPulledShutMarksNothingUntilItIsPulledOpen) {
    news.SendOne({"first"});
    const ListWindow list(OpenList());
    CWnd& splitter = *list.pane.GetParent();
    const auto pullBar = [&](int to) {
        constexpr int kIntoBar = 3;
        CPoint bar = list.pane.GetWindowRect().TopLeft();
        splitter.ScreenToClient(bar);
        drive::Mouse(splitter, "press", {50, bar.y - kIntoBar});
        drive::Mouse(splitter, "release", {50, to});
    };
    const int bottom = splitter.GetClientRect().bottom;
    pullBar(bottom);
    SetSettingInt(SettingId::MarkTimeout, 0);
    ASSERT_TRUE(ShowRow(list, 0));
    PumpFor(300);
    EXPECT_THAT(list.Marked(Read), IsEmpty());
    pullBar(bottom / 2);
    EXPECT_TRUE(list.SoonMarked(Read, {"first"}));
}

TEST_F(Story, OnlyTheRequestedLoadStaysInThePane) {
    news.SendOne({"Oil: up 5%, gro\xDF!"});
    const ListWindow list(OpenList());
    ASSERT_TRUE(ShowRow(list, 0));
    ASSERT_TRUE(SoonLoaded(list));
    WebRecorder& page = StoryPage(list);
    const size_t loads = page.addresses.size();
    const auto opened = RecordShell();
    page.Redirect("http://127.0.0.1:1/elsewhere");
    page.Click("file:///etc/passwd");
    page.Click("http://127.0.0.1:1/link");
    ASSERT_TRUE(Soon([&] { return !opened().empty(); }));
    EXPECT_EQ(opened(), "http://127.0.0.1:1/link\n");
    EXPECT_EQ(page.addresses.size(), loads);

    GiveCommand(ID_SAVE_HEADLINE); // these two reach the story although the list is active
    GiveCommand(ID_PRINT_HEADLINE);
    list.document.Frame()->SetActiveView(&list.pane);
    EXPECT_EQ(drive::Update(ID_FIND_NEXT), "disabled");
    EXPECT_EQ(drive::Update(ID_MARK_READ), "enabled");
    ASSERT_EQ(page.commands.size(), 2u);
    EXPECT_EQ(page.commands[0], std::pair(WebCommand::SaveAs, std::string("Oil up 5 gro\xDF")));
    EXPECT_EQ(page.commands[1].first, WebCommand::PrintPreview);
}

TEST_F(Story, IsSearchedByTheListsDialogWhileItIsActive) {
    constexpr UINT kText = 1152;
    news.Send({{"Oil rises"}, {"Gold"}});
    const ListWindow list(OpenList());
    ASSERT_TRUE(ShowRow(list, 0));
    ASSERT_TRUE(SoonLoaded(list));
    const auto find = [](const char* text) {
        CWnd* dialog = drive::Find("1540");
        ASSERT_TRUE(dialog);
        drive::Set(*dialog, kText, text);
        dialog->SendMessage(WM_COMMAND, IDOK);
    };
    const auto& asked = StoryPage(list).commands;
    GiveCommand(ID_FIND);
    list.document.Frame()->SetActiveView(&list.pane);
    find("barrel");
    EXPECT_THAT(asked, ElementsAre(std::pair(WebCommand::Find, std::string("barrel"))));

    GiveCommand(ID_FIND); // takes the place of the one that is open
    list.document.Frame()->SetActiveView(&list.view);
    find("oil");
    EXPECT_EQ(asked.size(), 1u);
    EXPECT_THAT(list.Selected(), ElementsAre("Oil rises"));
    drive::Find("1540")->SendMessage(WM_COMMAND, IDCANCEL);
    EXPECT_FALSE(drive::Find("1540"));
}

TEST_F(Story, IsPrintedAsSoonAsItHasCome) {
    news.Send({{"first"}, {"second"}});
    const ListWindow list(OpenList());
    for (const int row : {0, 1}) {
        list.Mouse("click", row);
        drive::Key("Ctrl+P");
        ASSERT_TRUE(
            Soon([&] { return list.pane.GetDlgItem(CPreviewPane::kStoryId) && StoryPage(list).commands.size() == size_t(row + 1); }));
        EXPECT_EQ(StoryPage(list).addresses.back(), list.table.Rows().Text(row, Location));
    }
}

TEST_F(Story, RunsNoScriptInTheRealEngine) {
    TestWebServer server;
    const auto opened = RecordShell();
    news.SetStoryPage(FillTemplate("<title>story</title><script>document.write(\"<img src='%s'>\"); window.open('%s')</script>"
                                   "<img src='%s' onerror=\"external.CreateFilterBySymbol('Sample', 'IBM')\">",
                                   {server.Address("/script"), server.Address("/window"), server.Address("/picture")}));
    news.SendOne({"hostile"});
    unsetenv("RAVOLT_WEB");
    const ListWindow list(OpenList());
    EXPECT_TRUE(ShowRow(list, 0) && SoonLoaded(list));
    setenv("RAVOLT_WEB", "record", 1);
    EXPECT_NE(server.Request("/picture"), "");
    EXPECT_EQ(server.Request("/script") + server.Request("/window") + opened(), "");
    EXPECT_EQ(app->Documents().AllDocuments().size(), 1u);
}

TEST_F(Story, ThatOfTheHeadlineBeforeGoesWhileTheServerIsSilent) {
    news.Send({{"first"}, {"second"}, {"third"}});
    unsetenv("RAVOLT_WEB");
    const ListWindow list(OpenList());
    const bool loaded = ShowRow(list, 0) && SoonLoaded(list);
    setenv("RAVOLT_WEB", "record", 1);
    ASSERT_TRUE(loaded);
    const CWnd& story = *list.pane.GetDlgItem(CPreviewPane::kStoryId);

    news.SetStoryPage("");
    ASSERT_TRUE(ShowRow(list, 1));
    EXPECT_TRUE(Soon([&] { return !story.IsWindowVisible(); }));

    news.SetStoryPage("<title>late</title>late");
    SetSettingInt(SettingId::MarkTimeout, 0);
    ASSERT_TRUE(ShowRow(list, 2) && SoonLoaded(list));
    EXPECT_TRUE(story.IsWindowVisible());
    EXPECT_TRUE(list.SoonMarked(Read, {"first"}));
}

TEST_F(Story, ComesWhenTheMarketIsBack) {
    news.SendOne({"first"});
    const ListWindow list(OpenList());
    const auto indicates = [](const char* text) { return Soon([=] { return drive::Get(*AfxGetMainWnd(), 102) == text; }); };
    ASSERT_TRUE(indicates("OK"));
    news.SetOutage(true);
    ASSERT_TRUE(indicates("TRYING NS"));
    ASSERT_TRUE(ShowRow(list, 0));
    news.SetOutage(false);
    EXPECT_TRUE(SoonLoaded(list));
    EXPECT_TRUE(indicates("OK"));
}

TEST_F(Story, ItsTimeFollowsTheZoneThatIsChosenMeanwhile) {
    constexpr int32_t kTokyo = 60;
    news.SendOne({"first"});
    const ListWindow list(OpenList());
    ASSERT_TRUE(ShowRow(list, 0));
    const std::string before = Banner(list).html;
    ASSERT_TRUE(CProfile("Zentrik", "Ravolt_6_2_1").WriteBinary("Regional", "Time Zone", &kTokyo, sizeof kTokyo));
    EXPECT_TRUE(Soon([&] { return Banner(list).html != before; }));
}

TEST_F(Story, MarkupIsShownAsTextAndLinksOpenTheirLists) {
    news.SendOne({.text = kMarkup, .symbols = "A'B <i>", .source = "MW"});
    const ListWindow list(OpenList());
    ASSERT_TRUE(ShowRow(list, 0));
    const auto showsAsText = testing::AllOf(HasSubstr(XmlEscaped(kMarkup)), HasSubstr("&lt;i&gt;"), Not(HasSubstr("<i>")));
    EXPECT_THAT(Banner(list).html, showsAsText);
    std::string properties;
    drive::OnNextDialog(CHdlProp::kNumber, [&](CDialog& dialog) {
        properties = PageOf(dialog, CHdlProp::kPage).html;
        dialog.SendMessage(WM_COMMAND, IDOK);
    });
    GiveCommand(ID_PROPERTIES);
    EXPECT_THAT(properties, showsAsText);

    for (const char* link : {"link:0", "link:1", "link:9", "link:-1"}) Banner(list).Click(link);
    const std::vector<CGlimberDoc*> documents = app->Documents().AllDocuments();
    ASSERT_EQ(documents.size(), 3u);
    EXPECT_EQ(documents[1]->Fields().Text(QueryField::Source), "MW");
    EXPECT_EQ(documents[2]->Fields().Text(QueryField::Symbol), "A'B");
}

TEST_F(Story, ThePopupListsTheTenNewestAndAClickShowsOne) {
    SetSettingInt(SettingId::AlertEnabled, 1);
    SetSettingInt(SettingId::AlertTimeout, 3600);
    news.SendOne({"history"});
    const ListWindow list(OpenList());
    EXPECT_FALSE(Popup());

    constexpr DWORD kUnseenMs = 500;
    const uint64_t before = TickCount64();
    news.SendOne({"unseen"});
    ASSERT_TRUE(SoonInPopup("unseen"));
    PageOf(*Popup(), CAlertPopup::kPageId).Click("link:0");
    const bool isAtOnce = TickCount64() < before + kUnseenMs;
    EXPECT_TRUE(!isAtOnce || list.Selected().empty()) << "the click was meant for what lies below";
    Sleep(kUnseenMs);

    for (int i = 1; i <= 12; ++i) {
        news.SendOne({Format("<live %d>", i)});
        ASSERT_TRUE(SoonInPopup(Format("&lt;live %d&gt;", i)));
    }
    EXPECT_THAT(PopupPage(), testing::AllOf(HasSubstr("live 3&"), Not(HasSubstr("live 2&"))));
    PageOf(*Popup(), CAlertPopup::kPageId).Click("link:1");
    EXPECT_THAT(list.Selected(), ElementsAre("<live 11>"));
    GiveCommand(ID_DELETE_HEADLINES);
    EXPECT_THAT(PopupPage(), Not(HasSubstr("live 11")));

    GiveCommand(ID_DISPLAY_FLAGGED); // the list shows none of them now
    PageOf(*Popup(), CAlertPopup::kPageId).Click("link:1");
    ASSERT_EQ(app->Documents().AllDocuments().size(), 2u);
    EXPECT_EQ(app->Documents().AllDocuments().back()->GetTitle(), "<live 10>");

    list.document.Frame()->ActivateFrame();
    GiveCommand(ID_DISPLAY_ALL);
    SetSettingInt(SettingId::SinglePreview, 1); // no story stands below the list
    PageOf(*Popup(), CAlertPopup::kPageId).Click("link:2");
    EXPECT_THAT(list.Selected(), ElementsAre("<live 9>"));
    ASSERT_EQ(app->Documents().AllDocuments().size(), 2u);
    EXPECT_EQ(app->Documents().AllDocuments().back()->GetTitle(), "<live 9>");

    list.document.OnCloseDocument();
    EXPECT_FALSE(Popup());
}

TEST_F(Story, AfterAnOutageThePopupHasTheNewestOfAllLists) {
    SetSettingInt(SettingId::AlertEnabled, 1);
    SetSettingInt(SettingId::AlertTimeout, 3600);
    news.Send({{"history", "IBM"}, {"history", "XYZ"}}); // without any, a list takes what it has missed for history
    const CHeaderDoc *first = OpenList("!sym='IBM'"), *second = OpenList("!sym='XYZ'");
    ASSERT_TRUE(first && second);
    news.SetOutage(true);
    const auto isLost = [](const CHeaderDoc* list) { return list->Link().State() != QueryState::Connected; };
    ASSERT_TRUE(Soon([&] { return isLost(first) && isLost(second); }));
    std::vector<ScriptedNews::Item> missed;
    for (int i = 1; i <= 24; ++i) missed.push_back({Format("<missed %d>", i), i % 2 ? "IBM" : "XYZ"});
    news.Send(missed);
    news.SetOutage(false);
    std::string newestFirst;
    for (int i = 24; i > 14; --i) newestFirst += Format("missed %d ", i);
    const auto listed = [] {
        std::string texts;
        const std::string page = PopupPage();
        for (size_t at = 0; (at = page.find("missed ", at)) != page.npos; ++at) texts += page.substr(at, page.find('&', at) - at) + ' ';
        return texts;
    };
    EXPECT_TRUE(Soon([&] { return listed() == newestFirst; })) << listed();
}

TEST_F(Story, ThePopupKeepsItsPlaceAndGoesAfterItsTime) {
    SetSettingInt(SettingId::AlertEnabled, 1);
    SetSettingInt(SettingId::AlertTimeout, 3600);
    ASSERT_TRUE(Profile().WriteBinary("Alert", "Pos", "cut", 3));
    const ListWindow all(OpenList()), some(OpenList("!sym='IBM'"));
    for (const char* headline : {"first", "next"}) {
        news.SendOne({headline, "IBM"});
        ASSERT_TRUE(SoonInPopup(headline));
    }
    ASSERT_TRUE(all.SoonHas(2) && some.SoonHas(2));
    EXPECT_EQ(PopupPage().find("first"), PopupPage().rfind("first")) << "both lists have it";
    some.document.OnCloseDocument();
    EXPECT_THAT(PopupPage(), HasSubstr("first")) << "the other list announced it, too";
    const CRect place(40, 50, 340, 250);
    Popup()->MoveWindow(place);

    End();
    ASSERT_TRUE(Start() && OpenList());
    news.SendOne({"second"});
    ASSERT_TRUE(SoonInPopup("second"));
    for (const int before : {SW_SHOWNORMAL, SW_SHOWMAXIMIZED}) {
        Popup()->ShowWindow(before);
        Popup()->ShowWindow(SW_MINIMIZE); // as the desktop's button does
        ASSERT_TRUE(Soon([] { return !Popup(); }));
        const std::string next = Format("after %d", before);
        news.SendOne({next});
        ASSERT_TRUE(SoonInPopup(next));
        EXPECT_FALSE(Popup()->IsIconic());
        EXPECT_NEAR(Popup()->GetWindowRect().left, place.left, 4);
        EXPECT_NEAR(Popup()->GetWindowRect().Width(), place.Width(), 4);
    }
    Popup()->MoveWindow({GetCursorPos() + CSize(-9, -9), place.Size()});
    SetSettingInt(SettingId::AlertTimeout, 1);
    news.SendOne({"third"});
    for (int step = 0; step < 20; ++step) {
        QCursor::setPos(QCursor::pos() + QPoint(1, 0)); // on and on, so that it is elsewhere at each look, however late that comes
        PumpFor(100);
    }
    ASSERT_TRUE(Popup()) << "it went away under a hand";
    EXPECT_TRUE(Soon([] { return !Popup(); })) << "nobody is there";
}

} // namespace
