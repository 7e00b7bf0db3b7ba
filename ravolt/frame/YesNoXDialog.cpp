#include "ravolt/frame/YesNoXDialog.h"

#include "platform/core/include/Services.h"

using namespace dlg;

constexpr UINT kQuestion = 1142;
static const DlgRow s_rows[] = {
    Label(kQuestion, ""),
    Radio(&CDlgYesNoX::m_nSwitchMode, DlgOption{1172, "Always Ask Before Switching"}, DlgOption{1170, "Never Switch"}),
    Buttons(DlgRow::kBottom),
    Push(IDOK, "Yes"),
    Push(IDCANCEL, "No"),
};

CDlgYesNoX::CDlgYesNoX(const std::string& question, int mode, CWnd* parent)
    : CDialog(249, "Ravolt", s_rows, this, parent), m_nSwitchMode(mode), m_question(question) {
    m_place = CenterOnScreen;
}

BOOL CDlgYesNoX::OnInitDialog() {
    SetDlgItemText(kQuestion, m_question);
    SetTimer(1, 30000, [this] { EndDialog(IDOK); });
    return CDialog::OnInitDialog();
}

void CDlgYesNoX::OnCancel() { // the choice counts for both answers
    UpdateData();
    EndDialog(IDCANCEL);
}
