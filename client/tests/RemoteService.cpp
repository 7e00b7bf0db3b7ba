// The session against a remote server that behaves well, badly, or not at all.
#include "client/tests/RemoteHost.h"
#include "client/transport/EClientRemote.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"

#include <filesystem>

using RemoteService = RemoteHost;

TEST_F(RemoteService, LogsOnAndReadsWhatComesInPieces) {
    Connect();
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
    PermissionsMsg permissions;
    permissions.words = {1, 2, 3};
    server.SendSlowly(permissions.Bytes(), [] { PumpFor(2); }); // else they would arrive together
    EXPECT_TRUE(Notice(kPermissions, 0));
    EXPECT_TRUE(PumpFor(kPatience, [&] { return server.Count(ZTMSG_ECHO) > 0; }));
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
    EXPECT_TRUE(WritePrivateProfileString("ArkwellClient", "Network", "fast", file));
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
    ASSERT_TRUE(PumpFor(kPatience, [&] { return session.IsForcedOff(); }));
    server.Drop();
    EXPECT_TRUE(Notice(kArkwellLost, 24));
    EXPECT_FALSE(session.SendLogon_Arkwell("trader", "secret"));
}

TEST_F(RemoteService, TakesFilesThatItAskedForButNoProgramsAndNoPaths) {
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
    push("unasked.inf");
    for (const char* name : {"../pushed.inf", "ravolt", "pushed.so", "libgcc_s.so.1", "pushed-test.inf"}) {
        session.RequestFile(name, folder + "nowhere", false);
        push(name);
    }
    std::string text;
    EXPECT_TRUE(PumpFor(kPatience, [&] { return ReadWholeFile(folder + "pushed-test.inf", text); }));
    EXPECT_EQ(text, "new");
    DeleteFile(folder + "pushed-test.inf");
    for (const char* name : {"unasked.inf", "../pushed.inf", "pushed.so", "libgcc_s.so.1"}) EXPECT_FALSE(FileExists(folder + name)) << name;
}

TEST_F(RemoteService, ASilentServerIsLeftAndTheSessionReturns) {
    globals.m_nArkwellMainThreadWait = 50;
    session.Hurry();
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    server.silent = true;
    EXPECT_TRUE(Notice(kArkwellLost, 0));
    server.silent = false;
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1)); // nobody is asked for the password again
    EXPECT_TRUE(notices[kAskArkwellLogon].size() == 1);
}

TEST_F(RemoteService, TriesOnWithGrowingPausesWhileTheUserWantsTo) {
    CStreamListener later;
    ASSERT_TRUE(later.Listen(0));
    const int port = later.Port();
    later.Close();
    session.Hurry();
    AddServer(port);
    ASSERT_TRUE(session.Connect_Arkwell());
    std::vector<uint32_t> times;
    while (times.size() < 6 && Notice(kArkwellFailed, 0)) times.push_back(ClockMs());
    ASSERT_EQ(times.size(), 6u);
    EXPECT_GT(times[5] - times[4], times[1] - times[0]);
    AddServer(server.Port()); // the other one still refuses
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
    server.Drop();
    EXPECT_TRUE(Notice(kArkwellLost, 0));
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
}

TEST_F(RemoteService, StopsTryingWhenTheUserHasEnough) {
    session.Hurry();
    afterFailure = 2;
    AddServer(1);
    const auto attempts = [&] { return std::ranges::count_if(statuses, [](auto& text) { return text.starts_with("Connecting to "); }); };
    for (const int expected : {3, 6}) { // a later connection has all its rounds again
        ASSERT_TRUE(session.Connect_Arkwell());
        EXPECT_TRUE(Notice(kArkwellFailed, 0));
        EXPECT_TRUE(PumpFor(kPatience, [&] { return !session.IsRemoteRunning() && attempts() >= expected; }));
        EXPECT_EQ(attempts(), expected);
    }
}

TEST_F(RemoteService, AHostWithoutAWindowWaitsForItsLogon) {
    session.Host().SetWindow(0);
    const auto logOn = [&](const char* word, int port, DWORD ms) {
        session.SetOverrideServer(ParseIpAddress("127.0.0.1"), uint16_t(port));
        session.SetLogonValues("trader", word, true);
        return int(session.ConnectWithWait_Arkwell(ms));
    };
    EXPECT_EQ(logOn("secret", 1, kPatience), -3); // nobody listens there
    EXPECT_EQ(logOn("guess", server.Port(), kPatience), 0);
    server.silent = true;
    EXPECT_EQ(logOn("secret", server.Port(), 300), -100);
    EXPECT_FALSE(session.IsRemoteRunning());
    server.silent = false;
    EXPECT_EQ(logOn("secret", server.Port(), kPatience), 1);
}

// Sessions may keep both services.
TEST_F(RemoteService, ItsEndCostsNoAnswerOfTheLocalService) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    PermissionsMsg answer;
    answer.words = {1};
    session.ReceiveLocal(answer);
    server.Drop();
    EXPECT_TRUE(Notice(kPermissions, 0));
}

TEST(EClientRemote, AServerThatHangsUpLeavesNoErrorOfAnEarlierConnection) {
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    EClientRemote client;
    EXPECT_FALSE(client.Connect("127.0.0.1", 1));
    EXPECT_EQ(GetLastSocketError(), kSocketRefused);
    ASSERT_TRUE(client.Connect("127.0.0.1", listener.Port()));
    CStreamSocket peer;
    ASSERT_TRUE(listener.Accept(peer, kPatience));
    peer.Close();
    ASSERT_TRUE(client.GetReadEvent()->Wait(kPatience));
    uint32_t size = 0;
    EXPECT_FALSE(client.OpenReadPkt(size));
    EXPECT_EQ(EClientThread::GetSocketErrorText(), "");
}

TEST_F(RemoteService, GoesToTheServerThatTheUserChooses) {
    ScriptedArkwellServer other;
    globals.m_nArkwellMainThreadWait = 50;
    session.Hurry();
    for (const ScriptedArkwellServer* one : {&other, &server}) AddServer(one->Port());
    ASSERT_TRUE(session.Connect_Arkwell());
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    EXPECT_EQ(session.GetStatus().serverPort, server.Port());
    ServerListQuery query{};
    session.SetParam(Param::ServerList, uintptr_t(&query));
    EXPECT_EQ(query.result, 1u);
    EXPECT_EQ(query.servers.size(), 2u);
    ServerChoice choice{ParseIpAddress("127.0.0.1"), uint16_t(other.Port())};
    session.SetParam(Param::ChooseServer, uintptr_t(&choice));
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
    EXPECT_EQ(session.GetStatus().serverPort, other.Port());
}

TEST_F(RemoteService, AServerChosenBeforeThereIsAConnectionIsKept) {
    ScriptedArkwellServer other;
    globals.m_nArkwellMainThreadWait = 20;
    AddServer(server.Port());
    ServerChoice choice{ParseIpAddress("127.0.0.1"), uint16_t(other.Port())};
    session.SetParam(Param::ChooseServer, uintptr_t(&choice));
    ASSERT_TRUE(session.Connect_Arkwell());
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    EXPECT_EQ(session.GetStatus().serverPort, other.Port());
    EXPECT_FALSE(Notice(kArkwellLost, 0, 100));
}

TEST_F(RemoteService, FilesOfALostConnectionDontMakeTheFeedReady) {
    constexpr uint32_t kLongAfter = 60000;
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    DataFiles files(session);
    files.StartSynchronisation();
    server.Drop();
    ASSERT_TRUE(Notice(kArkwellLost, 0));
    files.OnTimer(uint32_t(ClockMs()) + kLongAfter);
    EXPECT_FALSE(Notice(kFilesReady, 1, 100));
}

// The session must end quickly whatever the connection does; TearDown looks at the clock.
TEST_F(RemoteService, EndsAtOnceWhileTheServerSaysNothing) {
    server.silent = true;
    Connect();
    EXPECT_TRUE(PumpFor(kPatience, [&] { return session.GetStatus().code == kLoggingOn; }));
}

TEST_F(RemoteService, EndsAtOnceWhileNobodyListens) {
    Connect(1);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return session.GetStatus().code == kConnectFailed; }));
}

TEST_F(RemoteService, EndsAtOnceWhileNoAnswerToTheConnectionComes) {
    // A listener whose backlog is full leaves further connections unanswered. One of 0 has room for a single connection.
    CAsyncSocket deaf;
    std::string address;
    int port = 0;
    ASSERT_TRUE(deaf.Create(0, CAsyncSocket::Stream, 0, "127.0.0.1") && deaf.Listen(0) && deaf.GetSockName(address, port));
    CStreamSocket waiting, unanswered;
    ASSERT_TRUE(waiting.Connect(address, port));
    ASSERT_FALSE(unanswered.Connect(address, port, 50));
    ASSERT_EQ(GetLastSocketError(), kSocketTimedOut);

    Connect(uint16_t(port));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return session.GetStatus().code == kConnecting; }));
    ShutDownAtOnce(); // while the listener is still there
}

TEST_F(RemoteService, EndsAtOnceInTheMiddleOfAFrame) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    server.Send(PermissionsMsg());
    server.SendRaw({200, 0, ZTMSG_PERMISSIONS, 1});
    EXPECT_TRUE(Notice(kPermissions, 0)); // and the half frame comes right behind
}

TEST_F(RemoteService, EndsAtOnceWhileMoreComesThanTheHostTakes) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    CThread sender; // stands still when the ring and the sockets are full
    sender.Start([&] {
        const std::vector<uint8_t> packet(60000, uint8_t(ZTMSG_ECHO));
        for (int i = 0; i < 500; ++i) server.SendBytes(packet);
        return 0;
    });
    EXPECT_TRUE(WaitIdly([&] { return session.IsRingFull(); }));
    ShutDownAtOnce();
    EXPECT_TRUE(sender.Join(kPatience));
}

TEST_F(RemoteService, EndsAtOnceWhileItsEndIsBeingTold) {
    Connect();
    ASSERT_TRUE(Notice(kArkwellLogonResult, 1));
    server.Drop();
    EXPECT_TRUE(WaitIdly([&] { return session.Host().HasQueued(); })); // now the connection's thread waits for this one
}

TEST_F(RemoteService, ASilentServerDoesNotKeepTheNextOneFromBeingTried) {
    ScriptedArkwellServer other;
    (other.Port() < server.Port() ? other : server).silent = true; // of equal ones the lower port comes first
    AddServer(std::max(server.Port(), other.Port()));
    AddServer(std::min(server.Port(), other.Port()));
    session.Hurry();
    ASSERT_TRUE(session.Connect_Arkwell());
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
    EXPECT_GT(other.connections * server.connections, 0);
}

TEST_F(RemoteService, AServerMayBeAddedByANameThatIsNotKnownYet) {
    session.SetParam(Param::AddServer, uintptr_t(("data.localhost:" + std::to_string(server.Port())).c_str()));
    session.Hurry();
    ASSERT_TRUE(session.Connect_Arkwell());
    EXPECT_TRUE(Notice(kArkwellLogonResult, 1));
}
