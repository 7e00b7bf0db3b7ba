// Small parts of the remote service that need no server.
#include "client/include/DNS.h"
#include "client/include/MapSymbol.h"
#include "client/refdata/CompositeItem.h"
#include "client/refdata/LogonHash.h"
#include "client/transport/ServerRegistration.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/File.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <gtest/gtest.h>

TEST(LogonHash, IsSaltedFromTheUserName) {
    const std::string hash = ComputeLogonHash("trader", "secret12");
    EXPECT_EQ(hash.size(), 13u);
    EXPECT_EQ(hash, ComputeLogonHash("trader", "secret12 and more"));
    EXPECT_NE(hash, ComputeLogonHash("trades", "secret12"));
    EXPECT_EQ(ComputeLogonHash("", "x").substr(0, 2), "..");
    const std::string text = "aZ09./{~!";
    EXPECT_NE(ScramblePassword(text), text);
    EXPECT_EQ(UnscramblePassword(ScramblePassword(text)), text);
}

TEST(MapSymbol, ACompositeSymbolStandsForItsChain) {
    CompositeItem item("first", "Tag", "-", "FRONT", "A#1 |A#2");
    const struct {
        const char *symbol, *chain;
    } cases[] = {
        {"TAG,D", "A#1 |A#2,D"}, {"a1 |a2,5", "A#1 |A#2,5"}, {"FIRST", "A#1 |A#2"}, {"other,D", nullptr}, {"MA(tag,5),D", nullptr}};
    for (const auto& c : cases) {
        MapSymbol_FindTagOrChain map;
        map.Init(c.symbol, 1);
        map.MapCompositeItem(&item);
        EXPECT_EQ(bool(map), c.chain != nullptr) << c.symbol;
        EXPECT_STREQ(map.getOutChain(), c.chain);
    }
}

TEST(ServerRegistration, PrefersTheRecentThenTheNear) {
    const auto server = [](uint32_t address, uint32_t time, uint16_t ping) {
        ServerService service;
        service.address = address;
        service.recvTime = time;
        service.ping = ping;
        return service;
    };
    std::vector<ServerService> servers = {server(1, 1000, 50), server(2, 1000, 10), server(3, 900, 1), server(4, 1010, 15)};
    ServerRegistration::SortByPreference(servers);
    std::vector<uint32_t> order;
    for (const ServerService& s : servers) order.push_back(s.address);
    EXPECT_EQ(order, (std::vector<uint32_t>{4, 2, 1, 3}));
}

// Hosts of the loopback network play the servers. Logons go to them unasked, so nobody may name one but the user.
TEST(ServerRegistration, TakesTheServersThatTheUserHasNamed) {
    constexpr uint8_t kAdded = 2, kRemoved = 3;
    CUdpSocket server, other, stranger;
    ASSERT_TRUE(server.Bind("127.0.0.2", 0) && other.Bind("127.0.0.4", 0) && stranger.Bind("127.0.0.3", 0));
    ASSERT_TRUE(WriteWholeFile(TempFolder() + "SRServers.ini", "127.0.0.4\n127.0.0.2\n"));
    ServerRegistration registration(TempFolder(), server.Port(), [] { return std::vector<std::string>{"127.0.0.1"}; });
    ASSERT_TRUE(registration.Init());

    uint8_t ping[100];
    std::string from;
    int port;
    ASSERT_TRUE(server.Readable().Wait(10000));
    ASSERT_EQ(server.ReceiveFrom(ping, sizeof ping, from, port), 11);
    EXPECT_EQ(from, "127.0.0.1");
    EXPECT_EQ(Get16le(ping + 9), port); // the usual port is the server's
    const uint32_t id = Get32le(ping + 1), clock = Get32le(ping + 5);

    const auto send = [&](CUdpSocket& sender, uint8_t kind, uint32_t toId, uint32_t toClock, const char* address, uint16_t number) {
        ByteWriter out;
        out.U8(kind);
        out.U32(toId);
        out.U32(toClock);
        out.U32(ParseIpAddress(address));
        for (const uint16_t value : {number, uint16_t(2), ServerService::kUnknownPing}) out.U16(value);
        out.U8(0);
        EXPECT_EQ(sender.SendTo(out.Bytes().data(), int(out.Size()), "127.0.0.1", port), 20);
    };
    const auto known = [&] {
        std::string all;
        for (const ServerService& service : registration.GetServices(2))
            all += Format("%s:%d%s ", FormatIpAddress(service.address), service.port, service.ping < 10000 ? "" : "?");
        return all;
    };
    EXPECT_EQ(stranger.SendTo("\2cut", 4, "127.0.0.1", port), 4);
    send(stranger, kAdded, 0, 0, "127.0.0.3", 4001);
    send(stranger, kAdded, id, clock, "127.0.0.3", 4002);
    send(stranger, kAdded, 0, 0, "127.0.0.2", 4003);
    send(server, kAdded, id, clock + 100000, "127.0.0.2", 4004); // answers what was never asked
    send(server, kAdded, id + 1, clock, "127.0.0.2", 4005);      // answers another program
    send(server, kAdded, id, clock, "127.0.0.2", 4006);
    EXPECT_TRUE(PumpFor(10000, [&] { return known() == "127.0.0.2:4006 "; })) << known();
    send(other, kAdded, 0, 0, "127.0.0.4", 4007);
    EXPECT_TRUE(PumpFor(10000, [&] { return known() == "127.0.0.2:4006 127.0.0.4:4007? "; })) << known();
    send(stranger, kRemoved, 0, 0, "127.0.0.2", 4006);
    send(other, kRemoved, 0, 0, "127.0.0.4", 4007);
    EXPECT_TRUE(PumpFor(10000, [&] { return known() == "127.0.0.2:4006 "; })) << known();
}

TEST(DNS, DottedAddressesNeedNoServer) {
    DNS names;
    EXPECT_EQ(FormatIpAddress(names.GetHostAddr("192.0.2.7")), "192.0.2.7");
    EXPECT_EQ(names.GetHostAddr(nullptr), 0u);
    EXPECT_EQ(FormatIpAddress(ParseIpAddress("1.20.3.4"), true), "  1. 20.  3.  4");
    EXPECT_EQ(ParseIpAddress("1.2.3"), 0u);
}

TEST(DNS, FollowsAServerThatHasMoved) {
    const std::string file = TempFolder() + "moved.dat";
    ByteWriter out;
    for (const uint32_t word : {1u, 1u, ParseIpAddress("192.0.2.7"), 0u}) out.U32(word);
    std::string name = "data.localhost";
    name.resize(32);
    out.Write(name.data(), name.size());
    ASSERT_TRUE(WriteWholeFile(file, {reinterpret_cast<const char*>(out.Data()), out.Size()}));
    DNS names;
    names.SetPath(file);
    names.Load();
    uint32_t address = 0;
    EXPECT_TRUE(PumpFor(10000, [&] { return (address = names.GetHostAddr("Data.localhost")) != 0; }));
    EXPECT_EQ(FormatIpAddress(address), "127.0.0.1");
    EXPECT_EQ(names.GetHostAddr("data.localhost"), address) << "known from now on";
}
