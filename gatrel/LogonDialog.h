// User name, password and the workspace to begin with. Until "Connect" the charting program takes the logon for cancelled.
#pragma once
#include "ECommon/LogonSettings.h"
#include "gatrel/BannerPage.h"
#include "platform/ui/include/Dialog.h"

std::string ProgramVersion(int parts); // of this program, "6.2.1"

class CDlgLogon_CompositeWithBanner : public CDialog {
public:
    CDlgLogon_CompositeWithBanner();
    BOOL PreTranslateMessage(MSG& message) override; // F2 opens the options too

protected:
    BOOL OnInitDialog() override;
    void OnOK() override;
    void OnSize(UINT kind, int cx, int cy) override;

private:
    void OnOptions();

    struct Fields {
        std::string user, password;
        int32_t save = 1;
        int32_t blankWorkspace = 1;
    } m_fields;
    LogonSettings m_settings;
    BannerPage m_bannerPage;
    std::vector<DlgRow> m_rows;
};
