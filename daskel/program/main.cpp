// The data manager: takes the feed in and serves it to the programs of this and other computers.
#include "daskel/dialogs/DaskelFrame.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/EndRequests.h"
#include "platform/core/include/Text.h"
#include "platform/core/include/Threads.h"
#include "platform/ui/include/WinApp.h"

#include <cstdio>
#include <string_view>

namespace {

class CDaskelApp : public CWinApp {
public:
    CDaskelApp() : CWinApp("Daskel") {}

    BOOL InitInstance() override {
        m_onlyCopy.emplace("DaskelRunning");
        // Where a minimised window would be shown all the same, it would take half of the screen, and the keys, at each start.
        const bool minimised = m_nCmdShow == SW_MINIMIZE || m_nCmdShow == SW_SHOWMINIMIZED;
        const bool quiet = minimised || Upper(m_lpCmdLine).find("HIDE") != std::string::npos;
        if (const HWND running = FindWindow(DaskelFrame::kClass, DaskelFrame::kTitle); running || !m_onlyCopy->Lock(0)) {
            if (running && !quiet && ::ShowWindow(running, SW_RESTORE)) ::SetForegroundWindow(running);
            return FALSE;
        }
        m_shell = std::make_unique<CMainWindow>(m_lpCmdLine);
        m_endRequests.emplace([this] { OnEndSession(); });
        // Other programs take the frame as the sign that the server listens.
        m_shell->Start();
        DaskelFrame* frame = DaskelFrame::Open(*m_shell);
        m_pMainWnd = frame;
        if (frame && !Options().hide && !quiet) frame->ShowWindow(m_nCmdShow);
        return frame != nullptr;
    }

    // As closing the window, so that what is to be kept is saved.
    BOOL OnEndSession() override {
        if (m_shell) m_shell->CloseOnRequest();
        return m_shell != nullptr;
    }

    int ExitInstance() override {
        m_endRequests.reset();
        m_shell.reset();
        m_onlyCopy.reset();
        return 0;
    }

private:
    std::optional<CMutex> m_onlyCopy;
    std::unique_ptr<CMainWindow> m_shell;
    std::optional<EndRequests> m_endRequests;
};

CDaskelApp theApp;

} // namespace

int main(int argc, char** argv) {
    const std::string_view first = argc > 1 ? argv[1] : "";
    if (first != "--help" && first != "-h") return RunApplication(argc, argv);
    std::puts("use: daskel [option...]\n"
              "Serves quotes to the suite's programs until it is ended.\n"
              "  HIDE   shows no window\n"
              "More options and the settings in daskel.ini: docs/daskel-inputs.md");
    return 0;
}
