#include "daskel/feed/DkSock.h"

#include "daskel/app/StatusReport.h"
#include "daskel/db/ND.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/records/QuoteRecord.h"
#include "daskel/tests/FeedRig.h"

using testing::HasSubstr;
using testing::Not;

using InternetLink = FeedRig;

TEST_F(InternetLink, LogsOnAndAsksForWhatEveryStartNeeds) {
    Start();
    const ConnectionHeader header = m_server.Accept();
    EXPECT_EQ(std::tie(header.user, header.password, header.build), std::tuple("anne", "s3cret", 445));
    ASSERT_TRUE(m_server.Hears("0 ALL_NEWSALERT"));
    std::erase_if(m_server.requests, [](const std::string& request) { return request.starts_with("0 101,59,LIST_FILE,62,"); });
    EXPECT_THAT(m_server.requests,
                testing::ElementsAre("2 101,59,VESKCOMMAND_DEFAULT,60,241118", "0 $DKCIDR_", "0 101,59,VESKCOMMAND_INFO,448,PING_SYMBOL",
                                     "0 MESSAGE_STATUS", "0 MESSAGE_DISCONNECT", "0 VESKCOMMAND_IDS",
                                     "0 101,59,VESKCOMMAND_OPU,73,anne,77,s3cret", "0 101,59,VESKCOMMAND_NPU,73,anne,77,s3cret",
                                     "0 101,59,VESKCOMMAND_TPU,73,anne,77,s3cret", "0 LIST_GAINER", "0 ALL_GAINER", "0 ALL_FILE",
                                     "0 ALL_HEADLINE", "0 ALL_NEWSSTORY", "0 LIST_NEWSALERT", "0 ALL_NEWSALERT"));
    EXPECT_THAT(Log(), Not(HasSubstr("s3cret")));
}

TEST_F(InternetLink, RubbishCostsALogLineAndTheNextRecordArrives) {
    Connect();
    const auto client = Client({"XYZ"});
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    m_server.Send(std::vector<uint8_t>(100, 'x'));
    m_server.SendBlock(TradeBlock("XYZ", 12.5));
    EXPECT_TRUE(GetsPrice(*client, 12.5));
    EXPECT_THAT(Log(), HasSubstr("INTERNET: Data out of sync"));
    EXPECT_TRUE(m_server.Hears("51 "));

    m_server.Send(MakeRecord(TradeBlock("XYZ", 13), 4, 0));
    EXPECT_TRUE(GetsPrice(*client, 13));
    EXPECT_THAT(Log(), HasSubstr("INTERNET: Missing sequence  4-1=3"));
    EXPECT_EQ(Shell().Link()->StreamCounters().recordsLost, 2u);
}

TEST_F(InternetLink, SubscriptionsComeBackAfterAnOutageOfWhichClientsAreTold) {
    Connect();
    const auto client = Client({"MESSAGE_STATUS", "XYZ"});
    ASSERT_TRUE(GetsStatus(*client, kFeedUp));
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    m_server.HangUp();
    ASSERT_TRUE(GetsStatus(*client, kFeedDown));
    EXPECT_FALSE(MakeStatusReport(Shell()).dataFlow);

    m_server.Accept();
    EXPECT_TRUE(GetsStatus(*client, kFeedUp));
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    m_server.SendBlock(TradeBlock("XYZ", 7));
    EXPECT_TRUE(GetsPrice(*client, 7));
    EXPECT_EQ(MakeStatusReport(Shell()).state, "Connected");
}

TEST_F(InternetLink, ARefusedAccountIsToldAndAHostsAccountIsTriedAtOnce) {
    Start();
    const auto client = Client({"MESSAGE_STATUS"});
    m_server.Accept({.status = kWrongUser});
    ASSERT_TRUE(GetsStatus(*client, kFeedRefused));
    ASSERT_TRUE(WaitUntil([] { return !Shell().LastNotice().empty(); }));
    EXPECT_THAT(MakeStatusReport(Shell()).notice, HasSubstr("Invalid Username or PSW."));

    client->Ask("VESKCOMMAND_SET(anne|better)");
    EXPECT_EQ(m_server.Accept().password, "better");
    EXPECT_TRUE(GetsStatus(*client, kFeedUp));
    EXPECT_TRUE(WaitUntil([] { return Shell().LastNotice().empty(); }));

    // The account that changed last holds: first the host's, although the file is read again, then the file's.
    m_server.HangUp();
    EXPECT_EQ(m_server.Accept().password, "better");
    Set("InternetPassword", "newest");
    m_server.HangUp();
    EXPECT_EQ(m_server.Accept({.status = kWrongUser}).password, "newest");

    // While another account is tried, no host may ask its user for a password again.
    ASSERT_TRUE(GetsStatus(*client, kFeedRefused));
    Set("InternetPassword", "last");
    EXPECT_TRUE(GetsStatus(*client, kFeedDown));
    EXPECT_EQ(m_server.Accept().password, "last");
    EXPECT_THAT(Log(), Not(testing::ContainsRegex("s3cret|better|newest|last")));
}

TEST_F(InternetLink, WithoutASavedPasswordItWaitsForTheFirstHost) {
    DeletePrivateProfileKey("DASKEL", "InternetPassword", "daskel.ini");
    Start();
    const auto client = Client({"MESSAGE_STATUS"});
    ASSERT_TRUE(GetsStatus(*client, kFeedRefused));
    client->Ask("101,59,VESKCOMMAND_SET(anne|ty|p,e)d||||)");
    EXPECT_EQ(m_server.Accept().password, "ty|p,e)d|"); // the first that the server hears
    EXPECT_TRUE(GetsStatus(*client, kFeedUp));
    EXPECT_EQ(Shell().LastNotice(), "");
}

TEST_F(InternetLink, APasswordThatIsKeptOffTheDiskStaysOff) {
    Connect();
    DeletePrivateProfileKey("DASKEL", "InternetPassword", "daskel.ini");
    ASSERT_TRUE(Shell().StoreAccount("bert", "typed"));
    Shell().OnSettingsChanged();
    const ConnectionHeader header = m_server.Accept();
    EXPECT_EQ(std::tie(header.user, header.password), std::tuple("bert", "typed"));
    EXPECT_EQ(GetPrivateProfileString("DASKEL", "InternetPassword", "", 0, "daskel.ini"), "");
}

TEST_F(InternetLink, TakesTheNextServerWhenTheFirstStaysAway) {
    Set("InternetServer", ScriptedDataServer().Address()); // nobody listens there any more
    Set("InternetServer3", m_server.Address());
    Set("FailoverTCPTimeout", "2");
    Set("FailoverTCPRetry", "1");
    Set("FailoverType", "1");
    Start();
    m_server.Accept();
    EXPECT_TRUE(WaitUntil([] { return Shell().GetFailoverState() == FailoverState::Away; }));
    EXPECT_EQ(Shell().ServerAddress(), m_server.Address());
}

TEST_F(InternetLink, TakesTheNextServerWhenTheFirstAcceptsAndHangsUp) {
    CStreamListener rude;
    ASSERT_TRUE(rude.Listen(0));
    std::atomic<bool> left = false;
    CThread server;
    server.Start([&] {
        const std::vector<uint8_t> welcome = ConnectionHeader{.program = "Rude", .status = kAccepted, .build = 200}.Write();
        while (!left)
            if (CStreamSocket socket; rude.Accept(socket, 50)) std::ignore = socket.SendAll(welcome.data(), int(welcome.size()));
        return 0;
    });
    Set("InternetServer", Format("127.0.0.1:%d", rude.Port()));
    Set("InternetServer2", m_server.Address());
    Set("FailoverTCPTimeout", "2");
    Set("FailoverTCPRetry", "1");
    Start();
    EXPECT_EQ(m_server.Accept().user, "anne");
    left = true;
    server.Join();
}

TEST_F(InternetLink, FollowsARedirectOnce) {
    ScriptedDataServer other;
    Connect();
    m_server.Send(ConnectionHeader{.program = '[' + other.Address() + ']', .redirect = true, .status = kAccepted}.Write());
    other.Accept();
    EXPECT_TRUE(other.Hears("0 MESSAGE_STATUS"));
    other.HangUp();
    m_server.Accept();
    EXPECT_TRUE(m_server.Hears("0 MESSAGE_STATUS"));
}

TEST_F(InternetLink, ServersThatRedirectInACircleAreCalledWithPauses) {
    Connect();
    const ConnectionHeader toItself{.program = '[' + m_server.Address() + ']', .redirect = true, .status = kAccepted};
    m_server.Send(toItself.Write());
    m_server.Accept(toItself);
    EXPECT_TRUE(WaitUntil([] { return !Shell().Link(); }));
    m_server.Accept();
    EXPECT_TRUE(m_server.Hears("0 MESSAGE_STATUS"));
}

TEST_F(InternetLink, OnlyWhatNobodyWantsIsCancelled) {
    Connect();
    const auto client = Client({"IBM", "IBM AT", "GC *F", "ALL_STOCKOPTION"});
    ASSERT_TRUE(m_server.Hears("0 ALL_STOCKOPTION"));
    EXPECT_THAT(m_server.requests, testing::IsSupersetOf({"0 IBM", "0 IBM AT", "0 GC *F", "0 LIST_GC *F", "0 LIST_STOCKOPTION"}));
    client->Ask("ALL_STOCKOPTION", kUnsubscribe);
    client->Ask("IBM AT", kUnsubscribe);
    client->Ask("GC *F", kUnsubscribe);
    ASSERT_TRUE(m_server.Hears("1 GC *F"));
    EXPECT_THAT(m_server.requests, testing::IsSupersetOf({"1 IBM AT", "1 ALL_STOCKOPTION"}));
    EXPECT_THAT(m_server.requests, Not(testing::Contains("1 IBM")));
}

TEST_F(InternetLink, TheMembersOfACancelledListAreForgotten) {
    Connect();
    const auto client = Client({"ALL_STOCK", "IBM"});
    ASSERT_TRUE(m_server.Hears("0 IBM"));
    for (const char* symbol : {"IBM", "XYZ"}) m_server.SendBlock(TradeBlock(symbol, 100.5));
    ASSERT_TRUE(WaitUntil([] { return Shell().Database().FindQuote("XYZ"); }));
    client->Ask("ALL_STOCK", kUnsubscribe);
    EXPECT_TRUE(WaitUntil([] { return !Shell().Database().FindQuote("XYZ"); }));
    EXPECT_TRUE(Shell().Database().FindQuote("IBM"));
}

TEST_F(InternetLink, ATextThatIsTooLongIsLoggedAndTheOwnNamesAreNotAsked) {
    Connect();
    const std::string longest(179, 'A');
    for (const std::string& text : {longest + 'A', std::string("$DKCONCNT"), longest}) Shell().Link()->RequestSymbol(text);
    ASSERT_TRUE(m_server.Hears("0 " + longest));
    EXPECT_EQ(m_server.requests.size(), 1u);
    EXPECT_THAT(Log(), HasSubstr("180 characters is too long"));
}

TEST_F(InternetLink, TakesOverTheServersStatusRecords) {
    Connect();
    const auto load = [](const std::string& text) { return Shell().Link()->LoadStatusRecord(Split(text, ',')); };
    EXPECT_TRUE(load("51,a,b,c,d,e,6,7"));
    EXPECT_EQ(std::tie(Shell().Link()->facts.texts[4], Shell().Link()->facts.identityNumbers[1]), std::tuple("e", 7));
    EXPECT_TRUE(load("52,1,2,3,ALL_STOCK," + std::string(51, 'x') + ",ALL_FX"));
    EXPECT_THAT(Shell().Link()->facts.lists, testing::ElementsAre("ALL_STOCK"));
    for (const std::string& text :
         {std::string("51,a,b,c,d,e,6"), "52" + std::string(30, ','), std::string("53,1,2,3,4,5,6,7"), std::string("54,1")})
        EXPECT_FALSE(load(text)) << text;
}

TEST_F(InternetLink, ItsFiguresCanBeSubscribed) {
    Connect();
    const auto client = Client({"XYZ", "IBM", "$DKSYMCNT", "$DKCONCNT"});
    const auto figure = [](const char* symbol, fields::Id id) {
        const CQuoteRecord* record = Shell().Database().FindQuote(symbol);
        return record ? record->Number(id) : std::nullopt;
    };
    EXPECT_TRUE(WaitUntil([&] { return figure("$DKSYMCNT", fields::Previous) == 2 && figure("$DKCONCNT", fields::Last) == 1; }));
    EXPECT_EQ(Shell().Database().FindQuote("$DKCONCNT")->statusBytes[0], 'D');
    EXPECT_TRUE(client->Until([](const ReceivedRecord& record) { return record.name == "$DKCONCNT" && !record.message.kind; }));
}
