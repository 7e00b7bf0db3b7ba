// Lists every study of a chart. Editing and removing act on the chart at once.
#pragma once
#include "platform/ui/include/Dialog.h"

class CListBox;
class CStudy;
class EChartView;

class CDlgEditStudies : public CDialog {
public:
    static constexpr UINT kRemoveAll = 1141; // ends the dialog; the caller removes them
    explicit CDlgEditStudies(EChartView& view);

private:
    struct Entry {
        CStudy* study;
        std::function<bool()> stillThere;
    };
    BOOL OnInitDialog() override;
    BOOL PreTranslateMessage(MSG& message) override;
    CListBox& List() const;
    void Fill(const CStudy* selected);
    CStudy* Selected() const;
    void OnEdit();
    void OnRemove();
    void OnRemoveAll() { EndDialog(kRemoveAll); }

    EChartView& m_view;
    const HWND m_viewWindow;
    std::vector<Entry> m_entries;
};
