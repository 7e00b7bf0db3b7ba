// The quote feed's conversation with a data-manager program, played by the test.
#include "formats/records/FieldIds.h"
#include "formats/records/FlatBlock.h"
#include "formats/records/RecordProtocol.h"
#include "outside/marketline/Dialer.h"
#include "outside/tolbrin/tests/Client.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kFeedDown = 64, kFeedUp = 65, kRefused = 96;
constexpr int kRecords = 28, kStatus = 78;
constexpr DWORD kPatience = 20000;
constexpr char kAskedForSign[] = "2 MESSAGE_STATUS";
constexpr char kPassword[] = "s|e,c)ret";

class ViaDataManager : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_listener.Listen(0));
        Note(CurrentProcessId());
        m_client = std::make_unique<Client>(tolbrin::kQuotes, "127.0.0.1", false, kPassword);
        ASSERT_TRUE(AcceptClient(kPatience));
        Greet();
    }
    void TearDown() override { DeleteFile(RunFolder() + "daskel"); }

    void Note(uint32_t process) {
        ASSERT_TRUE(WriteWholeFile(RunFolder() + "daskel", Format("[daskel]\nprocess=%u\nport=%d\n", process, m_listener.Port())));
    }
    // Port numbers are used again, and whoever runs beside this test may still be dialling the last owner of this one.
    bool AcceptClient(DWORD patience) {
        while (m_listener.Accept(m_socket, patience)) {
            uint8_t greeting[kConnectionHeaderSize];
            ConnectionHeader header;
            const bool greets = marketline::ReceiveExactly(m_socket, greeting, kPatience) && header.Read(greeting) > 0;
            if (greets && header.password == kPassword) return true;
        }
        return false;
    }
    void Greet() {
        Send(m_greeting.Write());
        EXPECT_EQ(Heard(), "2 101,59,VESKCOMMAND_SET(user|s|e,c)ret|||)");
        EXPECT_TRUE(Heard().starts_with("2 101,59,VESKCOMMAND_DEFAULT"));
        EXPECT_EQ(Heard(), "0 MESSAGE_STATUS");
    }
    std::string Heard() { // the next request: kind and text
        std::vector<uint8_t> bytes(kRecordHeadSize);
        RecordHead head;
        if (!marketline::ReceiveExactly(m_socket, bytes, kPatience) || !ReadRecordHead(bytes, head)) return "nothing";
        bytes.resize(head.length - kRecordHeadSize);
        if (!marketline::ReceiveExactly(m_socket, bytes, kPatience)) return "a part";
        const std::string text = Format("%d %s", head.flags, std::string(bytes.begin(), bytes.end()).c_str());
        return text == kAskedForSign ? Heard() : text; // a busy machine is slow enough for that
    }
    void Send(const std::vector<uint8_t>& bytes) { ASSERT_TRUE(m_socket.SendAll(bytes.data(), int(bytes.size()))); }
    void SendMessage(const char* name, const MessageRecord& message) {
        FlatBlockWriter block;
        block.AddMessage(name, message);
        Send(MakeRecord(block.Block(), ++m_sequence, 1));
    }
    void SendState(int state) { SendMessage("MESSAGE_STATUS", {.kind = MessageRecord::FeedState, .value = state << 8}); }
    void SendQuote(const char* symbol, const char* status) {
        CLastRecType record;
        record.AddByteField(fields::Letter, 'B');
        record.AddStringField(fields::Key, symbol);
        record.AddStringField(fields::Status, status);
        Send(MakeRecord(record.ToBlock(), ++m_sequence, 1));
    }
    Received Told() { // the next message, but for "trying again"
        Received message = m_client->Next();
        return message.kind == tolbrin::kRetrying ? Told() : message;
    }
    void Connect() {
        SendState(kFeedUp);
        const Received connected = Told();
        ASSERT_EQ(connected.kind, tolbrin::kConnected);
        ASSERT_EQ(connected.sub, 0);
    }
    int Request(const char* text, int mode) { return tolbrin::Request(m_client->handle, text, mode); }

    ConnectionHeader m_greeting{.program = "Daskel:7.1", .status = kAccepted};
    CStreamListener m_listener;
    CStreamSocket m_socket;
    std::unique_ptr<Client> m_client;
    uint32_t m_sequence = 0;
};

struct ViaQuickDataManager : ViaDataManager {
    ViaQuickDataManager() { m_greeting.heartbeat = m_greeting.heartbeatFactor = 1; }
};

TEST_F(ViaDataManager, IsConnectedOnlyWhileTheProgramHasItsFeed) {
    SendState(kFeedDown);
    EXPECT_EQ(m_client->Next().kind, tolbrin::kRetrying);
    EXPECT_EQ(Request("XYZ", tolbrin::kLasting), tolbrin::kNotConnected);
    SendState(kRefused);
    SendState(kRefused);
    EXPECT_EQ(Told().sub, -100);
    Connect();
    SendState(kFeedUp);
    SendState(kFeedDown);
    EXPECT_EQ(Told().kind, tolbrin::kLost);
    EXPECT_EQ(Heard(), "3 ");
    EXPECT_EQ(Heard(), "0 MESSAGE_STATUS");

    EXPECT_EQ(Request("101,59,VESKCOMMAND_CLOSE(CLOSENOW)", tolbrin::kOnceNoImage), tolbrin::kOk);
    m_client.reset();
    EXPECT_EQ(Heard(), "2 101,59,VESKCOMMAND_CLOSE(CLOSENOW)");
}

TEST_F(ViaDataManager, AGapIsAnOutageUntilNothingOfTheOldSubscriptionsIsUnderWay) {
    Connect();
    Request("XYZ", tolbrin::kLasting);
    EXPECT_EQ(Heard(), "0 XYZ");
    SendQuote("XYZ", "C@@@@@");
    ++m_sequence;
    for (const int state : {kFeedUp, kFeedDown, kFeedUp, kFeedDown, kFeedUp}) {
        for (const char* status : {"B@@@@H", "C@@@@@", "B@@@@H"}) SendQuote("XYZ", status);
        SendState(state);
    }
    for (const int kind : {kRecords, int(tolbrin::kLost)}) EXPECT_EQ(Told().kind, kind);
    for (const char* request : {"3 ", "0 MESSAGE_STATUS"}) EXPECT_EQ(Heard(), request);
    const std::string question = Heard(), name = question.substr(question.find(',') + 1);
    EXPECT_EQ(question, "2 MESSAGE_BADSYM," + name);
    EXPECT_EQ(Request("XYZ", tolbrin::kLasting), tolbrin::kNotConnected);

    SendMessage(name.c_str(), {.kind = 3});
    EXPECT_EQ(Told().kind, tolbrin::kConnected);
    Request("XYZ", tolbrin::kLasting);
    EXPECT_EQ(Heard(), "0 XYZ");
    SendQuote("XYZ", "C@@@@@");
    EXPECT_EQ(Told().kind, kRecords);

    ++m_sequence;
    SendState(kFeedDown);
    EXPECT_EQ(Told().kind, tolbrin::kLost);
    SendMessage(name.c_str(), {.kind = 3});
    EXPECT_EQ(m_client->Next().kind, tolbrin::kRetrying);
    Connect();
}

TEST_F(ViaQuickDataManager, WhoDoesNotConfirmTheEndOfOldSubscriptionsIsDialledAnew) {
    Connect();
    ++m_sequence;
    SendState(kFeedUp);
    EXPECT_EQ(Told().kind, tolbrin::kLost);
    constexpr DWORD kPause = 50;
    bool isDialled = false;
    for (DWORD waited = 0; !isDialled && waited < kPatience; waited += kPause) {
        const std::vector<uint8_t> sign = MakeRecord({}, ++m_sequence, 1);
        std::ignore = m_socket.SendAll(sign.data(), int(sign.size()));
        isDialled = AcceptClient(kPause);
    }
    ASSERT_TRUE(isDialled);
    Greet();
    Connect();
}

TEST_F(ViaDataManager, OneValueIsASubscriptionUntilTheImage) {
    Connect();
    Request("IBM", tolbrin::kLasting);
    for (const char* symbol : {"IBM", "XYZ", "ZZX"}) Request(symbol, tolbrin::kOnce);
    for (const char* request : {"0 IBM", "0 IBM", "0 XYZ", "0 ZZX"}) EXPECT_EQ(Heard(), request);

    SendMessage("XYZ", {.kind = MessageRecord::NoData}); // not yet
    SendQuote("XYZ", "B@@@@H");
    SendQuote("IBM", "A@@@@@");
    SendMessage("ZZX", {.kind = MessageRecord::NoData, .flags = MessageRecord::kMarks | MessageRecord::kHasValue, .value = 1});
    SendQuote("XYZ", "C@@@@@");
    for (const int kind : {kRecords, kStatus, kRecords}) EXPECT_EQ(Told().kind, kind);
    EXPECT_EQ(Heard(), "1 ZZX");
    EXPECT_EQ(Heard(), "1 XYZ");
}

TEST_F(ViaDataManager, UpdatesUnderWayComeNeitherBeforeTheImageNorAfterTheCancellation) {
    const auto nextRecordHolds = [&](std::string_view text) {
        const Received told = Told();
        return told.kind == kRecords && !std::ranges::search(told.data, text).empty();
    };
    Connect();
    tolbrin::Request(m_client->handle, "XYZ", tolbrin::kLasting);
    EXPECT_EQ(Heard(), "0 XYZ");
    for (const char* status : {"B@@@@p", "C@@@@@", "B@@@@H"}) SendQuote("XYZ", status);
    EXPECT_TRUE(nextRecordHolds("C@@@@@"));
    EXPECT_TRUE(nextRecordHolds("B@@@@H"));

    tolbrin::Request(m_client->handle, "IBM", tolbrin::kOnceNoImage);
    EXPECT_EQ(Heard(), "0 IBM");
    for (const char* status : {"C@@@@@", "C@@@@@", "B@@@@H"}) SendQuote("IBM", status);
    SendQuote("XYZ", "B@@@@H");
    EXPECT_TRUE(nextRecordHolds("IBM"));
    EXPECT_TRUE(nextRecordHolds("XYZ"));
}

TEST_F(ViaDataManager, NamesOfContractsCarryNoCommands) {
    Connect();
    CStreamListener listener;
    CStreamSocket market;
    ASSERT_TRUE(listener.Listen(0));
    ASSERT_TRUE(WritePrivateProfileString("market", "address", Format("127.0.0.1:%d", listener.Port()), "tolbrin.ini"));
    EXPECT_EQ(Request("LIST_ES *F", tolbrin::kOnce), 0);
    ASSERT_TRUE(listener.Accept(market, kPatience));
    const std::string answer = "1\t101,59,VESKCOMMAND_CLOSE(CLOSENOW)\tES\n1\tES H7\tES\n1\tEND\t0\t0\t0\n";
    EXPECT_TRUE(market.SendAll(answer.data(), int(answer.size())));
    EXPECT_EQ(Heard(), "0 ES H7");
    DeletePrivateProfileKey("market", "address", "tolbrin.ini");
}

TEST_F(ViaDataManager, EveryNameOfThisComputerMeansTheNotedPort) {
    for (const char* server : {"", "localhost"}) {
        const Client other(tolbrin::kQuotes, server, false);
        CStreamSocket socket;
        EXPECT_TRUE(m_listener.Accept(socket, kPatience)) << server;
    }
}

TEST_F(ViaDataManager, TheNoteOfAProgramThatIsGoneIsNotTrusted) {
    Note(1); // somebody else's process
    m_socket.Close();
    for (int attempts = 0; attempts < 2; ++attempts) ASSERT_EQ(m_client->NextOf(tolbrin::kRetrying).kind, tolbrin::kRetrying);
    EXPECT_FALSE(AcceptClient(0));
}

} // namespace
