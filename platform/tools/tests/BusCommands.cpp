#include "platform/core/include/Bus.h"
#include "platform/core/include/BusFilter.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Process.h"
#include "tests/support/OwnProcess.h"

#include <gtest/gtest.h>

namespace {

struct Frame : CMsgWnd {
    Frame() {
        CreateMessageWindow("RavoltMain", "Ravolt - main");
        PublishWindow({m_hWnd, "RavoltMain", "Ravolt - main"});
        OnMessage(WM_USER, &Frame::OnUser);
        OnMessage(WM_KEYDOWN, &Frame::OnUser);
        OnMessage(RegisterWindowMessage("RAVOLT_EXPR_SEND"), &Frame::OnText);
    }
    ~Frame() override { WithdrawWindow(m_hWnd); }
    LRESULT OnUser(WPARAM w, LPARAM l) { return LRESULT(w) - l; }
    LRESULT OnText(WPARAM, LPARAM atom) {
        text = GlobalGetAtomName(WORD(atom));
        return 1;
    }
    std::string text;
};

std::string Suite(const std::string& arguments) {
    CProcess program;
    EXPECT_TRUE(program.Start({.application = "suite", .commandLine = "suite " + arguments, .output = true}));
    EXPECT_TRUE(program.Wait(30000)); // answers what the tool sends here
    return program.ReadAvailable();
}

} // namespace

TEST(Suite, SeesWindowsAndSendsThemMessages) {
    Frame frame;
    TakeFromBus({WM_USER, RegisterWindowMessage("RAVOLT_EXPR_SEND")});
    EXPECT_EQ(Suite("windows RavoltMain"), std::to_string(CurrentProcessId()) + "\tRavoltMain\tRavolt - main\n");
    EXPECT_EQ(Suite("send RavoltMain 1024 0x10 -3"), "19\n");
    EXPECT_EQ(Suite("send \"RavoltMain/Ravolt - main\" RAVOLT_EXPR_SEND 0 \"close > open\""), "1\n");
    EXPECT_EQ(frame.text, "close > open");
    EXPECT_EQ(Suite("send RavoltMain/other 1024"), "no such window; \"suite windows\" lists them\n");
    EXPECT_EQ(Suite("clip set \"two words\""), "");
    EXPECT_EQ(Suite("clip get"), "two words\n");
}

TEST(Suite, InputDoesNotReachAWindowBehindADialog) {
    Frame frame;
    EXPECT_EQ(Suite("send RavoltMain 256 19"), "19\n");
    SetForeignWindowCalls({.takesInput = [](HWND) { return false; }});
    EXPECT_EQ(Suite("send RavoltMain 256 19"), "0\n");
    SetForeignWindowCalls({});
}

TEST(Suite, MessagesThatMayCarryAddressesDoNotArrive) {
    if (RunsInOwnProcess()) return;
    Frame frame;
    EXPECT_EQ(Suite("send RavoltMain 1024 19"), "0\n");
    EXPECT_EQ(Suite("send RavoltMain RAVOLT_EXPR_SEND 0 XYZ"), "0\n");
    TakeFromBus({WM_USER});
    EXPECT_EQ(Suite("send RavoltMain 1024 19"), "19\n");
    EXPECT_FALSE(IsTakenFromBus(WM_NCCALCSIZE));
}
