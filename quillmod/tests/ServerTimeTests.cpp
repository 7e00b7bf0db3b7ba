#include "platform/core/include/Clock.h"
#include "quillmod/tests/QuoteFeedTest.h"

namespace {

constexpr int32_t kLocal = 1234560000;

class ServerClock : public QuoteFeedTest {
protected:
    ServerClock() { SetTestClock(kLocal, 0); }
    ~ServerClock() override { ClearTestClock(); }
    void Tell(int32_t time) {
        Play(FakeRecords().Char(1, 'A').Text(13, "$TIME").Text(17, "A@@@@@").Double(19, time / 1000).Double(26, time % 1000).End());
    }
};

TEST_F(ServerClock, FollowsTheLatestReportAndNeverOneThatCameLate) {
    manager.SetIntSetting(kSettingServerClock, 1);
    Start();
    EXPECT_EQ(manager.GetServerTime(), kLocal);
    const struct { int told, shown; } kReports[] = {{-500, -500}, {100, 100}, {90, 100}, {102, 102}};
    for (const auto& [told, shown] : kReports) {
        Tell(kLocal + told);
        EXPECT_EQ(manager.GetServerTime(), kLocal + shown);
    }
    SetTestClock(kLocal + 7, 0); // between reports it runs on with the computer's
    EXPECT_EQ(manager.GetServerTime(), kLocal + 109);
}

TEST_F(ServerClock, IsTheComputersUnlessAHostWantsIt) {
    Start();
    Tell(kLocal + 100);
    EXPECT_EQ(manager.GetServerTime(), kLocal);
    EXPECT_EQ(feed->FindQuote("$TIME"), nullptr);
}

} // namespace
