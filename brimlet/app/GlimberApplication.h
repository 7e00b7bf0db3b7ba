// The news program: its start and end, the news library, the pop-up, and the commands that need no window.
#pragma once
#include "brimlet/base/NewsProgram.h"

class AutomationServer;
class CAlertPopup;
class EndRequests;

class CGlimberApplication : public CWinApp, public NewsProgram {
public:
    CGlimberApplication();
    ~CGlimberApplication() override;

    BOOL InitInstance() override;
    bool Start(const std::vector<std::string>& arguments); // false: the program ends
    int ExitInstance() override;
    BOOL OnSaveSession(bool mayAsk) override;
    void OnDisplayLost() override;

    NewsServer* Server() const override { return m_server.get(); }
    CGlimberDocManager& Documents() const override;
    bool IsUserInControl() const override;
    void BroadcastSettingChange(SettingId id) override;
    bool LookupSymbols(std::string& symbols) override;
    void ShowAlert(CView& list, NewsCursor& headlines) override;
    void ForgetAlertView(CView& list) override;
    void ForgetAlerts(std::span<const int32_t> headlines) override;

    // The main frame asks this when the user closes it. True: objects of other programs keep the program alive, so the user's windows
    // are closed and the frame is hidden, unless he has cancelled. False: the frame closes as usual.
    bool CloseForUserOnly();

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
    void ShowMainFrame();
    void ShowStoredFilter(); // in the bar, where the query of the last time stands until a first list has stored its own
    void AwaitQuery();       // the first keys replace the symbols of the last time
    void TellAlertPopup(SettingId changed);

    std::shared_ptr<NewsServer> m_server;
    std::shared_ptr<CAlertPopup> m_alertPopup; // from the first alert on
    std::unique_ptr<AutomationServer> m_automation;
    std::unique_ptr<EndRequests> m_endRequests;
};
