// Dialogs with pages, which are chosen by tabs, or in a list at the left when there are many. Pages are members held by value; a page's
// window is made when it is first opened, and a page that was never opened keeps its values untouched.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/ListBox.h"
#include "platform/ui/include/SmallCtrls.h"

class CPropertySheet;

class CPropertyPage : public CDialog {
public:
    // The caption is the text of the tab. `PageRows` makes the rows from those of a dialog.
    CPropertyPage(UINT number, const std::string& caption, std::span<const DlgRow> rows, void* record = nullptr);
    void SetModified(BOOL changed = TRUE); // lights the sheet's Apply button, when it has one
    CPropertySheet* GetSheet() const { return m_sheet; }
    BOOL PreTranslateMessage(MSG& message) override;

    bool m_keepsEnter = false; // in its controls that key presses no button

protected:
    virtual void OnSetActive() {}
    virtual BOOL OnKillActive(); // the base saves; FALSE keeps the page open
    virtual BOOL OnApply();      // of every page that was opened, for OK and Apply; the base calls OnOK. FALSE keeps the sheet open.
    void OnOK() override {}
    void OnCancel() override {} // the sheet ends without taking anything over

private:
    friend class CPropertySheet;
    CPropertySheet* m_sheet = nullptr;
    std::string m_name; // in the sheet's list
};

class CPropertySheet : public CDialog {
public:
    enum Control : UINT { kHelp = 9, kTabs = 12320, kApply = 12321 };

    explicit CPropertySheet(const std::string& caption, CWnd* parent = nullptr, int startPage = 0);
    void AddPage(CPropertyPage& page, std::string menuItem = ""); // before it opens. A list names it as the menu does, else by its caption
    int GetPageCount() const { return int(m_pages.size()); }
    CPropertyPage* GetPage(int index) const;
    CPropertyPage* GetActivePage() const { return GetPage(m_active); }
    int GetActiveIndex() const { return m_active; } // -1 while it isn't open
    bool SetActivePage(int index);                  // false: the open one has something to correct. Before it opens: where to begin
    bool SetActivePage(CPropertyPage& page);
    void PressButton(UINT id); // IDOK, IDCANCEL, kApply, kHelp

    bool m_applyButton = false, m_helpButton = false; // set before it opens; help is that of m_helpContext
    BOOL PreTranslateMessage(MSG& message) override;

protected:
    BOOL OnInitDialog() override; // the base makes the tabs and opens the first page
    void OnOK() override;
    void OnCancel() override;
    void OnSize(UINT kind, int cx, int cy) override;
    void OnDestroy() override;

private:
    void OnTabChanging(NMHDR& notice, LRESULT& refused);
    void OnTabChanged(NMHDR& notice, LRESULT& result);
    void OnEntryChosen();
    void OnApplyButton() { Apply(); }
    void OnHelpButton();
    bool Apply(); // all opened pages; false when one has something to correct
    void Show(int index);
    void FocusPage();
    bool HasList() const;
    void MakeChoice();
    void MarkActivePage();
    CSize ChooseSize();
    CRect PagePlace(CSize client) const;

    std::vector<CPropertyPage*> m_pages;
    CTabCtrl m_tabs;
    CListBox m_list; // one of the two has a window
    int m_listWidth = 200;
    int m_start, m_active = -1;
};
