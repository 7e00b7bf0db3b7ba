// A page of the preferences sheet: rows over a draft of its own. The sheet owns it, and asks it for its outcome after the windows are gone.
#pragma once
#include "platform/ui/include/PropertySheet.h"
#include "ravolt/base/OptionsPage.h"
#include "ravolt/settings/PreferenceDraft.h"

class PreferencePage : public CPropertyPage {
public:
    OptionsPage Id() const { return m_id; }

    // Both answer the effects that are due.
    [[nodiscard]] virtual uint32_t Commit() { return m_draft.Commit(); }
    [[nodiscard]] virtual uint32_t Abandon(); // takes back what the page has tried out

protected:
    PreferencePage(OptionsPage id, UINT number, const std::string& caption, std::vector<DlgRow> rows);

    void OnClick(UINT control, std::function<void()> action);
    void TellWhenChecked(UINT control, const char* text, const char* caption, UINT icon = 0);
    void Enable(std::initializer_list<UINT> controls, bool enable);
    void ShowIcon(UINT button, const char* picture);

    PreferenceDraft m_draft;

private:
    const OptionsPage m_id;
    const std::vector<DlgRow> m_pageRows;
};

constexpr UINT kNoId = 0xFFFF, kDescription = 1000;
constexpr int kPageTextWidth = 780;                                  // with it the tabs fit into two rows
DlgRow Explanation(const std::string& text, UINT id = kDescription); // as wide as the page
