#include "ravolt/studies/StudyDialog.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/ArrivingClick.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/studies/StudyDefaults.h"

namespace {

enum Button : UINT { kUseDefault = 1847, kUseFactoryDefault = 1909, kSaveAsDefault = 1910 };

std::vector<DlgRow> WithButtons(std::vector<DlgRow> rows, bool forDefaults) {
    using namespace dlg;
    rows.insert(rows.end(), {Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel")});
    if (forDefaults)
        rows.insert(rows.end(), {Push(kUseDefault, "Use Default"), Push(kUseFactoryDefault, "Use Factory Default"),
                                 Push(kSaveAsDefault, "Save As Default")});
    return rows;
}

// `Base` is CDialog or CPropertyPage.
template <class Base> class StudyForm : public Base {
public:
    StudyForm(const StudyKind& kind, DialogName name, size_t page, std::vector<DlgRow> rows, StudySettings& settings)
        : Base(name.number, name.caption, {}), m_kind(kind), m_page(page), m_formRows(std::move(rows)), m_settings(settings),
          m_rules((kind.formRules ? kind.formRules : RulesOf<StudyFormRules>)(*this, settings)) {
        kind.settings.HoldHiddenToLimits(settings);
        this->SetRows(m_formRows, settings.Record());
        this->m_helpContext = kStudyHelpTopic;
        this->OnCommand(kUseDefault, &StudyForm::OnUseDefault);
        this->OnCommand(kUseFactoryDefault, &StudyForm::OnUseFactoryDefault);
        this->OnCommand(kSaveAsDefault, &StudyForm::OnSaveAsDefault);
    }

private:
    BOOL OnInitDialog() override {
        const BOOL focusFirst = Base::OnInitDialog();
        ApplyRule(0);
        m_rules->OnOpen();
        return focusFirst;
    }
    void DoDataExchange(CDataExchange& dx) override {
        m_listening = false;
        Base::DoDataExchange(dx);
        if (!dx.failed) m_rules->Exchange(dx);
        m_listening = true;
    }
    BOOL PreTranslateMessage(MSG& message) override {
        const CWnd* focus = CWnd::GetFocus();
        if (message.message == WM_KEYDOWN && message.wParam == VK_RETURN && focus && m_rules->OnEnter(focus->GetDlgCtrlID())) return TRUE;
        const CWnd* released = message.message == WM_LBUTTONUP ? CWnd::FromWindowHandle(message.hwnd) : nullptr;
        if (released && m_rules->IsProposed(released->GetDlgCtrlID())) m_arrivingClick.Release(message.hwnd);
        return Base::PreTranslateMessage(message);
    }
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override {
        if (code == EN_SETFOCUS) m_arrivingClick.Arrive();
        const bool changed = control && id != IDOK && id != IDCANCEL && (code == BN_CLICKED || code == CBN_SELCHANGE);
        const BOOL handled = Base::OnCommandNotice(id, code, control);
        if (changed) ApplyRule(id);
        if (m_listening && this->m_hWnd && code == BN_CLICKED) m_rules->OnClick(id);
        if (m_listening && this->m_hWnd && code == EN_CHANGE) m_rules->OnTyped(id);
        return handled;
    }
    void ApplyRule(UINT control) {
        if (m_kind.controlRule && this->m_hWnd) m_kind.controlRule(*this, control);
    }

    const StudyKind& KindOfDefaults() const { return m_kind.defaultsOf ? *FindStudyKind(m_kind.defaultsOf) : m_kind; }
    void OnUseDefault() { Show(UserDefaults(KindOfDefaults())); }
    void OnUseFactoryDefault() { Show(m_kind.settings.Factory()); }
    void Show(const StudySettings& defaults) {
        for (const StudySetting& setting : m_kind.settings.Rows()) { // what has no default stays as the user has set it
            const auto& row = setting.member.row;
            if (setting.hasDefault || !row) continue;
            if (row->kind == DlgRow::kCheck) row->field.Set(m_settings.Record(), int64_t(this->IsDlgButtonChecked(row->id)));
            if (row->kind == DlgRow::kText || row->kind == DlgRow::kMemo)
                row->field.Set(m_settings.Record(), this->GetDlgItemText(row->id));
        }
        m_kind.settings.CopyDefaults(defaults, m_settings, m_page);
        m_kind.settings.HoldHiddenToLimits(m_settings);
        this->UpdateData(FALSE);
        this->GotoFirstField();
    }
    void OnSaveAsDefault() {
        if (!this->UpdateData(TRUE)) return;
        m_kind.settings.CopyDefaults(m_settings, UserDefaults(KindOfDefaults()), m_page);
        SaveStudyDefaults();
    }

    const StudyKind& m_kind;
    const size_t m_page;
    const std::vector<DlgRow> m_formRows;
    StudySettings& m_settings;
    const std::unique_ptr<StudyFormRules> m_rules;
    bool m_listening = false;
    ArrivingClick m_arrivingClick;
};

int RunDialog(const StudyKind& kind, StudySettings& settings) {
    StudyForm<CDialog> dialog(kind, kind.dialog, 0, WithButtons(kind.settings.DialogRows(false, 0), kind.defaultButtons), settings);
    dialog.m_place = CDialog::CenterOnMouse;
    return dialog.DoModal();
}

int RunSheet(const StudyKind& kind, StudySettings& settings) {
    std::vector<std::unique_ptr<CPropertyPage>> pages;
    CPropertySheet sheet(kind.dialog.caption);
    for (const auto& [name, tab] : kind.pages) {
        std::vector<DlgRow> rows = WithButtons(kind.settings.DialogRows(false, pages.size()), kind.defaultButtons);
        std::erase_if(rows, [](const DlgRow& row) { return row.id == IDOK || row.id == IDCANCEL; });
        pages.push_back(std::make_unique<StudyForm<CPropertyPage>>(kind, DialogName{name.number, tab}, pages.size(), rows, settings));
        sheet.AddPage(*pages.back());
    }
    return sheet.DoModal();
}

} // namespace

bool EditStudySettings(const StudyKind& kind, StudySettings& settings) {
    StudySettings edited = settings;
    if ((kind.pages.size() > 1 ? RunSheet(kind, edited) : RunDialog(kind, edited)) != IDOK) return false;
    settings = edited;
    return true;
}

std::unique_ptr<CPropertyPage> MakeStudyPage(const StudyKind& kind, size_t page, StudySettings& settings) {
    const std::vector<DlgRow> rows = WithButtons(kind.settings.DialogRows(true, page), true);
    return std::make_unique<StudyForm<CPropertyPage>>(kind, kind.pages[page].name, page, PageRows(rows), settings);
}
