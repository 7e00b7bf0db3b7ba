#include "ravolt/studies/StudyDialog.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Button.h"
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
    StudyForm(const StudyKind& kind, DialogName name, std::vector<DlgRow> rows, StudySettings& settings)
        : Base(name.number, name.caption, {}), m_kind(kind), m_formRows(std::move(rows)), m_settings(settings) {
        kind.settings.HoldHiddenToLimits(settings);
        this->SetRows(m_formRows, settings.Record());
        this->OnCommand(kUseDefault, &StudyForm::OnUseDefault);
        this->OnCommand(kUseFactoryDefault, &StudyForm::OnUseFactoryDefault);
        this->OnCommand(kSaveAsDefault, &StudyForm::OnSaveAsDefault);
    }

private:
    BOOL OnInitDialog() override {
        const BOOL focusFirst = Base::OnInitDialog();
        ApplyRule(0);
        return focusFirst;
    }
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override {
        const bool changed = control && id != IDOK && id != IDCANCEL && (code == BN_CLICKED || code == CBN_SELCHANGE);
        const BOOL handled = Base::OnCommandNotice(id, code, control);
        if (changed) ApplyRule(id);
        return handled;
    }
    void ApplyRule(UINT control) {
        if (m_kind.controlRule && this->m_hWnd) m_kind.controlRule(*this, control);
    }

    const StudyKind& KindOfDefaults() const { return m_kind.defaultsOf ? *FindStudyKind(m_kind.defaultsOf) : m_kind; }
    void OnUseDefault() { Show(UserDefaults(KindOfDefaults())); }
    void OnUseFactoryDefault() { Show(m_kind.settings.Factory()); }
    void Show(const StudySettings& defaults) {
        for (const StudySetting& setting : m_kind.settings.Rows()) // the switches that have no default stay as the user has set them
            if (const auto& row = setting.member.row; !setting.hasDefault && row && row->kind == DlgRow::kCheck)
                row->field.Set(m_settings.Record(), int64_t(this->IsDlgButtonChecked(row->id)));
        m_kind.settings.CopyDefaults(defaults, m_settings);
        m_kind.settings.HoldHiddenToLimits(m_settings);
        this->UpdateData(FALSE);
    }
    void OnSaveAsDefault() {
        if (!this->UpdateData(TRUE)) return;
        m_kind.settings.CopyDefaults(m_settings, UserDefaults(KindOfDefaults()));
        SaveStudyDefaults();
    }

    const StudyKind& m_kind;
    const std::vector<DlgRow> m_formRows;
    StudySettings& m_settings;
};

} // namespace

bool EditStudySettings(const StudyKind& kind, StudySettings& settings) {
    StudySettings edited = settings;
    StudyForm<CDialog> dialog(kind, kind.dialog, WithButtons(kind.settings.DialogRows(false), kind.defaultButtons), edited);
    dialog.m_place = CDialog::CenterOnMouse;
    if (dialog.DoModal() != IDOK) return false;
    settings = edited;
    return true;
}

std::unique_ptr<CPropertyPage> MakeStudyPage(const StudyKind& kind, const StudyPageName& page, StudySettings& settings) {
    const std::vector<DlgRow> rows = WithButtons(page.rows.empty() ? kind.settings.DialogRows(true) : page.rows, true);
    return std::make_unique<StudyForm<CPropertyPage>>(kind, page.name, PageRows(rows), settings);
}
