// Questions around workspaces and the arrangement of windows.
#pragma once
#include "platform/core/include/Services.h"
#include "ravolt/base/FoldingDialog.h"

#include <array>

class CListBox;

class CDlgSaveWorkspace : public CFoldingDialog { // ends with IDYES, IDNO or IDCANCEL; the option is taken in every case
public:
    CDlgSaveWorkspace(const std::string& question, int option, CWnd* parent = nullptr);
    int32_t m_option;

protected:
    BOOL OnInitDialog() override;
    void OnCancel() override { Answer(IDCANCEL); }
    UINT FirstButton() const override { return IDYES; }

private:
    void Answer(UINT button);
    std::string m_question;
};

class CDlgHotkeyWorkspaces : public CDialog {
public:
    CDlgHotkeyWorkspaces(const std::array<std::string, 20>& paths, CWnd* parent = nullptr);
    std::array<std::string, 20> m_paths;
    std::string m_goTo; // to be opened after OK

protected:
    BOOL OnInitDialog() override;

private:
    CListBox& List();
    std::string Line(int slot) const;
    void Assign(const std::string& path); // to the selected slot
    void UpdateButtons();
    void OnUseCurrent();
    void OnBrowse();
    void OnDelete() { Assign(""); }
    void OnGoThere();
};

// 11 to 14 exchange places, 15 to 18 align, 19 and 20 take one size; 2 none.
class CDlgWindowArrange : public CDialog {
public:
    explicit CDlgWindowArrange(CWnd* parent = nullptr);
};
