// Programs of the suite that find each other and work together.
#include "platform/core/include/Bus.h"
#include "platform/core/bus/BusPeer.h"
#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/include/HungProgram.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "platform/core/loop/ThreadLine.h"
#include "tests/support/TestHome.h"

#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <poll.h>
#include <thread>

namespace {

struct Program : CProcess {
    explicit Program(const std::string& arguments) {
        EXPECT_TRUE(Start({.application = "bus_partner", .commandLine = "bus_partner " + arguments, .output = true}));
    }
    ~Program() override { Terminate(); }
};

HWND WaitForWindow(const std::string& title) {
    HWND window = 0;
    PumpFor(10000, [&] { return (window = FindWindow("BusPartner", title)) != 0; });
    return window;
}

} // namespace

TEST(Bus, TwoProgramsFindEachOtherAndHandOverTextsAndSettings) {
    Program answers("\"Data Manager\"");
    Program asks("Charts \"Data Manager\"");
    ASSERT_TRUE(asks.Wait(60000));
    EXPECT_EQ(asks.ExitCode(), 0) << asks.ReadAvailable();
    ASSERT_TRUE(answers.Wait(10000)); // a post has told it to end
    EXPECT_EQ(answers.ExitCode(), 5);
    EXPECT_EQ(FindWindow("BusPartner"), 0u);
}

TEST(Bus, AKilledProgramTakesItsWindowsWithIt) {
    Program program("Victim");
    const HWND window = WaitForWindow("Victim");
    ASSERT_TRUE(window);
    EXPECT_EQ(GetWindowText(window), "Victim");
    EXPECT_EQ(GetWindowProcessId(window), program.Id());
    EXPECT_TRUE(IsWindow(window));
    EXPECT_EQ(FindWindow("BusPartner", "Victim"), window); // the handle stays the same

    kill(pid_t(program.Id()), SIGSTOP); // it hears nothing now, and dies while it is being asked
    std::thread killer([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        kill(pid_t(program.Id()), SIGKILL);
    });
    EXPECT_EQ(SendMessage(window, WM_USER), 0);
    killer.join();
    ASSERT_TRUE(program.Wait(10000));
    EXPECT_FALSE(IsWindow(window));
    EXPECT_TRUE(EnumWindows("BusPartner").empty());
    EXPECT_EQ(SendMessage(window, WM_USER), 0);
    EXPECT_FALSE(PostMessage(window, WM_USER));
    for (const auto& file : std::filesystem::directory_iterator(TestHome::Folder() + "run"))
        EXPECT_EQ(file.path().string().find("." + std::to_string(program.Id()) + "-"), std::string::npos) << file.path();
}

TEST(Bus, OnlyAProgramThatHangsIsEnded) {
    Program program("Victim");
    const HWND window = WaitForWindow("Victim");
    ASSERT_TRUE(window);
    const auto hangs = [&] { return IsHungWindow(window); };
    EXPECT_FALSE(PumpFor(6000, hangs));
    EXPECT_FALSE(EndHungProgram(window));

    kill(pid_t(program.Id()), SIGSTOP);
    EXPECT_TRUE(PumpFor(20000, hangs));
    kill(pid_t(program.Id()), SIGCONT);
    EXPECT_TRUE(PumpFor(10000, [&] { return !hangs(); }));

    kill(pid_t(program.Id()), SIGSTOP);
    EXPECT_TRUE(PumpFor(20000, hangs));
    EXPECT_TRUE(EndHungProgram(window));
    EXPECT_NE(program.ExitCode(), CProcess::kStillRunning);
    EXPECT_FALSE(IsWindow(window));
}

TEST(Bus, ACrashedProgramIsGoneForTheOthersWhileItsReportIsOpen) {
    constexpr UINT kCrash = WM_USER + 6;
    Program program("Victim");
    const HWND window = WaitForWindow("Victim");
    ASSERT_TRUE(window);
    EXPECT_EQ(SendMessage(window, kCrash), 0);
    EXPECT_FALSE(program.Wait(0));
    EXPECT_FALSE(IsWindow(window));
    EXPECT_EQ(GetWindowText(window), "");
}

TEST(Bus, RequestsAreAnsweredOnTheGuiThreadAlsoWhenAProgramAsksItself) {
    ServeRequests("reverse", [](const std::string& text) {
        EXPECT_TRUE(IsGuiThread());
        return std::string(text.rbegin(), text.rend());
    });
    std::string answer;
    const std::string text = std::string(2'000'000, 'a') + "b"; // more than a socket takes at once
    ASSERT_TRUE(AskProgram(CurrentProcessId(), "reverse", text, answer));
    EXPECT_EQ(answer, "b" + std::string(2'000'000, 'a'));
    EXPECT_FALSE(AskProgram(CurrentProcessId(), "unknown", text, answer));
    EXPECT_FALSE(AskProgram(1, "reverse", text, answer));
}

TEST(Bus, WindowCallsReachTheProgramThatHasTheWindow) {
    CMsgWnd window;
    window.CreateMessageWindow("Frame", "first");
    PublishWindow({window.m_hWnd, "Frame", "first"});
    PublishWindow({window.m_hWnd, "Frame", "second"});
    EXPECT_EQ(FindWindow("Frame", "first"), 0u);
    EXPECT_EQ(FindWindow("Frame", "second"), window.m_hWnd);
    EXPECT_EQ(GetWindowText(window.m_hWnd), "second");

    WindowPlacementData kept;
    SetForeignWindowCalls({.getPlacement =
                               [&](HWND, WindowPlacementData& out) {
                                   out = kept;
                                   return true;
                               },
                           .setPlacement =
                               [&](HWND, const WindowPlacementData& in) {
                                   kept = in;
                                   return true;
                               }});
    WindowPlacementData placement;
    placement.values[10] = -7;
    EXPECT_TRUE(SetWindowPlacement(window.m_hWnd, placement));
    WindowPlacementData back;
    EXPECT_TRUE(GetWindowPlacement(window.m_hWnd, back));
    EXPECT_EQ(back.values[10], -7);
    EXPECT_FALSE(ShowWindow(window.m_hWnd, 1)); // nobody answers that here
    SetForeignWindowCalls({});
    WithdrawWindow(window.m_hWnd);
    EXPECT_EQ(FindWindow("Frame"), 0u);
}

TEST(Bus, ABroadcastReachesFramesOfAllPrograms) {
    struct Frame : CMsgWnd {
        Frame() {
            CreateMessageWindow("BusPartner", "Own");
            PublishWindow({m_hWnd, "BusPartner", "Own"});
            OnMessage(WM_USER + 5, &Frame::OnEnd); // what ends the other program
        }
        ~Frame() override { WithdrawWindow(m_hWnd); }
        LRESULT OnEnd(WPARAM, LPARAM) { return ++heard; }
        int heard = 0;
    } frame;
    Program program("Other");
    ASSERT_TRUE(WaitForWindow("Other"));
    BroadcastMessage(WM_USER + 5, 3);
    EXPECT_EQ(frame.heard, 1);
    ASSERT_TRUE(program.Wait(10000));
    EXPECT_EQ(program.ExitCode(), 3);
}

TEST(Bus, AWindowThatTakesNothingIsNotFloodedWithPosts) {
    struct Counter : CMsgWnd {
        Counter() { OnMessage(WM_DISPLAYCHANGE, &Counter::OnMessageCame); }
        LRESULT OnMessageCame(WPARAM, LPARAM) { return ++count; }
        int count = 0;
    } window;
    window.CreateMessageWindow("Flooded", "");
    PublishWindow({window.m_hWnd, "Flooded", ""});
    const auto message = [&](BusCall call) {
        ByteWriter out;
        out.U8(uint8_t(call));
        out.U32(uint32_t(window.m_hWnd));
        out.U32(WM_DISPLAYCHANGE);
        out.Zeros(16);
        return out.Release();
    };
    const auto programs = ProgramEntry::Living();
    const auto own = std::ranges::find(programs, CurrentProcessId(), &ProgramWindows::process);
    ASSERT_NE(own, programs.end());
    const auto link = BusPeer(own->id, own->process).Connect();
    ASSERT_TRUE(link);
    for (int i = 0; i < 12000; ++i) link->Write(message(BusCall::Post));
    link->Write(message(BusCall::Send)); // when this is answered, all before it has been taken from the link
    ThreadLine& line = ThreadLine::Current();
    for (std::vector<uint8_t> answer; !link->Next(answer);) {
        line.WaitForWork(EndOf(100), link->Descriptor(), short(POLLIN | (link->HasRest() ? POLLOUT : 0)));
        line.ServeSent();
        ASSERT_TRUE(link->WriteRest() && link->Read());
    }
    EXPECT_EQ(window.count, 1);
    EXPECT_TRUE(PumpFor(10000, [&] { return line.IsEmpty(); }));
    EXPECT_EQ(window.count, 10001);
    WithdrawWindow(window.m_hWnd);
}

TEST(Atoms, AreCountedAndShared) {
    const WORD atom = GlobalAddAtom("Layouts\\Main.wsp");
    EXPECT_GE(atom, 0xC000);
    EXPECT_EQ(GlobalAddAtom("Layouts\\Main.wsp"), atom);
    EXPECT_NE(GlobalAddAtom("Layouts\\main.wsp"), atom);
    EXPECT_TRUE(GlobalDeleteAtom(atom));
    EXPECT_EQ(GlobalGetAtomName(atom), "Layouts\\Main.wsp");
    EXPECT_TRUE(GlobalDeleteAtom(atom));
    EXPECT_EQ(GlobalGetAtomName(atom), "");
    EXPECT_FALSE(GlobalDeleteAtom(atom));
    EXPECT_FALSE(GlobalDeleteAtom(7));
    EXPECT_EQ(GlobalAddAtom(std::string(5000, 'x')), 0);
}
