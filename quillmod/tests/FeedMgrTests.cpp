#include "platform/core/include/Clock.h"
#include "quillmod/feeds/FeedMgr.h"
#include "quillmod/feeds/FeedPool.h"
#include "quillmod/include/Errors.h"
#include "quillmod/manager/Environment.h"
#include "quillmod/manager/InternalManager.h"
#include "tests/support/fake/FakeTolbrin.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;
using testing::IsEmpty;
using LibraryEnvironment = class Environment; // the layer has a function of that name

namespace {

class TestFeed : public CFeedMgr {
public:
    explicit TestFeed(CInternalManager& manager) : CFeedMgr(manager, "host", "user", "secret", "TestMgr") {}
    ~TestFeed() override { Disconnect(); }
    int GetFeedKind() const override { return kFeedHistory; }
    int Connect(FeedPool& pool) override { return OpenConnection(pool, tolbrin::kHistory); }
    int Disconnect() override {
        CloseConnection();
        ReportStatus(kStatusDisconnected, 0);
        return 0;
    }
    int OnMessage(int kind, int sub, const char*, int, const void* data, int length) override {
        if (TakeConnectionNotice(kind, sub)) return 0;
        if (then) then(kind);
        got.emplace_back(static_cast<const char*>(data), size_t(length));
        return 0;
    }
    std::vector<std::string> got; // taken after `then`, which may have read further messages
    std::function<void(int)> then;
};

struct TestRequest : CRequest {
    explicit TestRequest(std::vector<int>& errors, int32_t sent = int32_t(Now())) : errors(errors) { m_lastActivity = sent; }
    void OnError(int code) override {
        errors.push_back(code);
        if (then) then();
    }
    void Detach() override { detached = true; }
    std::vector<int>& errors;
    std::function<void()> then;
    bool detached = false;
};

// A feed in the pool of a manager that has none of its own.
class Feed : public testing::TestWithParam<int> {
protected:
    Feed() {
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.Start("", "", 1, 0);
        pool.AddFeed(&feed);
    }
    ~Feed() override { pool.Stop(); }
    void Open(int windowMode = 1) {
        pool.Start(windowMode);
        pool.ConnectAll();
        tolbrin.Connect(tolbrin::kHistory);
        ASSERT_TRUE(PumpFor(5000, [&] { return feed.IsConnected(); }));
    }
    void Play(int kind) {
        tolbrin.Send(tolbrin::kHistory, kind);
        feed.ReadMessages(0);
    }
    int Counter(int key) {
        int32_t value;
        manager.GetIntSetting(key, &value);
        return value;
    }

    FakeTolbrin tolbrin;
    CInternalManager manager;
    TestFeed feed{manager};
    FeedPool pool{manager};
    std::vector<int> errors;
};

TEST_P(Feed, MessagesOfAllSizesArrive) {
    Open(GetParam());
    manager.SetIntSetting(kSettingMessageCount, 0);
    const std::vector<std::string> sent{"first", std::string(0x190000, 'a'), std::string(0x190001, 'b'), std::string(5000000, 'c'), ""};
    for (const std::string& data : sent) tolbrin.Send(tolbrin::kHistory, 77, 0, "", data);
    EXPECT_TRUE(PumpFor(10000, [&] { return Counter(kSettingMessageCount) == int(sent.size()); }));
    pool.Stop();
    EXPECT_TRUE(feed.got == sent);
}
INSTANTIATE_TEST_SUITE_P(, Feed, testing::Values(0, 1), [](const auto& info) { return info.param ? "Window" : "Thread"; });

TEST_F(Feed, ReadsNoMoreThanTheLimit) {
    Open();
    for (int i = 0; i < 5; ++i) tolbrin.Send(tolbrin::kHistory, 77);
    EXPECT_EQ(feed.ReadMessages(3), tolbrin::kOk);
    EXPECT_EQ(feed.got.size(), 3u);
    manager.SetIntSetting(kSettingEmptyDrainCount, 0);
    EXPECT_EQ(feed.ReadMessages(0), tolbrin::kEmpty);
    EXPECT_EQ(Counter(kSettingEmptyDrainCount), 0);
    EXPECT_EQ(feed.ReadMessages(0), tolbrin::kEmpty);
    EXPECT_EQ(Counter(kSettingEmptyDrainCount), 1);
}

TEST_F(Feed, ABurstLetsOtherMessagesInAndArrivesWhole) {
    Open();
    constexpr size_t kBurst = 100;
    feed.then = [](int) { Sleep(1); }; // a listener's work
    for (size_t i = 0; i < kBurst; ++i) tolbrin.Send(tolbrin::kHistory, 77);
    size_t readBeforeOthers = kBurst;
    PostFunction([&] { readBeforeOthers = feed.got.size(); });
    EXPECT_TRUE(PumpFor(60000, [&] { return feed.got.size() == kBurst; }));
    EXPECT_LT(readBeforeOthers, kBurst / 2);
}

TEST_F(Feed, AFloodLeavesTheHostItsTurnsAndLosesNothing) {
    Open();
    bool hostRan = false;
    size_t sent = 0;
    const auto send = [&] { tolbrin.Send(tolbrin::kHistory, 77, 0, "", std::to_string(sent++)); };
    constexpr size_t kGiveUp = 2'000'000;
    const UINT timer = SetThreadTimer(50, [&] { hostRan = !feed.got.empty(); });
    feed.then = [&](int) {
        if (!hostRan && sent < kGiveUp) send();
    };
    for (int i = 0; i < 500; ++i) send();
    EXPECT_TRUE(PumpFor(60000, [&] { return feed.got.size() == sent; }));
    KillThreadTimer(timer);
    EXPECT_LT(sent, kGiveUp);
    EXPECT_EQ(feed.got.back(), std::to_string(sent - 1));
}

TEST_F(Feed, ADialogInsideACallLeavesItsMessageAlone) {
    Open();
    feed.then = [&](int kind) {
        if (kind == 77) feed.ReadMessages(0);
    };
    tolbrin.Send(tolbrin::kHistory, 77, 0, "", "outer message");
    tolbrin.Send(tolbrin::kHistory, 78, 0, "", "inner one");
    feed.ReadMessages(0);
    EXPECT_THAT(feed.got, ElementsAre("inner one", "outer message"));
}

TEST_F(Feed, AnAbsurdlyLargeMessageCostsTheConnectionOnly) {
    Open();
    tolbrin.Send(tolbrin::kHistory, 77, 0, "", std::string((64 << 20) + 1, 'x'));
    ASSERT_TRUE(PumpFor(5000, [&] { return !feed.IsConnected(); }));
    EXPECT_THAT(feed.got, IsEmpty());
    EXPECT_EQ(tolbrin.Calls("Open").size(), 2u);
    tolbrin.Connect(tolbrin::kHistory);
    tolbrin.Send(tolbrin::kHistory, 77, 0, "", "next");
    EXPECT_TRUE(PumpFor(5000, [&] { return !feed.got.empty(); }));
}

TEST_F(Feed, TheSameAccountIsHandedOnAgainOnlyAfterARefusal) {
    Open();
    const auto connections = [&] { return tolbrin.Calls("Open").size(); };
    feed.LogOnAnew("user", "secret");
    EXPECT_EQ(connections(), 1u);

    constexpr int kWrongUser = -100;
    tolbrin.Send(tolbrin::kHistory, tolbrin::kConnected, kWrongUser);
    tolbrin.Send(tolbrin::kHistory, tolbrin::kRetrying);
    feed.ReadMessages(0);
    feed.LogOnAnew("user", "secret");
    EXPECT_EQ(connections(), 2u);
    feed.LogOnAnew("user", "secret");
    EXPECT_EQ(connections(), 2u);
}

TEST_F(Feed, ALossEndsWhatWasAskedAndKeepsWhatWasNot) {
    Open();
    for (int32_t id : {1, 2}) EXPECT_TRUE(feed.RegisterRequest(id, std::make_shared<TestRequest>(errors)));
    EXPECT_FALSE(feed.RegisterRequest(2, std::make_shared<TestRequest>(errors)));
    Play(tolbrin::kLost);
    EXPECT_THAT(errors, ElementsAre(kErrorFeedLost, kErrorFeedLost));

    feed.RegisterRequest(3, std::make_shared<TestRequest>(errors));
    Play(tolbrin::kRetrying);
    EXPECT_EQ(errors.size(), 2u);
    EXPECT_NE(feed.FindRequest(3), nullptr);
    Play(tolbrin::kConnected); // the feed sends it now
    Play(tolbrin::kRetrying);
    EXPECT_EQ(errors.size(), 3u);
    EXPECT_EQ(feed.FindRequest(3), nullptr);
}

TEST_F(Feed, ARequestWithoutAnswerEndsAfterFourMinutes) {
    SetTestClock(1000000, 0);
    Open();
    feed.RegisterRequest(1, std::make_shared<TestRequest>(errors, int32_t(Now()) - 240));
    auto late = std::make_shared<TestRequest>(errors, int32_t(Now()) - 241);
    late->then = [&] { feed.RegisterRequest(9, std::make_shared<TestRequest>(errors)); }; // asks again at once
    feed.RegisterRequest(2, late);
    EXPECT_EQ(feed.checkTimeout(), 1);
    EXPECT_THAT(errors, ElementsAre(kErrorNoAnswer));
    EXPECT_TRUE(late->detached);
    EXPECT_NE(feed.FindRequest(1), nullptr);
    EXPECT_NE(feed.FindRequest(9), nullptr);
    EXPECT_EQ(feed.FindRequest(2), nullptr);

    SetTestClock(1000061, 0); // no message comes, and still somebody looks
    EXPECT_TRUE(PumpFor(5000, [&] { return errors.size() == 2; }));
    ClearTestClock();
}

TEST_F(Feed, AClockThatIsSetForwardMakesNoRequestOld) {
    SetTestClock(1000000, 0);
    Open();
    feed.RegisterRequest(1, std::make_shared<TestRequest>(errors));
    SetTestClock(1003600, 0);
    EXPECT_EQ(feed.checkTimeout(), 0);
    for (int32_t now = 1003600; errors.empty() && now < 1004000; now += 60) {
        SetTestClock(now, 0);
        feed.checkTimeout();
    }
    EXPECT_THAT(errors, ElementsAre(kErrorNoAnswer));
    ClearTestClock();
}

TEST(FeedCallbacks, BringMessagesWithoutAPump) {
    FakeTolbrin tolbrin;
    LibraryEnvironment::Set(std::make_unique<LibraryEnvironment>("watch", 1, "", 20050315, kStartCallbacks | kStartNoDataManager));
    ASSERT_TRUE(LibraryEnvironment::Get()->Start());
    {
        CInternalManager manager;
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.Start("", "", 1, 0);
        EXPECT_FALSE(manager.IsSingleThreaded());
        TestFeed feed(manager);
        FeedPool pool(manager);
        pool.AddFeed(&feed);
        pool.Start(0);
        pool.ConnectAll();
        tolbrin.Connect(tolbrin::kHistory);
        tolbrin.Send(tolbrin::kHistory, 77, 0, "", "data");
        EXPECT_TRUE(feed.IsConnected());
        EXPECT_THAT(feed.got, ElementsAre("data"));
        pool.Stop();
    }
    LibraryEnvironment::Set(nullptr);
}

TEST_F(Feed, KeepsItsEntitlements) {
    const auto load = [&](const std::vector<std::string>& texts) {
        const std::string data = FakeRecords().Texts(495, texts).End().Data();
        tolbrin::Block* block;
        tolbrin::CreateBlock(int(data.size()), &block);
        tolbrin::LoadBlock(block, data.data(), int(data.size()));
        tolbrin::FirstField(block);
        feed.LoadEntitlements(block, 2);
        tolbrin::FreeBlock(block);
    };
    load({"NYSE,1,more", ",alone", "", "CME,,2"});
    const IEntitlement* first = feed.GetEntitlement(2, 0);
    load(std::vector<std::string>(100, "X,3"));
    ASSERT_EQ(feed.GetEntitlementCount(2), 102);
    EXPECT_STREQ(first->GetName(), "NYSE");
    EXPECT_STREQ(first->GetValue(), "1");
    EXPECT_STREQ(feed.FindEntitlement(2, "CME")->GetValue(), "2");
    EXPECT_EQ(feed.FindEntitlement(2, "cme"), nullptr);
    EXPECT_EQ(feed.FindEntitlement(2, nullptr), nullptr);
    EXPECT_EQ(feed.GetEntitlement(2, -1), nullptr);
    EXPECT_EQ(feed.GetEntitlement(2, 102), nullptr);
    EXPECT_EQ(feed.GetEntitlementCount(7), 0);
}

} // namespace
