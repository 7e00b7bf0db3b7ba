#include "ravolt/base/FoldingDialog.h"

#include <algorithm>

CFoldingDialog::CFoldingDialog(UINT number, const std::string& title, std::span<const DlgRow> rows, void* record, CWnd* parent)
    : CDialog(number, title, rows, record, parent) {
    OnCommand(kOptions, &CFoldingDialog::ToggleOptions);
}

BOOL CFoldingDialog::OnInitDialog() {
    CDialog::OnInitDialog();
    ShowOptions(false);
    SetDefID(FirstButton());
    GotoDlgCtrl(GetDlgItem(FirstButton()));
    return FALSE;
}

void CFoldingDialog::OnShowWindow(BOOL show, UINT status) {
    if (show) m_typedAhead.Begin();
    CDialog::OnShowWindow(show, status);
}

BOOL CFoldingDialog::PreTranslateMessage(MSG& message) { return m_typedAhead.Takes(message) || CDialog::PreTranslateMessage(message); }

void CFoldingDialog::ShowOptions(bool show) {
    m_folded = !show;
    const auto group = std::find_if(Rows().begin(), Rows().end(), [](const DlgRow& row) { return row.id == kFolded; });
    for (auto row = group; row != Rows().end(); ++row) GetDlgItem(row->id)->ShowWindow(show ? SW_SHOW : SW_HIDE);
    SetDlgItemText(kOptions, show ? "<< Less" : ">> More");
}

void CFoldingDialog::ToggleOptions() {
    ShowOptions(m_folded);
    FitContent();
}
