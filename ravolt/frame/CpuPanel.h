// "CPU Usage Control Panel": how often busy windows redraw. Changes hold at once; Cancel takes them back.
#pragma once
#include "platform/ui/include/Dialog.h"
#include "ravolt/base/CpuSettings.h"

#include <array>

class CpuPanel : public CDialog {
public:
    static void Show(); // makes it once
    static void Close();

protected:
    BOOL OnInitDialog() override;
    void OnOK() override { DestroyWindow(); }
    void OnCancel() override;
    void OnClose() override { DestroyWindow(); } // keeps the values
    void OnHScroll(UINT code, UINT position, CWnd* bar) override;
    void PostNcDestroy() override;

private:
    CpuPanel();
    void ShowValues();
    void ShowStatistics();
    void OnBeep(UINT id);
    void OnDefaults();
    void OnResetStatistics();
    void OnHelp();

    struct Found {
        double interval;
        int32_t beep;
    };
    std::array<Found, 4> m_found; // when the panel opened
};
