// The data manager's window: the status area, the menu and the dialogs. It deletes itself when the shell has closed.
#pragma once
#include "daskel/app/MainWindow.h"
#include "daskel/dialogs/StatusArea.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/StatusBar.h"

class CPelmorBox;
class DiagnosticsDialog;
class SymbolMonitor;

class DaskelFrame : public CFrameWnd, private ShellFace {
public:
    // Other programs find the data manager by these two.
    static constexpr char kClass[] = "AfxFrameOrView42", kTitle[] = "Data Manager";
    // clang-format off
    enum Command : UINT {
        kSaveDatabase = 32801, kSettings, kExit, kReconnect, kResynchronise, kCancelAll, kUsers, kDiagnostics, kMonitor, kResetStatistics,
        kLog, kAbout
    };
    // clang-format on

    static DaskelFrame* Open(CMainWindow& shell); // not yet shown; null when it can't be made
    const StatusArea& Area() const { return m_area; }

private:
    explicit DaskelFrame(CMainWindow& shell);
    ~DaskelFrame() override;

    int OnCreate(CREATESTRUCT& create) override;
    void OnClose() override;
    void OnEndSession(BOOL ending) override;
    void OnDestroy() override;
    void OnGetMinMaxInfo(MINMAXINFO& info) override;
    BOOL OnHelpInfo(HELPINFO& info) override;

    void StatusChanged() override;
    bool IsOutOfSight() const override { return !IsWindowVisible() || IsIconic(); }
    void Show(bool show) override;
    void ShowNotification(UINT title, UINT notice) override;
    void MonitoredRecordChanged() override;
    void ShellClosed() override { DestroyWindow(); }

    void ShowStatus();
    void OnCancelAll();
    void OnAbout();
    template <class Dialog, class... Arguments> void OpenBeside(std::unique_ptr<Dialog>& dialog, Arguments&... arguments);

    CMainWindow& m_shell;
    StatusArea m_area;
    CStatusBar m_statusBar;
    bool m_statusDue = false;
    std::unique_ptr<CPelmorBox> m_noticeBox;
    std::unique_ptr<DiagnosticsDialog> m_diagnostics;
    std::unique_ptr<SymbolMonitor> m_monitor;
};
