// The charting program: its start, its loop and its end, the folders and the profile it keeps things in. The one object lives in the
// program only; whatever is static here works without it, so that windows can be tested alone.
#pragma once
#include "platform/ui/include/Document.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/WindowKinds.h"

#include <string>
#include <vector>

class CGlobals;
class CMainFrame;

class RavoltApp : public CWinApp {
public:
    RavoltApp();
    ~RavoltApp() override;

    static CMainFrame* GetMainFrame(); // null before the frame exists and after its end

    BOOL InitInstance() override;
    int ExitInstance() override;
    BOOL OnIdle(int count) override; // the work itself follows half a second after activity has stopped
    BOOL ProcessMessageFilter(int code, MSG& message) override;

    void RegisterWindowKind(const WindowKind& kind);

    // Windows. Null text: an empty document. Null result: the kind cannot be opened yet, or the document refused.
    static CDocument* OpenWindowOfKind(ChildWindowKind kind, const char* text = nullptr, bool visible = true);
    static CDocument* OpenStockOptionsWindow(const std::string& symbol, bool visible = true);
    static CDocument* OpenBrowserWindow(const std::string& address, bool visible = true) {
        return OpenWindowOfKind(kBrowserWindow, address.c_str(), visible);
    }
    static ChildWindowKind GetLastOpenedKind(); // a view asks while it is being made
    static std::vector<CView*> GetAllViews();   // by kind, document, view

    // Folders end without a separator, except the program folder
    static std::string GetProgramFolder();
    static std::string GetWorkspacesFolder();
    static std::string GetSymbolsFolder();
    static std::string GetLayoutsFolder();
    static std::string GetUserFolder();
    static std::string GetSoundsFolder();
    static std::string GetOptionsFolder();
    static std::string GetQuotesFolder();
    static std::string GetIndustryGroupsFolder();
    static void CreateUserFolders();
    static bool GetBrokerPageUrl(std::string& address);

    // Values of the program's profile, all stored as bytes. False, or the fallback, when missing or of another size.
    static bool WriteProfileStringById(const std::string& section, const std::string& name, const std::string& text);
    static bool GetProfileStringById(const std::string& section, const std::string& name, std::string& text);
    static bool WriteProfileBinaryById(const std::string& section, const std::string& name, const void* data, size_t size);
    static bool GetProfileBinaryById(const std::string& section, const std::string& name, void* data, size_t size);
    static bool WriteProfileIntById(const std::string& section, const std::string& name, int32_t value);
    static int32_t GetProfileIntById(const std::string& section, const std::string& name, int32_t fallback);

    // Moves a stored place back onto the desktop, wholly or by 50 pixels.
    static void EnsurePlacementVisible(WINDOWPLACEMENT& placement, bool whole);
    static void WinHelp(DWORD data, UINT command = 15);
    static bool IsWorkspaceName(const std::string& text); // ends in .rvw
    static std::vector<std::string> SplitCommandLine(const std::string& text);

    static const std::vector<std::string>& Arguments(); // without the options that the start has used up
    static const std::string& VersionText();            // "Ravolt 6.2.1"
    static const char* NameAndVersion() { return "Ravolt 6.2"; }

private:
    bool HandOverToRunningInstance();
    void RestorePlacement(CMainFrame& frame);
    void OnFileNew();
    void OnFilePrintSetup();
    BOOL OnOpenRecentFile(UINT id);

    std::unique_ptr<CGlobals> m_globals;
    bool m_chartPrefsRead = false; // else another copy's file would be replaced at the end
};
