#include "platform/ui/include/PropertySheet.h"

CPropertyPage::CPropertyPage(UINT number, const std::string& caption, std::span<const DlgRow> rows, void* record)
    : CDialog(number, caption, rows, record) {}

void CPropertyPage::SetModified(BOOL changed) {
    if (CWnd* apply = m_sheet ? m_sheet->GetDlgItem(CPropertySheet::kApply) : nullptr) apply->EnableWindow(changed);
}

BOOL CPropertyPage::PreTranslateMessage(MSG& message) {
    return (m_keepsEnter && message.message == WM_KEYDOWN && message.wParam == VK_RETURN) || CDialog::PreTranslateMessage(message);
}

BOOL CPropertyPage::OnKillActive() { return UpdateData(TRUE); }

BOOL CPropertyPage::OnApply() {
    OnOK();
    return TRUE;
}
