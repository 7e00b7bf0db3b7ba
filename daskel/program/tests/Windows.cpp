#include "daskel/delivery/DkAuths.h"
#include "daskel/dialogs/DaskelFrame.h"
#include "daskel/dialogs/DiagnosticsDialog.h"
#include "daskel/dialogs/PelmorBox.h"
#include "daskel/dialogs/SettingsDialog.h"
#include "daskel/dialogs/SymbolMonitor.h"
#include "daskel/dialogs/UserDialog.h"
#include "daskel/dialogs/UsersDialog.h"
#include "daskel/tests/FeedRig.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/TestDriver.h"

using testing::HasSubstr;

namespace {

class Windows : public FeedRig {
protected:
    void OpenFrame(int show = SW_SHOWNORMAL) {
        m_frame = DaskelFrame::Open(Shell());
        ASSERT_TRUE(m_frame);
        m_window = m_frame->m_hWnd;
        m_frame->ShowWindow(show);
    }
    ~Windows() override {
        if (IsWindow(m_window)) m_frame->DestroyWindow();
    }

    void Command(UINT command) { m_frame->SendMessage(WM_COMMAND, command); }
    static CWnd* Dialog(UINT number) { return drive::Find(std::to_string(number)); }
    static std::string TableText(CWnd& dialog, UINT id) {
        auto& table = dynamic_cast<CListCtrl&>(*dialog.GetDlgItem(id));
        std::string text;
        for (int row = 0; row < table.GetItemCount(); ++row)
            for (int column = 0; column < table.GetHeaderCtrl()->GetItemCount(); ++column) text += table.GetItemText(row, column) + '|';
        return text;
    }

    DaskelFrame* m_frame = nullptr;
    HWND m_window = 0;
};

} // namespace

TEST_F(Windows, ARefusedAccountHasABoxThatGoesWhenTheLinkComes) {
    Start();
    OpenFrame();
    m_server.Accept({.status = kWrongUser});
    ASSERT_TRUE(WaitUntil([] { return Dialog(CPelmorBox::kNumber); }));
    EXPECT_THAT(Dialog(CPelmorBox::kNumber)->GetDlgItemText(CPelmorBox::kNoticeControl), HasSubstr("Invalid Username or PSW."));
    EXPECT_TRUE(WaitUntil([&] { return m_frame->Area().Report().state == "Account Refused"; }));

    Command(DaskelFrame::kReconnect);
    m_server.Accept();
    EXPECT_TRUE(WaitUntil([&] { return !Dialog(CPelmorBox::kNumber) && m_frame->Area().Report().state == "Connected"; }));
}

TEST_F(Windows, AHiddenWindowShowsNoBox) {
    Start("HIDE");
    OpenFrame(SW_HIDE);
    m_server.Accept({.status = kAlreadyConnected});
    EXPECT_TRUE(WaitUntil([&] { return m_frame->Area().Report().notice == "Username is already connected to the remote server"; }));
    EXPECT_FALSE(Dialog(CPelmorBox::kNumber));
    Shell().HideOnRequest(false);
    EXPECT_TRUE(m_frame->IsWindowVisible());
}

TEST_F(Windows, SettingsWriteWhatHasChangedAndReconnect) {
    Connect();
    OpenFrame();
    ScriptedDataServer other;
    drive::OnNextDialog(SettingsDialog::kNumber, [&](CDialog& dialog) {
        EXPECT_FALSE(dialog.GetDlgItem(SettingsDialog::kPort)->IsWindowEnabled());
        drive::Set(dialog, SettingsDialog::kServer1, other.Address());
        drive::Set(dialog, SettingsDialog::kPassword, "changed");
        drive::Click(dialog, SettingsDialog::kKeepSymbols);
        drive::Click(dialog, IDOK);
    });
    Command(DaskelFrame::kSettings);
    EXPECT_EQ(other.Accept().password, "changed");
    EXPECT_THAT(PrivateProfileKeys("DASKEL", "daskel.ini"),
                testing::UnorderedElementsAre("startpath", "InternetServer", "InternetUserName", "InternetPassword", "KeepSymbols"));
    EXPECT_EQ(GetPrivateProfileSecret("DASKEL", "InternetPassword", "", "daskel.ini"), "changed");
}

TEST_F(Windows, UsersAreAddedRemovedAndSaved) {
    Connect();
    OpenFrame();
    const auto add = [](CDialog& users, const char* name) {
        drive::OnNextDialog(UserDialog::kNumber, [=](CDialog& dialog) {
            drive::Set(dialog, UserDialog::kName, name);
            drive::Set(dialog, UserDialog::kPassword, "a,b");
            drive::Set(dialog, UserDialog::kOtherServices, "200, 3");
            drive::OnNextMessageBox(IDOK);
            drive::Click(dialog, IDOK);
            EXPECT_FALSE(Shell().Users().FindUser(name));
            drive::Set(dialog, UserDialog::kPassword, "hidden");
            drive::Click(dialog, IDOK);
        });
        drive::Click(users, UsersDialog::kAdd);
    };
    drive::OnNextDialog(UsersDialog::kNumber, [&](CDialog& users) {
        EXPECT_FALSE(users.GetDlgItem(UsersDialog::kRemove)->IsWindowEnabled());
        add(users, "bert");
        EXPECT_TRUE(FileExists(Options().StartFolder() + "DASKEL.CPN")) << "lost if the program is killed now";
        add(users, "carl");
        drive::OnNextMessageBox(IDYES);
        drive::Click(users, UsersDialog::kRemove);
        EXPECT_EQ(TableText(users, UsersDialog::kTable), "bert|Symbols, chains, news|3, 200||");
        drive::Click(users, IDCANCEL);
    });
    Command(DaskelFrame::kUsers);

    m_frame->DestroyWindow();
    m_shell.reset();
    Start();
    ASSERT_TRUE(WaitUntil([] { return Shell().Dde() != nullptr; }));
    EXPECT_EQ(Shell().Users().Count(), 1);
    EXPECT_EQ(Shell().Users().CheckUser("bert", "hidden"), 2);
    EXPECT_EQ(ServicesText(Shell().Tables(), *Shell().Users().FindUser("bert")), "3, 200");
}

TEST_F(Windows, MonitorAndDiagnosticsFollowTheFeedAndEndWithTheProgram) {
    Connect();
    OpenFrame();
    const auto client = Client({"XYZ"});
    ASSERT_TRUE(m_server.Hears("0 XYZ"));
    Command(DaskelFrame::kMonitor);
    Command(DaskelFrame::kDiagnostics);
    CWnd &monitor = *Dialog(SymbolMonitor::kNumber), &diagnostics = *Dialog(DiagnosticsDialog::kNumber);
    drive::Set(monitor, SymbolMonitor::kSymbol, "xyz");
    for (const char* price : {"12.5", "13.25"}) {
        m_server.SendBlock(TradeBlock("XYZ", ParseDouble(price)));
        EXPECT_TRUE(
            WaitUntil([&] { return TableText(monitor, SymbolMonitor::kFields).find(Format("19|Last|%s|", price)) != std::string::npos; }));
    }
    const auto counts = [&](const char* text) {
        return TableText(diagnostics, DiagnosticsDialog::kInputCounters).find(text) != std::string::npos;
    };
    EXPECT_TRUE(WaitUntil([&] { return counts("Link: records|2|"); }));
    EXPECT_THAT(TableText(diagnostics, DiagnosticsDialog::kClients), HasSubstr("|Test|1|0|"));
    drive::Click(diagnostics, DiagnosticsDialog::kReset);
    EXPECT_TRUE(counts("Link: records|0|"));

    drive::OnNextMessageBox(IDNO); // a client is connected
    m_frame->SendMessage(WM_CLOSE);
    EXPECT_FALSE(Shell().IsClosing());
    drive::OnNextMessageBox(IDYES);
    m_frame->PostMessage(WM_CLOSE);
    EXPECT_TRUE(WaitUntil([&] { return !IsWindow(m_window); }));
    EXPECT_FALSE(Dialog(SymbolMonitor::kNumber));
    EXPECT_FALSE(Shell().Sockets());
}
