// The stored record of one symbol, field by field. It only looks on: the symbol is not subscribed for it.
#pragma once
#include "daskel/dialogs/SideDialog.h"

class CMainWindow;

class SymbolMonitor : public SideDialog {
public:
    static constexpr UINT kNumber = 7005;
    enum Control : UINT { kSymbol = 1001, kState, kFields };

    explicit SymbolMonitor(CMainWindow& shell);
    void MarkStale() { m_stale = true; }

private:
    BOOL OnInitDialog() override;
    void OnOK() override {} // Enter in the symbol field
    void OnDestroy() override;
    void OnSymbolChanged();
    void OnTick();
    void Refresh();

    CMainWindow& m_shell;
    CListCtrl* m_fields = nullptr;
    bool m_stale = false;
    unsigned m_ticks = 0;
};
