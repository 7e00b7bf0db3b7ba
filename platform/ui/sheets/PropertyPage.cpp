#include "platform/ui/include/PropertySheet.h"

#include <algorithm>

CPropertyPage::CPropertyPage(UINT number, const std::string& caption, std::span<const DlgRow> rows, void* record)
    : CDialog(number, caption, rows, record) {}

void CPropertyPage::SetCaption(const std::string& caption) {
    m_title = caption;
    if (!m_sheet || !m_sheet->m_hWnd) return;
    const auto& pages = m_sheet->m_pages;
    m_sheet->m_tabs.SetItemText(int(std::find(pages.begin(), pages.end(), this) - pages.begin()), caption);
}

void CPropertyPage::SetModified(BOOL changed) {
    if (CWnd* apply = m_sheet ? m_sheet->GetDlgItem(CPropertySheet::kApply) : nullptr) apply->EnableWindow(changed);
}

BOOL CPropertyPage::OnKillActive() { return UpdateData(TRUE); }

BOOL CPropertyPage::OnApply() {
    OnOK();
    return TRUE;
}
