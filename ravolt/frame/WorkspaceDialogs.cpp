#include "ravolt/frame/WorkspaceDialogs.h"

#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/SavePrompt.h"

using namespace dlg;

// ---- Save it?

constexpr UINT kQuestion = 1142, kSaveChoice = 1851;
static const DlgRow s_saveRows[] = {
    Label(kQuestion, "").Size(330),
    Push(IDYES, "&Yes"),
    Push(IDNO, "&No"),
    Push(IDCANCEL, "&Cancel"),
    Push(CFoldingDialog::kOptions, "Options"),
    Group("When opening a workspace or closing Ravolt...", CFoldingDialog::kFolded),
    Choice(kSaveChoice, "", &CDlgSaveWorkspace::m_option, SavePromptChoices()),
};

CDlgSaveWorkspace::CDlgSaveWorkspace(const std::string& question, int option, CWnd* parent)
    : CFoldingDialog(231, "Save Workspace", s_saveRows, this, parent), m_option(option), m_question(question) {
    OnCommandRange(IDYES, IDNO, &CDlgSaveWorkspace::Answer);
    BindCommand(kSaveChoice, kSaveChoice, CBN_SELCHANGE, [this](UINT) {
        TellSavePromptRisk(static_cast<CComboBox*>(GetDlgItem(kSaveChoice))->GetCurSel());
        return TRUE;
    });
}

BOOL CDlgSaveWorkspace::OnInitDialog() {
    SetDlgItemText(kQuestion, m_question);
    return CFoldingDialog::OnInitDialog();
}

void CDlgSaveWorkspace::Answer(UINT button) {
    UpdateData();
    EndDialog(int(button));
}

// ---- Hot keys

constexpr UINT kHelpTopic = 2000;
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
    m_helpContext = kHelpTopic;
    OnControl(kSlots, LBN_SELCHANGE, &CDlgHotkeyWorkspaces::UpdateButtons);
    OnControl(kSlots, LBN_DBLCLK, &CDlgHotkeyWorkspaces::OnBrowse);
    OnCommand(kUseCurrent, &CDlgHotkeyWorkspaces::OnUseCurrent);
    OnCommand(kBrowse, &CDlgHotkeyWorkspaces::OnBrowse);
    OnCommand(kDelete, &CDlgHotkeyWorkspaces::OnDelete);
    OnCommand(kGoThere, &CDlgHotkeyWorkspaces::OnGoThere);
}

CListBox& CDlgHotkeyWorkspaces::List() { return static_cast<CListBox&>(*GetDlgItem(kSlots)); }

std::string CDlgHotkeyWorkspaces::Line(int slot) const {
    return Format("%sCtrl+%d %s", slot < 10 ? "" : "Shift+", (slot + 1) % 10, PathTail(m_paths[size_t(slot)]));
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
    GotoDlgCtrl(&List()); // the next Enter means OK
}

void CDlgHotkeyWorkspaces::FollowFile(const std::string& old, const std::string& name) {
    const int chosen = List().GetCurSel();
    for (int slot = 0; slot < int(m_paths.size()); ++slot) {
        if (CompareNoCase(m_paths[size_t(slot)], old) != 0) continue;
        m_paths[size_t(slot)] = name;
        List().ReplaceString(slot, Line(slot));
    }
    List().SetCurSel(chosen);
    if (m_onRenamed) m_onRenamed(old, name);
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
    // Workspaces are saved in the user's folder, unless he has filled this one.
    dialog.m_folder = FindFiles(PathJoin(GetWorkspacesFolder(), "*.rvw")).empty() ? GetUserFolder() : GetWorkspacesFolder();
    dialog.m_onRenamed = [this](const std::string& old, const std::string& name) { FollowFile(old, name); };
    if (dialog.DoModal() == IDOK) Assign(dialog.GetPathName());
}

void CDlgHotkeyWorkspaces::OnGoThere() {
    if (const int slot = List().GetCurSel(); slot >= 0) m_goTo = m_paths[size_t(slot)];
    EndDialog(IDOK);
}

// ---- Arrange the windows

static constexpr struct {
    const char* group; // that begins with this button
    UINT button;
    const char* text;
    Arrangement answer;
} kArrangements[] = {
    {"Exchange Window Locations. Position Them...", 1323, "Left to Right", kLeftToRight},
    {nullptr, 5, "Right to Left", kRightToLeft},
    {nullptr, 6, "Top to Bottom", kTopToBottom},
    {nullptr, 7, "Bottom to Top", kBottomToTop},
    {"Align All Windows with First One Clicked", 8, "Left Edge", kLeftEdges},
    {nullptr, 9, "Right Edge", kRightEdges},
    {nullptr, 10, "Top Edge", kTopEdges},
    {nullptr, 11, "Bottom Edge", kBottomEdges},
    {"Make All Windows the Same Size As...", 3, "First Window ", kSizeOfFirst},
    {nullptr, 12, "Last Window", kSizeOfLast},
};

static const std::vector<DlgRow> s_arrangeRows = [] {
    std::vector<DlgRow> rows;
    for (const auto& row : kArrangements) {
        if (row.group) rows.push_back(Group(row.group));
        rows.push_back(Push(row.button, row.text));
    }
    rows.insert(rows.end(), {Buttons(), Push(IDCANCEL, "Cancel")});
    return rows;
}();

CDlgWindowArrange::CDlgWindowArrange(CWnd* parent) : CDialog(660, "Window Arrangement", s_arrangeRows, nullptr, parent) {
    for (const auto& row : kArrangements)
        BindCommand(row.button, row.button, CN_COMMAND, [this, answer = row.answer](UINT) {
            EndDialog(answer);
            return TRUE;
        });
}
