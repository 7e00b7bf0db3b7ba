// What surrounds the windows of the market: the Help menu's links, the ground, the watch over the data manager's program, printing.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/DynaEditCtrl.h"
#include "ravolt/base/LinkList.h"
#include "ravolt/base/OwnWallpaper.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SnapshotFieldFilter.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/PrintWorkspace.h"
#include "tests/support/Pump.h"
#include "tests/support/SampleSuite.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

TEST(Links, AreReadFromTheirLines) {
    const struct {
        const char *line, *title, *url;
        uint32_t arguments;
    } kCases[] = {{"News\thttp://a.example/?s=%s\n", "News", "http://a.example/?s=%s", 1},
                  {"News\t  http://a.example\tSU\r\n", "News", "http://a.example", 0x41},
                  {"News\thttp://a.example\tSIS", "News", "http://a.example", 0x100},
                  {"News\thttp://a.example\te?p", "News", "http://a.example", 0x502},
                  {"T-Bonds\thttp://a.example\t\n", "T-Bonds", "http://a.example", 1},
                  {"5-day\thttp://a.example", "5-day", "http://a.example", 1},
                  {"--- Boards ---\tx", " Boards ", "", Link::kSubmenu},
                  {"-----\t", "", "", 0},
                  {" --\tx", "", "", 0}};
    for (const auto& test : kCases) {
        const std::vector<Link> links = ParseLinks(std::string("no tab here\n\n") + test.line);
        ASSERT_EQ(links.size(), 1u) << test.line;
        EXPECT_EQ(links[0].title, test.title);
        EXPECT_EQ(links[0].url, test.url);
        EXPECT_EQ(links[0].arguments, test.arguments) << test.line;
    }
    EXPECT_TRUE(ParseLinks("News\t123\nNews").empty());
}

TEST(Links, FillInTheSymbolButNoPassword) {
    EXPECT_EQ(LinkList::Address({"", "http://a.example/%s/%s?c=%s&d=%n", 0x321}, "INDEX:SP X"),
              "http://a.example/%24SP%20X/INDEX?c=INDEX%3ASP%20X&d=%n");
    EXPECT_EQ(LinkList::Address({"", "https://a.example/?p=%s", 5}, ""), "https://a.example/?p={password}");
}

namespace {

class FrameDisplay : public testing::Test { // a frame that connects to nothing
protected:
    FrameDisplay() {
        InstallSampleSuite();
        globals.m_pSnapshotFieldFilter = std::make_shared<MySnapshotFieldFilter>();
        globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
        globals.m_szProgramFolder = ProgramFolder();
        globals.m_bStartUpConnectionModeDetermined = 1;
        frame = new CMainFrame;
        frame->LoadFrame(kMainFrameResource, WS_OVERLAPPEDWINDOW);
        frame->SetWindowPos(nullptr, 0, 0, 700, 500, SWP_NOMOVE | SWP_NOZORDER);
        frame->ShowWindow(SW_SHOW);
    }
    ~FrameDisplay() override {
        frame->DestroyWindow();
        Session() = {};
    }
    CGlobals globals;
    CMainFrame* frame;
};

} // namespace

TEST_F(FrameDisplay, HelpMenuHasTheLinks) {
    EXPECT_TRUE(WriteWholeFile(ProgramFolder() + "RavoltHelp.unf", "First\thttp://a.example\n--More--\t\nSecond\thttp://b.example\n"));
    CMenu menu;
    menu.CreateMenu();
    menu.AppendMenu(MF_STRING, ID_HELP_LINKS_PLACEHOLDER, "<Insert URLs Here>");
    UpdateMenu(menu, *frame);
    DeleteFile(ProgramFolder() + "RavoltHelp.unf");
    std::vector<std::string> texts;
    for (const CMenu::Item& item : menu.Items()) texts.push_back(item.text);
    EXPECT_EQ(texts, (std::vector<std::string>{"First", "More", "Tip of the Day...", "View Program Directory", "About..."}));
    ASSERT_TRUE(menu.GetSubMenu(1));
    EXPECT_EQ(menu.GetSubMenu(1)->GetMenuItemID(0), ID_HELP_LINK_FIRST + 2);
}

TEST_F(FrameDisplay, GroundIsOwnPictureUntilTheUserChoosesOne) {
    EXPECT_TRUE(frame->m_wallpaper.IsOn());
    frame->m_wallpaper.UpdateDefault();
    Prefs().Write();
    std::string stored = "?";
    GetProfileStringById("Wallpaper5402", "WallpaperPath5402", stored);
    EXPECT_EQ(stored, "");

    frame->m_wallpaper.Set(true, TestHome::Folder() + "missing.bmp");
    EXPECT_FALSE(frame->m_wallpaper.IsOn());
    EXPECT_FALSE(Prefs().m_bUseWallpaper);
    frame->m_wallpaper.Set(true, kStartWallpaper.Path());
}

TEST_F(FrameDisplay, MissesOnlyADataManagerThatWasThere) {
    globals.m_bMaintainZentrikConnection = 1;
    globals.m_nCheckDaskelIntervalMsec = 10;
    Session().readyStepsDone = Session().programReady = true;
    int questions = 0;
    drive::OnNextDialog(1776, [&](CDialog& question) {
        ++questions;
        EXPECT_FALSE(Session().programReady);
        question.SendMessage(WM_COMMAND, IDCANCEL);
    });
    int checks = 0;
    const int hook = AddMessageHook([&](const MSG& message) { checks += message.message == WM_CHECK_DASKEL; });
    const auto letItCheck = [&] {
        const int begun = checks + 1; // the next one has ended when another begins
        EXPECT_TRUE(PumpFor(20000, [&] { return checks > begun; }));
    };
    frame->PostMessage(WM_CHECK_DASKEL);
    letItCheck();
    EXPECT_EQ(questions, 0);

    CWnd manager;
    const auto open = [&] {
        manager.Create("AfxFrameOrView42", "Data Manager", WS_OVERLAPPEDWINDOW | WS_VISIBLE, {10, 10, 300, 200}, nullptr);
    };
    open();
    letItCheck();
    frame->SendMessage(WM_PLACE_DASKEL_WINDOW, 1, manager.m_hWnd);
    const CRect place = manager.GetWindowRect(), screen = GetMonitorRect({});
    EXPECT_EQ(place.Size(), CSize(700, 500));
    EXPECT_EQ(place.left - screen.left, (screen.Width() - 700) / 2);

    // Quotes that come straight from a server go on without it.
    ASSERT_TRUE(WritePrivateProfileString("DASKEL", "QuoteServer", "127.0.0.1:2290", "daskel.ini"));
    manager.DestroyWindow();
    letItCheck();
    EXPECT_EQ(questions, 0);
    EXPECT_TRUE(Session().programReady);

    ASSERT_TRUE(DeletePrivateProfileKey("DASKEL", "QuoteServer", "daskel.ini"));
    open();
    letItCheck();
    manager.DestroyWindow();
    globals.m_nCheckDaskelIntervalMsec = 1000; // after ten of them the question would be taken for a yes, and start the program itself
    EXPECT_TRUE(PumpFor(20000, [&] { return questions > 0; })); // it lets two seconds pass since the program came to the front
    RemoveMessageHook(hook);
}

TEST_F(FrameDisplay, PrintsTheWholeWindow) {
    const std::string file = TestHome::Folder() + "workspace.pdf";
    CRegKey key;
    ASSERT_TRUE(key.Create(kRegUser, "Software\\Kvr"));
    EXPECT_EQ(key.SetText("Printer", "file:" + file), kRegOk);
    PrintWorkspace(*frame);
    std::string text;
    ASSERT_TRUE(ReadWholeFile(file, text));
    EXPECT_TRUE(text.starts_with("%PDF"));
}

TEST_F(FrameDisplay, ShowsTheProcessorPanelOnce) {
    const double before = Cpu().mouseMotion.interval;
    frame->SendMessage(WM_COMMAND, ID_CPU_CONTROL_PANEL);
    CWnd* panel = drive::Find("1700");
    ASSERT_TRUE(panel);
    frame->SendMessage(WM_COMMAND, ID_CPU_CONTROL_PANEL);
    EXPECT_EQ(drive::Find("1700"), panel);
    Cpu().mouseMotion.interval = 0.5;
    panel->SendMessage(WM_COMMAND, IDCANCEL);
    EXPECT_EQ(Cpu().mouseMotion.interval, before);
    EXPECT_FALSE(drive::Find("1700"));
}

TEST_F(FrameDisplay, NoteFieldGrowsWithItsTextUntilTheUserIsDone) {
    int finished = 0;
    CDynaEditCtrl note([&] { ++finished; }, [] {});
    ASSERT_TRUE(note.Create({50, 40}, frame->MDIClient()->GetClientRect(), frame->MDIClient(), 7));
    LOGFONT font;
    font.lfHeight = -14;
    note.SetEditFont(font);
    note.SetTextColor(0x0000C0);
    note.SetBackColor(0xC0FFFF);
    PumpUntilIdle();
    const CSize empty = note.GetWindowRect().Size();
    for (const char c : std::string("Earnings on Friday\nagain")) SendKeyInput(c == '\n' ? UINT(VK_RETURN) : UINT(ToUpper(c)));
    PumpUntilIdle();
    EXPECT_EQ(note.GetWindowText(), "earnings on friday\r\nagain");
    const CSize full = note.GetWindowRect().Size();
    EXPECT_GT(full.cx, empty.cx + 60);
    EXPECT_GT(full.cy, empty.cy + 10);
    EXPECT_EQ(finished, 0);
    SendKeyInput(VK_ESCAPE);
    PumpUntilIdle();
    EXPECT_EQ(finished, 1);
    note.DestroyWindow();
}
