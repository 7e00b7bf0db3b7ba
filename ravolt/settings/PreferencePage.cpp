#include "ravolt/settings/PreferencePage.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Pictures.h"

PreferencePage::PreferencePage(OptionsPage id, UINT number, const std::string& caption, std::vector<DlgRow> rows)
    : CPropertyPage(number, caption, {}), m_id(id), m_pageRows(std::move(rows)) {
    SetRows(m_pageRows, &m_draft);
}

uint32_t PreferencePage::Abandon() {
    m_draft.Revert();
    return m_draft.Commit();
}

void PreferencePage::OnClick(UINT control, std::function<void()> action) {
    BindCommand(control, control, BN_CLICKED, [action = std::move(action)](UINT) {
        action();
        return TRUE;
    });
}

void PreferencePage::TellWhenChecked(UINT control, const char* text, const char* caption, UINT icon) {
    OnClick(control, [=, this] {
        if (IsDlgButtonChecked(control)) AfxMessageBox(text, MB_OK | icon, caption);
    });
}

void PreferencePage::Enable(std::initializer_list<UINT> controls, bool enable) {
    for (const UINT control : controls) GetDlgItem(control)->EnableWindow(enable);
}

void PreferencePage::ShowIcon(UINT button, const char* picture) {
    constexpr int kIconSize = 16;
    if (const CBitmap* icon = LoadBitmap(picture, kIconSize)) static_cast<CButton*>(GetDlgItem(button))->SetBitmap(*icon);
}

DlgRow Explanation(const std::string& text, UINT id) { return dlg::Label(id, text).Size(kPageTextWidth); }
