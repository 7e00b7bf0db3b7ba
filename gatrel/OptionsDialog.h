// "Logon Options": the hosts of the data services, where the user's own replace the defaults.
#pragma once
#include "ECommon/LogonSettings.h"
#include "platform/ui/include/Dialog.h"

class CDlgOptions : public CDialog {
public:
    CDlgOptions(const LogonSettings& settings, CWnd* parent);
    const LogonSettings& GetSettings() const { return m_settings; }

private:
    void OnBothFeeds();
    void OnLoadDefaults();
    LogonSettings m_settings;
};
