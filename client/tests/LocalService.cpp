// Requests of the session travel to the in-process server and its answers come back.
#include "ECommon/Globals.h"
#include "client/transport/CBufPool.h"
#include "client/transport/EClientLocal.h"
#include "client/transport/EServer.h"
#include "client/transport/McQueue.h"
#include "client/transport/Messages.h"
#include "platform/core/include/Clock.h"

#include <gtest/gtest.h>

#include <set>

namespace {

struct LocalService : testing::Test {
    LocalService() { globals.m_bMaintainZentrikConnection = 1; }
    CGlobals globals;
    McQueue answers{"EServer sends "};
    CEvent announced;
    EServer server{answers, [this] { announced.Set(); }};
    EClientLocal client;

    void Send(std::vector<uint8_t> request) {
        uint8_t* place = client.OpenWritePkt(uint32_t(request.size()));
        ASSERT_TRUE(place);
        std::copy(request.begin(), request.end(), place);
        client.CloseWritePkt(false, 0);
    }
    std::vector<std::vector<uint8_t>> Answers() {
        std::vector<std::vector<uint8_t>> all;
        answers.Drain([&](std::span<const uint8_t> packet) { all.emplace_back(packet.begin(), packet.end()); });
        return all;
    }
};

TEST_F(LocalService, AnswersRequestsOfTheSession) {
    ASSERT_TRUE(server.InitLocal());
    ASSERT_TRUE(client.Init());
    Send({KWOMSG_ECHO_ZENTRIK});
    Send({KWOMSG_REQUEST_LOGGED_ON_MSG_ZENTRIK});
    ASSERT_TRUE(announced.Wait(30000));
    server.ProcessRequests();
    EXPECT_EQ(Answers(), (std::vector<std::vector<uint8_t>>{{KWOMSG_ECHO_ZENTRIK}, {ZTMSG_LOGON_ZENTRIK}}));
}

TEST_F(LocalService, EndsWithoutWaiting) {
    ASSERT_TRUE(server.InitLocal());
    const int64_t began = ClockMs();
    server.Shutdown();
    EXPECT_LT(ClockMs() - began, 1000);
}

TEST_F(LocalService, ARequestWithoutRoomIsRefusedAndTheNextOneGoes) {
    globals.m_nLocalQueue_ReadSize = 64;
    ASSERT_TRUE(server.InitLocal());
    ASSERT_TRUE(client.Init());
    EXPECT_FALSE(client.OpenWritePkt(100));
    Send({KWOMSG_ECHO_ZENTRIK});
    server.ProcessRequests();
    EXPECT_EQ(Answers().size(), 1u);
}

// Whoever dispatches a packet may cause the next one.
TEST_F(LocalService, PacketsPutDuringTheDrainAreDrainedToo) {
    const uint8_t packet[] = {1};
    answers.Put(packet);
    int count = 0;
    answers.Drain([&](std::span<const uint8_t>) {
        if (++count < 3) answers.Put(packet);
    });
    EXPECT_EQ(count, 3);
    answers.Close();
    answers.Put(packet);
    EXPECT_EQ(answers.Count(), 0u);
    EXPECT_FALSE(answers.NewPacket(1));
}

// Whoever dispatches a packet may also run the message loop, which drains the queue.
TEST_F(LocalService, PacketsKeepTheirOrderWhenTheDrainIsEnteredAgain) {
    const auto put = [&](uint8_t number) { answers.Put(std::span<const uint8_t>(&number, 1)); };
    for (const uint8_t number : {1, 2, 3}) put(number);
    std::vector<int> order;
    answers.Drain([&](std::span<const uint8_t> packet) {
        order.push_back(packet[0]);
        if (packet[0] != 1) return;
        put(4);
        answers.Drain([&](std::span<const uint8_t> inner) { order.push_back(inner[0]); });
    });
    EXPECT_EQ(order, (std::vector<int>{1, 2, 3, 4}));
}

TEST(CBufPool, WarnsOnceWhenTheHostKeepsTooMuch) {
    CBufPool pool(2);
    const char* first = pool.AcquireText("one");
    const char* second = pool.AcquireText("two");
    EXPECT_STREQ(first, "one");
    EXPECT_STREQ(second, "two");
    const char* warning = pool.AcquireText("three");
    ASSERT_TRUE(warning);
    EXPECT_NE(std::string(warning).find("TOO MUCH DATA"), std::string::npos);
    EXPECT_FALSE(pool.AcquireText("four"));
    pool.ReturnBuf(warning);
    EXPECT_FALSE(pool.AcquireText("four"));
    pool.ReturnBuf(first);
    EXPECT_STREQ(pool.AcquireText("five"), "five");
    EXPECT_TRUE(pool.AcquireText("six")); // the warning again
}

} // namespace
