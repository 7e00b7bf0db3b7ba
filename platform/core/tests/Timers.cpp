#include "platform/core/loop/Timers.h"
#include "platform/core/include/MsgWnd.h"
#include "tests/support/Pump.h"

#include <QAbstractEventDispatcher>

#include <gtest/gtest.h>

#include <chrono>
#include <map>
#include <set>
#include <thread>
#include <utility>

using std::chrono::milliseconds;
using std::chrono::steady_clock;

// Each case holds for the GUI thread and for a thread with nothing but the layer's own loop.
class TimersIn : public testing::TestWithParam<bool> {
protected:
    void Run(std::function<void()> body) {
        if (GetParam())
            std::thread(body).join();
        else
            body();
    }
};
INSTANTIATE_TEST_SUITE_P(EveryThread, TimersIn, testing::Bool(), [](const auto& info) { return info.param ? "Worker" : "Gui"; });

TEST_P(TimersIn, ALateTimerDoesNotCatchUp) {
    Run([] {
        int ticks = 0;
        const auto start = steady_clock::now();
        CMsgWnd window;
        window.CreateMessageWindow("", "");
        window.SetTimer(1, 10, [&] {
            ++ticks;
            std::this_thread::sleep_for(milliseconds(50));
        });
        EXPECT_TRUE(PumpFor(20000, [&] { return ticks >= 5; }));
        window.KillTimer(1);
        const auto took = std::chrono::duration_cast<milliseconds>(steady_clock::now() - start).count();
        EXPECT_LE(ticks, took / 50 + 1);
    });
}

TEST_P(TimersIn, AKilledTimerStaysSilentAlsoWhenItsTickIsPending) {
    Run([] {
        int killed = 0;
        CMsgWnd window;
        window.CreateMessageWindow("", "");
        window.SetTimer(1, 1, [&] {
            std::this_thread::sleep_for(milliseconds(20)); // by now the other one is due
            window.KillTimer(2);
        });
        window.SetTimer(2, 10, [&] { ++killed; });
        PumpPastTimers(20);
        EXPECT_EQ(killed, 0);
        EXPECT_FALSE(window.KillTimer(2));
    });
}

TEST_P(TimersIn, ATimerTicksInALoopThatItsOwnHandlerRuns) {
    Run([] {
        int ticks = 0;
        UINT id = 0;
        id = SetThreadTimer(5, [&] {
            if (++ticks == 1) PumpFor(5000, [&] { return ticks >= 3; });
        });
        EXPECT_TRUE(PumpFor(5000, [&] { return ticks >= 3; }));
        EXPECT_TRUE(KillThreadTimer(id));
    });
}

TEST_P(TimersIn, IdsComeBackAndTimersDieWithTheirWindow) {
    Run([] {
        struct Ticked : CMsgWnd {
            explicit Ticked(std::vector<UINT>& ids) : ids(ids) { CreateMessageWindow("", ""); }
            void OnTimer(UINT id) override {
                ids.push_back(id);
                KillTimer(id);
            }
            std::vector<UINT>& ids;
        };
        std::vector<UINT> ids;
        {
            Ticked window(ids);
            EXPECT_EQ(window.SetTimer(77, 1000000), 77u);
            EXPECT_EQ(window.SetTimer(77, 5), 77u); // starts it anew
            EXPECT_TRUE(PumpFor(5000, [&] { return !ids.empty(); }));
            window.SetTimer(78, 5);
        }
        PumpPastTimers(10);
        EXPECT_EQ(ids, std::vector<UINT>{77});
    });
}

TEST_P(TimersIn, MessagesPostedBeforeATickComeFirst) {
    Run([] {
        struct Window : CMsgWnd {
            Window() {
                CreateMessageWindow("", "");
                OnMessage(WM_USER, &Window::OnUser);
            }
            LRESULT OnUser(WPARAM, LPARAM) { return ++received; }
            int received = 0;
        } window;
        int posted = 0, overtaken = 0, ticks = 0;
        window.SetTimer(1, 1, [&] {
            if (window.received != posted) ++overtaken;
            window.PostMessage(WM_USER);
            ++posted;
            ++ticks;
        });
        EXPECT_TRUE(PumpFor(10000, [&] { return ticks >= 100; }));
        EXPECT_EQ(overtaken, 0);
    });
}

TEST_P(TimersIn, KeepTheirPace) {
    Run([] {
        int ticks = 0;
        const UINT id = SetThreadTimer(2, [&] { ++ticks; });
        const auto start = steady_clock::now();
        EXPECT_TRUE(PumpFor(20000, [&] { return ticks >= 100; }));
        const auto took = std::chrono::duration_cast<milliseconds>(steady_clock::now() - start).count();
        EXPECT_GE(took, 190);
        KillThreadTimer(id);
    });
}

TEST(Timers, ThoseOfWholeSecondsComeToTickTogetherAndNeverEarly) {
    Timers timers;
    for (const UINT id : {1u, 2u, 3u}) {
        timers.Set(0, id, id * 1000, {});
        std::this_thread::sleep_for(milliseconds(7));
    }
    Timers::Timer timer;
    std::map<UINT, Timers::Time> last;
    std::set<Timers::Time> wakeUps;
    for (int ticks = 0; ticks < 200; ++ticks) {
        const Timers::Time now = timers.NextDue();
        ASSERT_TRUE(timers.Take(now, timer));
        const auto before = last.find(timer.id);
        EXPECT_TRUE(before == last.end() || now - before->second >= timer.period);
        last[timer.id] = now;
        if (ticks >= 140) wakeUps.insert(now);
    }
    EXPECT_LT(wakeUps.size(), 40u); // of 60 ticks, which fall into 33 seconds
}

TEST(Timers, ADialogOpenedByATimerThatHasEndedLetsTheProgramSleep) {
    int turns = 0;
    QObject here;
    UINT late = 0, last = 0;
    late = SetThreadTimer(1, [&] {
        std::this_thread::sleep_for(milliseconds(5)); // so the other one is overdue again as it ticks
        KillThreadTimer(late);
    });
    last = SetThreadTimer(1, [&] {
        KillThreadTimer(std::exchange(last, 0));
        QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake, &here, [&] { ++turns; });
        PumpFor(50); // as a dialog does
    });
    EXPECT_TRUE(PumpFor(5000, [&] { return !last; }));
    EXPECT_LT(turns, 40);
}
