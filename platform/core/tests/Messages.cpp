// Posted and sent messages between threads, in nested loops and to windows that go.
#include "platform/core/include/Bus.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Threads.h"
#include "tests/support/Pump.h"

#include <QCoreApplication>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <optional>
#include <set>
#include <stdexcept>
#include <thread>

namespace {

constexpr UINT kNumber = WM_USER + 1, kAsk = WM_USER + 2, kNested = WM_USER + 3;

struct Receiver : CMsgWnd {
    Receiver() {
        CreateMessageWindow("Receiver", "");
        OnMessage(kNumber, &Receiver::OnNumber);
        OnMessage(kAsk, &Receiver::OnAsk);
        OnMessage(kNested, &Receiver::OnNested);
    }
    LRESULT OnNumber(WPARAM sender, LPARAM number) {
        if (posting) ++insidePoster;
        if (number != next[sender]++) ++outOfOrder;
        ++count;
        return 0;
    }
    LRESULT OnAsk(WPARAM w, LPARAM l) { return LRESULT(w) * 2 + l; }
    LRESULT OnNested(WPARAM, LPARAM) { // what a modal dialog does
        PumpFor(3);
        return 0;
    }
    LPARAM next[8] = {};
    int count = 0, outOfOrder = 0, insidePoster = 0;
    bool posting = false;
};

} // namespace

TEST(Messages, KeepTheirOrderWhileModalLoopsOpenAndClose) {
    Receiver window;
    constexpr int kEach = 10000;
    std::vector<std::thread> senders;
    for (int sender = 0; sender < 4; ++sender)
        senders.emplace_back([&window, sender, target = window.m_hWnd] {
            for (int i = 0; i < kEach; ++i) {
                PostMessage(target, kNumber, sender, i);
                if (i % 2000 == 0) PostMessage(target, kNested);
            }
        });
    for (int i = 0; i < 100; ++i) {
        window.posting = true;
        window.PostMessage(kNumber, 4, i);
        window.posting = false;
    }
    EXPECT_TRUE(PumpFor(20000, [&] { return window.count == 4 * kEach + 100; }));
    for (std::thread& sender : senders) sender.join();
    EXPECT_EQ(window.count, 4 * kEach + 100);
    EXPECT_EQ(window.outOfOrder, 0);
    EXPECT_EQ(window.insidePoster, 0);
}

TEST(Messages, ToAWindowThatIsGoneCallTheirDropFunctionOnce) {
    std::vector<LPARAM> dropped;
    auto drop = [&](LPARAM l) { dropped.push_back(l); };
    HWND gone;
    {
        Receiver window;
        gone = window.m_hWnd;
        EXPECT_TRUE(PostMessage(gone, kNumber, 0, 1, drop));
    }
    EXPECT_FALSE(PostMessage(gone, kNumber, 0, 2, drop));
    EXPECT_FALSE(PostMessage(0, kNumber, 0, 3, drop));
    EXPECT_EQ(dropped, (std::vector<LPARAM>{2, 3}));
    PumpUntilIdle();
    EXPECT_EQ(dropped, (std::vector<LPARAM>{2, 3, 1}));
    EXPECT_EQ(SendMessage(gone, kAsk, 1, 1), 0);
    EXPECT_FALSE(IsWindow(gone));
}

TEST(Messages, SentFromAnotherThreadBringTheAnswerBack) {
    Receiver window;
    std::atomic<LRESULT> answer = 0;
    std::thread sender([&] { answer = window.SendMessage(kAsk, 20, 2); });
    EXPECT_TRUE(PumpFor(5000, [&] { return answer == 42; }));
    sender.join();
}

TEST(Messages, SentToAThreadThatJoinsOrWaitsAreAnswered) {
    Receiver window;
    CThread worker;
    worker.Start([&] { return int(window.SendMessage(kAsk, 20, 2)); });
    ASSERT_TRUE(worker.Join(10000));
    EXPECT_EQ(worker.Result(), 42);

    CEvent done;
    worker.Start([&] {
        const int answer = int(window.SendMessage(kAsk, 3, 1));
        done.Set();
        return answer;
    });
    EXPECT_TRUE(done.Wait(10000));
}

// Two threads that send to each other, each from within the handler of the other's message.
TEST(Messages, ThreadsThatSendToEachOtherDoNotHang) {
    struct Partner : CMsgWnd {
        Partner() { OnMessage(kAsk, &Partner::OnAsk); }
        LRESULT OnAsk(WPARAM depth, LPARAM) { return depth ? ::SendMessage(other, kAsk, depth - 1) + 1 : 0; }
        std::atomic<HWND> other = 0;
    };
    Partner here;
    here.CreateMessageWindow("Partner", "");
    std::atomic<bool> done = false;
    std::thread thread([&] {
        Partner there;
        there.CreateMessageWindow("Partner", "");
        there.other = here.m_hWnd;
        here.other = there.m_hWnd;
        PumpFor(20000, [&] { return done.load(); });
    });
    ASSERT_TRUE(PumpFor(5000, [&] { return here.other != 0; }));
    EXPECT_EQ(here.SendMessage(kAsk, 9), 9);
    done = true;
    thread.join();
    EXPECT_EQ(SendMessage(here.other, kAsk, 1), 0); // its windows went with the thread
}

TEST(Messages, AHandlerThatPostsToItselfStarvesNothing) {
    struct Restless : CMsgWnd {
        Restless() { OnMessage(kNumber, &Restless::OnNumber); }
        LRESULT OnNumber(WPARAM, LPARAM) {
            ++count;
            PostMessage(kNumber);
            return 0;
        }
        int count = 0;
    } window;
    window.CreateMessageWindow("Restless", "");
    int ticks = 0;
    window.SetTimer(1, 10, [&] { ++ticks; });
    window.PostMessage(kNumber);
    EXPECT_TRUE(PumpFor(10000, [&] { return ticks >= 10; }));
    EXPECT_GT(window.count, ticks);
}

TEST(Messages, FunctionsRunOnTheGuiThreadInLineWithMessages) {
    Receiver window;
    int countThen = -1;
    bool onGuiThread = false;
    std::thread([&] {
        PostMessage(window.m_hWnd, kNumber, 0, 0);
        PostFunction([&] {
            countThen = window.count;
            onGuiThread = IsGuiThread();
        });
        PostMessage(window.m_hWnd, kNumber, 0, 1);
    }).join();
    EXPECT_TRUE(PumpFor(5000, [&] { return window.count == 2; }));
    EXPECT_EQ(countThen, 1);
    EXPECT_TRUE(onGuiThread);
}

TEST(Messages, AWindowMayEndItselfInItsOwnHandler) {
    struct Mortal : CMsgWnd {
        explicit Mortal(bool& ended) : ended(ended) { OnMessage(kNumber, &Mortal::OnNumber); }
        LRESULT OnNumber(WPARAM, LPARAM) { return DestroyWindow(); }
        void PostNcDestroy() override {
            ended = true;
            delete this;
        }
        bool& ended;
    };
    bool ended = false;
    auto* window = new Mortal(ended);
    window->CreateMessageWindow("Mortal", "");
    const HWND handle = window->m_hWnd;
    window->PostMessage(kNumber);
    window->PostMessage(kNumber);
    PumpUntilIdle();
    EXPECT_TRUE(ended);
    EXPECT_FALSE(IsWindow(handle));
}

TEST(Messages, QuitEndsTheLoopBehindWhatWasPostedBefore) {
    for (const bool ownThread : {false, true}) {
        int code = 0, count = 0;
        bool pumped = true;
        auto run = [&] {
            Receiver window;
            window.PostMessage(kNumber, 0, 0);
            PostMessage(window.m_hWnd, WM_QUIT, 7);
            window.PostMessage(kNumber, 0, 1);
            code = RunLoop();
            count = window.count;
            // A quit that a nested loop took still ends the next one.
            PostQuitMessage(8);
            pumped = PumpFor(5000, [] { return false; });
            EXPECT_TRUE(IsQuitting());
            EXPECT_FALSE(PumpFor(5000));
            EXPECT_EQ(RunLoop(), 8);
            EXPECT_FALSE(IsQuitting());
        };
        if (ownThread)
            std::thread(run).join();
        else
            run();
        EXPECT_EQ(code, 7);
        EXPECT_GE(count, 1);
        EXPECT_FALSE(pumped);
    }
}

TEST(Messages, FiltersSwallowInputAndHooksSeeEverything) {
    struct Keys : CMsgWnd {
        LRESULT WindowProc(UINT message, WPARAM, LPARAM) override {
            seen.push_back(message);
            return 0;
        }
        std::vector<UINT> seen;
    } window;
    window.CreateMessageWindow("Keys", "");
    std::vector<UINT> hooked;
    int filter = 0;
    const int hook = AddMessageHook([&](const MSG& m) { hooked.push_back(m.message); });
    filter = AddMessageFilter([&](MSG& m) {
        if (m.message != WM_KEYDOWN) return false;
        RemoveMessageFilter(filter); // leaves inside the call
        return true;
    });
    for (UINT message : {UINT(WM_KEYDOWN), UINT(WM_KEYDOWN), kNumber}) window.PostMessage(message);
    PumpUntilIdle();
    RemoveMessageHook(hook);
    window.PostMessage(kAsk);
    PumpUntilIdle();
    EXPECT_EQ(window.seen, (std::vector<UINT>{WM_KEYDOWN, kNumber, kAsk}));
    EXPECT_EQ(hooked, (std::vector<UINT>{WM_KEYDOWN, WM_KEYDOWN, kNumber}));
}

TEST(Messages, IdleComesWhenTheLineHasRunEmpty) {
    Receiver window;
    PumpUntilIdle();
    int idle = 0, countThen = 0;
    SetIdleHandler([&] {
        ++idle;
        countThen = window.count;
    });
    for (int i = 0; i < 3; ++i) window.PostMessage(kNumber, 0, i);
    EXPECT_TRUE(PumpFor(5000, [&] { return idle > 0; }));
    EXPECT_EQ(countThen, 3);
    int ticks = 0; // nothing but these since
    const UINT timer = SetThreadTimer(1, [&] { ++ticks; });
    EXPECT_TRUE(PumpFor(5000, [&] { return ticks >= 10; }));
    KillThreadTimer(timer);
    EXPECT_LE(idle, 2);
    SetIdleHandler({});
}

// An event of the toolkit that waits while a message before it is handled.
struct Held : QObject {
    bool event(QEvent* event) override {
        types.push_back(event->type());
        return true;
    }
    std::vector<int> types;
};

TEST(Messages, InputHeldBackByADialogIsDropped) {
    Receiver window;
    Held widget;
    window.PostMessage(kNested); // queued first, but the toolkit's loop would take it later
    for (auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonDblClick, QEvent::Enter, QEvent::MouseButtonRelease})
        QCoreApplication::postEvent(&widget, new QEvent(type), Qt::HighEventPriority);
    EXPECT_TRUE(PumpFor(5000, [&] { return std::ranges::count(widget.types, QEvent::MouseButtonRelease) > 0; }));
    EXPECT_EQ(widget.types, (std::vector<int>{QEvent::Enter, QEvent::MouseButtonRelease}));
}

TEST(Messages, TheToolkitsOwnWorkGoesOnUnderADialogThatAMessageOpens) {
    Held engine;
    std::optional<bool> worked;
    PostFunction([&] { worked = PumpFor(2000, [&] { return !engine.types.empty(); }); });
    QCoreApplication::postEvent(&engine, new QTimerEvent(0), Qt::HighEventPriority);
    ASSERT_TRUE(PumpFor(10000, [&] { return worked.has_value(); }));
    EXPECT_TRUE(*worked);
}

TEST(Messages, AnEventWhoseReceiverAMessageHasEndedIsDropped) {
    auto* widget = new Held;
    PostFunction([=] { delete widget; });
    QCoreApplication::postEvent(widget, new QEvent(QEvent::Enter), Qt::HighEventPriority);
    PumpUntilIdle();
}

TEST(Messages, AVisibleWindowHangsWhenItsThreadTakesNothingForFiveSeconds) {
    Receiver window;
    PublishWindow({window.m_hWnd, "Receiver", ""});
    CThread monitor;
    PumpUntilIdle();
    std::vector<int> hung;
    PostFunction([&] {
        monitor.Start([&] {
            hung.push_back(IsHungWindow(window.m_hWnd));
            std::this_thread::sleep_for(std::chrono::milliseconds(5100));
            hung.push_back(IsHungWindow(window.m_hWnd));
            return 0;
        });
        while (monitor.IsRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(1)); // takes nothing
    });
    PumpUntilIdle();
    monitor.Join();
    hung.push_back(IsHungWindow(window.m_hWnd));
    EXPECT_EQ(hung, (std::vector<int>{false, true, false}));
    WithdrawWindow(window.m_hWnd);
}

TEST(Messages, AnExceptionThatLeavesAHandlerIsReportedAndTheLoopGoesOn) {
    static std::vector<std::string> reported;
    reported.clear();
    const CheckHook before = SetCheckHook([](const char*, int, const char*, const char* what) { reported.push_back(what); });
    struct Throwing : QObject {
        bool event(QEvent*) override { throw std::runtime_error("event"); }
    } object;
    Receiver window;
    QCoreApplication::postEvent(&object, new QEvent(QEvent::Enter));
    PostFunction([] { throw std::runtime_error("posted"); });
    window.SetTimer(1, 1, [&] {
        window.KillTimer(1);
        throw std::runtime_error("timer");
    });
    window.PostMessage(kNumber);
    EXPECT_TRUE(PumpFor(5000, [&] { return reported.size() == 3; }));
    EXPECT_EQ(window.count, 1);
    EXPECT_THAT(reported, testing::UnorderedElementsAre("event", "posted", "timer"));
    SetCheckHook(before);
}

TEST(Messages, ClassesStayWhileTheyHaveWindows) {
    EXPECT_TRUE(RegisterClass("feedmgr"));
    EXPECT_FALSE(RegisterClass("feedmgr"));
    {
        CMsgWnd window;
        window.CreateMessageWindow("feedmgr", "");
        EXPECT_FALSE(UnregisterClass("feedmgr"));
        EXPECT_TRUE(IsClassRegistered("feedmgr"));
    }
    EXPECT_TRUE(UnregisterClass("feedmgr"));
    EXPECT_FALSE(IsClassRegistered("feedmgr"));
}

TEST(Messages, RegisteredNumbersOfTheSuiteDiffer) {
    std::set<UINT> numbers;
    for (const char* name : {"RAVOLT_EXPR_SEND", "RAVOLT_EXPR_RECEIVE", "RAVOLT_WORKSPACE_SEND", "RAVOLT_WORKSPACE_RECEIVE",
                             "RAVOLT_OPTION_PARAMS_CHANGE", "WordPadPrinterChanged", "commdlg_FindReplace"}) {
        const UINT number = RegisterWindowMessage(name);
        EXPECT_GE(number, 0xC000u);
        EXPECT_LE(number, 0xFFFFu);
        numbers.insert(number);
    }
    EXPECT_EQ(numbers.size(), 7u);
    EXPECT_EQ(RegisterWindowMessage("Ravolt_Expr_Send"), RegisterWindowMessage("RAVOLT_EXPR_SEND"));
}

TEST(Commands, LaterBindingsWinAndHandlersMayPassThemOn) {
    struct Base : CCmdTarget {
        Base() {
            OnCommandRange(100, 199, &Base::OnRange);
            OnCommand(150, &Base::OnOne);
            OnUpdateCommand(150, &Base::OnUpdate);
        }
        void OnRange(UINT id) { log += "r" + std::to_string(id); }
        void OnOne() { log += "one"; }
        void OnUpdate(CCmdUI& ui) { ui.Enable(FALSE); }
        std::string log;
    };
    struct Derived : Base {
        Derived() { OnCommand(120, &Derived::OnPass); }
        BOOL OnPass(UINT) {
            log += "pass";
            return FALSE;
        }
    } target;
    EXPECT_TRUE(target.OnCmdMsg(150, CN_COMMAND));
    EXPECT_TRUE(target.OnCmdMsg(101, CN_COMMAND));
    EXPECT_FALSE(target.OnCmdMsg(120, CN_COMMAND));
    EXPECT_FALSE(target.OnCmdMsg(99, CN_COMMAND));
    EXPECT_EQ(target.log, "oner101pass");
    CCmdInfo info;
    EXPECT_TRUE(target.OnCmdMsg(101, CN_COMMAND, nullptr, &info));
    EXPECT_EQ(info.target, &target);
    CCmdUI ui;
    EXPECT_TRUE(target.OnCmdMsg(150, CN_UPDATE_COMMAND_UI, &ui));
    EXPECT_FALSE(ui.m_enabled);
    EXPECT_FALSE(target.OnCmdMsg(101, CN_UPDATE_COMMAND_UI, &ui));
    EXPECT_EQ(target.log, "oner101pass");
}
