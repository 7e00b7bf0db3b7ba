// The running program between the sample market and its hosts.
#include "daskel/program/tests/QuoteHost.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int64_t kNow = SampleRoad::kWednesdayAtEleven;

class Road : public testing::Test {
protected:
    void TearDown() override {
        for (const char* file : {"daskel.ini", "market.ini"}) DeleteFile(WindowsFolder() + file);
    }
    static void Set(const char* key, const std::string& value) {
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", key, value, "daskel.ini"));
    }
};

bool IsTrade(const ReceivedRecord& record) {
    const std::string status = record.Text(fields::Status);
    return status.size() > 5 && status[0] & 2 && status[5] & 8;
}

// By symbol and time: what a trade says, and how often it came.
using Trades = std::map<std::string, std::map<int32_t, std::string>>;
void Note(const ReceivedRecord& record, Trades& trades) {
    if (!IsTrade(record)) return;
    std::string& text = trades[record.name][record.Number(fields::TradeTime)];
    for (const int id : {fields::Last, fields::NetAssetValue, fields::SevenDayYield, fields::High, fields::Low, fields::Volume})
        if (record.Number(id)) text += Format("%d=%d ", id, record.Number(id));
}

TEST_F(Road, TwoHostsGetEachTradeOfEachKindOnceAsOnTheDirectRoad) {
    constexpr size_t kEnough = 3;
    const std::vector<std::string> symbols{"XYZ",      "XYZ=N",  "CXA",       "$INDU", "EUR A0-FX", "ES M2",
                                           "ES H2:M2", "IBM DR", "ES M2C120", "SAMPX", "CASXX"};
    const SampleRoad road(kNow, 200);
    QuoteHost direct(road.market.DataServer()), first, second;
    std::map<QuoteHost*, Trades> trades;
    for (QuoteHost* host : {&direct, &first, &second}) { // the direct one first, so it has all that the others have
        ASSERT_EQ(host->WaitForLogOn(), 0);
        for (const std::string& symbol : symbols) host->Subscribe(symbol);
        const auto lacks = [&](const std::string& symbol) { return trades[host][symbol].size() < kEnough; };
        while (std::ranges::any_of(symbols, lacks)) {
            const ReceivedRecord record = host->NextRecord();
            ASSERT_TRUE(record.type) << "no trades of " << *std::ranges::find_if(symbols, lacks);
            Note(record, trades[host]);
            ASSERT_LT(Now(), kNow + 5 * 3600) << "no trades of " << *std::ranges::find_if(symbols, lacks);
        }
    }
    for (QuoteHost* host : {&first, &second})
        for (const auto& [symbol, got] : trades[host]) {
            const auto& all = trades[&direct][symbol];
            while (all.rbegin()->first < got.rbegin()->first) {
                const ReceivedRecord record = direct.NextRecord();
                ASSERT_TRUE(record.type);
                Note(record, trades[&direct]);
            }
            EXPECT_EQ(got, std::map(all.lower_bound(got.begin()->first), all.upper_bound(got.rbegin()->first))) << symbol;
        }
}

TEST_F(Road, AHostThatLeavesTakesNothingFromAnother) {
    const SampleRoad road(kNow, 20);
    QuoteHost staying;
    auto leaving = std::make_unique<QuoteHost>();
    for (QuoteHost* host : {&staying, leaving.get()}) {
        ASSERT_EQ(host->WaitForLogOn(), 0);
        host->Subscribe("XYZ");
        ASSERT_EQ(host->NextRecord().name, "XYZ");
    }
    leaving.reset();
    for (const int64_t later = Now() + 60; staying.NextRecord().Number(fields::UpdateTime) < later;) ASSERT_LT(Now(), later + 600);
}

TEST_F(Road, AWrongPasswordIsToldAndTheProgramStillEndsOnRequest) {
    ASSERT_TRUE(WritePrivateProfileString("users", "user", "another", "market.ini"));
    const SampleRoad road;
    QuoteHost host;
    EXPECT_EQ(host.WaitForLogOn(), kWrongUser);
    EXPECT_EQ(tolbrin::Request(host.handle, "101,59,VESKCOMMAND_CLOSE(CLOSENOW)", tolbrin::kOnceNoImage), 0);
    tolbrin::Close(host.handle);
    EXPECT_TRUE(PumpFor(20000, [&] { return !road.daskel.IsRunning(); }));
    EXPECT_FALSE(FileExists(RunFolder() + "daskel"));
}

TEST_F(Road, AHostsAccountTakesThePlaceOfARefusedOne) {
    ASSERT_TRUE(WritePrivateProfileString("users", "user", "secret", "market.ini"));
    Set("InternetUserName", "user");
    Set("InternetPassword", "mistyped");
    const SampleRoad road;
    RecordClient watcher(road.daskel.Port());
    ASSERT_EQ(watcher.LogOn(), kAccepted);
    watcher.Ask("MESSAGE_STATUS");
    constexpr int kRefused = 96;
    ASSERT_TRUE(watcher.Until([](const ReceivedRecord& record) { return (record.message.value >> 8 & 0xFF) == kRefused; }));
    EXPECT_EQ(QuoteHost().WaitForLogOn(), 0);
}

TEST_F(Road, AHostWithAMistypedPasswordTakesNothingFromAnother) {
    ASSERT_TRUE(WritePrivateProfileString("users", "user", "secret", "market.ini"));
    ASSERT_TRUE(WritePrivateProfileString("users", "bert", "right", "market.ini"));
    Set("InternetUserName", "user");
    ASSERT_TRUE(WritePrivateProfileSecret("DASKEL", "InternetPassword", "secret", "daskel.ini"));
    const SampleRoad road(kNow, 20);
    QuoteHost host;
    ASSERT_EQ(host.WaitForLogOn(), 0);
    host.Subscribe("XYZ");
    ASSERT_EQ(host.NextRecord().name, "XYZ");

    Client mistyped(tolbrin::kQuotes, SampleRoad::kQuoteServer, false, "mistyped");
    EXPECT_EQ(mistyped.NextOf(tolbrin::kConnected).sub, kWrongUser);
    for (const int64_t later = Now() + 60; Now() < later;) {
        const Received message = host.Next();
        ASSERT_TRUE(message.kind > 0 && message.kind != tolbrin::kLost) << message.kind;
    }
    EXPECT_EQ(mistyped.NextOf(tolbrin::kConnected, 500).kind, -1) << "the signs of life tell it that all is well";
    EXPECT_EQ(QuoteHost().WaitForLogOn(), 0);

    RecordClient other(road.daskel.Port());
    ASSERT_EQ(other.LogOn(), kAccepted);
    other.Ask("VESKCOMMAND_SET(bert|right)");
    EXPECT_EQ(host.NextOf(tolbrin::kLost).kind, tolbrin::kLost) << "an account that is accepted takes over";
    EXPECT_EQ(host.WaitForLogOn(), 0);
}

TEST_F(Road, TheSecondServerIsTakenWhenTheFirstStaysAway) {
    InstallSampleSuite();
    MarketProcess market(kNow);
    Set("InternetServer", market.DataServer());
    Set("InternetServer2", kDataServerPattern);
    Set("FailoverTCPTimeout", "2");
    Set("FailoverTCPRetry", "1");
    const DaskelProcess daskel;
    QuoteHost host;
    ASSERT_EQ(host.WaitForLogOn(), 0);
    market.Kill();
    ASSERT_EQ(host.NextOf(tolbrin::kLost).kind, tolbrin::kLost);
    market.Start(); // on another port
    ASSERT_EQ(host.WaitForLogOn(), 0);
    host.Subscribe("XYZ");
    EXPECT_EQ(host.NextRecord().name, "XYZ");
}

} // namespace
