#include "platform/core/include/Sockets.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SocketAddresses.h"
#include "platform/core/net/PeerUser.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// Writes down its notices; reads only when told to.
class Recorder : public CAsyncSocket {
public:
    std::string notices, data;
    std::function<void()> onReceive;
    std::unique_ptr<Recorder> accepted;

    void ReadSome(int size) {
        std::string buffer(size_t(size), 0);
        const int got = Receive(buffer.data(), size);
        if (got > 0) data += buffer.substr(0, size_t(got));
    }

protected:
    void OnAccept(int) override {
        notices += 'a';
        accepted = std::make_unique<Recorder>();
        Accept(*accepted);
    }
    void OnConnect(int error) override { notices += error ? "c" + std::to_string(error) : "c"; }
    void OnReceive(int) override {
        notices += 'r';
        if (onReceive) onReceive();
    }
    void OnSend(int) override { notices += 's'; }
    void OnClose(int error) override { notices += error ? "x" + std::to_string(error) : "x"; }
};

struct Pair {
    Recorder listener, client;
    Pair() {
        EXPECT_TRUE(listener.Create(0, CAsyncSocket::Stream, 63, "127.0.0.1") && listener.Listen());
        std::string address;
        int port = 0;
        listener.GetSockName(address, port);
        std::ignore = client.Connect("127.0.0.1", port);
        EXPECT_TRUE(PumpFor(10000, [&] { return client.notices == "cs" && listener.accepted && listener.accepted->notices == "s"; }));
    }
    Recorder& Server() { return *listener.accepted; }
};

// What other sockets still had to tell has been told before a new pair has come about.
void TakeNotices() { const Pair later; }

} // namespace

TEST(AsyncSockets, NoticeEachReadThatLeavesDataAndTheEndAfterThem) {
    Pair pair;
    Recorder& server = pair.Server();
    EXPECT_GT(pair.client.Send("abcdef", 6), 0);
    pair.client.Close();
    EXPECT_TRUE(PumpFor(10000, [&] { return server.notices == "sr"; }));
    TakeNotices();
    EXPECT_EQ(server.notices, "sr"); // nothing more while nobody reads
    server.ReadSome(2);              // outside the notice
    server.onReceive = [&] { server.ReadSome(2); };
    EXPECT_TRUE(PumpFor(10000, [&] { return server.notices.ends_with('x'); }));
    EXPECT_EQ(server.notices, "srrrx");
    EXPECT_EQ(server.data, "abcdef");
    TakeNotices();
    EXPECT_EQ(server.notices, "srrrx");
}

TEST(AsyncSockets, NoticeRoomAfterAPartialSend) {
    Pair pair;
    Recorder& server = pair.Server();
    const std::string block(1 << 20, 'b');
    int64_t sent = 0;
    for (int now = 1; now > 0;) {
        now = pair.client.Send(block.data(), int(block.size()));
        sent += std::max(now, 0);
    }
    EXPECT_EQ(GetLastSocketError(), kSocketWouldBlock);
    TakeNotices();
    EXPECT_EQ(pair.client.notices, "cs");
    server.onReceive = [&] { server.ReadSome(1 << 20); };
    server.onReceive(); // its first notice has passed
    EXPECT_TRUE(PumpFor(10000, [&] { return int64_t(server.data.size()) == sent; }));
    EXPECT_EQ(pair.client.notices, "css");
}

TEST(AsyncSockets, MayBeClosedOrDeletedInTheirOwnNotice) {
    auto pair = std::make_unique<Pair>();
    pair->client.onReceive = [&] { pair.reset(); };
    pair->Server().Send("data", 4);
    EXPECT_TRUE(PumpFor(10000, [&] { return !pair; }));

    Pair other;
    EXPECT_GT(other.client.Send("data", 4), 0);
    other.Server().Close();
    TakeNotices();
    EXPECT_EQ(other.Server().notices, "s");
}

TEST(AsyncSockets, TellWhyAConnectionFailed) {
    CStreamListener closed;
    ASSERT_TRUE(closed.Listen(0));
    const int port = closed.Port();
    closed.Close();
    Recorder client;
    EXPECT_FALSE(client.Connect("quotes.localhost", port));
    EXPECT_EQ(GetLastSocketError(), kSocketWouldBlock);
    EXPECT_TRUE(PumpFor(10000, [&] { return client.notices == "c10061"; }));

    Recorder taken, second;
    ASSERT_TRUE(taken.Create(port, CAsyncSocket::Stream, 63, "127.0.0.1") && taken.Listen());
    EXPECT_FALSE(second.Create(port, CAsyncSocket::Stream, 63, "127.0.0.1"));
    EXPECT_EQ(GetLastSocketError(), kSocketInUse);
    EXPECT_NE(SocketErrorText(kSocketInUse), SocketErrorText(kSocketRefused));

    const int size = 70000;
    int got = 0, length = sizeof got;
    EXPECT_TRUE(taken.SetSockOpt(SO_RCVBUF, &size, sizeof size) && taken.GetSockOpt(SO_RCVBUF, &got, length));
    EXPECT_EQ(got, size);
}

TEST(StreamSockets, CarryDataBothWaysAndTellTheEnd) {
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    CStreamSocket client, server;
    ASSERT_TRUE(client.Connect("localhost", listener.Port()) && listener.Accept(server, 10000));
    std::string large(3'000'000, 0), got;
    for (size_t i = 0; i < large.size(); ++i) large[i] = char(i * 7 >> 3);
    CThread sender;
    client.SetBlocking(false);
    sender.Start([&] { return client.SendAll(large.data(), int(large.size())) ? (client.Shutdown(SHUT_WR), 1) : 0; });
    char buffer[65536];
    for (int now; (now = server.Receive(buffer, sizeof buffer)) > 0;) got.append(buffer, size_t(now));
    EXPECT_TRUE(sender.Join() && sender.Result() == 1);
    EXPECT_TRUE(got == large);
    EXPECT_FALSE(client.WaitReadable(1));
    EXPECT_TRUE(server.SendAll("answer", 6));
    EXPECT_TRUE(client.WaitReadable(10000));
    EXPECT_EQ(client.Receive(buffer, sizeof buffer), 6);
    EXPECT_EQ(client.Receive(buffer, sizeof buffer), -1);
    EXPECT_EQ(GetLastSocketError(), kSocketWouldBlock);
    server.CloseAbortive();
    EXPECT_TRUE(client.WaitReadable(10000));
    EXPECT_EQ(client.Receive(buffer, sizeof buffer), -1);
    EXPECT_EQ(GetLastSocketError(), kSocketReset);
}

TEST(StreamSockets, EndEveryWaitingCallWhenClosedByAnotherThread) {
    CStreamListener listener;
    ASSERT_TRUE(listener.Listen(0));
    CStreamSocket client, server, later;
    ASSERT_TRUE(client.Connect("127.0.0.1", listener.Port()) && listener.Accept(server, 10000));
    CUdpSocket datagrams;
    ASSERT_TRUE(datagrams.Bind("127.0.0.1", 0));

    char buffer[16];
    std::string from;
    int port = 0;
    const std::function<int()> waits[] = {
        [&] { return client.Receive(buffer, sizeof buffer); },
        [&] { return server.WaitReadable(INFINITE) ? server.Receive(buffer, sizeof buffer) : 0; },
        [&] { return listener.Accept(later, INFINITE) ? 0 : -1; },
        [&] { return datagrams.ReceiveFrom(buffer, sizeof buffer, from, port); },
    };
    CThread threads[std::size(waits)];
    for (size_t i = 0; i < std::size(waits); ++i) threads[i].Start(waits[i]);
    EXPECT_FALSE(threads[0].Join(20));
    for (CThread& thread : threads) EXPECT_TRUE(thread.IsRunning());
    client.Close();
    EXPECT_TRUE(threads[0].Join(10000));
    EXPECT_TRUE(threads[1].Join(10000)); // the peer's end
    EXPECT_EQ(threads[1].Result(), 0);
    listener.Close();
    datagrams.Close();
    for (const int i : {0, 2, 3}) {
        EXPECT_TRUE(threads[i].Join(10000)) << i;
        EXPECT_EQ(threads[i].Result(), -1) << i;
    }
}

TEST(UdpSockets, HearTheirCardAndBroadcastsOnly) {
    CUdpSocket one, sender;
    ASSERT_TRUE(one.Bind("127.0.0.2", 0));
    ASSERT_TRUE(sender.Bind("127.0.0.3", 0));
    char buffer[16];
    std::string from;
    int port = 0;
    EXPECT_EQ(sender.SendTo("other", 5, "127.0.0.4", one.Port()), 5);
    EXPECT_FALSE(one.Readable().Wait(20));
    for (const char* target : {"127.0.0.2", "127.255.255.255"}) {
        EXPECT_EQ(sender.SendTo("hello", 5, target, one.Port()), 5) << target;
        ASSERT_TRUE(one.Readable().Wait(10000)) << target;
        EXPECT_EQ(one.ReceiveFrom(buffer, sizeof buffer, from, port), 5);
        EXPECT_EQ(from, "127.0.0.3");
        EXPECT_EQ(port, sender.Port());
    }
    EXPECT_FALSE(sender.Bind("127.0.0.2", one.Port())); // else only one of the two would hear the answers
    EXPECT_EQ(GetLastSocketError(), kSocketInUse);
    EXPECT_FALSE(one.Bind("192.0.2.77", 0)); // no card of this computer
    EXPECT_EQ(GetLastSocketError(), kSocketNoAddress);
}

TEST(Hosts, OfThisComputerNeedNoNameServer) {
    std::string address;
    EXPECT_TRUE(ResolveHost("Data.LOCALHOST", address));
    EXPECT_EQ(address, "127.0.0.1");
    EXPECT_TRUE(ResolveHost("10.1.2.3", address));
    EXPECT_EQ(address, "10.1.2.3");
    EXPECT_FALSE(ResolveHost("", address));
    EXPECT_EQ(GetLastSocketError(), kHostNotFound);
    for (const char* text : {"1.2.3", "1.2.3.4.5", "1.2.3.256", "host", ""}) EXPECT_FALSE(IsDottedAddress(text)) << text;
    EXPECT_TRUE(LocalAddresses().empty()); // tests see no card, so that none broadcasts
    unsetenv("RAVOLT_NO_CARDS");
    for (const std::string& own : LocalAddresses()) EXPECT_TRUE(IsDottedAddress(own) && !own.starts_with("127."));
    setenv("RAVOLT_NO_CARDS", "1", 1);
}

TEST(StreamSockets, TellWhetherThePeerIsOfTheSameUser) {
    CStreamListener listener;
    CStreamSocket client, server;
    ASSERT_TRUE(listener.Listen(0) && client.Connect("127.0.0.1", listener.Port()) && listener.Accept(server, 10000));
    EXPECT_TRUE(server.IsPeerOfSameUser());

    const int end = client.Detach();
    sockaddr_in own = {}, peer = {};
    socklen_t size = sizeof own;
    ASSERT_EQ(getsockname(end, reinterpret_cast<sockaddr*>(&own), &size), 0);
    ASSERT_EQ(getpeername(end, reinterpret_cast<sockaddr*>(&peer), &size), 0);
    EXPECT_EQ(AskSocketUser(own, peer), getuid());
    EXPECT_EQ(FindSocketUser(own, peer), getuid());
    constexpr uid_t kStranger = 65534;
    if (getuid() == 0) { // others can't make a stranger's socket
        ASSERT_EQ(fchown(end, kStranger, gid_t(-1)), 0);
        EXPECT_FALSE(server.IsPeerOfSameUser());
        EXPECT_EQ(AskSocketUser(own, peer), kStranger);
        EXPECT_EQ(FindSocketUser(own, peer), kStranger);
    }
    close(end);
    EXPECT_FALSE(server.IsPeerOfSameUser()) << "nobody knows any more whose it was";
}

TEST(UdpSockets, TellWhetherTheSenderIsOfTheSameUser) {
    CUdpSocket receiver;
    ASSERT_TRUE(receiver.Bind("127.0.0.1", 0));
    sockaddr_in own = {.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}}, sender = own;
    own.sin_port = htons(uint16_t(receiver.Port()));
    for (const bool connected : {false, true}) {
        const int file = socket(AF_INET, SOCK_DGRAM, 0);
        socklen_t size = sizeof sender;
        if (connected) { ASSERT_EQ(connect(file, reinterpret_cast<const sockaddr*>(&own), sizeof own), 0); }
        ASSERT_EQ(sendto(file, "x", 1, 0, reinterpret_cast<const sockaddr*>(&own), sizeof own), 1);
        ASSERT_EQ(getsockname(file, reinterpret_cast<sockaddr*>(&sender), &size), 0);
        sender.sin_addr = own.sin_addr;
        const auto isOwn = [&] { return IsSenderOfSameUser("127.0.0.1", ntohs(sender.sin_port), "127.0.0.1", receiver.Port()); };
        EXPECT_TRUE(isOwn());
        EXPECT_EQ(FindSocketUser(sender, own, IPPROTO_UDP), getuid());
        constexpr uid_t kStranger = 65534;
        if (getuid() == 0) { // others can't make a stranger's socket
            ASSERT_EQ(fchown(file, kStranger, gid_t(-1)), 0);
            EXPECT_FALSE(isOwn());
            EXPECT_EQ(AskSocketUser(sender, own, IPPROTO_UDP), kStranger);
            EXPECT_EQ(FindSocketUser(sender, own, IPPROTO_UDP), kStranger);
        }
        close(file);
        EXPECT_FALSE(isOwn());
    }
}
