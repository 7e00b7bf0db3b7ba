// Questions around workspaces and the arrangement of windows.
#pragma once
#include "platform/ui/include/Dialog.h"

#include <array>

class CDlgSaveWorkspace : public CDialog { // ends with IDYES, IDNO or IDCANCEL; the option is taken in every case
public:
    CDlgSaveWorkspace(const std::string& question, int option, CWnd* parent = nullptr);
    int32_t m_option;

protected:
    BOOL OnInitDialog() override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;

private:
    void ToggleOptions();
    std::string m_question;
    bool m_collapsed = false;
};

class CDlgHotkeyWorkspaces : public CDialog {
public:
    CDlgHotkeyWorkspaces(const std::array<std::string, 20>& paths, CWnd* parent = nullptr);
    std::array<std::string, 20> m_paths;
    std::string m_goTo; // to be opened after OK

protected:
    BOOL OnInitDialog() override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;

private:
    void ShowSlot(int slot);
    void UpdateButtons();
};

// 11 to 14 exchange places, 15 to 18 align, 19 and 20 take one size; 2 none.
class CDlgWindowArrange : public CDialog {
public:
    explicit CDlgWindowArrange(CWnd* parent = nullptr);

protected:
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;
};
