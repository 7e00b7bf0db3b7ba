// The main frame over the real client library and the sample market, from its first connection to its end.
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/app/MessageBoxes.h"
#include "ravolt/app/GlobalsHelper.h"
#include "ravolt/app/MainFrame.h"
#include "ravolt/app/RavoltApp.h"
#include "ravolt/app/messages.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/SampleSuite.h"

#include <gtest/gtest.h>

TEST(MainFrame, ConnectsGetsReadyAndEnds) {
    InstallSampleSuite();
    MarketProcess market;
    WritePrivateProfileString("DASKEL", "QuoteServer", market.DataServer(), "daskel.ini");
    WritePrivateProfileString("DASKEL", "InternetUserName", "trader", "daskel.ini");
    WritePrivateProfileString("DASKEL", "InternetPassword", "secret", "daskel.ini");
    WritePrivateProfileString("users", "trader", "secret", "market.ini");

    CGlobals globals;
    globals.m_pSnapshotFieldFilter = std::make_shared<MySnapshotFieldFilter>();
    globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
    globals.m_szModulePath = ProgramPath();
    globals.m_szProgramFolder = ProgramFolder();
    globals.m_szUserName = "trader";
    globals.m_szPassword = "secret";
    globals.m_bMaintainZentrikConnection = globals.m_LogonSettings.UseZentrik = 1;
    globals.m_bLogonChoiceRead = globals.m_bStartUpConnectionModeDetermined = 1;
    globals.m_byFeedMask = 2;

    std::vector<std::string> boxes;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) {
        boxes.push_back(text);
        answer = IDCANCEL;
        return true;
    });
    auto* frame = new CMainFrame;
    ASSERT_TRUE(frame->LoadFrame(128, WS_OVERLAPPEDWINDOW));
    const HWND window = frame->m_hWnd;
    frame->ShowWindow(SW_SHOW);
    CMainFrame::UpdateTitle();
    EXPECT_EQ(RavoltApp::GetMainFrame(), frame);
    EXPECT_FALSE(CMainFrame::IsReady());

    EXPECT_TRUE(PumpFor(20000, [] { return CMainFrame::IsReady(); }));
    PumpFor(50);
    EXPECT_EQ(frame->m_wndStatusBar.GetPaneText(0), "Ready");
    EXPECT_NE(frame->GetWindowText().find("(Feed Z)"), std::string::npos) << frame->GetWindowText();
    EXPECT_TRUE(boxes.empty()) << boxes[0];

    frame->PostMessage(WM_CLOSE);
    EXPECT_TRUE(PumpFor(20000, [&] { return !CWnd::FromWindowHandle(window); }));
    EXPECT_EQ(RavoltApp::GetMainFrame(), nullptr);
    EXPECT_FALSE(globals.m_pQuillmod);
    WINDOWPLACEMENT placement;
    EXPECT_TRUE(RavoltApp::GetProfileBinaryById("Frame", "State", &placement, sizeof placement));
    SetMessageBoxHook({});
}
