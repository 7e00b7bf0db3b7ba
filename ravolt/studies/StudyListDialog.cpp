#include "ravolt/studies/StudyListDialog.h"

#include "platform/core/include/Services.h"
#include "ravolt/base/LineListBox.h"
#include "ravolt/studies/StudyDefaults.h"
#include "ravolt/studies/StudyDialog.h"

#include <algorithm>

size_t CurrentEntry(const StudyEntries& entries) {
    const auto selected = std::ranges::find(entries, true, &StudyEntry::selected);
    return selected == entries.end() ? 0 : size_t(selected - entries.begin());
}

StudyListDialog::StudyListDialog(const StudyKind& kind, StudyEntries& entries, bool volumePane, const std::vector<DlgRow>& more,
                                 void* record)
    : CDialog(kind.list->dialog.number, kind.list->dialog.caption, {}), m_kind(kind), m_list(*kind.list), m_entries(entries),
      m_volumePane(volumePane) {
    using namespace dlg;
    using Box = CLineListBox;
    m_listRows = {Custom(m_list.listBox, [] { return std::make_unique<Box>(); }).Size(320, 150).Focus(), Line(""),
                  Push(Box::kAdd, "&Add..."), Push(Box::kRemove, "&Remove"), Push(Box::kEdit, "&Edit...")};
    if (m_list.picture) m_listRows.push_back(Picture(0, m_list.picture));
    m_listRows.insert(m_listRows.end(), more.begin(), more.end());
    m_listRows.insert(m_listRows.end(), {Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"), Push(Box::kRemoveAll, "Remo&ve All")});
    SetRows(m_listRows, record);
    m_helpContext = kStudyHelpTopic;
    m_place = CenterOnMouse;

    OnCommand(Box::kAdd, &StudyListDialog::OnAdd);
    OnCommand(Box::kEdit, &StudyListDialog::OnEdit);
    OnControl(m_list.listBox, LBN_DBLCLK, &StudyListDialog::OnEdit);
    OnCommand(Box::kRemove, &StudyListDialog::OnRemove);
    OnCommand(Box::kRemoveAll, &StudyListDialog::OnRemoveAll);
    OnCommand(Box::kHideOrUnhide, &StudyListDialog::OnHideUnhide);
}

CListBox& StudyListDialog::List() const { return static_cast<CListBox&>(*GetDlgItem(m_list.listBox)); }

BOOL StudyListDialog::OnInitDialog() {
    const BOOL focusFirst = CDialog::OnInitDialog();
    for (int i = 0; i < int(m_entries.size()); ++i) ShowEntry(i, m_list.labelAtFirst);
    List().SetCurSel(int(CurrentEntry(m_entries)));
    return focusFirst;
}

void StudyListDialog::ShowEntry(int index, const char* label) {
    const StudySettings& settings = m_entries[size_t(index)].settings;
    CListBox& list = List();
    if (index < list.GetCount()) list.DeleteString(index);
    list.InsertString(index, (label ? label : m_list.label(settings)) + (m_list.IsHidden(settings) ? " (hidden)" : ""));
    list.SetItemData(index, COLORREF(std::get<int64_t>(m_list.swatch.Get(settings.Record()))));
    list.SetCurSel(index);
}

bool StudyListDialog::EditEntry(StudySettings& settings) { return EditStudySettings(m_kind, settings); }

void StudyListDialog::OnAdd() {
    if (const int index = List().GetCurSel(); index >= 0 && m_list.isBlank && m_list.isBlank(m_entries[size_t(index)].settings))
        return OnEdit();
    StudySettings settings = NewInstanceSettings(m_kind, m_volumePane);
    if (m_list.prepareAdded) m_list.prepareAdded(settings);
    const bool added = EditEntry(settings);
    if (!m_hWnd) return;
    if (added) {
        m_entries.push_back({std::move(settings)});
        ShowEntry(int(m_entries.size()) - 1);
    }
    GotoDlgCtrl(&List()); // the next Enter means OK, not another one
}

void StudyListDialog::OnEdit() {
    const int index = List().GetCurSel();
    if (index < 0) return;
    const bool changed = EditEntry(m_entries[size_t(index)].settings);
    if (!m_hWnd) return;
    if (changed) ShowEntry(index);
    GotoDlgCtrl(&List());
}

void StudyListDialog::OnRemove() {
    const int index = List().GetCurSel();
    GotoDlgCtrl(&List()); // Enter is OK there, also behind a double click on the button
    if (index < 0) return;
    m_entries.erase(m_entries.begin() + index);
    List().DeleteString(index);
    List().SetCurSel(-1);
}

void StudyListDialog::OnRemoveAll() {
    m_entries.clear();
    List().ResetContent();
    if (m_list.removeAllEnds) return EndDialog(IDOK);
    GotoDlgCtrl(&List());
}

void StudyListDialog::OnHideUnhide() {
    const int index = List().GetCurSel();
    if (index < 0 || !m_list.hidden) return;
    StudySettings& settings = m_entries[size_t(index)].settings;
    m_list.hidden.Set(settings.Record(), int64_t(!m_list.IsHidden(settings)));
    ShowEntry(index);
}
