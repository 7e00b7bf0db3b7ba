// When the fields of quotes are blank outside the main session. "Undo Changes" and "Use Defaults" show in the open windows at once.
#pragma once
#include "ravolt/settings/PreferencePage.h"

class CMainPropertyPage_Cleardown : public PreferencePage {
public:
    CMainPropertyPage_Cleardown();

protected:
    void DoDataExchange(CDataExchange& dx) override;

private:
    void EnableTime();
    void OnSelectFields();
    void OnUndo();
    void OnUseDefaults();
    void ApplyNow();

    int32_t m_fromSecond = 0; // of the day
};
