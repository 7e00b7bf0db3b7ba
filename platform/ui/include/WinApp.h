// The program: a static object made before main. `int main(int c, char** v) { return RunApplication(c, v); }`
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"

#include <memory>
#include <string>

class CDocManager;
class CDocTemplate;
class CRecentFileList;
class CWnd;

class CWinApp : public CCmdTarget {
public:
    explicit CWinApp(const std::string& name = "");
    ~CWinApp() override;

    CWnd* m_pMainWnd = nullptr; // destroying it ends the program
    std::string m_lpCmdLine;    // without the program's name
    int m_nCmdShow = 1;
    std::string m_name; // of the profile and in message boxes; the program's file name by default
    std::unique_ptr<CRecentFileList> m_pRecentFileList;
    std::unique_ptr<CDocManager> m_pDocManager;

    virtual BOOL InitInstance() { return TRUE; }
    virtual int Run();
    virtual int ExitInstance();     // also after InitInstance answered FALSE
    virtual BOOL OnIdle(int count); // when the line has run empty; again as long as it answers TRUE
    virtual BOOL PreTranslateMessage(MSG& message);
    virtual BOOL ProcessMessageFilter(int code, MSG& message); // codes: 0 dialog, 2 menu, -1 otherwise
    virtual BOOL OnSaveSession(bool mayAsk);                   // before a logout, or without one; FALSE: the user has something left to do
    virtual BOOL OnEndSession() { return FALSE; }              // TRUE: the program closes by itself, else it ends at once
    virtual void OnDisplayLost() {}                            // the process ends behind it, and no window can be shown any more
    virtual BOOL SaveAllModified();

    void SetRegistryKey(const std::string& company);
    CProfile& Profile() { return m_profile; }
    int GetProfileInt(const std::string& section, const std::string& entry, int fallback) {
        return m_profile.GetInt(section, entry, fallback);
    }
    std::string GetProfileString(const std::string& section, const std::string& entry, const std::string& fallback = "") {
        return m_profile.GetString(section, entry, fallback);
    }
    bool WriteProfileInt(const std::string& section, const std::string& entry, int value) {
        return TellIfSettingUnsaved(m_profile.WriteInt(section, entry, value));
    }
    bool WriteProfileString(const std::string& section, const std::string& entry, const std::string& value) {
        return TellIfSettingUnsaved(m_profile.WriteString(section, entry, value));
    }
    bool WriteProfileBinary(const std::string& section, const std::string& entry, const void* data, size_t size) {
        return TellIfSettingUnsaved(m_profile.WriteBinary(section, entry, data, size));
    }

    void AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate);
    void LoadStdProfileSettings(int recentFiles = 4);
    BOOL UpdatePrinterSelection(BOOL forceDefaults);
    void DoWaitCursor(int change); // 1 more, -1 less

private:
    CProfile m_profile;
    int m_wait = 0;
};

CWinApp* AfxGetApp();
CWnd* AfxGetMainWnd();
int RunApplication(int argc, char** argv);
// For tests and helpers without a CWinApp of their own: windows work as long as the object lives.
class CWindowApplication {
public:
    CWindowApplication(int argc, char** argv);
    ~CWindowApplication();
    CWindowApplication(const CWindowApplication&) = delete;
    CWindowApplication& operator=(const CWindowApplication&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

class CWaitCursor {
public:
    CWaitCursor() {
        if (auto* app = AfxGetApp()) app->DoWaitCursor(1);
    }
    ~CWaitCursor() {
        if (auto* app = AfxGetApp()) app->DoWaitCursor(-1);
    }
    CWaitCursor(const CWaitCursor&) = delete;
    CWaitCursor& operator=(const CWaitCursor&) = delete;
};

// A second name for the toolkit's application object, which exists before InitInstance.
class QMfcApp {
public:
    static std::unique_ptr<QMfcApp> instance(CWinApp* app);
    static int run(CWinApp* app); // the loop, then ExitInstance; the exit code
};
bool CancelTopDialog(); // the newest modal dialog or message box ends as if the user had closed it; false: there is none
