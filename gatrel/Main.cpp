// Asks for account and workspace before the charting program starts. What the user decides stands in the settings afterwards.
#include "gatrel/LogonDialog.h"
#include "platform/ui/include/WinApp.h"

class CGatrelApp : public CWinApp {
public:
    CGatrelApp() : CWinApp("Gatrel") {}
    BOOL InitInstance() override {
        CDlgLogon_CompositeWithBanner dialog;
        m_pMainWnd = &dialog;
        dialog.DoModal();
        m_pMainWnd = nullptr;
        return FALSE; // the dialog was all
    }
};

static CGatrelApp theApp;

int main(int argc, char** argv) { return RunApplication(argc, argv); }
