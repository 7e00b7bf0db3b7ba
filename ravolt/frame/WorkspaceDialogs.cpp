#include "ravolt/frame/WorkspaceDialogs.h"

#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"

using namespace dlg;

// ---- Save it?

static const DlgRow s_saveRows[] = {
    Label(1142, "").Size(330),
    Push(IDYES, "&Yes"),
    Push(IDNO, "&No"),
    Push(IDCANCEL, "&Cancel"),
    Push(CFoldingDialog::kOptions, "Options"),
    Group("When opening a workspace or closing Ravolt...", CFoldingDialog::kFolded),
    Choice(1851, "", &CDlgSaveWorkspace::m_option,
           {"Always remind me to save workspace changes", "Never remind me to save workspace changes",
            "Save workspace changes automatically"}),
};

CDlgSaveWorkspace::CDlgSaveWorkspace(const std::string& question, int option, CWnd* parent)
    : CFoldingDialog(231, "Save Workspace", s_saveRows, this, parent), m_option(option), m_question(question) {
    OnCommandRange(IDYES, IDNO, &CDlgSaveWorkspace::Answer);
}

BOOL CDlgSaveWorkspace::OnInitDialog() {
    SetDlgItemText(1142, m_question);
    SetDefID(IDYES);
    return CFoldingDialog::OnInitDialog();
}

void CDlgSaveWorkspace::Answer(UINT button) {
    UpdateData();
    EndDialog(int(button));
}

// ---- Hot keys

enum : UINT { kSlots = 1071, kBrowse = 1063, kDelete = 1105, kGoThere = 1861, kUseCurrent = 1889 };
static const DlgRow s_hotkeyRows[] = {
    List(kSlots).Size(300, 446).Focus(),
    Push(kUseCurrent, "&Use Current").Disabled(),
    Push(kBrowse, "&Browse...").Disabled(),
    Push(kGoThere, "&Go There").Disabled(),
    Push(kDelete, "&Delete").Disabled(),
    Buttons(DlgRow::kBottom),
    Push(IDOK, "OK"),
    Push(IDCANCEL, "Cancel"),
};

CDlgHotkeyWorkspaces::CDlgHotkeyWorkspaces(const std::array<std::string, 20>& paths, CWnd* parent)
    : CDialog(209, "Hotkey Workspaces", s_hotkeyRows, nullptr, parent), m_paths(paths) {
    OnControl(kSlots, LBN_SELCHANGE, &CDlgHotkeyWorkspaces::UpdateButtons);
    OnControl(kSlots, LBN_DBLCLK, &CDlgHotkeyWorkspaces::OnBrowse);
    OnCommand(kUseCurrent, &CDlgHotkeyWorkspaces::OnUseCurrent);
    OnCommand(kBrowse, &CDlgHotkeyWorkspaces::OnBrowse);
    OnCommand(kDelete, &CDlgHotkeyWorkspaces::OnDelete);
    OnCommand(kGoThere, &CDlgHotkeyWorkspaces::OnGoThere);
}

CListBox& CDlgHotkeyWorkspaces::List() { return static_cast<CListBox&>(*GetDlgItem(kSlots)); }

std::string CDlgHotkeyWorkspaces::Line(int slot) const {
    return Format(LoadString(179), slot < 10 ? "" : "Shift+", (slot + 1) % 10, PathTail(m_paths[size_t(slot)]));
}

BOOL CDlgHotkeyWorkspaces::OnInitDialog() {
    for (int slot = 0; slot < int(m_paths.size()); ++slot) List().AddString(Line(slot));
    return CDialog::OnInitDialog();
}

void CDlgHotkeyWorkspaces::UpdateButtons() {
    const int slot = List().GetCurSel();
    const bool assigned = slot >= 0 && !m_paths[size_t(slot)].empty();
    for (const UINT id : {kUseCurrent, kBrowse}) GetDlgItem(id)->EnableWindow(slot >= 0);
    for (const UINT id : {kGoThere, kDelete}) GetDlgItem(id)->EnableWindow(assigned);
}

void CDlgHotkeyWorkspaces::Assign(const std::string& path) {
    const int slot = List().GetCurSel();
    if (slot < 0) return;
    m_paths[size_t(slot)] = path;
    List().ReplaceString(slot, Line(slot));
    List().SetCurSel(slot);
    UpdateButtons();
}

void CDlgHotkeyWorkspaces::OnUseCurrent() {
    const std::string path = Frame().GetWorkspacePath();
    if (path.empty())
        MessageBox("This command assigns the currently\r\nopen workspace. Right now, the open\r\nworkspace has no name.");
    else
        Assign(path);
}

void CDlgHotkeyWorkspaces::OnBrowse() {
    const int slot = List().GetCurSel();
    if (slot < 0) return;
    CFileDialog dialog(TRUE, "rvw", m_paths[size_t(slot)], OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST,
                       "Workspace (*.rvw)|*.rvw||", this);
    dialog.m_folder = GetWorkspacesFolder();
    if (dialog.DoModal() == IDOK) Assign(dialog.GetPathName());
}

void CDlgHotkeyWorkspaces::OnGoThere() {
    if (const int slot = List().GetCurSel(); slot >= 0) m_goTo = m_paths[size_t(slot)];
    EndDialog(IDOK);
}

// ---- Arrange the windows

static const DlgRow s_arrangeRows[] = {
    Group("Exchange Window Locations. Position Them..."),
    Push(1323, "Left to Right"),
    Push(5, "Right to Left"),
    Push(6, "Top to Bottom"),
    Push(7, "Bottom to Top"),
    Group("Align All Windows with First One Clicked"),
    Push(8, "Left Edge"),
    Push(9, "Right Edge"),
    Push(10, "Top Edge"),
    Push(11, "Bottom Edge"),
    Group("Make All Windows the Same Size As..."),
    Push(3, "First Window "),
    Push(12, "Last Window"),
    Buttons(),
    Push(IDCANCEL, "Cancel"),
};

CDlgWindowArrange::CDlgWindowArrange(CWnd* parent) : CDialog(660, "Window Arrangement", s_arrangeRows, nullptr, parent) {
    static constexpr struct {
        UINT button;
        int code;
    } kCodes[] = {{1323, 11}, {5, 12}, {6, 13}, {7, 14}, {8, 15}, {9, 16}, {10, 17}, {11, 18}, {3, 19}, {12, 20}};
    for (const auto& row : kCodes)
        BindCommand(row.button, row.button, CN_COMMAND, [this, code = row.code](UINT) { return EndDialog(code), TRUE; });
}
