// Asks for account and workspace before the charting program starts. What the user decides stands in the settings afterwards.
// gatrel /problem <text> only shows the text: why a start from the desktop's menu, which has no terminal, came to nothing.
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "gatrel/LogonDialog.h"
#include "platform/core/include/Process.h"
#include "platform/ui/include/WinApp.h"

class CGatrelApp : public CWinApp {
public:
    CGatrelApp() : CWinApp("Gatrel") {}
    BOOL InitInstance() override {
        if (const std::vector<std::string> args = CommandArgs(); args.size() == 2 && args[0] == "/problem") {
            AfxMessageBox(args[1], MB_ICONEXCLAMATION, "Ravolt");
            return FALSE;
        }
        FrostelClient::Instance().InstallCheckHook();
        const auto dialog = std::make_unique<CDlgLogon_CompositeWithBanner>(); // it holds a password, and stacks go into dumps
        m_pMainWnd = dialog.get();
        dialog->DoModal();
        m_pMainWnd = nullptr;
        return FALSE; // the dialog was all
    }
};

static CGatrelApp theApp;

int main(int argc, char** argv) { return RunApplication(argc, argv); }
