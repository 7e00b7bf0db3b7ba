// The news program: its start and end, the news library, the pop-up, and the commands that need no window.
#pragma once
#include "brimlet/app/Settings.h"
#include "outside/mardrel/mardrel.h"
#include "platform/ui/include/WinApp.h"

class AutomationServer;
class CAlertPopup;
class CGlimberDocManager;
class CView;

class CGlimberApplication : public CWinApp {
public:
    CGlimberApplication();
    ~CGlimberApplication() override;

    BOOL InitInstance() override;
    bool Start(const std::vector<std::string>& arguments); // false: the program ends
    int ExitInstance() override;

    NewsServer* Server() const { return m_server.get(); } // null when the library could not be loaded
    CGlimberDocManager& Documents() const;
    bool IsUserInControl() const; // false while it runs for other programs only

    // The main frame asks this when the user closes it. True: objects of other programs keep the program alive, so the user's windows
    // are closed and the frame is hidden, unless he has cancelled. False: the frame closes as usual.
    bool CloseForUserOnly();

    void BroadcastSettingChange(SettingId id);
    bool LookupSymbols(std::string& symbols); // true: the text is now what the user has picked, parted by commas
    void ShowAlert(CView& list, NewsCursor& headlines);
    void ForgetAlertView(CView& list);

private:
    void LoadServer();
    void BindCommands();
    bool OpenAtStart(const std::string& itemNameOrPath);
    void OnRecentFile(UINT id);
    void OnOnlineSupport();

    // These know the classes of the windows.
    void AddTemplates();
    void BindWindowCommands();
    bool CreateMainFrame();
    void AwaitQuery(); // the first keys replace the symbols of the last time
    void TellAlertPopup(SettingId changed);

    std::shared_ptr<NewsServer> m_server;
    std::shared_ptr<CAlertPopup> m_alertPopup; // from the first alert on
    std::unique_ptr<AutomationServer> m_automation;
};

CGlimberApplication* GlimberApp(); // null only in tests of what needs no application
