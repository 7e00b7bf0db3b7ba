// Dialogs that come up by themselves, which no command reaches.
#include "platform/ui/include/TestDriver.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/ServerDialogs.h"
#include "ravolt/frame/WorkspaceDialogs.h"

#include <gtest/gtest.h>

static int Answer(CDialog& dialog, UINT button) {
    drive::OnNextDialog(dialog.Number(), [button](CDialog& open) { EXPECT_TRUE(drive::Click(open, button)); });
    return dialog.DoModal();
}

TEST(Questions, EndWithWhatWasClicked) {
    constexpr UINT kRightToLeftButton = 5, kLastWindowButton = 12;
    CDlgWindowArrange arrange;
    EXPECT_EQ(Answer(arrange, kRightToLeftButton), kRightToLeft);
    EXPECT_EQ(Answer(arrange, kLastWindowButton), kSizeOfLast);
    CDlgSaveWorkspace save("Save changes to Morning?", 0);
    EXPECT_EQ(Answer(save, IDNO), IDNO);
    CDlgDualFeedAwareForcedLogoff logoff("Your account has logged on elsewhere.");
    EXPECT_EQ(Answer(logoff, IDOK), IDOK);
}

TEST(Questions, CancelAlsoTakesBackThatNobodyShallAskAgain) {
    constexpr UINT kSaveChoice = 1851;
    constexpr int kAsk = 0, kNeverSave = 1;
    for (const auto& [button, option] : {std::pair(UINT(IDCANCEL), kAsk), {UINT(IDNO), kNeverSave}}) {
        CDlgSaveWorkspace save("Save changes to Morning?", kAsk);
        drive::OnNextDialog(save.Number(), [&, button = button](CDialog& open) {
            drive::OnNextMessageBox(IDOK);
            EXPECT_TRUE(drive::Select(open, kSaveChoice, "Never remind me to save workspace changes"));
            EXPECT_TRUE(drive::Click(open, button));
        });
        EXPECT_EQ(save.DoModal(), int(button));
        EXPECT_EQ(save.m_option, option);
    }
}

TEST(Questions, TakeAKeyAloneAsTheirAnswerAndNoneFromAWord) {
    const auto rest = [](int ms) { PumpFor(ms, [] { return false; }); };
    CDlgSaveWorkspace save("Save changes to Morning?", 0);
    drive::OnNextDialog(save.Number(), [&](CDialog& open) {
        rest(1200); // long enough to have been read
        for (const char* word : {"UNH", "YUM", "NVDA"}) {
            for (const char* letter = word; *letter; ++letter) drive::Key(std::string(1, *letter));
            drive::Key("Enter");
            rest(600);
            EXPECT_TRUE(open.IsWindowVisible()) << word;
        }
        drive::Key("n");
        rest(600);
        EXPECT_FALSE(open.IsWindowVisible());
    });
    EXPECT_EQ(save.DoModal(), IDNO);
}

TEST(Notices, GoWhenTheirTimeHasCome) {
    DlgModelessMsg standBy(nullptr);
    ASSERT_TRUE(standBy.Create());
    standBy.SendMessage(WM_CLOSE);
    EXPECT_TRUE(standBy.IsWindowVisible()) << "only the connection takes it away";
    standBy.DestroyWindow();

    auto* files = new CDlgModelessSynchronizingArkwellFiles(nullptr); // deletes itself
    ASSERT_TRUE(files->Create());
    const HWND window = files->m_hWnd;
    files->SendMessage(WM_CLOSE);
    EXPECT_FALSE(CWnd::FromWindowHandle(window));

    EXPECT_EQ(CDlgSwitchingServers().DoModal(), IDOK);
}
