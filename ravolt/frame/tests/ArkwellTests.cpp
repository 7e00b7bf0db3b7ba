// The main frame with the Arkwell service alone, from the first logon to a forced logoff.
#include "client/include/ArkwellClient.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/TestDriver.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/SnapshotFieldFilter.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/LogonDialogs.h"
#include "ravolt/frame/MainFrame.h"
#include "tests/support/ScriptedArkwellServer.h"

#include <gtest/gtest.h>

constexpr DWORD kPatience = 20000;

// The program waits for each of its files. This server has none of them.
static void RefuseFiles(ScriptedArkwellServer& server) {
    for (const char* name : {"CorpActs.inf", "MktHours.inf", "CompSyms2.inf", "BrokerUrl.inf", "RavoltUrls.inf",
                             "RavoltMessageBoardUrls.inf", "RavoltHelp.inf", "RavoltNamedUrls.inf"}) {
        FileChunkMsg refusal;
        refusal.chunk = FileChunkMsg::kLast;
        refusal.name = name;
        server.Send(refusal);
    }
}

TEST(ArkwellSession, AsksForTheAccountGetsReadyAndEndsWithAForcedLogoff) {
    ScriptedArkwellServer server;
    ASSERT_TRUE(WritePrivateProfileString("ArkwellClient", "ForcedServer", "127.0.0.1:" + std::to_string(server.Port()),
                                          WindowsFolder() + "ArkwellClient.ini"));
    CWinApp app{"test"};
    CGlobals globals;
    globals.m_pSnapshotFieldFilter = std::make_shared<MySnapshotFieldFilter>();
    globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
    globals.m_szProgramFolder = ProgramFolder();
    globals.m_szUserName = "trader/7"; // the other service's account is tried first
    globals.m_szPassword = "guess";
    globals.m_LogonSettings.UseZentrik = 0;
    globals.m_bMaintainArkwellConnection = globals.m_byFeedMask = 1;
    globals.m_bStartUpConnectionModeDetermined = 1;
    std::vector<std::string> boxes;
    SetMessageBoxHook([&](const std::string& text, UINT, int& answer) {
        boxes.push_back(text);
        answer = IDRETRY;
        return true;
    });
    drive::OnNextDialog(127, [](CDialog& logon) {
        EXPECT_TRUE(drive::Set(logon, CDlgLogon::kUserName, "trader"));
        EXPECT_TRUE(drive::Set(logon, CDlgLogon::kPassword, "Secret"));
        drive::Click(logon, IDOK);
    });

    auto* frame = new CMainFrame; // belongs to its window
    ASSERT_TRUE(frame->LoadFrame(kMainFrameResource, WS_OVERLAPPEDWINDOW));
    const HWND window = frame->m_hWnd;
    frame->ShowWindow(SW_SHOW);
    ASSERT_TRUE(PumpFor(kPatience, [] { return Frame().GetDataStatus() == kSynchronizing; }));
    EXPECT_EQ(boxes, std::vector<std::string>{"Arkwell logon failed: Incorrect password."});
    EXPECT_EQ(Frame().ArkwellUser(), "trader");
    pArkwellClient->NextServer(); // the first connection ends before its files have come
    ASSERT_TRUE(PumpFor(kPatience, [] { return Frame().GetDataStatus() == kConnecting; }));
    ASSERT_TRUE(PumpFor(kPatience, [] { return Frame().GetDataStatus() == kSynchronizing; }));
    RefuseFiles(server);
    EXPECT_TRUE(PumpFor(kPatience, [] { return Frame().IsReady(); }));

    std::string notice;
    drive::OnNextDialog(716, [&](CDialog& logoff) {
        notice = drive::Get(logoff, 1000);
        EXPECT_FALSE(Frame().IsReady());
        drive::Click(logoff, IDOK);
    });
    server.SendBytes({ZTMSG_LOGOFF_ARKWELL, 24});
    SystemTimeMsg later; // once it has been read, so has the logoff
    later.time.wYear = 2031;
    later.time.wMonth = later.time.wDay = 1;
    server.Send(later);
    EXPECT_TRUE(PumpFor(kPatience, [&] {
        ::SendMessage(window, WM_OMBRISKCLIENT_WORK, 1, 0); // the other service is busy all the time
        SYSTEMTIME time;
        int summer = 0;
        pArkwellClient->GetServerTime(&time, &summer);
        return time.wYear >= 2030;
    }));
    server.Drop();
    EXPECT_TRUE(PumpFor(kPatience, [&] { return !CWnd::FromWindowHandle(window); }));
    EXPECT_NE(notice.find("24"), std::string::npos) << notice;
    SetMessageBoxHook({});
}
