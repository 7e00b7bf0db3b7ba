// Ask for the account of a data service, and with which workspace to begin.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "platform/ui/include/GdiObjects.h"

class CDlgLogon : public CDialog {
public:
    std::string m_sUserName, m_sPassword;
    int32_t m_nWorkspaceChoice = 0; // 0 the last one, 1 a blank one

protected:
    CDlgLogon(UINT number, const std::string& title, std::span<const DlgRow> rows, CWnd* parent);
    BOOL OnInitDialog() override;
    void FocusOn(UINT control); // with its text selected
};

class CDlgLogon_Zentrik : public CDlgLogon {
public:
    explicit CDlgLogon_Zentrik(CWnd* parent = nullptr);
};

class CDlgLogon_Arkwell : public CDlgLogon {
public:
    explicit CDlgLogon_Arkwell(CWnd* parent = nullptr);
    bool m_bFocusUserName = false;

protected:
    BOOL OnInitDialog() override;
};
