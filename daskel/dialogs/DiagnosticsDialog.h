// The program's counters as they stand, and its clients.
#pragma once
#include "daskel/dialogs/SideDialog.h"

class CMainWindow;

class DiagnosticsDialog : public SideDialog {
public:
    static constexpr UINT kNumber = 7004;
    enum Control : UINT { kInputCounters = 1001, kOutputCounters, kClients, kReset };

    explicit DiagnosticsDialog(CMainWindow& shell);

private:
    BOOL OnInitDialog() override;
    void OnReset();
    void Refresh();

    CMainWindow& m_shell;
    CListCtrl *m_input = nullptr, *m_output = nullptr, *m_clients = nullptr;
};
