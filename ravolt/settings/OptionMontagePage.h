// The interest rate of the option figures. The page shows what the rate's symbol gives at the moment, and owns its quote for that.
#pragma once
#include "ravolt/settings/PreferencePage.h"

class SnapshotSet;

class CMainPropertyPage_OptionMontage : public PreferencePage {
public:
    CMainPropertyPage_OptionMontage();

protected:
    BOOL OnInitDialog() override;
    void OnDestroy() override;
    BOOL OnKillActive() override; // refuses a symbol whose price is no rate, such as "IRX" for "$IRX"

private:
    void OnRecalc();
    void StartPolling();
    void Poll();
    void StopPolling();

    SnapshotSet* m_quote = nullptr;
    bool m_isNoRate = false; // what the symbol gives
};
