// The main frame over the real client library and the sample market, on a Wednesday morning in New York.
#pragma once
#include "ECommon/Globals.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/SnapshotFieldFilter.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/frame/GlobalsHelper.h"
#include "ravolt/frame/MainFrame.h"
#include "tests/support/SampleRoad.h"

class LiveFrame {
public:
    CGlobals globals;
    std::vector<std::string> boxes; // message boxes that came up; they are cancelled
    CMainFrame* frame = nullptr;

    explicit LiveFrame(const std::string& password = "secret") {
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "InternetUserName", "trader", "daskel.ini"));
        EXPECT_TRUE(WritePrivateProfileString("DASKEL", "InternetPassword", password, "daskel.ini"));
        EXPECT_TRUE(WritePrivateProfileString("users", "trader", "secret", "market.ini"));
        globals.m_pSnapshotFieldFilter = std::make_shared<MySnapshotFieldFilter>();
        globals.m_pMessageQueue = std::make_shared<MyMessageQueue>();
        globals.m_szModulePath = ProgramPath();
        globals.m_szProgramFolder = ProgramFolder();
        globals.m_szUserName = "trader";
        globals.m_szPassword = password;
        globals.m_bMaintainZentrikConnection = globals.m_LogonSettings.UseZentrik = 1;
        globals.m_bLogonChoiceRead = globals.m_bStartUpConnectionModeDetermined = 1;
        globals.m_byFeedMask = 2;
        SetMessageBoxHook([this](const std::string& text, UINT, int& answer) {
            boxes.push_back(text);
            answer = IDCANCEL;
            return true;
        });
        frame = new CMainFrame; // belongs to its window
        if (frame->LoadFrame(kMainFrameResource, WS_OVERLAPPEDWINDOW)) m_window = frame->m_hWnd;
        frame->ShowWindow(SW_SHOW);
        frame->SendMessage(WM_ACTIVATEAPP, TRUE); // the desktop tells only the first frame of a process
        Frame().UpdateTitle();
    }
    ~LiveFrame() {
        Close();
        SetMessageBoxHook({});
    }
    bool WaitUntilReady() {
        return PumpFor(kPatience, [] { return Frame().IsReady(); });
    }
    MarketProcess& Market() { return m_road.market; }
    DaskelProcess& DataManager() { return m_road.daskel; }
    bool Close() {
        frame = nullptr;
        Prefs().m_bCloseDmAtShutdownAskConfirmation = 0;
        if (CWnd* window = CWnd::FromWindowHandle(m_window)) window->PostMessage(WM_CLOSE);
        return PumpFor(kPatience, [this] { return !CWnd::FromWindowHandle(m_window); });
    }

private:
    static constexpr DWORD kPatience = 100000; // dozens of markets and data managers may start at once

    SampleRoad m_road;
    HWND m_window = 0;
};
