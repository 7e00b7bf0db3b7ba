#include "daskel/tests/DeliveryRig.h"

#include "daskel/records/Headline.h"
#include "daskel/records/QuoteRecord.h"
#include "formats/records/ShortUnits.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Text.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr int kNotAuthorizedKind = 10, kTooManySymbols = 11, kNotAuthorizedService = 14;

struct SocketServer : testing::Test, DeliveryRig {
    static std::vector<std::string> Names(RecordClient& client) {
        std::vector<std::string> names;
        for (const ReceivedRecord& record : Drain(client)) names.push_back(record.name);
        return names;
    }
    static ReceivedRecord Answer(RecordClient& client, std::string_view text, RequestKind kind = kAskOnce) {
        client.Ask(text, kind);
        const std::vector<ReceivedRecord> records = Drain(client);
        return records.empty() ? ReceivedRecord() : records.front();
    }
    // The names of a list's records, up to its end.
    static std::vector<std::string> List(RecordClient& client, std::string_view name) {
        client.Ask(name);
        std::vector<std::string> names;
        while (const auto record = client.Next()) {
            if (record->message.kind == MessageRecord::ListEnd) return names;
            if (!record->message.kind) names.push_back(record->name);
        }
        return {"no end"};
    }
    static bool IsClosed(RecordClient& client) {
        while (client.Next()) {}
        return client.IsClosed();
    }

    void AddUser(const std::string& name, int level, const std::string& services) {
        ASSERT_TRUE(users.UpdateUser(name, {.password = "secret", .serviceList = services, .level = level}, false));
    }
    static ConnectionHeader User(const std::string& name) { return {.program = "Test", .user = name, .password = "secret"}; }
    CDkSockSv& OnlyClient() { return *server.AllClients().begin()->second; }
};

} // namespace

// Logging on

TEST_F(SocketServer, AHeaderInPiecesIsAnsweredOnceAndWithoutItsPassword) {
    RecordClient client(server.Port());
    const std::vector<uint8_t> header = User("ann").Write();
    ASSERT_TRUE(client.Send(std::span(header).first(200)));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.totals.bytes == 200; }));
    EXPECT_EQ(OnlyClient().GetState(), CDkSockSv::State::New);
    ASSERT_TRUE(client.Send(std::span(header).subspan(200)));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return client.Socket().WaitReadable(0); }));

    std::array<uint8_t, 1000> bytes;
    ASSERT_EQ(client.Socket().Receive(bytes.data(), int(bytes.size())), int(kConnectionHeaderSize));
    ConnectionHeader answer;
    answer.Read(bytes);
    EXPECT_EQ(answer.status, kAccepted);
    EXPECT_THAT(answer.program, testing::StartsWith("Daskel:"));
    EXPECT_EQ(answer.heartbeat, 60);
    EXPECT_EQ(answer.password, "");
}

TEST_F(SocketServer, AnotherAddressIsNotLocalWhateverItsHeaderSays) {
    RecordClient client(server.Port());
    const int file = socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in own{AF_INET, 0, {inet_addr("127.0.0.11")}}, there{AF_INET, htons(uint16_t(server.Port())), {inet_addr("127.0.0.1")}};
    ASSERT_EQ(bind(file, reinterpret_cast<const sockaddr*>(&own), sizeof own), 0);
    ASSERT_EQ(connect(file, reinterpret_cast<const sockaddr*>(&there), sizeof there), 0);
    ASSERT_TRUE(client.Socket().Attach(file));
    EXPECT_EQ(client.LogOn({.program = "LOCALHOST", .user = "127.0.0.1", .clientAddress = "127.0.0.1"}), kWrongUser);
    EXPECT_TRUE(IsClosed(client));
}

TEST_F(SocketServer, AnotherUserOfThisComputerNeedsAnAccount) {
    if (getuid() != 0) GTEST_SKIP() << "Only root can make a stranger's socket.";
    AddUser("ann", 2, "");
    for (const auto& [header, status] : {std::pair(ConnectionHeader{.program = "Test"}, kWrongUser), {User("ann"), kAccepted}}) {
        RecordClient stranger(server.Port());
        const int file = stranger.Socket().Detach();
        ASSERT_EQ(fchown(file, 65534, gid_t(-1)), 0);
        ASSERT_TRUE(stranger.Socket().Attach(file));
        stranger.Socket().SetBlocking(false);
        EXPECT_EQ(stranger.LogOn(header), status);
    }
    EXPECT_FALSE(OnlyClient().IsLocal());
}

// A page can send any bytes, but behind a head of the browser's own. That can begin with the tag, as the request's method, and be as long
// as a connection header.
TEST_F(SocketServer, AWebPageReachesNothing) {
    const std::vector<uint8_t> header = ConnectionHeader{.program = "Page"}.Write(), request = MakeRequest(kSubscribe, "IBM", 0);
    for (const std::string method : {"POST", "KVRQSHdr0140", "KVRQSHdr0300"}) {
        for (const size_t headSize : {kShortConnectionHeaderSize, kConnectionHeaderSize, size_t(32768)}) {
            SCOPED_TRACE(method + std::to_string(headSize));
            std::string head = method + " / HTTP/1.1\r\nHost: ";
            head.resize(headSize - 4, 'a');
            head += "\r\n\r\n";
            ByteWriter page;
            page.Write(head.data(), head.size());
            page.Write(request.data(), request.size());
            page.Write(header.data(), header.size());
            page.Write(request.data(), request.size());
            RecordClient browser(server.Port());
            ASSERT_TRUE(browser.Send(page.Bytes()));
            EXPECT_TRUE(IsClosed(browser));
        }
    }
    Tick();
    EXPECT_THAT(toFeed, IsEmpty());
}

TEST_F(SocketServer, ARemoteClientNeedsItsUserAndAGoodVersion) {
    TreatAllClientsAsRemote();
    AddUser("ann", 2, "");
    options.buildRefuse = 50;
    const struct {
        ConnectionHeader header;
        int32_t status;
        bool admitted;
    } cases[] = {
        {{}, kWrongUser, false},
        {{.user = "bob", .password = "secret"}, kWrongUser, false},
        {{.user = "ann", .password = "Secret"}, kWrongUser, false},
        {{.brief = true, .user = "ann", .password = "secret"}, kAccepted, true},
        {{.program = "Daskel:6.1", .user = "ann", .password = "secret", .build = 445}, kOldBuild, false},
        {{.program = "Daskel:7.1", .user = "ann", .password = "secret", .build = 49}, kOldBuild, false},
        {{.program = "Daskel:7.1", .user = "ann", .password = "secret", .build = 76}, kOldBuild, true},
        {{.program = "Daskel:7.1", .user = "ann", .password = "secret", .build = 77}, kAccepted, true},
    };
    for (const auto& [header, status, admitted] : cases) {
        SCOPED_TRACE(header.program + header.user + std::to_string(header.build));
        ASSERT_TRUE(PumpFor(kPatience, [&] { return server.GetConnectionCount() == 0; }));
        RecordClient client(server.Port());
        EXPECT_EQ(client.LogOn(header), status);
        EXPECT_EQ(users.GetUserConnected("ann").empty(), !admitted);
    }
    EXPECT_FALSE(HasLogged("secret"));
}

TEST_F(SocketServer, EachWrongPasswordIsLoggedAndMakesTheNextLogonOfOthersWaitLonger) {
    options.terminalServer = 2;
    AddUser("ann", 2, "");
    const uint64_t begun = TickCount64();
    for (const char* password : {"a", "b", "c"})
        EXPECT_EQ(RecordClient(server.Port()).LogOn({.user = "ann", .password = password}), kWrongUser);
    options.terminalServer = 0;
    EXPECT_EQ(RecordClient(server.Port()).LogOn(), kAccepted);
    EXPECT_TRUE(server.logonPauses.Holds("127.0.0.1")) << "a local client doesn't wait";
    options.terminalServer = 2;
    EXPECT_EQ(RecordClient(server.Port()).LogOn(User("ann")), kAccepted);
    EXPECT_GE(TickCount64() - begun, 250u + 500 + 1000);

    std::string log;
    ASSERT_TRUE(ReadWholeFile(options.StartFolder() + "daskel.log", log));
    EXPECT_EQ(std::ranges::count(log, '\n'), 3);
}

TEST_F(SocketServer, AUserIsConnectedOnceAndASecondHeaderEndsTheConnection) {
    TreatAllClientsAsRemote();
    AddUser("ann", 2, "");
    AddUser("bob", 2, "");
    const auto first = Connect({}, User("ann"));
    EXPECT_EQ(RecordClient(server.Port()).LogOn(User("ann")), kAlreadyConnected);
    EXPECT_EQ(first->LogOn(User("bob")), kUndecided);
    EXPECT_TRUE(first->IsClosed());
    EXPECT_EQ(users.GetUserConnected("bob"), "");
    EXPECT_EQ(RecordClient(server.Port()).LogOn(User("ann")), kAccepted);
}

TEST_F(SocketServer, WhoNeverGreetsOrFallsSilentIsClosed) {
    const auto host = Connect();
    const auto manager = Connect({}, {.program = "Daskel:7.1", .build = 58});
    server.greetingWait = 0;
    RecordClient mute(server.Port());
    EXPECT_TRUE(IsClosed(mute));

    for (int i = 0; i < 3; ++i) server.CheckTimeouts(Now() + 100, 180);
    Drain(*manager);
    for (int i = 0; i < 3; ++i) server.CheckTimeouts(Now() + 180, 180);
    EXPECT_TRUE(IsClosed(*manager));
    Drain(*host);
}

TEST_F(SocketServer, ARefusedProgramIsClosedAndStaysOut) {
    const auto other = Connect(), sheet = Connect({}, {.program = "Sheet 4"});
    EXPECT_EQ(server.RefuseProgram("", false), 0);
    EXPECT_EQ(server.RefuseProgram("Sheet", false), 1);
    EXPECT_TRUE(IsClosed(*sheet));
    EXPECT_EQ(RecordClient(server.Port()).LogOn({.program = "Sheet 5"}), kRefusedProgram);
    EXPECT_EQ(RecordClient(server.Port()).LogOn({.program = "My Sheet"}), kAccepted);
    Drain(*other);
}

TEST(SocketServerPort, AFreePortServesWhileItsOwnIsTaken) {
    DeliveryRig rig;
    CStreamListener other;
    ASSERT_TRUE(other.Listen(0));
    CDkSocks server(rig.delivery, other.Port());
    EXPECT_EQ(server.ListenFailures(), 1);
    EXPECT_NE(server.Port(), other.Port());
    EXPECT_EQ(RecordClient(server.Port()).LogOn(), kAccepted);
    other.Close();
    EXPECT_TRUE(server.OpenListen());
    EXPECT_EQ(server.Port(), server.WantedPort());
}

TEST(SocketServerPort, OtherComputersFindItOpenOnlyWhileThereIsAUserForThem) {
    CStreamListener free;
    ASSERT_TRUE(free.Listen(0));
    const int port = free.Port();
    free.Close();
    DeliveryRig rig;
    CDkSocks server(rig.delivery, port);
    const auto isOpen = [&] {
        EXPECT_TRUE(server.OpenListen());
        CStreamSocket other;
        return other.Connect("127.0.0.2", port); // which 127.0.0.1 doesn't serve
    };
    EXPECT_FALSE(isOpen());
    ASSERT_TRUE(rig.users.AddUserLine("ann,secret"));
    EXPECT_TRUE(isOpen());
    rig.users.RemoveUser("ann");
    EXPECT_FALSE(isOpen());
}

// Subscriptions and fan-out

TEST_F(SocketServer, EachClientGetsATradeOnceAlsoUnderSeveralNames) {
    const auto listOnly = Connect({"ALL_STOCK"}), both = Connect({"IBM", "ALL_STOCK", "ALL_NYSE", "ALL_TICK"}), other = Connect({"XYZ"});
    StockTrade("IBM", 10050).Load();
    EXPECT_THAT(Names(*listOnly), ElementsAre("IBM"));
    EXPECT_THAT(Names(*both), ElementsAre("IBM"));
    EXPECT_THAT(Names(*other), IsEmpty());
}

TEST_F(SocketServer, SmallLettersAndBlanksNameTheSameSymbol) {
    const auto client = Connect({" ibm  at", "xyz"});
    EXPECT_THAT(toFeed, ElementsAre("+IBM AT", "+XYZ"));
    StockTrade("XYZ", 10050).Load();
    EXPECT_THAT(Names(*client), ElementsAre("XYZ"));
    client->Ask("xyz ", kUnsubscribe);
    EXPECT_TRUE(PumpFor(kPatience, [&] { return toFeed.back() == "-XYZ"; }));
}

TEST_F(SocketServer, ASymbolIsDroppedWhenItsLastClientGoes) {
    auto first = Connect({"IBM"});
    const auto second = Connect({"IBM", "IBM"});
    StockTrade("IBM", 10050).Load();
    first.reset();
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.GetConnectionCount() == 1; }));
    Tick();
    EXPECT_TRUE(db.FindQuote("IBM"));
    EXPECT_THAT(toFeed, testing::Each("+IBM"));

    second->Ask("", kUnsubscribeAll);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return toFeed.back() == "-IBM"; }));
    EXPECT_FALSE(db.FindQuote("IBM"));
    EXPECT_EQ(server.GetSymbolCount(), 0);
    EXPECT_EQ(vesk.CountUserSymbols(false), 0);
}

TEST_F(SocketServer, ClosingAnOptionLeavesItsStockAlone) {
    const auto client = Connect({"IBM", "IBM AT"});
    client->Ask("IBM AT", kUnsubscribe);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return std::ranges::count(toFeed, "-IBM AT"); }));
    EXPECT_THAT(toFeed, testing::Not(testing::Contains("-IBM")));
}

TEST_F(SocketServer, AClientGetsTheFormAndCodingThatItReads) {
    AddUser("ann", 2, "1|");
    AddUser("bob", 2, "1|");
    options.pkScramble = true;
    RecordClient binary(server.Port());
    ASSERT_EQ(binary.LogOn(), kAccepted);
    binary.Ask("IBM");
    Drain(binary);
    TreatAllClientsAsRemote();
    const auto runLength = Connect({"IBM"}, User("ann"));
    const auto imploded = Connect({"IBM"}, {.program = "Daskel:7.1", .user = "bob", .password = "secret", .build = 445});
    EXPECT_EQ(server.FindClient(users.GetUserConnected("ann"))->Coding(), kRunLength);
    EXPECT_EQ(server.FindClient(users.GetUserConnected("bob"))->Coding(), kImploded);

    StockTrade("IBM", 10050).Load();
    EXPECT_EQ(binary.Next()->type, kLongIssueRecord);
    for (RecordClient* client : {runLength.get(), imploded.get()}) {
        EXPECT_EQ(client->Next()->Number(fields::Last), 10050);
        EXPECT_EQ(client->Stream().Lost(), 0);
    }
}

TEST_F(SocketServer, AnOldBuildGetsNoBlockThatItCannotHold) {
    const auto older = Connect({"IBM"}, {.program = "Daskel:7.1", .build = 100}),
               newer = Connect({"IBM"}, {.program = "Daskel:7.1", .build = 150});
    delivery.DeliverMessageRecord("IBM", {MessageRecord::Text, std::string(1000, 'x')});
    EXPECT_THAT(Names(*older), IsEmpty());
    EXPECT_THAT(Names(*newer), ElementsAre("IBM"));
}

TEST_F(SocketServer, AChainFilterPassesOnlyItsStrikes) {
    const auto high = Connect({"IBM *(STRIKE>:100)"}), all = Connect({"IBM *"});
    OptionImage("IBM AS", 95).Load();
    OptionImage("IBM AT", 100).Load();
    OptionImage("XYZ AT", 100).Load();
    EXPECT_THAT(Names(*high), ElementsAre("IBM AT"));
    EXPECT_THAT(Names(*all), ElementsAre("IBM AS", "IBM AT"));

    options.midLdm = 3; // lists of chains then end here, not at the data server
    EXPECT_THAT(List(*all, "LIST_IBM *"), ElementsAre("IBM AS", "IBM AT"));
    EXPECT_THAT(List(*all, "LIST_IBM *(STRIKE<100)"), ElementsAre("IBM AS"));

    high->Ask("IBM *(STRIKE>:100)", kUnsubscribe);
    Drain(*high);
    EXPECT_FALSE(server.IsSymbolWanted("IBM *("));
    EXPECT_FALSE(vesk.Filters().Find("IBM *"));
}

TEST_F(SocketServer, AChainFilterKnowsExpiryAndContractOfOptionsOnFutures) {
    const auto byExpiry = Connect({"ES *FO(JUN2028)"}), byContract = Connect({"ES *FO(UNDER:JUN2028)"});
    for (const auto& [symbol, expiry] : {std::pair("ES H28C90", "20280317"), {"ES M28C90", "20280616"}, {"ES M28P90", "20280616"}})
        FeedRecord('I', symbol).Price(fields::Last, 250).Text(fields::Underlying, "ES").Text(fields::ExpiryText, expiry).Load();
    EXPECT_THAT(Names(*byExpiry), ElementsAre("ES M28C90", "ES M28P90"));
    EXPECT_THAT(Names(*byContract), ElementsAre("ES M28C90", "ES M28P90"));
}

TEST_F(SocketServer, ListsComeWholeAndEnd) {
    vesk.SubscribeSymbol("ALL_STOCK", 0);
    StockTrade("IBM", 1, "NYSE").Load();
    StockTrade("MSFT", 1, "NASD").Load();
    ASSERT_TRUE(WriteWholeFile(options.FileFolder() + "misc.tab", "table"));
    ASSERT_TRUE(WriteWholeFile(options.FileFolder() + "empty.tab", ""));
    ASSERT_TRUE(WriteWholeFile(options.StartFolder() + "private.tab", "table"));
    const auto client = Connect();
    EXPECT_THAT(List(*client, "LIST_STOCK"), ElementsAre("IBM", "MSFT"));
    EXPECT_THAT(List(*client, "LIST_NASD"), ElementsAre("MSFT"));
    EXPECT_THAT(List(*client, "LIST_FUTURE"), IsEmpty());

    client->Ask("101,59,LIST_FILE,63," + options.StartFolder());
    constexpr int kFileName = 3;
    EXPECT_EQ(client->Until([](const ReceivedRecord& record) { return record.Has(kFileName); })->Text(kFileName), "misc.tab");
    EXPECT_EQ(client->Next()->message.kind, MessageRecord::ListEnd);
}

TEST_F(SocketServer, ALongListWaitsForItsReaderAndSkipsNothingWhileRecordsComeAndGo) {
    vesk.SubscribeSymbol("ALL_STOCK", 0);
    std::set<std::string> expected;
    for (int i = 0; i < 6000; ++i) StockTrade(*expected.insert(Format("S%dA", 10000 + i)).first, 1).Load();
    const auto client = Connect();
    client->Ask("LIST_STOCK");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return OnlyClient().IsWaitingForSend(); }));
    for (int i = 0; i < 10; ++i) db.RemoveRecord(Format("S%dA", 10000 + i), kStock);

    while (const auto record = client->Next()) {
        if (record->message.kind == MessageRecord::ListEnd) break;
        if (!record->message.kind) { ASSERT_EQ(expected.erase(record->name), 1u) << record->name; }
    }
    EXPECT_THAT(expected, IsEmpty());
    EXPECT_EQ(client->Stream().Lost(), 0);
}

TEST_F(SocketServer, AnAnswerForSeveralAskersIsWrappedWithTheirNames) {
    constexpr int kRecipients = 130, kEnclosed = 136;
    const auto client = Connect({"IBM"});
    StockTrade("IBM", 10050).Load();
    Drain(*client);
    const ReceivedRecord wrapper = Answer(*client, "IBM{one|two}", kSubscribe);
    EXPECT_THAT(wrapper.fields.at(kRecipients).texts, ElementsAre("one", "two"));
    EXPECT_EQ(RecordsOfBlock(wrapper.fields.at(kEnclosed).bytes).at(0).Number(fields::Last), 10050);
}

// Rights

TEST_F(SocketServer, AUserGetsOnlyTheServicesOfItsEntry) {
    vesk.SubscribeSymbol("ALL_STOCK", 0);
    TreatAllClientsAsRemote();
    AddUser("ann", 3, "1|");
    const auto client = Connect({"IBM", "RY-TC", "RY-TC=*", "ALL_STOCK"}, User("ann"));
    StockTrade("IBM", 1, "NYSE").Load();
    StockTrade("RY-TC", 1, "TSX").Load();
    EXPECT_THAT(Names(*client), ElementsAre("IBM"));
    EXPECT_EQ(Answer(*client, "RY-TC").message.kind, kNotAuthorizedService);
    EXPECT_THAT(List(*client, "LIST_STOCK"), ElementsAre("IBM"));
}

TEST_F(SocketServer, AnOldDataManagerFindsTheHeadlinesItMayReadCountedInTheRecord) {
    constexpr int kStored = 9, kCountAt = 118;
    constexpr const char* kServices = "1|"; // none of news
    CHeadline headline;
    headline.SetSymbol("DJ1");
    headline.AddSymbol("IBM");
    headline.Update(db, UpdateMode::Store);
    ASSERT_EQ(GetHeadlineCount(db, "IBM"), 1);
    TreatAllClientsAsRemote();
    for (const auto& [build, count] : {std::pair(92, 0), {93, kStored}}) {
        const std::string name = "build" + std::to_string(build);
        AddUser(name, 2, kServices);
        RecordClient client(server.Port());
        client.LogOn({.program = "Daskel:7.1", .user = name, .password = "secret", .build = uint16_t(build)});
        client.Ask("IBM");
        Drain(client);
        FeedRecord trade = StockTrade("IBM", 100);
        trade.Whole(fields::HeadlineCount, kStored).Load();
        EXPECT_EQ(Drain(client).at(0).bytes.at(kCountAt), count);
        client.AskForTypedRecords();
        EXPECT_EQ(Answer(client, "IBM").Number(fields::HeadlineCount), count);
        trade.Load();
        EXPECT_EQ(Drain(client).at(0).Number(fields::HeadlineCount), count);
    }
}

TEST_F(SocketServer, TheRightsLevelHoldsForEveryKindOfRequest) {
    TreatAllClientsAsRemote();
    AddUser("ann", 1, "1|");
    const auto client = Connect({}, User("ann"));
    for (const RequestKind kind : {kSubscribe, kAskOnce, kRefresh, kFirstRecordSeen})
        for (const char* text : {"ALL_STOCK", "LIST_STOCK{one|two}", "101,59,LIST_STOCK", "VESKCOMMAND_SNAP(LIST_STOCK)"})
            EXPECT_EQ(Answer(*client, text, kind).message.kind, kNotAuthorizedKind) << text << ' ' << kind;
    EXPECT_THAT(toFeed, IsEmpty());
}

TEST_F(SocketServer, CommandsThatSteerTheProgramAreNeitherRegisteredNorPassedOn) {
    AddUser("ann", 3, "");
    const auto local = Connect();
    TreatAllClientsAsRemote();
    const auto remote = Connect({}, User("ann"));
    for (RecordClient* client : {local.get(), remote.get()}) {
        for (const char* text :
             {"101,59,VESKCOMMAND_SET(me|hidden,word)|||0)", "101,59,VESKCOMMAND_CLOSE(CLOSENOW)", "IBM{VESKCOMMAND_HIDE(X)}"})
            client->Ask(text);
        EXPECT_THAT(Names(*client), IsEmpty());
        EXPECT_EQ(HasLogged("is not authorized"), client == remote.get());
    }
    Tick();
    EXPECT_THAT(toFeed, IsEmpty());
    EXPECT_EQ(server.GetSymbolCount(), 0);
    EXPECT_FALSE(HasLogged("hidden"));
}

// Commands

TEST_F(SocketServer, CommandWordsAreAnswered) {
    constexpr int kAction = 7;
    const auto client = Connect({"ALL_STOCK", "IBM"});
    EXPECT_EQ(Answer(*client, "VESKCOMMAND_GLOBALS").message.text, "52,0,1,2,ALL_STOCK,,");
    EXPECT_THAT(Split(Answer(*client, "VESKCOMMAND_IDS").message.text, ',', false),
                ElementsAre("51", testing::StartsWith("11111111 1"), testing::_, "Unknown", "2", "3"));
    EXPECT_EQ(Answer(*client, "VESKCOMMAND_AMCLOSE").Number(kAction), 8);
    EXPECT_EQ(Answer(*client, "101,59,VESKCOMMAND_INFO,448,PING_SYMBOL").Text(fields::PingSymbol), "$PING");
    EXPECT_EQ(Answer(*client, "VESKCOMMAND_NONSENSE").name, "");

    const ReceivedRecord services = Answer(*client, "VESKCOMMAND_OP");
    EXPECT_EQ(services.name, "VESKCOMMAND_OP");
    EXPECT_FALSE(services.Has(fields::OtherProfile)) << "no data server has granted any";

    vesk.SubscribeSymbol("IBM *", 0);
    OptionImage("IBM AT", 100).Load();
    OptionImage("IBM NT", 100).Load();
    constexpr int kMonths = 117;
    EXPECT_EQ(Answer(*client, "VESKCOMMAND_INFO(IBM *)").name, "") << "the data server answers that";
    options.midLdm = 3;
    EXPECT_THAT(Answer(*client, "101,59,VESKCOMMAND_INFO,7,9,13,IBM *").fields[kMonths].texts, ElementsAre("JAN", "FEB"));
}

TEST_F(SocketServer, AUsersProfileNeedsThePasswordAndNeverShowsIt) {
    TreatAllClientsAsRemote();
    AddUser("ann", 2, "1|");
    const auto client = Connect({}, User("ann"));
    const std::pair<const char*, int> cases[] = {{"ann,77,secret", 0}, {"ann,77,secrets", -10}, {"bob,77,secret", -9}};
    for (const auto& [account, status] : cases) {
        const ReceivedRecord answer = Answer(*client, std::string("101,59,VESKCOMMAND_TPU,73,") + account, kSubscribe);
        EXPECT_EQ(answer.name, "VESKCOMMAND_TPU");
        EXPECT_EQ(answer.fields.at(fields::ProfileCode).number, status);
        EXPECT_THAT(std::string(answer.bytes.begin(), answer.bytes.end()), testing::Not(testing::HasSubstr("secret")));
        EXPECT_EQ(server.logonPauses.Holds("127.0.0.1"), status != 0) << "whoever guesses waits";
        ASSERT_TRUE(PumpFor(kPatience, [&] { return !server.logonPauses.Holds("127.0.0.1"); }));
    }
    EXPECT_THAT(toFeed, IsEmpty());
}

// One client against the others

TEST_F(SocketServer, AClientThatStopsReadingSeesAGapAndTheOthersLoseNothing) {
    const auto stalled = Connect({"IBM"}), reader = Connect({"IBM"});
    constexpr int kTrades = 10000;
    for (int price = 1; price <= kTrades; ++price) {
        StockTrade("IBM", price).Load();
        ASSERT_EQ(reader->Next()->Number(fields::Last), price);
    }
    EXPECT_EQ(reader->Stream().Lost(), 0);
    const CDkSockSv& connection = OnlyClient();
    EXPECT_GT(connection.counters.droppedBlocks, 0);
    EXPECT_LT(connection.counters.mostBuffered, options.socketMaxBuffer * 2);

    EXPECT_TRUE(stalled->Until([](const ReceivedRecord& record) { return record.Number(fields::Last) == kTrades; }));
    EXPECT_EQ(stalled->Stream().Lost(), connection.counters.droppedBlocks);
}

TEST_F(SocketServer, AGapIsToldBeforeTheNextShortRecord) {
    const auto client = Connect({"ES Z6:H7"}, {.program = "Test", .capability = 20});
    client->Ask("101,59,VESKCOMMAND_DEFAULT,60,111126", kAskOnce);
    Drain(*client);
    client->Ask("MESSAGE_STATUS", kAskOnce); // the number with which counting begins
    ASSERT_TRUE(PumpFor(kPatience, [&] { return client->Socket().WaitReadable(0); }));
    const int64_t& dropped = OnlyClient().counters.droppedBlocks;
    int trades = 0;
    const auto isDropped = [&] {
        const int64_t before = dropped;
        FeedRecord('Y', "ES Z6:H7", FeedRecord::kTrade).Price(fields::Last, ++trades).Load();
        return dropped > before;
    };
    while (!isDropped()) {}

    RecordStream stream;
    std::array<uint8_t, 1000> bytes;
    const auto read = [&] {
        const int count = client->Socket().Receive(bytes.data(), int(bytes.size()));
        stream.Append(std::span(bytes).first(size_t(std::max(count, 0))));
    };
    do read();
    while (isDropped());
    int64_t beforeGap = 0;
    while (!stream.Lost()) {
        const auto block = stream.Next();
        if (!block.empty())
            beforeGap += IsShortUnit(block[0]);
        else if (PumpFor(kPatience, [&] { return client->Socket().WaitReadable(0); }))
            read();
        else
            break;
    }
    EXPECT_EQ(beforeGap, trades - dropped - 1);
}

TEST_F(SocketServer, AClientWithThousandsOfSymbolsLosesNothingWhileItIsBusyForAMoment) {
    constexpr int kSymbols = 5000, kRounds = 4;
    std::vector<std::string> symbols;
    for (int i = 0; i < kSymbols; ++i) symbols.push_back(Format("S%dA=*", i)); // these get no answer
    symbols.emplace_back("IBM");
    const auto sheet = Connect(symbols);
    for (int price = 1; price <= kSymbols * kRounds; ++price) StockTrade("IBM", price).Load();

    // Nor does the rest suffer from what still waits when most symbols go.
    sheet->Ask("", kUnsubscribeAll);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return OnlyClient().SymbolCount() == 0; }));
    sheet->Ask("XYZ");
    ASSERT_TRUE(PumpFor(kPatience, [&] { return OnlyClient().SymbolCount() == 1; }));
    StockTrade("XYZ", 1).Load();
    EXPECT_EQ(OnlyClient().counters.droppedBlocks, 0);
    EXPECT_TRUE(sheet->Until([](const ReceivedRecord& record) { return record.name == "XYZ"; }));
    EXPECT_EQ(sheet->Stream().Lost(), 0);
}

TEST_F(SocketServer, SubscriptionsGoToTheFeedBeforeCancellationsAndEachCancellationOnce) {
    feedListens = false;
    for (int i = 0; i < 200; ++i) vesk.RequestStory(Format("S%dA", i));
    vesk.RequestStory("IBM"); // given up before the feed hears of it
    for (int i = 0; i < 1000; ++i) vesk.Release("IBM");
    Tick();
    vesk.RequestStory("XYZ");
    feedListens = true;
    for (int i = 0; i < 3; ++i) Tick();
    ASSERT_EQ(toFeed.size(), 202u);
    EXPECT_THAT(std::span(toFeed).last(2), ElementsAre("+XYZ", "-IBM"));
}

TEST_F(SocketServer, ACrowdThatNeverGreetsLosesItsOldestAtOnce) {
    server.greetingWait = kPatience * 10;
    const auto greeted = Connect();
    std::vector<std::unique_ptr<RecordClient>> crowd;
    for (int i = 0; i < 300; ++i) {
        crowd.push_back(std::make_unique<RecordClient>(server.Port()));
        if (i % 50 == 0) Connect(); // so that the listener's queue never overflows
    }
    EXPECT_TRUE(IsClosed(*crowd.front()));
    EXPECT_EQ(crowd.back()->LogOn({.program = "Late"}), kAccepted);
    Drain(*greeted);
}

TEST_F(SocketServer, AClientThatAsksWithoutReadingIsHeldBackAndGetsEveryAnswer) {
    const auto greedy = Connect({"IBM"}), other = Connect();
    StockTrade("IBM", 1).Load();
    constexpr int kRequests = 10000;
    ByteWriter requests;
    const std::vector<uint8_t> request = MakeRequest(kAskOnce, "IBM", 0);
    for (int i = 0; i < kRequests; ++i) requests.Write(request.data(), request.size());
    ASSERT_TRUE(greedy->Send(requests.Bytes()));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return OnlyClient().RequestCount() > 0; }));
    Drain(*other);
    EXPECT_LT(OnlyClient().RequestCount(), 100u);

    for (int i = 0; i <= kRequests; ++i) ASSERT_TRUE(greedy->Next());
    EXPECT_EQ(greedy->Stream().Lost(), 0);
}

TEST_F(SocketServer, AClientCannotFloodTheFeedsQueueNorHoldEverySymbol) {
    const auto greedy = Connect(), other = Connect();
    const auto subscribe = [&](int from, int to) {
        ByteWriter requests;
        for (int i = from; i < to; ++i) {
            const std::vector<uint8_t> request = MakeRequest(kSubscribe, Format("S%dA=*", i), 0); // these get no answer
            requests.Write(request.data(), request.size());
        }
        ASSERT_TRUE(greedy->Send(requests.Bytes()));
    };
    feedListens = false;
    subscribe(0, 2500);
    ASSERT_TRUE(PumpFor(kPatience, [&] { return server.IsSymbolWanted(kRequestClients); }));
    EXPECT_EQ(Answer(*other, "IBM", kSubscribe).name, "IBM");
    EXPECT_LT(vesk.FeedRequestCount(), 800u);

    feedListens = true;
    subscribe(2500, 50001);
    const auto refusal = greedy->Next();
    EXPECT_EQ(refusal->message.kind, kTooManySymbols);
    EXPECT_EQ(refusal->name, "S50000A=*");
}

TEST_F(SocketServer, RubbishCostsItsSenderOnly) {
    const auto noisy = Connect(), other = Connect({"IBM"});
    EXPECT_EQ(Answer(*noisy, std::string(kLongestRequest, 'A')).message.kind, MessageRecord::NoData);
    EXPECT_EQ(Answer(*noisy, "IBM\r/X", kSubscribe).message.text, "Invalid Symbol.");
    noisy->Ask(std::string(kLongestRequest + 1, 'A'));
    ASSERT_TRUE(PumpFor(kPatience, [&] { return HasLogged("ParseVeskRecord Error"); }));
    Drain(*noisy);

    ASSERT_TRUE(noisy->Send(std::vector<uint8_t>(40000, 0xEE)));
    EXPECT_TRUE(IsClosed(*noisy));
    StockTrade("IBM", 1).Load();
    EXPECT_THAT(Names(*other), ElementsAre("IBM"));
    EXPECT_THAT(toFeed, ElementsAre("+IBM"));
}
