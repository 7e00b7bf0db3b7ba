// The session against a remote server that behaves well, badly, or not at all.
#include "ECommon/Globals.h"
#include "client/include/DNS.h"
#include "client/session/KwoMain.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "tests/support/ScriptedArkwellServer.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

class RemoteService : public testing::Test, public CMsgWnd {
protected:
    CGlobals globals;
    DNS names;
    ScriptedArkwellServer server;
    KwoMain session;                              // of its own: one that was shut down stays so
    std::map<int, std::vector<intptr_t>> notices; // by code
    std::string user = "trader", password = "secret";

    void SetUp() override {
        CreateMessageWindow("RemoteHost", "");
        globals.m_bMaintainArkwellConnection = 1;
        globals.m_LogonSettings.UseZentrik = 0;
        globals.m_szProgramFolder = SuiteFolder();
        globals.m_pDnsCache = &names;
        session.SetGlobals(&globals);
    }
    void TearDown() override {
        const uint32_t began = ClockMs();
        session.Shutdown();
        EXPECT_LT(ClockMs() - began, 2000u);
    }
    void Connect() { Connect(uint16_t(server.Port())); }
    void Connect(uint16_t port) {
        session.SetOverrideServer(ParseIpAddress("127.0.0.1"), port);
        session.Host().SetWindow(m_hWnd);
        session.CommonInitialisation();
        ASSERT_TRUE(session.Connect_Arkwell());
    }
    bool Notice(int code, intptr_t value, DWORD ms = 10000) {
        return PumpFor(ms, [&] { return std::find(notices[code].begin(), notices[code].end(), value) != notices[code].end(); });
    }
    LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == WM_OMBRISKCLIENT_WORK) {
            for (int step = kInvokeLocalPackets; step <= kInvokeDisconnectNotice; ++step)
                if (wParam == WPARAM(1) << (step - 1)) session.Invoke(step);
            return 0;
        }
        if (message != WM_OMBRISKCLIENT_CONNECTION) return CMsgWnd::WindowProc(message, wParam, lParam);
        if (wParam == kAskArkwellLogon) session.SendLogon_Arkwell(user.c_str(), password.c_str());
        if (wParam != kStatusText) notices[int(wParam)].push_back(lParam);
        return 0;
    }
};

} // namespace

TEST_F(RemoteService, LogsOnAndReadsWhatComesInPieces) {
    Connect();
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
    PermissionsMsg permissions;
    permissions.words = {1, 2, 3};
    server.SendSlowly(permissions.Bytes(), [] { PumpFor(2); });
    EXPECT_TRUE(Notice(kPermissions, 0));
    EXPECT_TRUE(PumpFor(5000, [&] { return server.Count(ZTMSG_ECHO) > 0; }));
}

TEST_F(RemoteService, KeepsTheAccountForTheNextTime) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    KwoMain next;
    next.SetGlobals(&globals);
    next.CommonInitialisation();
    const std::string hash = ComputeLogonHash("trader", "secret");
    EXPECT_EQ(next.GetLogonUser(), "trader");
    EXPECT_EQ(next.GetLogonPassword(false), hash);
    EXPECT_EQ(next.GetLogonPassword(true), hash);

    const std::string file = WindowsFolder() + "ArkwellClient.ini";
    std::string text;
    ASSERT_TRUE(ReadWholeFile(file, text));
    EXPECT_EQ(text.find("secret"), std::string::npos);
    EXPECT_EQ(text.find(hash), std::string::npos);
    EXPECT_EQ(std::filesystem::status(NativePath(file)).permissions(), std::filesystem::perms(0600));
    EXPECT_FALSE(next.IsFastNetwork());
    WritePrivateProfileString("ArkwellClient", "Network", "fast", file);
    KwoMain third;
    third.SetGlobals(&globals);
    third.CommonInitialisation();
    EXPECT_TRUE(third.IsFastNetwork());
}

TEST_F(RemoteService, TellsThatThePasswordIsWrong) {
    password = "guess";
    Connect();
    EXPECT_TRUE(Notice(kArkwellLogonResult, 0));
    EXPECT_STREQ(session.GetLogonResultString(), "Arkwell logon failed: Incorrect password.");
}

TEST_F(RemoteService, AForcedLogoffIsFinal) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    server.SendBytes({ZTMSG_LOGOFF_ARKWELL, 24});
    PumpFor(200);
    server.Drop();
    EXPECT_TRUE(Notice(kArkwellLost, 24));
    EXPECT_FALSE(session.SendLogon_Arkwell("trader", "secret"));
}

TEST_F(RemoteService, TakesFilesButNoProgramsAndNoPaths) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    const auto push = [&](const std::string& name) {
        for (const uint16_t chunk : {uint16_t(0), FileChunkMsg::kLast}) {
            FileChunkMsg message;
            message.chunk = chunk;
            message.name = name;
            const std::string text = chunk ? "" : "new";
            message.data = {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
            server.Send(message);
        }
    };
    const std::string folder = EClientThread::GetProgramFolder();
    push("../pushed.inf");
    push("ravolt");
    push("pushed.so");
    push("pushed-test.inf");
    std::string text;
    EXPECT_TRUE(PumpFor(5000, [&] { return ReadWholeFile(folder + "pushed-test.inf", text); }));
    EXPECT_EQ(text, "new");
    DeleteFile(folder + "pushed-test.inf");
    EXPECT_FALSE(FileExists(folder + "../pushed.inf"));
    EXPECT_FALSE(FileExists(folder + "pushed.so"));
}

TEST_F(RemoteService, EndsAtOnceWhileTheServerSaysNothing) {
    server.silent = true;
    Connect();
    EXPECT_TRUE(PumpFor(5000, [&] { return server.connections > 0; }));
    PumpFor(300);
}

TEST_F(RemoteService, EndsAtOnceWhileNobodyListens) {
    Connect(1);
    PumpFor(500);
}
