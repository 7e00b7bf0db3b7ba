// The open workspace: which windows there are, where, and what each shows; its file, the commands around it, and the workspaces on hot
// keys.
#pragma once
#include "platform/ui/include/Document.h"
#include "ravolt/frame/FramePart.h"

#include <array>
#include <map>
#include <set>
#include <string>

constexpr LRESULT kWorkspaceStaysClosed = 1; // may answer WM_OPEN_WORKSPACE_FROM_CLIPBOARD

class Workspace : public FramePart {
public:
    explicit Workspace(CMainFrame& frame);

    bool Open(const std::string& path);        // asks about changes first; the current path changes only when the file was read
    bool OpenIfOther(const std::string& path); // false when it is the open one
    void Reopen();                             // the last one, at the start; the welcome workspace for a new user
    bool Save();                               // asks for a name when there is none; false: not saved
    bool SaveAs();
    bool Write(const std::string& path);
    bool Read(const std::string& path);
    bool OfferRemains(const char* what, const std::string& path); // tells that the file can't be read; true: a part of it was opened
    void Forget();                                                // an unnamed workspace from now on
    void KeepUnsaved();                                           // beside its file, when nobody can be asked; the next one to open it is
    void ForgetUnsaved();                                         // saved, or not wanted
    bool OfferUnsaved(const std::string& opened); // at a start, which opens this workspace or none: what was kept; true: it is open

    void MarkDirty(bool dirty);
    bool IsDirty() const { return m_bWorkspaceModified; }
    bool IsReading() const { return m_bReadingWorkspace; }
    const std::string& Path() const { return m_strWorkspacePath; }
    const std::string& Name() const { return m_strWorkspaceName; } // for the title
    void SetPath(const std::string& path);                         // of the command line, before anything is read
    bool WasNamedAtStart() const { return m_namedAtStart; }
    void CloseAllChildren();

    void RecordProblem(const std::string& text); // content that cannot be shown
    void ForgetProblems() { m_mapWorkspaceProblems.clear(); }
    void ReportProblems(const std::string& file); // one message, one line each
    void SaveWorkspaceSaveOption(int choice);

private:
    void TurnToFrame();
    struct Stored;
    bool WriteWindows(const std::string& path) const;
    void Restore(Stored& stored, const std::string& path);
    void NameRestored(const std::string& path, bool whole);
    void ShowWelcome();
    bool OpenUnsaved(const std::string& path); // if the user wants it; each workspace's is offered once a start
    void TakeName(const std::string& path);
    void Rename(const std::string& path); // the open workspace is in that file now
    void FollowFile(const std::string& old, const std::string& name);
    bool AskFileName(bool open, std::string& path);
    void LoadHotkeys();
    void StoreHotkeys();
    void OnNew();
    void OnOpen();
    void OnSave() { Save(); }
    void OnSaveAs() { SaveAs(); }
    void OnHotkey(UINT id);
    void OnSetupHotkeys();
    LRESULT OnOpenFromClipboard(WPARAM, LPARAM);
    bool OpenHanded(const std::string& path); // by a second start in the same folder; false: it stays closed
    void OnUpdateOpen(CCmdUI& ui);
    void OnUpdateSave(CCmdUI& ui);

    std::string m_strWorkspacePath, m_strWorkspaceName;
    bool m_bWorkspaceModified = false, m_bReadingWorkspace = false;
    std::map<std::string, int> m_mapWorkspaceProblems; // how often
    std::array<std::string, 20> m_strHotkeyWorkspaces;
    std::string m_lastFolder;
    bool m_namedAtStart = false;
    std::string m_kept;              // what a shutdown has kept of the open workspace
    std::set<std::string> m_offered; // workspaces of which it was offered since the start
};
