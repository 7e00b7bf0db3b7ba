// The list of a study's instances, for every kind that has several. It works on copies, so the study changes only after OK.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/studies/StudyKind.h"

class CListBox;

struct StudyEntry {
    StudySettings settings;
    bool selected = false; // in the chart
};
using StudyEntries = std::vector<StudyEntry>;
size_t CurrentEntry(const StudyEntries& entries); // the selected one, else the first

class StudyListDialog : public CDialog {
public:
    // `more` are rows below the list, with fields in `record`.
    StudyListDialog(const StudyKind& kind, StudyEntries& entries, bool volumePane, const std::vector<DlgRow>& more = {},
                    void* record = nullptr);

protected:
    BOOL OnInitDialog() override;
    virtual bool EditEntry(StudySettings& settings); // false: cancelled

private:
    CListBox& List() const;
    void ShowEntry(int index, const char* label = nullptr); // and selects it
    void OnAdd();
    void OnEdit();
    void OnRemove();
    void OnRemoveAll();
    void OnHideUnhide();

    const StudyKind& m_kind;
    const StudyListKind& m_list;
    StudyEntries& m_entries; // entry i of the list box shows element i
    const bool m_volumePane;
    std::vector<DlgRow> m_listRows;
};
