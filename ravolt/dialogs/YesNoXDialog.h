// A yes-or-no question with a few radio buttons, which answers itself with Yes after a while.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgYesNoX : public CDialog {
public:
    CDlgYesNoX(const std::string& question, const std::vector<std::string>& choices, int choice, CWnd* parent = nullptr);
    int32_t m_choice;

protected:
    BOOL OnInitDialog() override;
    BOOL OnCommandNotice(UINT id, int code, CWnd* control) override;

private:
    std::vector<DlgRow> m_table;
};
