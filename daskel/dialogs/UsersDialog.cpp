#include "daskel/dialogs/UsersDialog.h"

#include "daskel/app/MainWindow.h"
#include "daskel/delivery/DkAuths.h"
#include "daskel/dialogs/SideDialog.h"
#include "daskel/dialogs/UserDialog.h"
#include "platform/core/include/Services.h"

namespace {

using D = UsersDialog;
using namespace dlg;
constexpr UINT kRefreshTimer = 1, kRefreshMs = 1000;
constexpr TableColumn kColumns[] = {{"User", 120}, {"Level", 170}, {"Services", 180}, {"Connected from", 140}};

const DlgRow kRows[] = {Group("Users of other computers"),
                        TableRow(D::kTable, 630, 240),
                        Buttons(DlgRow::kBottom),
                        Push(D::kAdd, "&Add..."),
                        Push(D::kChange, "C&hange..."),
                        Push(D::kRemove, "&Remove"),
                        Push(D::kDisconnect, "&Disconnect"),
                        Push(IDCANCEL, "Close")};

} // namespace

UsersDialog::UsersDialog(const CMainWindow& shell, CWnd* parent)
    : CDialog(kNumber, "Authorized Services", kRows, nullptr, parent), m_users(shell.Users()), m_tables(shell.Tables()) {
    OnCommand(kAdd, &UsersDialog::OnAdd);
    OnCommand(kChange, &UsersDialog::OnChange);
    OnCommand(kRemove, &UsersDialog::OnRemove);
    OnCommand(kDisconnect, &UsersDialog::OnDisconnect);
    OnNotify(kTable, LVN_ITEMCHANGED, &UsersDialog::OnSelectionChanged);
    OnNotify(kTable, NM_DBLCLK, &UsersDialog::OnActivated);
}

BOOL UsersDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    m_table = &SetUpTable(*this, kTable, kColumns);
    Refresh();
    SetTimer(kRefreshTimer, kRefreshMs, [this] { Refresh(); });
    return TRUE;
}

void UsersDialog::Refresh() {
    TableRows rows;
    for (const auto& [name, user] : m_users.All())
        rows.push_back(
            {name, RightsLevelText(user.level), ServicesText(m_tables, user), user.connectedPeer.substr(0, user.connectedPeer.find('('))});
    FillTable(*m_table, rows);
    EnableButtons();
}

std::string UsersDialog::SelectedUser() const {
    const int row = m_table ? m_table->GetNextItem(-1, LVNI_SELECTED) : -1;
    return row < 0 ? "" : m_table->GetItemText(row);
}

void UsersDialog::EnableButtons() {
    const CDkAuth* user = m_users.FindUser(SelectedUser());
    GetDlgItem(kChange)->EnableWindow(user != nullptr);
    GetDlgItem(kRemove)->EnableWindow(user != nullptr);
    GetDlgItem(kDisconnect)->EnableWindow(user && !user->connectedPeer.empty());
}

void UsersDialog::OnChange() {
    if (const std::string user = SelectedUser(); !user.empty()) Edit(user);
}

void UsersDialog::Edit(const std::string& user) {
    UserDialog dialog(m_users, m_tables, user, this);
    if (dialog.DoModal() != IDOK) return;
    OnUsersChanged();
    m_table->SetItemState(m_table->FindItem(-1, dialog.Name()), LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
}

void UsersDialog::OnRemove() {
    const std::string user = SelectedUser();
    if (user.empty() || MessageBox("Remove the user " + user + "?", Title(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONQUESTION) != IDYES) return;
    m_users.DisconnectUser(user);
    m_users.RemoveUser(user);
    OnUsersChanged();
}

// The list may stay open for long, and what wasn't saved is tried again when it is closed.
void UsersDialog::OnUsersChanged() {
    std::ignore = m_users.SaveComputerNames();
    Refresh();
}

void UsersDialog::OnDisconnect() { m_users.DisconnectUser(SelectedUser()); }

void UsersDialog::OnCancel() {
    if (!m_users.SaveComputerNames())
        MessageBox("The users could not be written to DASKEL.CPN. The changes hold until the program ends.", Title(), MB_ICONHAND);
    EndDialog(IDOK);
}
