// What only the data-manager program asks of the library: raw connections, the broadcast and its news feed.
#include "formats/records/FlatBlock.h"
#include "outside/tolbrin/tests/Client.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Text.h"
#include "tests/support/MarketProcess.h"
#include "tests/support/Pump.h"
#include "tests/support/RecordClient.h"

#include <atomic>
#include <netinet/in.h>
#include <set>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int32_t kNoon = 1331130600 + 9000;

struct Caller : CMsgWnd {
    static constexpr UINT kOpened = 1054;
    tolbrin::RawConnection result;
    int told = 0;

    Caller() {
        tolbrin::Attach(tolbrin::kDataManagerCode, "Daskel\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0", nullptr);
        OnMessage(kOpened, &Caller::OnOpened);
        CreateMessageWindow("test", "test");
    }
    ~Caller() override {
        tolbrin::AbortRaw(&result);
        tolbrin::Attach(0, nullptr, nullptr);
        tolbrin::Detach();
        tolbrin::Detach();
    }
    LRESULT OnOpened(WPARAM, LPARAM) { return ++told; }
    int Open(const char* host, int port, const char* password = "secret") {
        const int before = told;
        EXPECT_EQ(tolbrin::OpenRaw(host, "trader", password, port, 445, &result, m_hWnd, kOpened, 0), 0);
        EXPECT_TRUE(PumpFor(20000, [&] { return told > before; }));
        return result.status;
    }
};

TEST(RawConnections, TellWhyTheyFailAndHandOverTheSocket) {
    MarketProcess market(kNoon);
    ASSERT_TRUE(WritePrivateProfileString("users", "trader", "secret", "market.ini"));
    Caller caller;
    EXPECT_EQ(caller.Open(kDataServerPattern, tolbrin::kUsualPort, "wrong"), tolbrin::kRawWrongUser);
    EXPECT_EQ(caller.result.socket, 0);
    ASSERT_EQ(caller.Open(kDataServerPattern, tolbrin::kUsualPort), 0);
    ConnectionHeader header;
    ASSERT_GT(header.Read(caller.result.header), 0);
    EXPECT_EQ(header.program, "Sample market");

    CStreamSocket socket;
    ASSERT_TRUE(socket.Attach(std::exchange(caller.result.socket, 0)));
    const auto request = MakeRequest(kAskOnce, "XYZ", 1);
    ASSERT_TRUE(socket.SendAll(request.data(), int(request.size())));
    EXPECT_TRUE(socket.WaitReadable(20000));
    market.Kill();
    EXPECT_EQ(caller.Open(kDataServerPattern, tolbrin::kUsualPort), tolbrin::kRawNoServer);
    DeletePrivateProfileKey("users", "trader", "market.ini");
}

TEST(RawConnections, AnAbortedOneSaysNothingAndLeavesNoSocket) {
    CStreamListener server;
    ASSERT_TRUE(server.Listen(0));
    Caller caller;
    ASSERT_EQ(tolbrin::OpenRaw("127.0.0.1", "", "", server.Port(), 445, &caller.result, caller.m_hWnd, Caller::kOpened, 0), 0);
    CStreamSocket peer;
    ASSERT_TRUE(server.Accept(peer, 20000));
    tolbrin::AbortRaw(&caller.result);
    auto answer = ConnectionHeader{.status = kAccepted}.Write();
    ASSERT_TRUE(peer.SendAll(answer.data(), int(answer.size())));
    do ASSERT_TRUE(peer.WaitReadable(20000));
    while (peer.Receive(answer.data(), int(answer.size())) > 0);
    PumpUntilIdle();
    EXPECT_EQ(caller.told, 0);
    EXPECT_EQ(caller.result.socket, 0);
}

// A program of another user, who can speak as a server. Only root can make one.
struct OtherUser {
    const int file = socket(AF_INET, SOCK_DGRAM, 0);
    ~OtherUser() { close(file); }
    void Send(const std::vector<uint8_t>& packet, int port) const {
        if (getuid() != 0) return;
        ASSERT_EQ(fchown(file, 65534, gid_t(-1)), 0);
        const sockaddr_in to = {
            .sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        EXPECT_GT(sendto(file, packet.data(), packet.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to), 0);
    }
};

TEST(Broadcast, UpdatesComeAsPackets) {
    MarketProcess market(kNoon, 50, "--broadcast");
    RecordClient link(ParseInt(Split(market.DataServer(), ':').back()));
    ASSERT_EQ(link.LogOn(), kAccepted);
    EXPECT_NE(link.ServerHeader().program.find("VUVE"), std::string::npos);

    static std::atomic<int> s_updates, s_strangers;
    const auto take = [](uint8_t* packet, int length) {
        if (length == 5) ++s_strangers;
        RecordStream stream;
        stream.AppendPacket({packet, size_t(length)});
        for (auto block = stream.Next(); !block.empty(); block = stream.Next()) s_updates += RecordsOfBlock(block).at(0).Number(201);
        return tolbrin::FreePacket(packet);
    };
    const int socket = link.Socket().Detach();
    char request[1024];
    EXPECT_NE(tolbrin::EnableBroadcast(socket, request, 1023, take, nullptr, nullptr), 0);
    ASSERT_TRUE(link.Socket().Attach(socket));

    CUdpSocket stranger; // of the server's computer, but not the server
    const int port = ParseInt(request + std::string_view(request).rfind(',') + 1);
    const OtherUser otherUser;
    ASSERT_GT(stranger.SendTo("false", 5, "127.0.0.1", port), 0); // both are there before the server
    otherUser.Send({kPacketTag & 0xFF, kPacketTag >> 8, 0, 0, 0, 0, 1, 0}, port);

    link.Ask(request);
    link.Ask("XYZ");
    EXPECT_TRUE(link.Next()); // the image
    EXPECT_TRUE(PumpFor(20000, [] { return s_updates > 10; }));
    EXPECT_FALSE(link.Next(0));

    for (int i = 0; i < 10; ++i) ASSERT_GT(stranger.SendTo("false", 5, "127.0.0.1", port), 0);
    const int before = s_updates;
    EXPECT_TRUE(PumpFor(20000, [before] { return s_updates > before + 10; }));
    EXPECT_FALSE(s_strangers);
    tolbrin::DisableBroadcast();
}

TEST(HeadlineRelay, EndsItsCountsWithTheDay) {
    constexpr int32_t kBeforeMidnight = 1331182800 - 300;
    MarketProcess market(kBeforeMidnight, 100);
    Caller caller;
    Client news(tolbrin::kNews);
    tolbrin::AddHeadlineSymbol(news.handle, "XYZ");
    EXPECT_GT(news.NextOf(tolbrin::kNewsCount).Int(0), 0);
    EXPECT_EQ(news.NextOf(tolbrin::kNewsCount).Int(0), 0);
}

TEST(HeadlineRelay, BringsEachHeadlineOnceWithTheCountAndTheStory) {
    MarketProcess market(kNoon, 600);
    Caller caller;
    Client news(tolbrin::kNews);
    int state = 0;
    EXPECT_EQ(tolbrin::GetNewsState(news.handle, &state), 0);
    EXPECT_EQ(state, tolbrin::kNewsConnected);
    tolbrin::AddHeadlineSymbol(news.handle, "XYZ");
    int count = news.NextOf(tolbrin::kNewsCount).Int(0);
    EXPECT_GT(count, 0);

    const uint8_t request[432] = {};
    tolbrin::RequestNews(news.handle, tolbrin::kNewsLive, request, sizeof request, nullptr, 0, 0);
    std::set<std::string> keys;
    Received headline;
    do {
        headline = news.NextOf(tolbrin::kNewsHeadline);
        ASSERT_EQ(headline.Text(12, 15), headline.text);
        ASSERT_TRUE(keys.insert(headline.text).second);
    } while (headline.Text(152, 120).find("XYZ") == std::string::npos);
    const Received risen = news.Next();
    EXPECT_EQ(risen.text, "XYZ");
    EXPECT_GT(risen.Int(0), count);

    tolbrin::RequestStory(news.handle, &headline.data.at(412), "XYZ", 77);
    const Received story = news.NextOf(tolbrin::kNewsStory);
    EXPECT_TRUE(story.Text(12, 140).starts_with("http://127.0.0.1:")) << story.Text(12, 140);
    EXPECT_EQ(story.Int(152), 77);
}

} // namespace
