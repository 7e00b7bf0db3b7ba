// Dialogs with tabs. Pages are members held by value; a page's window is made when its tab is first opened.
#pragma once
#include "platform/ui/include/Dialog.h"

class CPropertySheet;

class CPropertyPage : public CDialog {
public:
    CPropertyPage(UINT number, const std::string& caption, std::span<const DlgRow> rows, void* record = nullptr);
    void SetModified(BOOL changed = TRUE);
    void SetCaption(const std::string& caption);
    CPropertySheet* GetSheet() const { return m_sheet; }

protected:
    virtual BOOL OnSetActive();
    virtual BOOL OnKillActive(); // the base saves; FALSE keeps the page open
    virtual BOOL OnApply();
    void OnOK() override;
    void OnCancel() override;
    virtual void OnReset() {}

private:
    friend class CPropertySheet;
    friend class SheetEngine;
    CPropertySheet* m_sheet = nullptr;
};

class CPropertySheet : public CWnd {
public:
    explicit CPropertySheet(const std::string& caption, CWnd* parent = nullptr, int startPage = 0);
    ~CPropertySheet() override;
    void AddPage(CPropertyPage& page); // up to 31
    int GetPageCount() const { return int(m_pages.size()); }
    CPropertyPage* GetPage(int index) const;
    CPropertyPage* GetActivePage() const;
    int GetActiveIndex() const;
    bool SetActivePage(int index);
    bool SetActivePage(CPropertyPage& page);
    void SetTitle(const std::string& caption);
    virtual int DoModal(); // 1 or 2
    void EndDialog(int code);
    void PressButton(UINT id); // 1, 2, 12321 apply, 9 help

    bool m_applyButton = false, m_helpButton = false; // set before it opens
    BOOL PreTranslateMessage(MSG& message) override;

protected:
    virtual BOOL OnInitDialog();
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
    std::unique_ptr<WindowPeer> MakePeer(const CREATESTRUCT& create) override;

private:
    friend class CPropertyPage;
    friend class SheetEngine;
    std::string m_caption;
    CWnd* m_parent;
    int m_start;
    std::vector<CPropertyPage*> m_pages;
    std::unique_ptr<class SheetEngine> m_engine;
};
