// The running program with each of its inputs, fed by the sample market.
#include "formats/records/FieldIds.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/DaskelProcess.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/RecordClient.h"

#include <gmock/gmock.h>

namespace {

constexpr int64_t kInSession = 1331134200; // a Wednesday, 10:30 in New York
constexpr int kSpeed = 20;

class Inputs : public testing::Test {
protected:
    Inputs() { DeleteFile(WindowsFolder() + "daskel.ini"); }

    static void Set(const char* key, const std::string& value) {
        ASSERT_TRUE(WritePrivateProfileString("DASKEL", key, value, "daskel.ini"));
    }
    static std::unique_ptr<RecordClient> Client(int port, std::initializer_list<const char*> names) {
        auto client = std::make_unique<RecordClient>(port);
        EXPECT_EQ(client->LogOn(), kAccepted);
        client->AskForTypedRecords();
        for (const char* name : names) client->Ask(name);
        return client;
    }
    // Three trades of XYZ, each with more volume than the one before.
    static void ExpectMovingQuote(RecordClient& client) {
        double volume = 0;
        for (int trades = 0; trades < 3; ++trades) {
            const auto trade = client.Until([](const ReceivedRecord& record) {
                return record.name == "XYZ" && record.Has(fields::Last) && record.Text(fields::Status).ends_with('H');
            });
            ASSERT_TRUE(trade);
            const double now = trade->Price(fields::Volume);
            EXPECT_GT(now, volume);
            volume = now;
        }
    }
    static std::string Read(const std::string& name) {
        std::string text;
        return ReadWholeFile(DaskelProcess::Folder() + name, text) ? text : "";
    }
};

} // namespace

TEST_F(Inputs, Broadcast) {
    const MarketProcess market(kInSession, kSpeed, "--broadcast");
    Set("DirectedBroadcast", "1");
    const DaskelProcess daskel;
    const auto client = Client(daskel.Port(), {"XYZ", "$DMUDPKBPS"});
    ExpectMovingQuote(*client);
    EXPECT_TRUE(client->Until([&](const ReceivedRecord& record) {
        if (record.name != "$DMUDPKBPS") return false;
        if (record.type != kTypedRecord && !record.message.kind) client->Ask(record.name, kAskOnce); // updates of indices are binary
        return record.Price(fields::Last) > 0;
    }));
}

TEST_F(Inputs, QuotesComeWhenTheServerHasNoBroadcastToOffer) {
    const MarketProcess market(kInSession, kSpeed);
    Set("DirectedBroadcast", "1");
    const DaskelProcess daskel;
    ExpectMovingQuote(*Client(daskel.Port(), {"XYZ"}));
}

TEST_F(Inputs, Receiver) {
    const MarketProcess market(kInSession, kSpeed, "--receiver");
    Set("InternetConnection", "0");
    DaskelProcess daskel;
    ExpectMovingQuote(*Client(daskel.Port(), {"IBM", "XYZ"}));
    EXPECT_TRUE(daskel.Close());
}

TEST_F(Inputs, RecordedFile) {
    const MarketProcess market(kInSession, kSpeed); // only for its clock
    CProcess recorder;
    ASSERT_TRUE(CreateFolders(DaskelProcess::Folder()));
    ASSERT_TRUE(recorder.Start({.commandLine = "market --record \"" + DaskelProcess::Folder() + "\" 900 XYZ IBM"}));
    ASSERT_TRUE(recorder.Wait(RecordClient::kPatience));
    ASSERT_EQ(recorder.ExitCode(), 0);
    const DaskelProcess daskel("USEFILEFORINPUT");
    const auto client = Client(daskel.Port(), {"XYZ"});
    ExpectMovingQuote(*client);
    client->Ask("101,59,VESKCOMMAND_OPT,7,9,13,IBM", kAskOnce);
    EXPECT_TRUE(client->Until([](const ReceivedRecord& record) { return record.Has(fields::OptionRoots); }));
}

TEST_F(Inputs, AnotherDataManager) {
    const MarketProcess market(kInSession, kSpeed);
    const DaskelProcess first;
    const std::string home = TempFolder() + "second/";
    ASSERT_TRUE(CreateFolders(home + "windows"));
    ASSERT_TRUE(WriteWholeFile(home + "windows/daskel.ini", Format("[DASKEL]\nInternetServer=127.0.0.1:%d\n", first.Port())));
    CProcess second;
    ASSERT_TRUE(
        second.Start({.commandLine = Format("/usr/bin/setpriv --pdeathsig KILL /usr/bin/env RAVOLT_HOME=%s \"%sdaskel\" NONEWSSERVER", home,
                                            InstallFolder())}));
    const auto port = [&] { return GetPrivateProfileInt("daskel", "port", 0, home + "run/daskel"); };
    ASSERT_TRUE(PumpFor(RecordClient::kPatience, port));

    const auto client = Client(port(), {"VESKCOMMAND_OP", "XYZ"});
    // Without a list of services the charting program would not get ready.
    EXPECT_TRUE(client->Until([](const ReceivedRecord& record) { return record.Has(fields::OtherProfile); }));
    ExpectMovingQuote(*client);
    second.Terminate();
    second.Wait(RecordClient::kPatience);
}

TEST_F(Inputs, EachHeadlineComesOnceWithItsStoryAndRaisesTheStocksCount) {
    const MarketProcess market(kInSession, 200);
    const DaskelProcess daskel;
    const auto stock = Client(daskel.Port(), {"XYZ"});
    const auto news = Client(daskel.Port(), {"ALL_HEADLINE"});
    std::set<std::string> keys;
    std::optional<ReceivedRecord> headline;
    const auto takeHeadline = [&](const ReceivedRecord& record) {
        if (record.type != kHeadlineRecord) return false;
        EXPECT_TRUE(keys.insert(record.name).second) << record.name;
        headline = record;
        return keys.size() >= 5;
    };
    ASSERT_TRUE(news->Until(takeHeadline));

    int first = -1;
    EXPECT_TRUE(stock->Until(
        [&](const ReceivedRecord& record) {
            if (!record.Has(fields::HeadlineCount)) return false;
            if (first < 0) first = record.Number(fields::HeadlineCount);
            return record.Number(fields::HeadlineCount) > first;
        },
        3 * RecordClient::kPatience));

    const uint8_t* numbers = &headline->bytes.back() + 1 - 58;
    news->Ask(Format("101,59,VESKCOMMAND_STORY(7),98,%u,99,%u,141,7", Get32le(numbers + 12), Get32le(numbers + 16)));
    const auto story = news->Until([&](const ReceivedRecord& record) {
        takeHeadline(record);
        return record.Has(fields::Story);
    });
    ASSERT_TRUE(story);
    EXPECT_THAT(ByteReader(std::span(story->fields.at(fields::Story).bytes).subspan(12)).TextZ(), testing::StartsWith("http://127.0.0.1"));
}

TEST_F(Inputs, ADeletedTableIsBackAfterTheNextStart) {
    const MarketProcess market;
    DaskelProcess daskel;
    const std::string table = Read("PelText/misc.tab");
    ASSERT_TRUE(daskel.Close());
    ASSERT_EQ(DeleteFile(DaskelProcess::Folder() + "PelText/misc.tab"), kFileOk);
    daskel.Start();
    EXPECT_TRUE(PumpFor(RecordClient::kPatience, [&] { return Read("PelText/misc.tab") == table; }));
    EXPECT_NE(table, "");
}

TEST_F(Inputs, ASecondStartEndsAtOnceAndClosingTheWindowLeavesNothing) {
    const MarketProcess market;
    const DaskelProcess daskel("HIDE");
    CProcess second;
    ASSERT_TRUE(second.Start({.commandLine = "daskel"}));
    ASSERT_TRUE(second.Wait(RecordClient::kPatience));
    EXPECT_EQ(second.ExitCode(), 0);
    ASSERT_NE(daskel.Port(), 0);

    ASSERT_TRUE(PostMessage(FindWindow("AfxFrameOrView42", "Data Manager"), WM_CLOSE));
    EXPECT_TRUE(PumpFor(RecordClient::kPatience, [&] { return !daskel.IsRunning(); }));
    EXPECT_FALSE(FileExists(RunFolder() + "daskel"));
}
