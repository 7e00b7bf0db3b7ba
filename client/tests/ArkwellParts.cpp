// Small parts of the remote service that need no server.
#include "client/include/DNS.h"
#include "client/include/MapSymbol.h"
#include "client/refdata/CompositeItem.h"
#include "client/refdata/LogonHash.h"
#include "client/transport/ServerRegistration.h"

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

TEST(DNS, DottedAddressesNeedNoServer) {
    DNS names;
    EXPECT_EQ(FormatIpAddress(names.GetHostAddr("192.0.2.7")), "192.0.2.7");
    EXPECT_EQ(FormatIpAddress(ParseIpAddress("1.20.3.4"), true), "  1. 20.  3.  4");
    EXPECT_EQ(ParseIpAddress("1.2.3"), 0u);
}
