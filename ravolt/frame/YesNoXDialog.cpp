#include "ravolt/frame/YesNoXDialog.h"

#include "platform/core/include/Services.h"

using namespace dlg;

static const DlgRow s_rows[] = {
    Label(1142, ""),
    Radio(&CDlgYesNoX::m_nSwitchMode, DlgOption{1172, "Always Ask Before Switching"}, DlgOption{1170, "Never Switch"}),
    Buttons(DlgRow::kBottom),
    Push(1, "Yes"),
    Push(2, "No"),
};

CDlgYesNoX::CDlgYesNoX(const std::string& question, int mode, CWnd* parent)
    : CDialog(249, "Ravolt", s_rows, this, parent), m_nSwitchMode(mode), m_question(question) {
    m_place = CenterOnScreen;
}

BOOL CDlgYesNoX::OnInitDialog() {
    SetDlgItemText(1142, m_question);
    SetTimer(1, 30000, [this] { EndDialog(IDOK); });
    return CDialog::OnInitDialog();
}

void CDlgYesNoX::OnCancel() { // the choice counts for both answers
    UpdateData();
    EndDialog(IDCANCEL);
}
