// notepad [file]
#include "outside/notepad/EditorFrame.h"
#include "platform/core/include/Process.h"
#include "platform/ui/include/WinApp.h"

class CNotepadApp : public CWinApp {
public:
    CNotepadApp() : CWinApp("Notepad") {}
    BOOL InitInstance() override {
        const std::vector<std::string> arguments = CommandArgs();
        auto frame = std::make_unique<CEditorFrame>();
        if (!frame->Open(arguments.empty() ? "" : arguments.front())) return FALSE;
        m_pMainWnd = frame.release();
        m_pMainWnd->ShowWindow(m_nCmdShow);
        return TRUE;
    }
};

static CNotepadApp theApp;

int main(int argc, char** argv) { return RunApplication(argc, argv); }
