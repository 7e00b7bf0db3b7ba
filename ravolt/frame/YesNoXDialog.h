// Asks whether to switch to a faster server, and how to go about it from then on. Answers itself with Yes after half a minute.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgYesNoX : public CDialog {
public:
    CDlgYesNoX(const std::string& question, int mode, CWnd* parent = nullptr);
    int32_t m_nSwitchMode; // 0 always ask, 1 never switch; stays when nobody answered

protected:
    BOOL OnInitDialog() override;
    void OnCancel() override;

private:
    std::string m_question;
};
