#include "client/include/ArkwellClient.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/commands.h"
#include "ravolt/frame/Connection.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/StatusPanes.h"
#include "ravolt/tests/LiveFrame.h"
#include "ravolt/tests/QuietFrame.h"
#include "tests/support/Pump.h"

#include <gtest/gtest.h>

#include <csignal>

TEST(MainFrame, ConnectsGetsReadyAndEnds) {
    CWinApp app{"test"};
    LiveFrame live;
    EXPECT_EQ(GetMainFrame(), live.frame);
    EXPECT_FALSE(Frame().IsReady());

    EXPECT_TRUE(live.WaitUntilReady());
    EXPECT_TRUE(PumpFor(10000, [&] { return live.frame->m_wndStatusBar.GetPaneText(0) == "Ready"; }));
    EXPECT_NE(live.frame->GetWindowText().find("(Feed Z)"), std::string::npos) << live.frame->GetWindowText();
    EXPECT_TRUE(live.boxes.empty()) << live.boxes[0];

    // Nobody reports idle moments to a test, and a busy market has none.
    const CStatusBar& bar = live.frame->m_wndStatusBar;
    const int clock = bar.CommandToIndex(kPaneClock);
    const std::string before = bar.GetPaneText(clock);
    EXPECT_TRUE(PumpFor(5000, [&] { return bar.GetPaneText(clock) != before; })) << "the clock stands still";

    EXPECT_TRUE(live.Close());
    EXPECT_EQ(GetMainFrame(), nullptr);
    EXPECT_FALSE(live.globals.m_pQuillmod);
    WINDOWPLACEMENT placement;
    EXPECT_TRUE(GetProfileBinaryById("Frame", "State", &placement, sizeof placement));
}

TEST(MainFrame, GetsReadyAgainAfterAnotherHasClosed) {
    CWinApp app{"test"};
    for (int session = 0; session < 2; ++session) {
        LiveFrame live;
        EXPECT_FALSE(Frame().IsReady());
        ASSERT_TRUE(live.WaitUntilReady());
        TRecordSet* bars = nullptr;
        ASSERT_TRUE(PumpFor(20000, [&] { return (bars = pArkwellClient->CreateTRecordSet("XYZ,5")) != nullptr; }));
        bars->Init(100, 0);
        int32_t first, last;
        EXPECT_TRUE(PumpFor(20000, [&] { return bars->GetRecRange(&first, &last) > 0; }));
        ArkwellClient::DeleteTRecordSet(bars);
        EXPECT_TRUE(live.Close());
    }
}

TEST(MainFrame, RestsUntilSomethingHappens) {
    constexpr DWORD kPatience = 30000;
    QuietFrame quiet;
    ListeningView& view = quiet.Open();
    const auto rests = [&] { return quiet.frame->IsResting(); };
    ASSERT_TRUE(PumpFor(kPatience, rests));
    drive::Mouse(view, "click", {9, 9});
    EXPECT_FALSE(rests());
    ASSERT_TRUE(PumpFor(kPatience, rests)) << "the buttons haven't followed";
    quiet.Command(ID_WINDOW_CASCADE);
    EXPECT_FALSE(rests());
}

TEST(MainFrame, NotesGiveBackTheMessageOfAnOutage) {
    QuietFrame quiet;
    const int rows = 0, lines = 0; // what the notes are about
    const auto shown = [&] { return quiet.frame->m_wndStatusBar.GetPaneText(0); };
    Session().programReady = false;
    Frame().SetStatusText("No connection");
    Frame().SetNote("Left out: A", &rows);
    Frame().SetNote("", &lines);
    quiet.frame->SetMessageText(kIdleMessage); // a menu was closed
    EXPECT_EQ(shown(), "Left out: A");
    Frame().SetNote("1 alert", &lines);
    Frame().SetNote("", &rows);
    EXPECT_EQ(shown(), "1 alert");
    Frame().SetNote("", &lines);
    EXPECT_EQ(shown(), "No connection");
    Frame().SetNote("Left out: A", &rows);
    Session().programReady = true;
    Frame().SetStatusText("");
    EXPECT_EQ(shown(), "Left out: A");
    Frame().SetNote("", &rows);
    EXPECT_EQ(shown(), "Ready");
    Frame().SetNote("Left out: A", &rows);
    Frame().SetStatusText("No connection");
    EXPECT_EQ(shown(), "No connection");
}

TEST(MainFrame, TradesThatHaveComeAreToldOnlyWhereNoNoteStands) {
    QuietFrame quiet;
    Session().programReady = true;
    const auto tell = [&](int item) {
        quiet.frame->SendMessage(WM_OMBRISKCLIENT, WPARAM(item));
        return quiet.frame->m_wndStatusBar.GetPaneText(0);
    };
    EXPECT_EQ(tell(kItemTicksBegun), "Additional tics are being requested.");
    EXPECT_EQ(tell(kItemTicksComplete), "Tic request complete.");
    Frame().SetNote("No window follows the interval now.");
    for (const int item : {kItemTicksBegun, kItemTicksComplete}) EXPECT_EQ(tell(item), "No window follows the interval now.");
}

TEST(MainFrame, ReplacesADataManagerThatEndsBeforeTheFirstQuotes) {
    CWinApp app{"test"};
    LiveFrame live;
    live.globals.m_nCheckDaskelIntervalMsec = 50;
    ASSERT_TRUE(PumpFor(20000, [&] { return live.globals.m_pQuillmod != nullptr; }));
    ASSERT_FALSE(Frame().IsReady());
    live.DataManager().Kill();
    EXPECT_TRUE(live.WaitUntilReady());
    Prefs().m_bCloseDmAtShutdown = 1;
    EXPECT_TRUE(live.Close());
    Prefs() = {};
}

TEST(MainFrame, ReplacesADataManagerThatEndsWhileNobodyIsThere) {
    CWinApp app{"test"};
    LiveFrame live;
    live.globals.m_nCheckDaskelIntervalMsec = 50;
    ASSERT_TRUE(live.WaitUntilReady());
    live.DataManager().Kill();
    drive::Key("a");
    const uint64_t pressed = LastPress();
    uint64_t asked = 0;
    drive::OnNextDialog(1776, [&](CDialog& question) {
        asked = TickCount64();
        const HWND window = question.m_hWnd;
        drive::Key("Enter"); // behind the next symbol, which he has just typed
        PumpUntilIdle();
        EXPECT_TRUE(IsWindow(window));
    });
    EXPECT_TRUE(PumpFor(20000, [&] { return asked != 0; }));
    EXPECT_GE(asked - pressed, kSettledPause) << "it would have taken what he was typing";
    EXPECT_FALSE(Frame().IsReady());
    EXPECT_TRUE(live.WaitUntilReady());
    Prefs().m_bCloseDmAtShutdown = 1;
    EXPECT_TRUE(live.Close());
    Prefs() = {};
}

TEST(MainFrame, ReplacesADataManagerThatHangsForGood) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    live.globals.m_nCheckDaskelIntervalMsec = 200;
    const uint32_t hung = GetWindowProcessId(DaskelWatch::FindDaskelWindow());
    ASSERT_EQ(kill(pid_t(hung), SIGSTOP), 0);
    live.frame->m_connection->OnQuotesLost(); // as the feed tells after some seconds
    bool asked = false;
    drive::OnNextDialog(1776, [&](CDialog&) { asked = true; }); // nobody answers
    EXPECT_TRUE(PumpFor(30000, [&] { return asked; }));
    EXPECT_TRUE(live.WaitUntilReady());
    EXPECT_NE(GetWindowProcessId(DaskelWatch::FindDaskelWindow()), hung);
    Prefs().m_bCloseDmAtShutdown = 1;
    EXPECT_TRUE(live.Close());
    Prefs() = {};
}

TEST(MainFrame, EndsAlsoUnderAMessageBox) {
    CWinApp app{"test"};
    LiveFrame live;
    ASSERT_TRUE(live.WaitUntilReady());
    app.m_pMainWnd = live.frame;
    SetMessageBoxHook({});
    PumpUntilIdle();
    Frame().SetWorkspaceDirty(false);
    Prefs().m_bCloseDmAtShutdownAskConfirmation = 0;
    live.frame->PostMessage(WM_CLOSE);
    AfxMessageBox("Nobody answers this.");
    EXPECT_EQ(GetMainFrame(), live.frame) << "the box's caller still has his window";
    app.m_pMainWnd = nullptr;
    EXPECT_TRUE(live.Close());
}

TEST(MainFrame, StoredWindowsAreBoundedByTheDesktop) {
    QuietFrame quiet;
    CFrameWnd& child = *quiet.Open().GetParentFrame();
    CRect desktop;
    GetDesktopRect(desktop);
    for (const CRect& stored : {CRect(0, 0, 10000, 10000), CRect(INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX)}) {
        WINDOWPLACEMENT placement;
        child.GetWindowPlacement(placement);
        placement.rcNormalPosition = stored;
        child.SetWindowPlacement(placement);
        EXPECT_EQ(child.GetWindowRect().Size(), desktop.Size());
    }
}

TEST(MainFrame, TakesOverTheBarsOfAnEarlierVersion) {
    QuietFrame quiet;
    quiet.app.SetRegistryKey("Zentrik");
    CControlBar& main = *quiet.frame->GetControlBar(59392);
    quiet.frame->ShowControlBar(&main, FALSE);
    quiet.frame->SaveBarState("BarStateNew-Ravolt-_Build_");
    quiet.Command(ID_DOCK_ALL);
    EXPECT_TRUE(main.GetStyle() & WS_VISIBLE);

    quiet.frame->m_toolbars->LoadState();
    EXPECT_FALSE(main.GetStyle() & WS_VISIBLE);
    EXPECT_EQ(quiet.app.GetProfileInt("BarStateNew-Ravolt-_Build_-Summary", "Bars", 0), 0);
}
