// A real client drives the program that runs inside the test, so that the test can play the user.
#include "brimlet/base/commands.h"
#include "brimlet/tests/ObjectScript.h"
#include "brimlet/tests/RunningBrimlet.h"
#include "platform/ui/include/TestDriver.h"
#include "tests/support/TestHome.h"

#include <gmock/gmock.h>

namespace {

using testing::HasSubstr;

constexpr char kList[] = "create Hollet.GlimberFilter\n", kForEver[] = "wait nothing\n";

class Objects : public testing::Test, protected RunningBrimlet {
protected:
    // Each line with the answer that it must get.
    static void Expect(const std::vector<std::pair<std::string, std::string>>& dialogue) {
        std::string lines, answers;
        for (const auto& [line, answer] : dialogue) lines += line + '\n', answers += answer + '\n';
        EXPECT_EQ(ObjectScript(lines).Finish(), answers);
    }

    CGlimberDoc& Object() { return *app->Documents().AllDocuments().at(0); }
    CView& ListView() {
        return **std::ranges::find_if(Object().Views(), [](CView* view) { return dynamic_cast<HeadlineList*>(view); });
    }
    bool AllAreGone() {
        return Soon([&] { return app->Documents().GetOpenDocumentCount() == 0; });
    }
};

TEST_F(Objects, EveryMemberOfAListIsReadAndWritten) {
    const std::string file = TestHome::Folder() + "my list.hqf";
    Expect({
        {"get State", "error there is no object"},
        {"create {99d0ea3f-87b2-4c35-b5f4-9482b0f923ab}", "ok"},
        {"get State", "ok 0"},
        {"embed", "ok"},
        {"call SafeSetQuery Wire IBM MW \"it's up!\" EARN 5", "ok"},
        {"get service", "ok Wire"},
        {"get 9", "ok IBM"},
        {"get Source", "ok MW"},
        {"get Keyword", "ok it's up!"},
        {"get Category", "ok EARN"},
        {"set DaysBack 7", "ok"},
        {"get DaysBack", "ok 5"},
        {"get Title", "ok Wire: IBM, MW (MW), EARN, it's up! - 0"},
        {"set AlertEnabled True", "ok"},
        {"get AlertEnabled", "ok False"},
        {"extent", "ok 0 0"},
        {"size 480 384", "ok"},
        {"show", "ok"},
        {"extent", "ok 12700 10160"},
        {"set AlertEnabled True", "ok"},
        {"get AlertEnabled", "ok True"},
        {"set FilterBar 0", "ok"},
        {"get FilterBar", "ok False"},
        {"set QueryBar -1", "ok"},
        {"get QueryBar", "ok True"},
        {"set SinglePreview true", "ok"},
        {"get SinglePreview", "ok True"},
        {"save " + file, "ok"},
        {"set Query sym='XYZ'", "ok"},
        {"get Symbol", "ok XYZ"},
        {"load " + file, "ok"},
        {"get Keyword", "ok it's up!"},

        {"get Nonsense", "error unknown name \"Nonsense\""},
        {"get 99", "error unknown member 99"},
        {"set FilterBar maybe", "error FilterBar: the value must be of type bool"},
        {"call SafeSetQuery a", "error SafeSetQuery takes 6 arguments, not 1"},
        {"call Advise text", "error Advise: events must be of type object"},
        {"call Title", "error Title is a property"},
        {"set Query sym='open", "error the query text is malformed"},
        {"set Query !sym='A'!1:2", "error the object cannot show this query"},
        {"load /bin/sh", "error Unexpected file format."},
        {"save /no/folder/a.hqf", "error Invalid filename."},
        {"size 0 9", "error width and height must lie between 1 and 16384"},
        {"command 2", "error the command is not supported"},
    });
    EXPECT_EQ(GetSettingInt(SettingId::FilterToolbar), 1);
    EXPECT_EQ(GetSettingText(SettingId::Symbol), "");
    EXPECT_TRUE(AllAreGone());
}

TEST_F(Objects, APreviewShowsAHeadlineAndComesBackFromItsFile) {
    const int32_t id = news.SendOne({"news"});
    CHeaderDoc* list = OpenList();
    const std::string name = list->HeadlineItemName(id), file = TestHome::Folder() + "a.hqp";
    Expect({
        {"create Hollet.GlimberPreview", "ok"},
        {"get Title", "ok Hollet Preview"},
        {"embed", "ok"},
        {"advise", "ok"},
        {"set Query " + name, "event OnQueryChanged " + name + "\nok"},
        {"get Query", "ok " + name},
        {"get State", "ok 2"},
        {"show", "ok"},
        {"set PaneHeader 0", "ok"},
        {"get PaneHeader", "ok 0"},
        {"command 3", "error the command is not supported"},
        {"save " + file, "ok"},
        {"create Hollet.GlimberPreview", "ok"},
        {"load " + file, "ok"},
        {"get Title", "ok news"},
    });
}

TEST_F(Objects, AnEmbeddedListTellsItsClientInsteadOfOpeningWindows) {
    const int32_t id = news.SendOne({"news"});
    ObjectScript script(Format("%sembed\nadvise True\nset Query %s\nshow\nget 4711\n%s", kList, kAllHeadlines, kForEver));
    ASSERT_TRUE(script.Await("4711") && Settle(Object()));
    auto& document = static_cast<CHeaderDoc&>(Object());
    const std::string story = document.HeadlineItemName(id);

    document.ShowHeadlineInView(ListView(), id);
    dynamic_cast<HeadlineList&>(ListView()).SelectHeadline(id, true);
    document.Frame()->SendMessage(WM_COMMAND, ID_OPEN_HEADLINE);
    document.OpenFilter("!sym='IBM'");
    for (const std::string& event : {"OnQueryChanged " + document.MakeItemName(), std::string("OnStateChanged 2"), "OnAlert " + story,
                                     "OnNewPreview " + story, std::string("OnNewFilter !sym='IBM'")})
        EXPECT_TRUE(script.Await("event " + event + '\n')) << event << " is not in " << script.Output();
    EXPECT_EQ(app->Documents().GetOpenDocumentCount(), 1);

    document.Frame()->SetForegroundWindow();
    ListView().SetFocus();
    drive::Key("Esc");
    EXPECT_TRUE(Soon([&] { return !document.Frame(); }));
    script.Kill();
    EXPECT_TRUE(AllAreGone());
}

TEST_F(Objects, TheUsersCommandsLeaveObjectsAlone) {
    ObjectScript script(Format("%sadvise\nset Query %s\nget 4711\n%s", kList, kAllHeadlines, kForEver));
    ASSERT_TRUE(script.Await("4711"));
    CGlimberDoc* object = &Object();
    ASSERT_TRUE(Settle(*object));
    EXPECT_THAT(script.Output(), Not(HasSubstr("event"))) << "it is not embedded";
    CHeaderDoc* own = OpenList();
    EXPECT_NE(own, object);

    drive::OnNextMessageBox(IDNO);
    app->m_pMainWnd->SendMessage(WM_CLOSE);
    EXPECT_FALSE(app->IsUserInControl());
    EXPECT_THAT(app->Documents().AllDocuments(), testing::ElementsAre(object));
    EXPECT_EQ(object->Link().State(), QueryState::Connected);
    End(); // before the script, whose end would end this process's loop
}

TEST_F(Objects, AWindowAmongTheUsersStaysHis) {
    ObjectScript(Format("%sset Query %s\nshow\n", kList, kAllHeadlines)).Finish();
    EXPECT_TRUE(Soon([&] { return app->Documents().UsersDocuments().size() == 1; }));
}

TEST_F(Objects, TheTypeLibraryListsAllButTheTwoSheets) {
    const std::string library = ObjectScript(std::string(kList) + "describe\n").Finish();
    for (const char* line :
         {"library Hollet 1.0 {33727860-308C-4390-8C5D-0533B3496C52}\n", "  16 int DaysBack readonly\n", "  4 int PaneHeader\n",
          "  3 EditQuery\n", "  3 bool OnAlert(text name)\n", "  3 stateFilterWaitRetry\n", "  24 OLECMDID_HBQ_DISPLAYFLAGGED\n"})
        EXPECT_THAT(library, HasSubstr(line));
    EXPECT_THAT(library, Not(HasSubstr("EditQuery(")));
}

} // namespace
