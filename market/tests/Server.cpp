#include "formats/records/FieldIds.h"
#include "market/rules/History.h"
#include "market/server/MarketServer.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "tests/support/RecordClient.h"
#include "tests/support/Shell.h"
#include "tests/support/SourcePath.h"

#include <atomic>
#include <gtest/gtest.h>
#include <map>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int64_t kNow = 1331140000; // 7 March 2012, noon in New York

// A market that runs in this process, on free ports.
class ServerTest : public testing::Test {
protected:
    void Start(BlockCoding coding = BlockCoding::Mixed, double speed = 1) {
        SetTestClock(kNow, speed);
        m_market = std::make_unique<Market>(1);
        m_market->coding = coding;
        m_server = std::make_unique<MarketServer>(*m_market);
        ASSERT_EQ(m_server->Start(0), "");
        m_thread.Start([this] {
            m_server->Run([this] { return m_stop.load(); });
            return 0;
        });
    }
    void TearDown() override {
        m_stop = true;
        m_thread.Join();
        m_server.reset();
        ClearTestClock();
    }

    std::unique_ptr<Market> m_market;
    std::unique_ptr<MarketServer> m_server;
    CThread m_thread;
    std::atomic<bool> m_stop = false;
};

class Client {
public:
    explicit Client(int port) { EXPECT_TRUE(m_socket.Connect("127.0.0.1", port)); }
    void Send(std::string_view text) { EXPECT_TRUE(m_socket.SendAll(text.data(), int(text.size()))); }
    void Send(const std::vector<uint8_t>& bytes) { EXPECT_TRUE(m_socket.SendAll(bytes.data(), int(bytes.size()))); }

    // What comes until `end` stands in it, the server closes or 10 seconds have passed.
    std::string Read(std::string_view end) {
        std::string text;
        char buffer[65536];
        while (text.find(end) == std::string::npos && m_socket.WaitReadable(10000)) {
            const int got = m_socket.Receive(buffer, sizeof buffer);
            if (got <= 0) break;
            text.append(buffer, size_t(got));
        }
        return text;
    }
    CStreamSocket m_socket;
};

} // namespace

TEST_F(ServerTest, KeepsTheNewestReportsThatCameWhole) {
    Start();
    const auto put = [](int port, const std::string& path, const std::string& length, const std::string& body) {
        Client client(port);
        client.Send("PUT http://*.localhost" + path + " HTTP/1.1\r\ncontent-length: " + length + "\r\n\r\n" + body);
        client.m_socket.Shutdown(1);
        return client.Read("\r\n\r\n").substr(0, 12);
    };
    const std::string folder = SuiteFolder() + "reports/";
    EXPECT_EQ(put(m_market->linePort, "/elsewhere", "1", "x"), "HTTP/1.1 404");
    EXPECT_EQ(put(m_market->linePort, "/2.0/upload", "268435457", ""), "HTTP/1.1 413");
    EXPECT_EQ(put(m_market->linePort, "/2.0/upload", "-1", ""), "HTTP/1.1 411");
    EXPECT_NE(put(m_market->linePort, "/2.0/upload", "9", "half"), "HTTP/1.1 200");
    EXPECT_TRUE(FindFiles(folder + "*").empty());

    for (int i = 10; i < 62; ++i) EXPECT_EQ(put(m_market->linePort, "/x/2.0/upload", "2", std::to_string(i)), "HTTP/1.1 200");
    EXPECT_EQ(put(m_market->dataPort, "/crashdb/1.0/xs", "4", "last"), "HTTP/1.1 200");
    const std::vector<FoundFile> kept = FindFiles(folder + "*");
    ASSERT_EQ(kept.size(), 50u);
    std::string oldest, newest;
    ASSERT_TRUE(ReadWholeFile(kept.front().path, oldest) && ReadWholeFile(kept.back().path, newest));
    EXPECT_EQ(oldest + " " + newest, "13 last");

    CFile large;
    ASSERT_TRUE(large.Open(kept.back().path, CFile::modeWrite) && large.SetLength((256 << 20) - 6));
    large.Close();
    for (int i = 0; i < 3; ++i) EXPECT_EQ(put(m_market->linePort, "/2.0/upload", "2", "ab"), "HTTP/1.1 200");
    EXPECT_EQ(FindFiles(folder + "*").size(), 4u);
    EXPECT_EQ(put(m_market->linePort, "/2.0/upload", "1", "c"), "HTTP/1.1 200");
    EXPECT_EQ(FindFiles(folder + "*").size(), 4u) << "one more byte than the folder may hold";
}

TEST_F(ServerTest, TakesNoReportFromAWebPage) {
    Start();
    Client browser(m_market->linePort); // it writes its own lines first, and then what the page posts
    browser.Send("POST / HTTP/1.1\r\n\r\n");
    EXPECT_EQ(browser.Read("\n"), "POST / HTTP/1.1\tEND\t-1\t0\t0\n");
    browser.Send("PUT /2.0/upload HTTP/1.1\r\ncontent-length: 1\r\n\r\nx\n");
    EXPECT_EQ(browser.Read("x\t").substr(0, 9), "PUT /2.0/");
    for (const int port : {m_market->linePort, m_market->dataPort}) { // one that doesn't ask first whether the page may
        Client hasty(port);
        hasty.Send("PUT /2.0/upload HTTP/1.1\r\norigin: http://pages.example\r\ncontent-length: 1\r\n\r\nx");
        EXPECT_EQ(hasty.Read("\r\n\r\n").substr(0, 12), "HTTP/1.1 403");
    }
    EXPECT_TRUE(FindFiles(SuiteFolder() + "reports/*").empty());
}

TEST_F(ServerTest, ServesNoOtherUser) {
    if (getuid() != 0) GTEST_SKIP() << "Only root can make a stranger's socket.";
    Start();
    const sockaddr_in there{AF_INET, htons(uint16_t(m_market->linePort)), {htonl(INADDR_LOOPBACK)}, {}};
    const int file = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(fchown(file, 65534, gid_t(-1)), 0);
    ASSERT_EQ(connect(file, reinterpret_cast<const sockaddr*>(&there), sizeof there), 0);
    char answer;
    EXPECT_LE(recv(file, &answer, 1, 0), 0); // it is closed without a question
    close(file);
}

TEST_F(ServerTest, AnswersLinesAndSurvivesNonsense) {
    Start();
    const int port = m_market->linePort;
    EXPECT_EQ(GetPrivateProfileInt("market", "line", 0, RunFolder() + "market"), port);
    Client client(port);
    client.Send("7\tBARS\tXYZ\t5\t1331134200\t1331134499\n8\tDAYS\tZZX\t0\t5\t0\r\n");
    EXPECT_EQ(client.Read("8\tEND"), "7\t1331134200\t4392\t4394\t4381\t4382\t48200\t47\n7\tEND\t0\t0\t0\n8\tEND\t-12\t0\t0\n");
    client.Send("6\tBARS\tXYZ\t5\t1331134200\tnow\n"); // no bars would look like a time without trades
    EXPECT_EQ(client.Read("6\tEND"), "6\tEND\t-1\t0\t0\n");

    // A peer that asks for much and reads nothing holds up nobody but itself.
    Client deaf(port);
    for (int i = 0; i < 200; ++i) deaf.Send("1\tTICKS\tXYZ\t0\t9999999999\t\n");

    // clang-format off
    const char* const nonsense[] = {"\n", "\t\t\t\n", "x\n", "x\tBARS\n", "x\tBARS\tXYZ\t0\t0\t0\n", "x\tBARS\tXYZ\t-5\ta\tb\tKEY=99999999999999999999\n",
                                    "x\tTICKS\tXYZ\t-9223372036854775808\t9223372036854775807\tMAX=0 NTICS=-1 =\n", "x\tDAYS\tXYZ\t7\t0\t0\n",
                                    "x\tDAYS\tXYZ\t0\t20129999\t20129999\n", "x\tDAYS\tXYZ\t2\t999999\t99999999\n", "x\tBOOK\t\t\n", "x\tSTORY\t-\n", "x\tSTORY\t99999999-9\n",
                                    "x\tNEWS\tlist\t,\t,\t,\t,\t-1\n", "x\tCHAIN\tO\t\n", "x\tCHAIN\tFO\tES \n", "x\tCONVERT\t%;;;\n", "x\tINFO\t\xff\xfe\n"};
    // clang-format on
    for (const char* line : nonsense) client.Send(line);
    client.Send("9\tCONVERT\tES 1!\n");
    EXPECT_TRUE(client.Read("9\tEND").ends_with("9\tES H2\n9\tEND\t0\t0\t0\n"));
    Client endless(port);
    endless.Send(std::string(10000, 'x'));
    EXPECT_EQ(endless.Read("\n"), "?\tEND\t-1\t0\t0\n");
}

TEST_F(ServerTest, ListsNewsByAgeItsCategoriesAndItsSymbols) {
    Start(BlockCoding::Mixed, 0.001);
    Client client(m_market->linePort);
    const auto rows = [&](const std::string& request) {
        client.Send("r\t" + request + "\n");
        auto lines = Split(client.Read("r\tEND\t0\t0\t0\n"), '\n', false);
        lines.pop_back();
        return lines;
    };
    EXPECT_EQ(rows("NEWS\tlist\t\t\t\t\t9999\t3600").size(), 40u);
    EXPECT_EQ(rows("NEWS\tlist\t\t\t\t\t9999\t86400").size(), 260u);
    EXPECT_EQ(rows("NEWS\tlist\t\t\t\t\t9999\t0").size(), 0u);
    EXPECT_EQ(rows("NEWS\tlist\t\t\t\t\t9999\t9223372036854775807").size(), 9999u);
    EXPECT_EQ(rows("SYMBOLS").size(), Listings::Known().size());

    const std::string table = FileText(SourcePath("market/tables/NewsCategories.tab"));
    const auto categories = rows("NEWS\tcategories");
    EXPECT_EQ(categories.size(), 5u);
    for (const std::string& row : categories) {
        const auto fields = Split(row, '\t'), path = Split(fields.at(2), '|');
        const size_t place = table.find(Format("<subcategory title=\"%s\" code=\"%s\">", path.at(1), fields[1]));
        ASSERT_NE(place, table.npos) << row;
        EXPECT_EQ(table.rfind("<category ", place), table.find(Format("<category title=\"%s\">", path[0]))) << row;
    }
}

TEST_F(ServerTest, SendsBooksAndNewsUntilStopped) {
    Start(BlockCoding::Mixed, 60);
    Client client(m_market->linePort);
    client.Send("b\tBOOK\tnyse\tXYZ\nn\tNEWS\tlive\n");
    std::string all;
    while (all.find("\nn\t") == std::string::npos || all.find("b\tchange") == std::string::npos) {
        const std::string more = client.Read("\n");
        ASSERT_FALSE(more.empty());
        all += more;
    }
    EXPECT_TRUE(all.starts_with("b\tfull\t"));
    client.Send("b\tSTOP\nn\tSTOP\n");
    const std::string rest = client.Read("n\tEND");
    EXPECT_NE(rest.find("b\tEND\t0"), std::string::npos);

    client.Send("s\tNEWS\tlist\tIBM\t\t\t\t1\n");
    const std::string key = Split(client.Read("END"), '\t')[1];
    client.Send("s\tSTORY\t" + key + "\n");
    const std::string address = Split(Split(client.Read("END"), '\n')[0], '\t')[1];
    Client browser(m_market->linePort);
    browser.Send("GET " + address.substr(address.find("/story")) + " HTTP/1.1\r\nHost: x\r\n\r\n");
    const std::string page = browser.Read("</html>");
    EXPECT_TRUE(page.starts_with("HTTP/1.0 200"));
    EXPECT_NE(page.find("<h1>IBM "), std::string::npos);
    Client other(m_market->dataPort);
    other.Send("GET /echo?<b> HTTP/1.1\r\nX-Test: 1\r\n\r\n");
    EXPECT_NE(other.Read("</html>").find("GET /echo?&lt;b&gt; HTTP/1.1\r\nX-Test: 1"), std::string::npos);
}

class DataServerTest : public ServerTest, public testing::WithParamInterface<BlockCoding> {};

// An image and what follows it must add up to what history tells of the same time.
TEST_P(DataServerTest, ImagesAndUpdatesAddUp) {
    Start(GetParam(), 300);
    RecordClient client(m_market->dataPort);
    ASSERT_EQ(client.LogOn(), kAccepted);
    client.Ask("XYZ");
    client.Ask("$INDU");
    client.Ask("ZZX");

    const Listing xyz = *m_market->listings.Find("XYZ", kNow);
    TradingDay day(xyz, 15406);
    int trades = 0, quotes = 0, indices = 0, unknown = 0;
    int64_t last = 0, volume = 0;
    while (trades < 40 || !indices || !unknown) {
        const auto record = client.Next();
        ASSERT_TRUE(record);
        if (record->type == kMessageRecord) {
            EXPECT_EQ(record->name, "ZZX");
            EXPECT_EQ(record->message.kind, MessageRecord::NoData);
            ++unknown;
        } else if (record->name == "$INDU") {
            EXPECT_EQ(record->Number(fields::Letter), 'A');
            ++indices;
        } else {
            ASSERT_EQ(record->name, "XYZ");
            if (record->Has(fields::Bid)) {
                EXPECT_EQ(record->Number(fields::Bid), day.PriceAt(record->Number(fields::BidTime)) - 1);
                ++quotes;
            }
            if (!record->Has(fields::Last)) continue;
            last = record->Number(fields::LastTime);
            volume = record->Number(fields::Volume);
            EXPECT_LE(std::abs(record->Number(fields::Last) - day.PriceAt(last)), 1);
            ++trades;
        }
    }
    EXPECT_GT(quotes, 20);
    EXPECT_EQ(client.Stream().Dropped(), 0);
    int64_t sum = 0;
    day.Trades(day.Open(), last + 1, false, [&](const Trade& trade) { sum += trade.size; });
    EXPECT_EQ(volume, sum);
}
INSTANTIATE_TEST_SUITE_P(Codings, DataServerTest,
                         testing::Values(BlockCoding::Plain, BlockCoding::Runs, BlockCoding::Imploded, BlockCoding::Packed,
                                         BlockCoding::Mixed));

TEST_F(ServerTest, TellsServicesAndEndsOnlyTheConnectionThatTalksNonsense) {
    Start();
    RecordClient client(m_market->dataPort);
    ASSERT_EQ(client.LogOn(), kAccepted);
    client.Ask("101,59,VESKCOMMAND_SET(a|b|||)");
    client.Ask("$DKCIDR_");
    client.Ask("VESKCOMMAND_OP");
    const auto services = client.Next();
    ASSERT_TRUE(services);
    EXPECT_EQ(services->name, "VESKCOMMAND_OP");
    EXPECT_GT(services->fields.at(fields::OtherProfile).texts.size(), 3u);

    ASSERT_TRUE(client.Send(std::vector<uint8_t>(100, 'x')));
    EXPECT_FALSE(client.Next());
    EXPECT_TRUE(client.IsClosed());
    RecordClient other(m_market->dataPort);
    EXPECT_EQ(other.LogOn(), kAccepted);
}

TEST_F(ServerTest, ChecksAccountsWhenThereAreAny) {
    EXPECT_TRUE(WritePrivateProfileString("users", "Trader", "secret word", "market.ini"));
    Start();
    // clang-format off
    const struct { const char *user, *password; int status; } cases[] = {
        {"Trader", "secret word", kAccepted}, {"Trader", "secret", kWrongUser}, {"TRADER", "secret word", kWrongUser}, {"", "", kWrongUser}, {"x", "", kWrongUser}};
    // clang-format on
    for (const auto& row : cases) {
        RecordClient client(m_market->dataPort);
        EXPECT_EQ(client.LogOn({.user = row.user, .password = row.password}), row.status) << row.user;
        EXPECT_EQ(client.ServerHeader().password, "");
    }
    DeleteFile(WindowsFolder() + "market.ini");
}

TEST_F(ServerTest, AClockThatIsSetBackEndsLiveConnections) {
    Start();
    Client client(m_market->linePort);
    client.Send("b\tBOOK\tnasdaq\tBUSY\n");
    EXPECT_NE(client.Read("\tchange\t").find("\tchange\t"), std::string::npos);
    SetTestClock(kNow - 3600);
    client.Read("never");
    char byte;
    EXPECT_EQ(client.m_socket.Receive(&byte, 1), 0);
}

TEST_F(ServerTest, ALongSleepEndsTheConnectionThatHasMissedItsTrades) {
    Start();
    RecordClient client(m_market->dataPort);
    ASSERT_EQ(client.LogOn(), kAccepted);
    client.Ask("XYZ");
    ASSERT_TRUE(client.Next());
    SetTestClock(kNow + 7200);
    while (const auto record = client.Next()) ASSERT_LT(record->Number(fields::UpdateTime), kNow + 7200) << "charts would go on from here";
    EXPECT_TRUE(client.IsClosed());
}
