// Shows the tips in the program folder, one after the other in an order by chance. Modal; lives for one showing.
#pragma once
#include "platform/ui/include/Dialog.h"

class CTipOfTheDay : public CDialog {
public:
    explicit CTipOfTheDay(CWnd* parent);
    static std::vector<std::string> LoadTips(); // never empty

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;

private:
    void ShowNextTip();

    std::vector<std::string> m_tips = LoadTips(); // each is shown once before the first one comes again
    size_t m_shown = 0;
};
