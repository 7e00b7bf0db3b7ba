// A session with a scripted remote server and a window that does what hosts do with its notices.
#pragma once
#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "client/refdata/RefData.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/ScriptedArkwellServer.h"

#include <gtest/gtest.h>

constexpr DWORD kPatience = 60000; // on a full machine a logon takes seconds

class RemoteHost : public testing::Test, public CMsgWnd {
protected:
    struct Session : KwoMain {
        void Hurry() { m_haste = 50; }
        bool IsRemoteRunning() const { return m_remoteMainThread.IsRunning(); }
        bool IsForcedOff() const { return m_forcedLogoff; }
        // So that the connection holds back.
        bool IsRingFull() const { return m_remoteRing.BytesUsed() > m_remoteRing.Size() / 10 * 9; }
    };
    CGlobals globals;
    DNS names;
    ScriptedArkwellServer server;
    Session session;                              // of its own: one that was shut down stays so
    std::map<int, std::vector<intptr_t>> notices; // by code
    std::vector<std::string> statuses;
    std::string user = "trader", password = "secret";
    int afterFailure = 7; // the user wants to try on

    void SetUp() override {
        CreateMessageWindow("RemoteHost", "");
        globals.m_bMaintainArkwellConnection = 1;
        globals.m_LogonSettings.UseZentrik = 0;
        globals.m_szProgramFolder = SuiteFolder();
        globals.m_pDnsCache = &names;
        session.SetGlobals(&globals);
        session.Host().SetWindow(m_hWnd);
        session.CommonInitialisation();
        TheRefData().officialSymbols.Clear(); // it outlasts the sessions of other tests, in memory and on the disk
    }
    void TearDown() override {
        ShutDownAtOnce();
        server.Stop();
    }
    void ShutDownAtOnce() {
        constexpr uint32_t kShortestWait = 6000; // of those that it must not sit out: before the next round of attempts
        session.Unsubscribe();                   // writes files, for which a busy disk takes its time
        const uint32_t began = ClockMs();
        session.Shutdown();
        EXPECT_LT(ClockMs() - began, kShortestWait);
    }
    // While this thread takes nothing from the session.
    static bool WaitIdly(const std::function<bool()>& state) {
        for (const uint64_t end = TickCount64() + kPatience; !state() && TickCount64() < end;) Sleep(1);
        return state();
    }
    void Connect() { Connect(uint16_t(server.Port())); }
    void Connect(uint16_t port) {
        session.SetOverrideServer(ParseIpAddress("127.0.0.1"), port);
        ASSERT_TRUE(session.Connect_Arkwell());
    }
    void AddServer(int port) { session.SetParam(Param::AddServer, uintptr_t(("127.0.0.1:" + std::to_string(port)).c_str())); }
    bool Notice(int code, intptr_t value, DWORD ms = kPatience) { // each is taken once
        return PumpFor(ms, [&] {
            const auto found = std::find(notices[code].begin(), notices[code].end(), value);
            return found != notices[code].end() && (notices[code].erase(found), true);
        });
    }
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_OMBRISKCLIENT_WORK) {
            if (wParam == WPARAM(1) << (kInvokeDisconnectNotice - 1)) session.Invoke(kInvokeLocalPackets); // they may just be due
            for (int step = kInvokeLocalPackets; step <= kInvokeDisconnectNotice; ++step)
                if (wParam == WPARAM(1) << (step - 1)) session.Invoke(step);
            return 0;
        }
        if (message != WM_OMBRISKCLIENT_CONNECTION) return CMsgWnd::WindowProc(message, wParam, lParam);
        if (wParam == kAskArkwellLogon) session.SendLogon_Arkwell(user.c_str(), password.c_str());
        if (wParam == kStatusText)
            statuses.emplace_back(reinterpret_cast<const char*>(lParam));
        else
            notices[int(wParam)].push_back(lParam);
        return wParam == kArkwellFailed ? afterFailure : 0;
    }
};
