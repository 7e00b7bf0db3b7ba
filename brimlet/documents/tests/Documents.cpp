#include "brimlet/base/commands.h"
#include "brimlet/documents/PreviewPaneDoc.h"
#include "brimlet/documents/TemplateFile.h"
#include "brimlet/query/HeadlineCommands.h"
#include "brimlet/tests/RunningBrimlet.h"
#include "platform/core/include/Archive.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Process.h"
#include "platform/ui/include/TestDriver.h"
#include "tests/support/Shell.h"
#include "tests/support/TestHome.h"

#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>

namespace {

using namespace std::string_literals;

const std::string kHeader = "\6Hollet\1\0\0\0\0\0\0\0"s;

std::string Counted(const std::string& text) { return char(text.size()) + text; }
std::string Number(int32_t value) { return {reinterpret_cast<const char*>(&value), sizeof value}; }

CRect PlaceOf(const CGlimberDoc& document) {
    CRect rect = document.Frame()->GetWindowRect();
    document.Frame()->GetParent()->ScreenToClient(rect);
    return rect;
}

CFrameWnd* ActiveFrame() { return static_cast<CFrameWnd*>(AfxGetMainWnd())->GetActiveFrame(); }

class Documents : public testing::Test, protected RunningBrimlet {
protected:
    CGlimberDocManager& Manager() { return app->Documents(); }
    CGlimberDoc* Open(const std::string& name) { return static_cast<CGlimberDoc*>(Manager().OpenDocumentFile(name)); }

    static std::string File(const std::string& name, const std::string& content) {
        EXPECT_TRUE(WriteWholeFile(TestHome::Folder() + name, content));
        return TestHome::Folder() + name;
    }
    static std::string Told(const std::function<void()>& action, int answer = IDOK) {
        std::string text;
        drive::OnNextMessageBox(answer, &text);
        action();
        return text;
    }
};

TEST_F(Documents, AnItemNameOpensOneWindowWhoseTitleFollowsTheQuery) {
    news.Send({{"IBM buys", "IBM", "MERG", "MW"}, {"other"}});
    CHeaderDoc* list = OpenList("!sym='IBM' src='MW' cat='MERG' kwd='buys' days_back='3'");
    EXPECT_EQ(list->GetTitle(), "Sample: IBM, Market Wire (MW), Mergers, buys - 1");
    EXPECT_EQ(GetSettingText(SettingId::Symbol), "IBM");
    EXPECT_EQ(GetSettingInt(SettingId::DaysBack), 3);
    news.SendOne({"IBM buys again", "IBM", "MERG", "MW"});
    EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 2"); }));

    list->SetModifiedFlag(FALSE);
    EXPECT_EQ(Open(list->MakeItemName()), list);
    EXPECT_FALSE(list->IsModified());
    EXPECT_EQ(Open("!sym='IBM' src='MW' cat='MERG' kwd='buys' days_back='9'"), list);
    EXPECT_EQ(list->Fields().Number(QueryField::DaysBack), 9);
    EXPECT_EQ(OpenList("!all='-1' sym=''")->GetTitle(), "Sample: All Headlines - 3");
    EXPECT_EQ(OpenList("!sym='' src='' cat='' kwd='Buys' kwd_cs='-1'")->GetTitle(),
              "Sample: All Sources, All Categories, Buys (Case Sensitive) - 0");
    EXPECT_EQ(OpenList("!sym='' src='' cat='' kwd='buys,sells' kwd_or='-1'")->GetTitle(),
              "Sample: All Sources, All Categories, buys,sells (Any Word) - 2");
    EXPECT_EQ(Manager().GetOpenDocumentCount(), 4);
}

TEST_F(Documents, AnotherMaximumHoldsForOpenListsToo) {
    SetSettingInt(SettingId::Limit, 1);
    news.Send({{"one", "IBM"}, {"two", "IBM"}});
    CHeaderDoc* list = OpenList("!sym='IBM'");
    EXPECT_TRUE(list->GetTitle().ends_with(" - 1 of 2")) << list->GetTitle();
    SetSettingInt(SettingId::Limit, -1);
    EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 2"); })) << list->GetTitle();
}

TEST_F(Documents, TheListOfAllHeadlinesIsNeverShortened) {
    news.SendOne({.text = "of yesterday", .age = 10 * kSecondsPerHour});
    CHeaderDoc* list = OpenList("!all='-1' hours_back='24'");
    news.SendOne({"new"});
    EXPECT_EQ(OpenList("!all='-1' days_back='3'"), list);
    EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 2"); })) << list->GetTitle();
}

TEST_F(Documents, ATitleTellsThatAListWasCut) {
    news.Send({{"first"}, {"second"}, {"third"}});
    const CHeaderDoc* list = OpenList("!sym='XYZ' max='2'");
    EXPECT_TRUE(list->GetTitle().ends_with(" - 2 of 3")) << list->GetTitle();
    news.SendOne({"fourth"});
    EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 3 of 4"); }));
}

TEST_F(Documents, TheSameQueryBringsOlderHeadlinesInThePlaceOfDeletedOnes) {
    news.SendOne({.text = "old", .age = 10 * kSecondsPerHour});
    for (const char* query : {"!sym='XYZ' max='1'", "!all='-1' hours_back='1'"}) {
        const int32_t newest = news.SendOne({"new"});
        CHeaderDoc* list = OpenList(query);
        ASSERT_EQ(list->Link().Count(), 1);
        EXPECT_TRUE(list->Link().Execute(ForHeadlines(kDeleteCommand, {&newest, 1})));
        EXPECT_EQ(list->Link().Count(), 0);
        EXPECT_EQ(Open(list->MakeItemName()), list);
        EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 1"); })) << list->GetTitle();
    }
}

TEST_F(Documents, AListAsksAgainAfterAnOutage) {
    CHeaderDoc* list = OpenList();
    news.SetOutage(true);
    ASSERT_TRUE(Soon([&] { return list->Link().State() == QueryState::Connecting; }));
    news.SendOne({"missed"});
    news.SetOutage(false);
    EXPECT_TRUE(Soon([&] { return list->GetTitle().ends_with(" - 1"); }));
}

TEST_F(Documents, SinglePreviewUsesOneWindowAndNeverChangesAListsQuery) {
    const auto ids = news.Send({{"first"}, {"second"}});
    CHeaderDoc* list = OpenList();
    const std::string query = list->Link().Text();
    SetSettingInt(SettingId::SinglePreview, 1);
    list->OpenHeadline(list->HeadlineItemName(ids[0]));
    list->OpenHeadline(list->HeadlineItemName(ids[1]));
    ASSERT_EQ(Manager().GetOpenDocumentCount(), 2);
    CGlimberDoc* story = Manager().AllDocuments().back();
    EXPECT_EQ(story->GetTitle(), "second");

    EXPECT_TRUE(story->LoadQueryText(Format("!sym='GONE'!0:%d", ids[0])));
    EXPECT_EQ(story->GetTitle(), "first");
    EXPECT_EQ(list->Link().Text(), query);

    SetSettingInt(SettingId::SinglePreview, 0);
    list->OpenHeadline(list->HeadlineItemName(ids[1]));
    EXPECT_EQ(Manager().GetOpenDocumentCount(), 3);
}

TEST_F(Documents, ATemplateBringsListsAndStoriesBackToTheirPlaces) {
    const int32_t id = news.SendOne({.text = "old news", .age = 3 * kSecondsPerDay});
    const std::string path = File("morning.HQT", "");
    Open(path);
    EXPECT_EQ(Manager().TemplatePath(), path);
    CHeaderDoc *first = OpenList("!kwd=\"it's!\" sym=''"), *second = OpenList(kAllHeadlines + " kwd=''"s);
    CGlimberDoc* story = Open(second->HeadlineItemName(id));
    const std::vector<CRect> places{{0, 0, 300, 200}, {310, 20, 700, 260}, {40, 210, 400, 420}};
    const std::vector<CGlimberDoc*> documents{first, second, story};
    for (size_t i = 0; i < places.size(); ++i) documents[i]->Frame()->MoveWindow(places[i]);
    const std::string firstName = first->MakeItemName();
    second->SetAlertEnabled(true);
    const ListOptions flaggedByTime{.flaggedOnly = true, .sorted = true, .sortField = HeadlineField::Time};
    second->SetOptions(flaggedByTime);
    first->Frame()->ActivateFrame(SW_SHOWMAXIMIZED);
    EXPECT_EQ(Told([&] { EXPECT_FALSE(app->SaveAllModified()); }, IDCANCEL), "Save changes to morning.HQT?");
    Told([&] { EXPECT_TRUE(app->SaveAllModified()); }, IDYES);
    EXPECT_THAT(FileText(path), testing::StartsWith(kHeader + Number(3) + Counted(firstName) + Number(0) + Number(0) + Number(300)));

    const std::function<void()> ways[] = {
        [&] { Start({path}); },
        [&] { Start(), app->m_pMainWnd->SendMessage(WM_COMMAND, ID_FILE_MRU_FIRST); },
        [&] { Start(), app->m_pMainWnd->OnDropFiles({path}); },
    };
    for (const auto& way : ways) {
        End();
        way();
        const auto back = Manager().AllDocuments();
        ASSERT_EQ(back.size(), places.size());
        EXPECT_EQ(ActiveFrame(), back[0]->Frame());
        EXPECT_TRUE(back[0]->Frame()->IsZoomed());
        back[0]->Frame()->ShowWindow(SW_RESTORE);
        for (size_t i = 0; i < places.size(); ++i) EXPECT_EQ(PlaceOf(*back[i]), places[i]);
        EXPECT_EQ(back[0]->MakeItemName(), firstName);
        EXPECT_FALSE(static_cast<CHeaderDoc*>(back[0])->IsAlertEnabled());
        EXPECT_TRUE(static_cast<CHeaderDoc*>(back[1])->IsAlertEnabled());
        EXPECT_EQ(static_cast<CHeaderDoc*>(back[0])->Options().ToStored(), ListOptions().ToStored());
        EXPECT_EQ(static_cast<CHeaderDoc*>(back[1])->Options().ToStored(), flaggedByTime.ToStored());
        EXPECT_TRUE(Soon([&] { return back[2]->GetTitle() == "old news"; }));
        for (CGlimberDoc* document : back) EXPECT_FALSE(document->IsModified());
    }

    Manager().AllDocuments()[1]->Frame()->ActivateFrame();
    EXPECT_TRUE(Manager().SaveTemplate());
    End();
    Start({path});
    EXPECT_EQ(ActiveFrame(), Manager().AllDocuments()[1]->Frame());
    EXPECT_FALSE(ActiveFrame()->IsZoomed());
}

TEST_F(Documents, ListsThatFilledALargerWindowFillThisOne) {
    const CRect room = static_cast<CMDIFrameWnd*>(AfxGetMainWnd())->MDIClient()->GetClientRect();
    const int larger = room.right / 2 - 20; // hardly any of the third list would be seen
    std::vector<TemplateWindow> windows;
    for (int i = 0; i < 3; ++i) windows.push_back({kAllHeadlines, {i * larger, 0, (i + 1) * larger, room.bottom + 90}});
    const std::string path = TestHome::Folder() + "tiled.hqt";
    WriteTemplateFile(path, windows);
    Open(path);
    const auto lists = Manager().AllDocuments();
    ASSERT_EQ(lists.size(), 3u);
    int left = 0;
    for (const CGlimberDoc* list : lists) {
        const CRect place = PlaceOf(*list);
        EXPECT_EQ(place, CRect(left, 0, place.right, room.bottom));
        EXPECT_NEAR(place.Width(), room.right / 3, 1);
        left = place.right;
    }
    EXPECT_EQ(left, room.right);
}

TEST_F(Documents, TheFirstListIsToBeSavedOnlyForItsAlert) {
    End();
    ASSERT_TRUE(Start({kAllHeadlines}));
    ASSERT_EQ(Manager().GetOpenDocumentCount(), 1);
    EXPECT_TRUE(app->SaveAllModified());
    app->m_pMainWnd->SendMessage(WM_COMMAND, ID_QUERY_ALERT);
    EXPECT_EQ(Told([&] { EXPECT_FALSE(app->SaveAllModified()); }, IDCANCEL), "Save changes to Untitled?");
}

TEST_F(Documents, WhatALogoutHasKeptIsOfferedUntilItIsAnswered) {
    setenv("DISPLAY", "somebody's", 1);
    OpenList("!sym='IBM'");
    EXPECT_TRUE(app->OnSaveSession(true));
    End();
    EXPECT_THAT(Told([&] { Start(); }, IDCANCEL), testing::StartsWith("Hollet was ended before your lists were saved."));
    EXPECT_EQ(Manager().GetOpenDocumentCount(), 0);
    for (int crashes = 0; crashes < 2; ++crashes) { // before the opened lists are saved
        End();
        Told([&] { Start(); }, IDYES);
        const auto back = Manager().AllDocuments();
        ASSERT_EQ(back.size(), 1u);
        EXPECT_TRUE(back[0]->IsModified() && back[0]->MakeItemName().find("IBM") != std::string::npos);
    }
    EXPECT_EQ(Told([&] { EXPECT_TRUE(app->SaveAllModified()); }, IDNO), "Save changes to Untitled?");
    End();
    Start();
    OpenList("!sym='IBM'");
    EXPECT_TRUE(app->OnSaveSession(true));
    End();
    Told([&] { Start(); }, IDNO);
    EXPECT_EQ(Manager().GetOpenDocumentCount(), 0);

    CHeaderDoc* list = OpenList("!sym='IBM'");
    EXPECT_TRUE(app->OnSaveSession(true));
    list->SetModifiedFlag(FALSE); // that logout was called off, and the list saved
    EXPECT_TRUE(app->OnSaveSession(true));
    End();
    EXPECT_EQ(Told([&] { Start(); }, IDYES), "");
    unsetenv("DISPLAY");
}

TEST_F(Documents, ATemplatesListsStayItsOwnBehindALogout) {
    setenv("DISPLAY", "somebody's", 1);
    const std::string path = TestHome::Folder() + "morning.hqt";
    WriteTemplateFile(path, {{"!sym='XYZ'", {0, 0, 300, 200}}});
    ASSERT_TRUE(Open(path));
    OpenList("!sym='IBM'");
    EXPECT_TRUE(app->OnSaveSession(true));
    End();
    Told([&] { Start(); }, IDYES);
    EXPECT_EQ(Told([&] { EXPECT_TRUE(app->SaveAllModified()); }, IDYES), "Save changes to morning.hqt?");
    EXPECT_EQ(ReadTemplateFile(path).windows.size(), 2u);
    unsetenv("DISPLAY");
}

TEST_F(Documents, ATemplateKeepsTwoWindowsOfTheSameQueryApart) {
    CHeaderDoc *first = OpenList("!sym='IBM' days_back='3'"), *second = OpenList("!sym='XYZ'");
    ASSERT_TRUE(second->LoadQueryText("!sym='IBM' days_back='9'")); // as its own filter bar does it
    const std::vector<std::string> names{first->MakeItemName(), second->MakeItemName()};
    const std::string path = TestHome::Folder() + "pair.hqt";
    WriteTemplateFile(path, {{names[0], {0, 0, 300, 200}}, {names[1], {300, 0, 600, 200}}});
    EXPECT_EQ(Told([&] { EXPECT_FALSE(Open(path)); }, IDCANCEL), "Save changes to Untitled?");
    EXPECT_EQ(Manager().AllDocuments(), (std::vector<CGlimberDoc*>{first, second}));
    Told([&] { ASSERT_TRUE(Open(path)); }, IDNO);
    std::vector<std::string> back;
    for (const CGlimberDoc* document : Manager().AllDocuments()) back.push_back(document->MakeItemName());
    EXPECT_EQ(back, names);
}

TEST_F(Documents, DamagedPlacesStayWithinReach) {
    const std::string path = TestHome::Folder() + "far.hqt";
    WriteTemplateFile(path, {{"!sym='A'", {90000, -90000, 90400, -89700}},
                             {"!sym='B'", {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}},
                             {"!sym='C'", {500, 500, 0, 0}}});
    ASSERT_TRUE(Open(path));
    for (const CGlimberDoc* document : Manager().AllDocuments()) {
        CRect seen;
        EXPECT_TRUE(seen.IntersectRect(PlaceOf(*document), document->Frame()->GetParent()->GetClientRect())) << document->GetTitle();
        EXPECT_GE(PlaceOf(*document).top, 0);
    }
}

TEST_F(Documents, ABadFileIsToldAndClosesNothing) {
    OpenList();
    const std::string window = Counted("!sym='A'") + std::string(16, 1), whole = kHeader + Number(1) + window;
    std::vector<std::string> paths = {
        File("foreign.hqt", "\6Others\1\0\0\0\0\0\0\0"s + Number(0)),
        File("newer.hqt", "\6Hollet\2\0\0\0\0\0\0\0"s + Number(0)),
        File("later.hqt", "\6Hollet\1\0\0\0\1\0\0\0"s + Number(0)),
        File("many.hqt", kHeader + Number(-1) + window),
        File("self.hqt", kHeader + Number(1) + Counted(TestHome::Folder() + "self.hqt") + std::string(16, 1)),
        File("long.hqt", kHeader + Number(1) + "\xFF\xFF\xFF\xFF\xFF\xFF\x7F"),
        File("empty.hqf", ""),
        File("query.hqf", kHeader + Counted("sym='open")),
        File("short.hqp", kHeader + Counted("sym='A'")),
        File("compound.hqf", "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" + std::string(2000, 'x')),
        File("picture.png", "\x89PNG"),
    };
    for (size_t size = 1; size < whole.size(); size += 5) paths.push_back(File(Format("cut%u.hqt", size), whole.substr(0, size)));
    for (const std::string& path : paths) {
        EXPECT_EQ(Told([&] { EXPECT_FALSE(Open(path)); }), "Unexpected file format.") << path;
        EXPECT_EQ(Manager().GetOpenDocumentCount(), 1) << path;
    }
    EXPECT_THAT(Told([&] { Open("/no/such.hqt"); }), testing::StartsWith("such.hqt\nCannot find this file."));
    EXPECT_EQ(Manager().TemplatePath(), "");
}

TEST_F(Documents, AFullDiskLeavesTheOldTemplateAndKeepsTheProgramRunning) {
    const std::string old = kHeader + Number(0), path = File("full.hqt", old);
    Open(path);
    OpenList();
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{100, usual.rlim_max};
    std::signal(SIGXFSZ, SIG_IGN);
    std::string told;
    drive::OnNextMessageBox(IDYES);
    drive::OnNextMessageBox(IDOK, &told);
    setrlimit(RLIMIT_FSIZE, &small);
    const bool mayEnd = app->SaveAllModified();
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_FALSE(mayEnd);
    EXPECT_EQ(told, "Destination disk drive is full.");
    EXPECT_EQ(FileText(path), old);
    EXPECT_EQ(FindFiles(TestHome::Folder() + "*full*").size(), 1u);
}

TEST_F(Documents, BothKindsAreCompoundFilesUnderTheProgramsVersion) {
    VersionDetails version;
    ASSERT_TRUE(VersionInfo(InstallFolder() + "libBrimletWindows.so", version));
    EXPECT_EQ(kHeader, Counted(version.Text("ProductName")) + Number(version.file[0]) + Number(version.file[1]));

    const int32_t id = news.SendOne({"news"});
    CHeaderDoc* list = OpenList();
    const std::string text = list->Link().Text(), listFile = TestHome::Folder() + "a.hqf", storyFile = TestHome::Folder() + "a.hqp";
    ASSERT_TRUE(list->OnSaveDocument(listFile) && Open(list->HeadlineItemName(id))->OnSaveDocument(storyFile));
    EXPECT_EQ(Shell("gsf cat " + Quoted(listFile) + " Contents"), kHeader + Counted(text));
    EXPECT_EQ(Shell("gsf cat " + Quoted(storyFile) + " Contents"), kHeader + Counted(text) + Number(id));

    Manager().CloseTemplate();
    CGlimberDoc* loaded = Open('"' + listFile + '"');
    EXPECT_EQ(loaded->Link().Text(), text);
    EXPECT_EQ(Open(listFile), loaded);
    EXPECT_EQ(Open(storyFile)->GetTitle(), "news");
    EXPECT_TRUE(Open(File("plain.hqf", kHeader + Counted("sym='A'"))));
}

} // namespace
