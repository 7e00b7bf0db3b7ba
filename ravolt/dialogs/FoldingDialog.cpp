#include "ravolt/dialogs/FoldingDialog.h"

constexpr UINT kFold = WM_USER + 236; // once the fields have their places

CFoldingDialog::CFoldingDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent)
    : CDialog(number, title, rows, record, parent) {
    OnCommand(kOptions, &CFoldingDialog::ToggleOptions);
    BindMessage(kFold, [this](WPARAM, LPARAM) { return ToggleOptions(), LRESULT(0); });
}

BOOL CFoldingDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    PostMessage(kFold);
    return FALSE;
}

void CFoldingDialog::ToggleOptions() {
    m_collapsed = !m_collapsed;
    if (!m_fullHeight) m_fullHeight = GetClientRect().Height();
    CWnd* options = GetDlgItem(kOptions);
    CRect button = options->GetWindowRect();
    ScreenToClient(button);
    SetWindowPos(nullptr, 0, 0, GetClientRect().Width(), m_collapsed ? button.bottom + 12 : m_fullHeight, SWP_NOMOVE | SWP_NOZORDER);
    options->SetWindowText(m_collapsed ? ">> More" : "<< Less");
    OnFolded();
}
