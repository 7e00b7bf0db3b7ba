#include "ECommon/Globals.h"
#include "client/include/HostRecords.h"
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/ListCtrl.h"
#include "ravolt/frame/ConnectionDialogs.h"
#include "ravolt/frame/LogonDialogs.h"
#include "ravolt/frame/ServerDialogs.h"
#include "ravolt/frame/YesNoXDialog.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

void Click(CDialog& dialog, UINT id) { dynamic_cast<CButton&>(*dialog.GetDlgItem(id)).Click(); }

// Runs it; `use` is called once it is shown, and has to end it.
int RunDialog(CDialog& dialog, std::function<void()> use) {
    UINT timer = 0;
    timer = SetThreadTimer(20, [&] {
        KillThreadTimer(timer);
        use();
    });
    return dialog.DoModal();
}

} // namespace

TEST(CloseQuestion, FoldsItsOptionsAndTakesThemOnlyWithAnAnswer) {
    CDlgCloseDmOnShutdown dialog(false);
    dialog.m_alsoClose = 0;
    const auto untick = [&] { Click(dialog, 2448); };
    EXPECT_EQ(RunDialog(dialog,
                        [&] {
                            const int folded = dialog.GetClientRect().Height();
                            EXPECT_EQ(dialog.GetDlgItemText(1257), ">> More");
                            EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(2505)) << "No, as the manager is to stay";
                            Click(dialog, 1257);
                            EXPECT_GT(dialog.GetClientRect().Height(), folded + 40);
                            EXPECT_EQ(dialog.GetDlgItemText(1257), "<< Less");
                            Click(dialog, 1257);
                            EXPECT_EQ(dialog.GetClientRect().Height(), folded);
                            untick();
                            dialog.SendMessage(WM_CLOSE);
                        }),
              IDCANCEL);
    EXPECT_EQ(dialog.m_askAgain, 1);
    EXPECT_EQ(RunDialog(dialog,
                        [&] {
                            untick();
                            Click(dialog, 2504);
                        }),
              IDYES);
    EXPECT_EQ(dialog.m_askAgain, 0);
}

TEST(CloseQuestion, EnterEndsNoDataManagerThatOthersNeed) {
    for (const bool servesOthers : {false, true}) {
        CDlgCloseDmOnShutdown dialog(servesOthers);
        RunDialog(dialog, [&] {
            EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(servesOthers ? 2505 : 2504));
            EXPECT_EQ(dialog.GetDlgItemText(1142).starts_with("Other programs"), servesOthers);
            dialog.SendMessage(WM_CLOSE);
        });
    }
}

TEST(FasterServer, TakesTheModeWithEitherAnswer) {
    for (const UINT answer : {IDOK, IDCANCEL}) {
        CDlgYesNoX dialog("Switch?", 0);
        EXPECT_EQ(RunDialog(dialog,
                            [&] {
                                EXPECT_EQ(dialog.GetDlgItemText(1142), "Switch?");
                                Click(dialog, 1170);
                                Click(dialog, answer);
                            }),
                  int(answer));
        EXPECT_EQ(dialog.m_nSwitchMode, 1);
    }
}

TEST(ServerList, SortsByNumbersAndAnswersTheChosenOne) {
    CGlobals globals;
    CDlgServerList dialog({{0x0A00007F, 0, 2290, 0, 90}, {0x0900007F, 0, 2290, 0, 0x10007}, {0x6400007F, 0, 80, 0, 1200}});
    const auto click = [&](int code, int item, int column) {
        NMLISTVIEW notice;
        notice.hwndFrom = dialog.GetDlgItem(1071)->m_hWnd;
        notice.idFrom = 1071;
        notice.code = code;
        notice.iItem = item;
        notice.iSubItem = column;
        dialog.SendMessage(WM_NOTIFY, 1071, LPARAM(&notice));
    };
    const int answer = RunDialog(dialog, [&] {
        auto& list = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(1071));
        const auto order = [&](int column) {
            std::string texts;
            for (int i = 0; i < list.GetItemCount(); ++i) texts += list.GetItemText(i, column) + " ";
            return texts;
        };
        click(LVN_COLUMNCLICK, -1, 2);
        EXPECT_EQ(order(2), "1200 90 7 ");
        click(LVN_COLUMNCLICK, -1, 2);
        EXPECT_EQ(order(2), "7 90 1200 ");
        click(LVN_COLUMNCLICK, -1, 0);
        EXPECT_EQ(order(0), "127.0.0.100:80 127.0.0.10:2290 127.0.0.9:2290 ");
        click(NM_DBLCLK, 0, 0);
    });
    EXPECT_EQ(answer, IDOK);
    EXPECT_EQ(dialog.m_choice.ip, 0x6400007Fu);
    EXPECT_EQ(dialog.m_choice.port, 80);
}

TEST(FilesOfTheService, AreNamedWithTheirStates) {
    FileSyncEntry table[6] = {};
    const int32_t states[] = {-1, -6, -7, 0, 12};
    for (size_t i = 0; i < std::size(states); ++i) {
        table[i].size = sizeof *table;
        table[i].state = states[i];
        std::strcpy(table[i].name, "a.tab");
    }
    std::memset(table[4].name, 'x', sizeof table[4].name); // not ended
    EXPECT_EQ(CDlgModelessSynchronizingArkwellFiles::Describe(table),
              "   a.tab: <done>\r\n   a.tab: <create error>\r\n   a.tab: <error -7>\r\n   a.tab: <block 0>\r\n   " + std::string(100, 'x')
                  + ": <block 12>\r\n");
}

TEST(Logon, LeavesTheWorkspaceToTheFirstOfTwoServices) {
    CGlobals globals;
    for (const bool second : {false, true}) {
        globals.m_bMaintainZentrikConnection = second;
        CDlgLogon_Arkwell dialog;
        dialog.m_sUserName = "name";
        dialog.m_nWorkspaceChoice = 1;
        EXPECT_EQ(RunDialog(dialog,
                            [&] {
                                EXPECT_EQ(dialog.GetDlgItem(1063)->IsWindowVisible(), !second);
                                EXPECT_EQ(CWnd::GetFocus(), dialog.GetDlgItem(1002));
                                dialog.SetDlgItemText(1002, "Secret");
                                Click(dialog, 1);
                            }),
                  IDOK);
        EXPECT_EQ(dialog.m_sPassword, "Secret");
        EXPECT_EQ(dialog.m_nWorkspaceChoice, 1);
    }
}
