#include "daskel/feed/Pelmor.h"

#include "daskel/app/StatusReport.h"
#include "daskel/base/Schedule.h"
#include "daskel/db/ND.h"
#include "daskel/feed/FileInput.h"
#include "daskel/tables/DkTables.h"
#include "daskel/tests/FeedRig.h"
#include "platform/core/include/Clock.h"

#include <fcntl.h>
#include <unistd.h>

using testing::HasSubstr;

namespace {

class Receiver : public FeedRig {
protected:
    Receiver() {
        Set("InternetConnection", "0");
        Set("port", "com12");
        DeletePrivateProfileKey("ports", "COM12", "ports.ini");
    }
    ~Receiver() override {
        m_shell.reset();
        close(m_device);
    }

    void PlugIn() {
        m_device = posix_openpt(O_RDWR | O_NOCTTY | O_NONBLOCK);
        ASSERT_EQ(unlockpt(m_device), 0);
        ASSERT_TRUE(WritePrivateProfileString("ports", "COM12", ptsname(m_device), "ports.ini"));
    }
    // The lines up to that one, with blanks between them.
    std::string HearsUpTo(const std::string& line) {
        EXPECT_TRUE(WaitUntil([&] {
            char bytes[1000];
            m_heard.append(bytes, size_t(std::max<ssize_t>(0, read(m_device, bytes, sizeof bytes))));
            return m_heard.find(line + "\r\n") != std::string::npos;
        })) << m_heard;
        const size_t end = std::min(m_heard.size(), m_heard.find(line + "\r\n") + line.size() + 2);
        std::string lines = m_heard.substr(0, end);
        m_heard.erase(0, end);
        std::erase(lines, '\r');
        std::ranges::replace(lines, '\n', ' ');
        return TrimRight(lines);
    }
    void SendTrade(double price) const {
        const std::vector<uint8_t> record = MakeRecord(TradeBlock("XYZ", price), 1, uint32_t(Now()));
        ASSERT_EQ(write(m_device, record.data(), record.size()), std::ssize(record));
    }

    int m_device = -1;
    std::string m_heard;
};

} // namespace

TEST_F(Receiver, GetsItsCommandsInOrderAndBringsQuotes) {
    PlugIn();
    Start();
    EXPECT_EQ(HearsUpTo("/A"), "/#Q /#B /BS /#S /#I /#R /#X /#Z /#V /U003 \x11/#W /#G /U003 /+G,C /YTG /D /N /OCBOL /#F /#FB /#P /#H "
                               "/QGG@@@@@P@@@@@@@@ /QGG@@@@@@@@@@@@@@ /A");
    ASSERT_TRUE(WaitUntil([] { return Shell().Tasks().IsEmpty(); })); // one of them asks again for all that is subscribed
    // The second symbol comes while the receiver is still waited for.
    const auto client = Client({"XYZ", "IBM"});
    EXPECT_EQ(HearsUpTo("/^IIBM"), "/^IXYZ /QGG______________ /^IIBM");
    SendTrade(17.19);
    EXPECT_TRUE(GetsPrice(*client, 17.19));

    HearsUpTo("/QGG______________");
    Shell().Receiver().Unsubscribe("XYZ"); // still wanted
    Shell().Receiver().Unsubscribe("AAPL");
    EXPECT_EQ(HearsUpTo("/F"), "/XAAPL /W /F");
}

TEST_F(Receiver, AMissingPortIsToldAndTakenWhenItComesAndAgainWhenItWasLost) {
    Start();
    const auto client = Client({"MESSAGE_STATUS", "XYZ"});
    EXPECT_EQ(MakeStatusReport(Shell()).state, "No Receiver Unit On-line");
    EXPECT_EQ(MakeStatusReport(Shell()).notice, "The serial port COM12 is missing or in use.");
    for (int round = 0; round < 2; ++round) {
        ASSERT_TRUE(GetsStatus(*client, kFeedDown));
        PlugIn();
        ASSERT_TRUE(GetsStatus(*client, kFeedUp));
        HearsUpTo("/^IXYZ");
        EXPECT_EQ(Shell().LastNotice(), "");
        close(std::exchange(m_device, -1));
    }
}

TEST_F(Receiver, IsToldItsNewSpeedWhenTheSettingsChange) {
    PlugIn();
    Start();
    HearsUpTo("/A");
    Shell().GetOptions().baud = "19200";
    Shell().OnSettingsChanged();
    EXPECT_NE(HearsUpTo("/A").find("/+F,C /YTG"), std::string::npos);
}

TEST_F(Receiver, AFatalErrorResetsItWithoutHoldingUpTheProgram) {
    constexpr int kFatal = 0x11;
    PlugIn();
    Start();
    HearsUpTo("/A");
    EXPECT_EQ(Shell().Receiver().SetFeedStatus(kFatal), 3);
    EXPECT_FALSE(Shell().Receiver().HasOutputRoom()); // the slow commands are still to go
    EXPECT_EQ(HearsUpTo("/#Q"), "/@ @@@@@ /R /#Q");
    EXPECT_THAT(Log(), HasSubstr("The Receiver Unit has had a fatal error"));

    for (int error = 2; error < 100; ++error) ASSERT_EQ(Shell().Receiver().SetFeedStatus(kFatal), 3);
    EXPECT_EQ(Shell().Receiver().SetFeedStatus(kFatal), 0);
    EXPECT_EQ(Shell().Feed().code, FeedCode::Error);
    Shell().Receiver().ClosePort(true);
}

TEST(ReceiverSettings, TextsOfTheIniFile) {
    const struct {
        const char *port, *baud, *portName;
        int speed;
    } rows[] = {
        {"com12", "19200", "COM12", 19200}, {"COM2", "1200", "COM2", 9600}, {"ABC", "115200", "COM1", 115200}, {"file", "", "FILE", 9600}};
    for (const auto& row : rows) {
        CCommSetup setup;
        setup.ParsePort(row.port);
        setup.ParseBaud(row.baud);
        EXPECT_EQ(setup.FormatPort(), row.portName);
        EXPECT_EQ(setup.baud, row.speed);
    }
}

TEST(ReceiverSettings, SpeedCommands) {
    struct Parts {
        CCmdLine options;
        FeedState feed;
        CRecDiag diag;
        CDkTables tables;
        CND db{tables, feed, diag};
        SubscriptionHost subscriptionHost;
        CVesk subscriptions{db, subscriptionHost};
        FeedHost host;
        CPelmor receiver{host, options, feed, subscriptions, db, diag};
    };
    const struct {
        int baud, dataFeed;
        const char *band, *command;
    } rows[] = {{9600, 0, "sat", "/+E,E"},
                {19200, 0, "fmnarrow", "/+F,C"},
                {115200, 0, "SAT", "/+K,I"},
                {57600, 1, "", "S57600"},
                {2400, 1, "", "S19200"}};
    Parts parts;
    CPelmor& receiver = parts.receiver;
    for (const auto& row : rows) {
        parts.options.dataFeed = row.dataFeed;
        receiver.portSetup.baud = row.baud;
        receiver.setup.ParseFeed(row.band);
        EXPECT_EQ(receiver.GetSpeedCommand(), row.command);
    }
}

TEST(ReceiverSettings, TheDailyCutoffIsTheFirstResetAfterATime) {
    const auto at = [](int day, int hour) {
        return MakeLocal({.tm_hour = hour, .tm_mday = day, .tm_mon = 1, .tm_year = 112, .tm_isdst = -1});
    };
    SetTestClock(at(8, 22));
    EXPECT_TRUE(IsPastDailyCutoff(at(7, 22)));
    EXPECT_FALSE(IsPastDailyCutoff(at(7, 23) + 1));
    EXPECT_FALSE(IsPastDailyCutoff(1000));
    ClearTestClock();
}

using RecordedFile = FeedRig;

TEST_F(RecordedFile, AnotherKindOfFileIsNotTakenForOne) {
    ASSERT_TRUE(WriteWholeFile(m_folder + "feed.dat", "Date,Open,High,Low,Close\n2026-11-16,10,12,9,11\n"));
    Start("USEFILEFORINPUT");
    EXPECT_TRUE(WaitUntil([] { return MakeStatusReport(Shell()).notice.ends_with("feed.dat is no recording."); }));
    EXPECT_EQ(MakeStatusReport(Shell()).state, "No Input File");
    EXPECT_EQ(Shell().Feed().status, kFeedDown);
}

TEST_F(RecordedFile, IsPlayedAtThePaceOfItsTimesAndItsValuesStay) {
    constexpr uint32_t kFirst = 1331130600, kHour = 3600;
    std::string stream;
    for (const auto& record : {MakeRecord(TradeBlock("XYZ", 1), 1, kFirst), MakeRecord(TradeBlock("XYZ", 2), 2, kFirst + kHour)})
        stream.append(record.begin(), record.end());
    Start("USEFILEFORINPUT");
    EXPECT_THAT(MakeStatusReport(Shell()).notice, HasSubstr("feed.dat cannot be opened"));
    ASSERT_TRUE(WriteWholeFile(m_folder + "feed.dat", stream));
    ASSERT_TRUE(WaitUntil([] { return Shell().GetFileInput() && Shell().GetFileInput()->Parser().RecordTime(); }));

    auto client = Client({"XYZ"});
    EXPECT_TRUE(GetsPrice(*client, 1)); // stored before anybody asked
    EXPECT_FALSE(Shell().GetFileInput()->HasEnded());
    SetTestClock(Now() + kHour + 1);
    EXPECT_TRUE(GetsPrice(*client, 2));
    client->Ask("XYZ", kUnsubscribe);
    client.reset();
    ASSERT_TRUE(WaitUntil([] { return Shell().GetFileInput()->HasEnded() && !Shell().Sockets()->GetConnectionCount(); }));
    EXPECT_TRUE(GetsPrice(*Client({"XYZ"}), 2));
    ClearTestClock();
}
