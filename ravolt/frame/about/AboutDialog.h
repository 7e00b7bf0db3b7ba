// The versions of the program and of its data manager, as rolling credits. Modal; lives for one showing.
#pragma once
#include "platform/ui/include/Dialog.h"

class CDlgAbout : public CDialog {
public:
    explicit CDlgAbout(CWnd* parent);
    static std::string Credits(); // markup

protected:
    BOOL OnInitDialog() override;

private:
    void ShowCredits();
    void OnSystemInfo();
};
