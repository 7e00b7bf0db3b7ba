#include "platform/core/include/Clock.h"
#include "quillmod/manager/InternalManager.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <functional>

using testing::ElementsAre;

namespace {

struct Listener : ITimerHeapListener {
    std::vector<intptr_t> got;
    std::function<void(intptr_t)> then;
    void OnTimerHeapEvent(intptr_t param) override {
        got.push_back(param);
        if (then) then(param);
    }
};

// The heap of a manager without feeds, pumped by hand at a time of the test's own.
class TimerHeap : public testing::Test {
protected:
    TimerHeap() { SetTestClock(1000000, 0); }
    ~TimerHeap() override { ClearTestClock(); }
    std::vector<intptr_t> Pump(int seconds = 0) {
        SetTestClock(Now() + seconds, 0);
        listener.got.clear();
        heap.Pump();
        return listener.got;
    }
    CInternalManager manager;
    ITimerHeapImpl heap{manager};
    Listener listener;
};

TEST_F(TimerHeap, FiresDueEntriesOnceByTimeThenByOrder) {
    heap.Add(2, &listener, 1);
    heap.Add(1, &listener, 2);
    heap.Add(1, &listener, 3);
    heap.Add(-5, &listener, 4);
    heap.Add(INT32_MAX, &listener, 5); // beyond the last second there is
    EXPECT_THAT(Pump(), ElementsAre(4));
    EXPECT_THAT(Pump(1), ElementsAre(2, 3));
    EXPECT_THAT(Pump(100), ElementsAre(1));
    EXPECT_THAT(Pump(100), ElementsAre());
}

TEST_F(TimerHeap, AClockThatIsSetBackDelaysNothing) {
    heap.Add(5, &listener, 1);
    EXPECT_THAT(Pump(2), ElementsAre());
    EXPECT_THAT(Pump(-3600), ElementsAre());
    EXPECT_THAT(Pump(2), ElementsAre());
    EXPECT_THAT(Pump(1), ElementsAre(1));
}

TEST_F(TimerHeap, AnEntryAddedInACallWaitsForTheNextPump) {
    heap.Add(0, &listener, 1);
    listener.then = [&](intptr_t param) {
        if (param < 3) heap.Add(-1, &listener, param + 1);
    };
    EXPECT_THAT(Pump(), ElementsAre(1));
    EXPECT_THAT(Pump(), ElementsAre(2));
    EXPECT_THAT(Pump(), ElementsAre(3));
}

TEST_F(TimerHeap, ARemovedEntryIsNotCalledEvenLaterInTheSamePump) {
    for (intptr_t param : {1, 2, 2, 3, 4}) heap.Add(0, &listener, param);
    listener.then = [&](intptr_t param) {
        if (param == 1) heap.Remove(&listener, 2, false);
        if (param == 3) heap.RemoveAll(&listener);
    };
    EXPECT_THAT(Pump(), ElementsAre(1, 2, 3));
    for (intptr_t param : {2, 2, 5}) heap.Add(0, &listener, param);
    heap.Remove(&listener, 2, true);
    EXPECT_THAT(Pump(), ElementsAre(5));
}

TEST_F(TimerHeap, ADialogInsideACallPumpsTheRest) {
    for (intptr_t param : {1, 2, 3}) heap.Add(0, &listener, param);
    listener.then = [&](intptr_t param) {
        if (param == 1) heap.Pump();
    };
    EXPECT_THAT(Pump(), ElementsAre(1, 2, 3));
}

struct Pumps : IPumpListener {
    std::atomic<int> before = 0, after = 0; // a manager may have a thread of its own
    void OnBeforePump() override { ++before; }
    void OnAfterPump() override { ++after; }
};

// A started manager without feeds, whose pumps are counted.
struct Pumped {
    explicit Pumped(int windowMode) {
        manager.SetIntSetting(kSettingFeedMask, 0);
        manager.Start("", "", windowMode, 0);
        manager.AddPumpListener(&pumps);
    }
    bool WaitForPumps(int count) {
        return PumpFor(5000, [this, wanted = pumps.after + count] { return pumps.after >= wanted; });
    }
    Pumps pumps;
    CInternalManager manager;
};

class TimerDriver : public testing::TestWithParam<int> {};

TEST_P(TimerDriver, PumpsUnlessPaused) {
    Pumped driven(GetParam()), other(GetParam());
    Pumps& pumps = driven.pumps;
    Listener listener;
    std::atomic<bool> called = false;
    listener.then = [&](intptr_t) { called = true; };
    ITimerHeap& heap = *driven.manager.GetTimerHeap();
    heap.AddTimer(0, &listener, 7);
    ASSERT_TRUE(PumpFor(5000, [&] { return called.load(); }));
    EXPECT_THAT(listener.got, ElementsAre(7));
    heap.RemoveTimers(&listener);

    heap.Pause();
    ASSERT_TRUE(other.WaitForPumps(2)); // one of its own may have been under way
    const int soFar = pumps.before;
    ASSERT_TRUE(other.WaitForPumps(2));
    EXPECT_EQ(pumps.before, soFar);
    heap.Resume();
    EXPECT_TRUE(PumpFor(5000, [&] { return pumps.before > soFar; }));
    driven.manager.Stop();
    EXPECT_EQ(pumps.before, pumps.after);
}
INSTANTIATE_TEST_SUITE_P(, TimerDriver, testing::Values(0, 1), [](const auto& info) { return info.param ? "Window" : "Thread"; });

TEST(WindowTimers, AWindowHeapCountsSuspensions) {
    Pumped suspended(1), other(1);
    for (bool on : {true, true, false}) suspended.manager.SuspendTimerPump(on);
    ASSERT_TRUE(other.WaitForPumps(2));
    EXPECT_EQ(suspended.pumps.before, 0);
    suspended.manager.SuspendTimerPump(false);
    EXPECT_TRUE(suspended.WaitForPumps(1));
}

TEST(WindowTimers, AListenerMayStopTheManagerInsideItsCall) {
    CInternalManager manager;
    manager.SetIntSetting(kSettingFeedMask, 0);
    manager.Start("", "", 1, 0);
    Listener listener;
    listener.then = [&](intptr_t) { manager.Stop(); };
    for (intptr_t param : {1, 2}) manager.GetTimerHeap()->AddTimer(0, &listener, param);
    EXPECT_TRUE(PumpFor(5000, [&] { return !listener.got.empty(); }));
    EXPECT_THAT(listener.got, ElementsAre(1));
    manager.Start("", "", 1, 0);
    EXPECT_NE(manager.GetTimerHeap(), nullptr);
}

} // namespace
