#include "platform/core/include/Clock.h"
#include "quillmod/manager/InternalManager.h"
#include "quillmod/plugins/OneShotTimer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Call : DeferredCall {
    explicit Call(std::function<void()> run) : run(std::move(run)) {}
    void Run() override { run(); }
    std::function<void()> run;
};

class DeferredCalls : public testing::Test {
protected:
    DeferredCalls() {
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.Start("", "", 1, 0);
    }
    void Add(int number, std::function<void()> then = {}) {
        manager.AddDeferredCall(std::make_unique<Call>([=, this] {
            ran.push_back(number);
            if (then) then();
        }));
    }
    bool PumpUntil(size_t count) {
        return PumpFor(5000, [&] { return ran.size() >= count; });
    }
    CInternalManager manager;
    std::vector<int> ran;
};

TEST_F(DeferredCalls, RunInTheirOrderAndNeverInsideTheCallThatAddsThem) {
    Add(1, [&] {
        Add(3, [&] { Add(4); });
        EXPECT_THAT(ran, ElementsAre(1));
    });
    Add(2);
    EXPECT_THAT(ran, IsEmpty());
    EXPECT_TRUE(PumpUntil(4));
    EXPECT_THAT(ran, ElementsAre(1, 2, 3, 4));
}

TEST_F(DeferredCalls, ThoseAddedWhileACallShowsADialogRunAfterIt) {
    Add(1, [&] {
        Add(2);
        bool pumped = false;
        OneShotTimer timer(manager, [&] { pumped = true; }); // behind the entry for the second one
        timer.Start();
        EXPECT_TRUE(PumpFor(5000, [&] { return pumped; }));
        EXPECT_THAT(ran, ElementsAre(1));
    });
    EXPECT_TRUE(PumpUntil(2));
}

TEST_F(DeferredCalls, RunAlsoWhenTheClockStepsBack) {
    Add(1);
    SetTestClock(Now() - 3600);
    Add(2);
    EXPECT_TRUE(PumpUntil(2));
    ClearTestClock();
}

TEST_F(DeferredCalls, AnObjectToDeleteGoesAlsoWithoutAPump) {
    auto object = std::make_shared<int>(1);
    const std::weak_ptr<int> lives = object;
    const auto hand = [&](std::shared_ptr<int> owned) {
        using Owner = std::shared_ptr<int>;
        manager.AddDeferredCall(std::make_unique<DeleteDeferredCall<Owner>>(std::make_unique<Owner>(std::move(owned))));
    };
    hand(std::move(object));
    EXPECT_FALSE(lives.expired());
    manager.Stop();
    EXPECT_TRUE(lives.expired());
    object = std::make_shared<int>(2);
    const std::weak_ptr<int> second = object;
    hand(std::move(object));
    EXPECT_TRUE(second.expired());
}

} // namespace
