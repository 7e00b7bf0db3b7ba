// The input, the servers and the account. OK writes the keys that have changed and opens the input anew.
#pragma once
#include "daskel/base/CmdLine.h"
#include "platform/ui/include/Dialog.h"

class CMainWindow;

class SettingsDialog : public CDialog {
public:
    static constexpr UINT kNumber = 7001;
    // clang-format off
    enum Control : UINT {
        kInput = 1001, kKeepSymbols, kServer1, kServer2, kServer3, kServer4, kBroadcast, kUser, kPassword, kPort, kBaud, kProxy
    };
    // clang-format on

    SettingsDialog(CMainWindow& shell, CWnd* parent);

private:
    void OnOK() override;
    void OnProxy();
    bool StoreChanges();

    CMainWindow& m_shell;
    const Settings m_before;
    Settings m_settings;
};
