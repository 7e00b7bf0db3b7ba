// Ask for the account of a data service, and with which workspace to begin.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgLogon : public CDialog {
public:
    static constexpr UINT kUserName = 1000, kPassword = 1002;
    std::string m_sUserName, m_sPassword;
    int32_t m_nWorkspaceChoice = 0; // 0 the last one, 1 a blank one

protected:
    CDlgLogon(UINT number, const char* title, std::span<const DlgRow> rows, CWnd* parent);
    BOOL OnInitDialog() override; // shows the banner picture of the installation, when there is one
    virtual UINT FirstField() const { return m_sUserName.empty() ? kUserName : kPassword; }
};

class CDlgLogon_Zentrik : public CDlgLogon {
public:
    explicit CDlgLogon_Zentrik(CWnd* parent = nullptr);

protected:
    BOOL OnInitDialog() override;

private:
    void SlideIn();
    bool m_slides;
};

class CDlgLogon_Arkwell : public CDlgLogon {
public:
    explicit CDlgLogon_Arkwell(CWnd* parent = nullptr);
    bool m_bFocusUserName = false;

protected:
    BOOL OnInitDialog() override;
    UINT FirstField() const override { return m_bFocusUserName ? kUserName : CDlgLogon::FirstField(); }
};
