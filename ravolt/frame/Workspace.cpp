#include "ravolt/frame/Workspace.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/alerts/AlarmManager.h"
#include "ravolt/base/DeferredSnapshots.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/QView.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/base/SymbolText.h"
#include "ravolt/base/UnsavedValues.h"
#include "ravolt/base/WritableFile.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/export/DataTestRun.h"
#include "ravolt/frame/ClientPump.h"
#include "ravolt/frame/Closing.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/FrameBars.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/WelcomeWindows.h"
#include "ravolt/frame/WorkspaceDialogs.h"

#include <algorithm>
#include <bit>
#include <functional>
#include <set>

using PlacementBytes = std::array<char, sizeof(WINDOWPLACEMENT)>; // as they stand in the file

namespace {
struct StoredWindow {
    int16_t kind;
    WINDOWPLACEMENT placement;
};

// False when this is no workspace. Nothing has been touched by then.
bool ReadWindows(StreamData& stream, std::vector<StoredWindow>& windows) {
    const int head = stream.OpenBlock();
    const bool filled = stream.BytesLeft() > 0;
    int count = stream.GetShort();
    stream.CloseBlock(head);
    if (!head || !filled || count < 0) return false;
    const int list = stream.OpenBlock();
    for (; count > 0; --count) {
        const int window = stream.OpenBlock();
        if (!window || !stream.BytesLeft()) return false;
        const int16_t kind = stream.GetShort();
        PlacementBytes placement;
        stream.GetChar(placement.data(), uint32_t(placement.size()));
        stream.CloseBlock(window);
        windows.push_back({kind, std::bit_cast<WINDOWPLACEMENT>(placement)});
    }
    stream.CloseBlock(list);
    return list != 0;
}
} // namespace

// A file that is read up to the states of its windows.
struct Workspace::Stored {
    bool Open(const std::string& path) {
        if (!stream.Open(path, false) || !ReadWindows(stream, windows)) return false;
        if (!stream.OpenBlock() && !windows.empty()) return false;
        isCut = stream.IsCut();
        stream.ForgetCut(); // the windows before the cut are whole
        return true;
    }

    StreamData stream;
    std::vector<StoredWindow> windows;
    bool isCut = false;
};

static std::string HotkeyFile() { return PathJoin(GetUserFolder(), "HotkeyWorkspaces.dat"); }
static std::string WelcomeFile() { return PathJoin(GetUserFolder(), "Welcome To Ravolt Plus 6.0.rvw"); }
static bool IsUnsavedWelcome(const std::string& path) { return CompareNoCase(path, WelcomeFile()) == 0 && !FileExists(path); }

// What shutdowns have kept of a workspace lies beside its file. Each one that he puts off stays, beside those that follow.
constexpr std::string_view kKeptMark = "-unsaved";
static std::string UnnamedFile() { return PathJoin(GetUserFolder(), "Unnamed.rvw"); }
static std::string KeptFiles(const std::string& path) { return (path.empty() ? UnnamedFile() : path) + std::string(kKeptMark); }
static std::string KeptFile(const std::string& path, int number) { return KeptFiles(path) + std::to_string(number); }

static int NewestKept(const std::string& path) { // 0: there is none
    int newest = 0;
    for (const FoundFile& kept : FindFiles(KeptFiles(path) + "*"))
        newest = std::max(newest, ParseInt(kept.name.substr(kept.name.rfind(kKeptMark) + kKeptMark.size())));
    return newest;
}

static std::string NextKeptFile(const std::string& path) { return KeptFile(path, NewestKept(path) + 1); }

// No command leads back to a workspace without a file, so each start offers what was kept of those, too. The latest changes come first.
static std::vector<std::string> OfferedAtStart(const std::string& opened) {
    std::set<std::string> workspaces{opened};
    for (const FoundFile& kept : FindFiles(PathJoin(GetUserFolder(), "*.rvw" + std::string(kKeptMark) + "*"))) {
        const std::string path = kept.path.substr(0, kept.path.rfind(kKeptMark));
        if (!FileExists(path)) workspaces.insert(CompareNoCase(path, UnnamedFile()) == 0 ? "" : path);
    }
    std::vector<std::string> latestFirst(workspaces.begin(), workspaces.end());
    std::ranges::stable_sort(latestFirst, std::greater(), [](const std::string& path) {
        FileStatusInfo kept;
        FileStatus(KeptFile(path, NewestKept(path)), kept);
        return kept.write100ns;
    });
    return latestFirst;
}

constexpr char kBackupMark[] = "-bak"; // of what the last Save has replaced

static std::string NameOf(const std::string& path) {
    const std::string file = PathTail(path);
    return CapitalizeFirst(file.substr(0, file.size() - PathExt(file).size()));
}

Workspace::Workspace(CMainFrame& frame) : FramePart(frame) {
    GetProfileStringById("Workspace", "Current", m_strWorkspacePath);
    LoadHotkeys();
    OnCommand(ID_NEW_WORKSPACE, &Workspace::OnNew);
    OnCommand(ID_SAVE_WORKSPACE, &Workspace::OnSave);
    OnCommand(ID_SAVE_WORKSPACE_AS, &Workspace::OnSaveAs);
    OnCommandRange(ID_HOTKEY_WORKSPACE_FIRST, ID_HOTKEY_WORKSPACE_LAST, &Workspace::OnHotkey);
    OnCommand(ID_SETUP_HOTKEY_WORKSPACES, &Workspace::OnSetupHotkeys);
    for (const UINT id : {ID_OPEN_WORKSPACE, ID_FILE_OPEN}) { // workspaces are the only files that open as a whole
        OnCommand(id, &Workspace::OnOpen);
        OnUpdateCommand(id, &Workspace::OnUpdateOpen);
    }
    OnUpdateCommand(ID_SAVE_WORKSPACE, &Workspace::OnUpdateSave);
    OnUpdateCommand(ID_SAVE_WORKSPACE_AS, &Workspace::OnUpdateSave);
    OnMessage(WM_OPEN_WORKSPACE_FROM_CLIPBOARD, &Workspace::OnOpenFromClipboard);
}

// ---- Which one is open

void Workspace::MarkDirty(bool dirty) {
    if (!m_bReadingWorkspace && std::exchange(m_bWorkspaceModified, dirty) != dirty) m_frame.PostMessage(WM_UPDATE_TITLE);
}

void Workspace::SetPath(const std::string& path) {
    m_strWorkspacePath = path;
    m_namedAtStart = true;
}

void Workspace::Forget() { TakeName(""); }

void Workspace::TakeName(const std::string& path) {
    m_strWorkspacePath = path;
    m_strWorkspaceName = path.empty() ? "" : NameOf(path);
    m_frame.PostMessage(WM_UPDATE_TITLE);
}

void Workspace::Rename(const std::string& path) {
    TakeName(path);
    WriteProfileStringById("Workspace", "Current", path);
    if (CWinApp* app = AfxGetApp(); app && app->m_pRecentFileList) app->m_pRecentFileList->Add(path);
}

// Whatever leads to a workspace still does after its file was renamed.
void Workspace::FollowFile(const std::string& old, const std::string& name) {
    if (CWinApp* app = AfxGetApp(); app && app->m_pRecentFileList) app->m_pRecentFileList->Rename(old, name);
    if (AlarmManager()) AlarmManager()->RenameWorkspace(old, name);
    bool hasHotkey = false;
    for (std::string& path : m_strHotkeyWorkspaces)
        if (CompareNoCase(path, old) == 0) path = name, hasHotkey = true;
    if (hasHotkey) StoreHotkeys();
    if (CompareNoCase(m_strWorkspacePath, old) == 0) Rename(name);
}

// Else a question that comes first would give the keys back to an alert's dialog.
void Workspace::TurnToFrame() {
    if (CWnd::GetActiveWindow() != &m_frame) m_frame.ComeInSight();
}

bool Workspace::Open(const std::string& path) {
    TurnToFrame();
    // Else he would be asked about his changes for nothing. The open one may be saved at that question.
    const bool isMissing = !path.empty() && !FileExists(path) && !NewestKept(path) && !IsUnsavedWelcome(path);
    if (isMissing && CompareNoCase(path, m_strWorkspacePath) != 0) return OfferRemains("This workspace", path);
    Stored backup; // read before the question, whose Save may write it anew
    const bool isBackup = path.ends_with(kBackupMark) && backup.Open(path) && !backup.isCut;
    if (!m_frame.m_closing->ProcessDirtyWorkspace()) return false;
    if (isBackup) {
        Restore(backup, path);
        NameRestored(path, false);
        return true;
    }
    if (OpenUnsaved(path)) return true;
    if (IsUnsavedWelcome(path)) { // alerts that were made there lead back to it
        CloseAllChildren();
        ShowWelcome();
        return true;
    }
    if (!Read(path)) return !path.empty() && OfferRemains("This workspace", path);
    NameRestored(path, m_mapWorkspaceProblems.empty());
    return true;
}

// What was not read whole has no name, so that Save doesn't overwrite the rest of it. In a backup the next Save of its workspace would
// overwrite what he has added.
void Workspace::NameRestored(const std::string& path, bool whole) {
    if (whole && !path.ends_with(kBackupMark)) return Rename(path);
    Forget();
    MarkDirty(true);
}

bool Workspace::OfferRemains(const char* what, const std::string& path) {
    const std::string text = Format("%s is missing or damaged:\n%s", what, path);
    Stored stored;
    if (!stored.Open(path) || !stored.stream.BytesLeft()) {
        AfxMessageBox(text, MB_ICONEXCLAMATION);
        return false;
    }
    if (AfxMessageBox(text + "\n\nOpen as much of it as can be read?", MB_ICONEXCLAMATION | MB_YESNO) != IDYES) return false;
    Restore(stored, path);
    NameRestored(path, false);
    return true;
}

bool Workspace::OpenIfOther(const std::string& path) { return CompareNoCase(path, m_strWorkspacePath) != 0 && Open(path); }

// What cannot be read must not be overwritten by the next Save.
void Workspace::Reopen() {
    m_frame.SetEmptyText("File, New opens a window, and File, Open Workspace all that you have saved together.");
    const std::string path = m_strWorkspacePath.empty() ? WelcomeFile() : m_strWorkspacePath;
    if (m_namedAtStart ? OpenUnsaved(path) : OfferUnsaved(path)) return;
    if (IsUnsavedWelcome(path)) return ShowWelcome();
    if (Read(path)) return NameRestored(path, m_mapWorkspaceProblems.empty());
    Forget();
    OfferRemains(m_namedAtStart ? "This workspace" : "The last workspace", path);
}

void Workspace::KeepUnsaved() {
    if (!IsDirty()) return;
    if (Prefs().m_nSavePromptChoice == kNeverSave || Frame().ChildViews().empty()) return ForgetUnsaved();
    if (m_kept.empty()) m_kept = NextKeptFile(m_strWorkspacePath);
    if (!WriteWindows(m_kept)) std::ignore = WriteWindows(m_kept = NextKeptFile("")); // its folder may be gone; nobody is there to be told
}

void Workspace::ForgetUnsaved() {
    if (!m_kept.empty()) std::ignore = DeleteFile(std::exchange(m_kept, ""));
}

static std::string UnsavedQuestion(const std::string& path, const FileStatusInfo& kept, bool savedSince) {
    std::tm time{};
    LocalTime(kept.write, time);
    return Format("Ravolt was ended on %s before your changes to %s were saved.%s\n\n"
                  "Open them? No discards them, and Cancel keeps them for the next time.",
                  FormatTime("%m/%d at %H:%M", time), path.empty() ? "a workspace without a name" : NameOf(path),
                  savedSince ? " It has been saved since then, without them." : "");
}

// It stays until it is saved or declined, so that another shutdown loses nothing either. What he puts off, and what is older, waits for the
// next start.
bool Workspace::OpenUnsaved(const std::string& path) {
    if (DataTestRun::Current() || !HasDisplay() || !m_offered.insert(path).second) return false;
    const std::string file = KeptFile(path, NewestKept(path));
    FileStatusInfo saved, kept;
    if (!FileStatus(file, kept)) return false;
    const bool hasFile = !path.empty() && FileStatus(path, saved), savedSince = saved.write > kept.write;
    if (!hasFile || savedSince || Prefs().m_nSavePromptChoice != kAlwaysSave) {
        const UINT buttons = MB_YESNOCANCEL | (savedSince ? UINT(MB_DEFBUTTON3) : 0u);
        const int answer = AfxMessageBox(UnsavedQuestion(path, kept, savedSince), MB_ICONQUESTION | buttons);
        m_frame.m_expression->NoteQuestion();
        if (answer == IDNO) std::ignore = DeleteFile(file);
        if (answer != IDYES) return false;
    }
    if (!Read(file)) return OfferRemains("What was kept", file);
    if (hasFile)
        NameRestored(path, m_mapWorkspaceProblems.empty());
    else
        TakeName(path);
    m_kept = file;
    MarkDirty(true);
    return true;
}

bool Workspace::OfferUnsaved(const std::string& opened) {
    return std::ranges::any_of(OfferedAtStart(opened), [this](const std::string& path) { return OpenUnsaved(path); });
}

// Its file comes with the first Save. Until then it is made anew for the screen of each start.
void Workspace::ShowWelcome() {
    m_frame.m_toolbars->m_wndOptionToolBar.ComeAndGo(); // it may go with the last workspace
    if (OpenWelcomeWindows(m_frame.MDIClient()->GetClientRect().Size())) Rename(WelcomeFile());
    MarkDirty(false);
}

// No window asks: whether to save the whole workspace has been answered.
void Workspace::CloseAllChildren() {
    std::vector<HWND> windows;
    for (const CView* view : Frame().ChildViews()) windows.push_back(view->GetParentFrame()->m_hWnd);
    std::for_each(windows.rbegin(), windows.rend(), [](HWND window) {
        auto* frame = dynamic_cast<CFrameWnd*>(CWnd::FromWindowHandle(window));
        if (CDocument* document = frame ? frame->GetActiveDocument() : nullptr) document->OnCloseDocument();
    });
    m_frame.DropNote();    // it was about one of them
    m_frame.PutToolAway(); // it was for their charts, and would take the next symbol for a note
}

// ---- Writing

bool Workspace::WriteWindows(const std::string& path) const {
    StreamData stream;
    if (stream.Open(path, true)) {
        std::vector<const CQView*> views;
        TellViews(Frame().ChildViews(), [&](const CQView& view) {
            if (view.GetKind() != kNoWindow) views.push_back(&view);
        });

        const int head = stream.OpenBlock();
        stream.PutShort(int16_t(views.size()));
        if (Globals().m_bEnableZentrikWorkspaceVersionFlag) {
            stream.OpenBlock();
            stream.PutLong(0);
        }
        stream.CloseBlock(head);

        const int windows = stream.OpenBlock();
        for (const CQView* view : views) {
            WINDOWPLACEMENT placement;
            view->GetParentFrame()->GetWindowPlacement(placement);
            const int window = stream.OpenBlock();
            stream.PutShort(view->GetKind());
            const auto bytes = std::bit_cast<PlacementBytes>(placement);
            stream.PutChar(bytes.data(), uint32_t(bytes.size()));
            stream.CloseBlock(window);
        }
        stream.CloseBlock(windows);

        const int states = stream.OpenBlock();
        for (const CQView* view : views) view->SaveState(stream);
        stream.CloseBlock(states);
    }
    return stream.Commit();
}

bool Workspace::Write(const std::string& path) {
    if (!ConfirmFileWritable(path)) return false;
    std::ignore = CopyFile(path, path + kBackupMark); // a new workspace has nothing to back up, and no backup must stop the save
    if (!WriteWindows(path)) {
        AfxMessageBox(Format("The workspace could not be saved:\n%s", path), MB_ICONEXCLAMATION);
        return false;
    }
    MarkDirty(false);
    return true;
}

bool Workspace::Save() {
    if (m_strWorkspacePath.empty()) return SaveAs();
    const bool isNew = IsUnsavedWelcome(m_strWorkspacePath);
    if (!Write(m_strWorkspacePath)) return false;
    ForgetUnsaved();
    if (isNew) Rename(m_strWorkspacePath); // only now can it be found among the recent ones
    return true;
}

bool Workspace::SaveAs() {
    std::string path = m_strWorkspacePath;
    if (!AskFileName(false, path) || !Write(path)) return false;
    ForgetUnsaved();
    Rename(path);
    return true;
}

// ---- Reading

static CView* OpenWindow(int kind) {
    const ChildWindowKind opened = OpenedKind(kind);
    CDocument* document = opened == kNoWindow ? nullptr : OpenWindowOfKind(opened, nullptr, false);
    return document && !document->Views().empty() ? document->Views().front() : nullptr;
}

bool Workspace::Read(const std::string& path) {
    Stored stored;
    if (!stored.Open(path) || stored.isCut) return false;
    Restore(stored, path);
    return true;
}

void Workspace::Restore(Stored& stored, const std::string& path) {
    StreamData& stream = stored.stream;
    const DeferredSnapshotSetCreation deferred;
    m_bReadingWorkspace = true;
    CloseAllChildren();
    ForgetProblems();
    bool readable = true; // a state ends where its own view stops reading
    std::vector<HWND> opened;
    struct Restored {
        HWND view;
        bool replaced;
    };
    std::vector<Restored> views;
    for (const StoredWindow& window : stored.windows) {
        CView* view = OpenWindow(window.kind);
        const bool replaced = !view;
        if (replaced) {
            view = OpenWindow(kBrowserWindow);
            RecordProblem(Format(view ? "Child window type %d (replaced by browser)" : "Child window type %d", int(window.kind)));
        }
        views.push_back({view ? view->m_hWnd : 0, replaced});
        if (!view) continue;
        CFrameWnd* frame = view->GetParentFrame();
        opened.push_back(frame->m_hWnd);
        if (window.placement.rcNormalPosition.IsRectEmpty())
            frame->ShowWindow(SW_SHOW);
        else
            frame->SetWindowPlacement(window.placement);
    }
    m_frame.m_toolbars->m_wndOptionToolBar.ComeAndGo(); // later it would move the windows, which counts as a change
    m_frame.MDIFitFilled();                             // there may be more toolbars now
    m_frame.m_expression->BeginRestore();
    for (const Restored& restored : views) {
        readable = readable && restored.view;
        if (stored.isCut && restored.view && !stream.BytesLeft()) {
            const HWND lost = CWnd::FromWindowHandle(restored.view)->GetParentFrame()->m_hWnd;
            std::erase(opened, lost);
            ::SendMessage(lost, WM_CLOSE);
            RecordProblem("A window that the file no longer holds");
        } else if (readable) {
            if (auto* view = dynamic_cast<CQView*>(CWnd::FromWindowHandle(restored.view))) {
                restored.replaced ? void(view->SkipState(stream)) : view->RestoreState(stream);
                m_frame.m_expression->NoteRestored(view->Link());
            }
            if (stream.IsCut() && m_mapWorkspaceProblems.empty()) RecordProblem("Damaged window");
            stream.ForgetCut(); // the next one may be whole
        }
    }

    m_frame.m_expression->EndRestore();

    // The first one was on top, and so on.
    for (auto window = opened.rbegin(); window != opened.rend(); ++window)
        if (CWnd* frame = CWnd::FromWindowHandle(*window))
            frame->SetWindowPos(CWnd::wndTop, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    if (!opened.empty()) m_frame.MDIActivate(CWnd::FromWindowHandle(opened.front()));
    if (CView* top = Frame().GetTopView()) top->OnActivateView(TRUE, top, top); // shows its expression, also when it was the active one
    m_bReadingWorkspace = false;
    if (Prefs().m_bWorkspaceSend)
        if (const WORD atom = GlobalAddAtom(path)) {
            BroadcastMessage(WM_RAVOLT_WORKSPACE_SEND, 0, atom);
            GlobalDeleteAtom(atom);
        }
    Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kRescaleAutoScaled); // a range set by hand stays
    MarkDirty(false);
    ReportProblems(path);
}

void Workspace::RecordProblem(const std::string& text) { ++m_mapWorkspaceProblems[text]; }

void Workspace::ReportProblems(const std::string& file) {
    if (m_mapWorkspaceProblems.empty()) return;
    std::string text = Format("Some of the content of %s cannot be shown:\n", PathTail(file));
    for (const auto& [problem, count] : m_mapWorkspaceProblems) text += Format("\n%s (%d)", problem, count);
    AfxMessageBox(text, MB_ICONEXCLAMATION);
}

// ---- Commands

void Workspace::OnUpdateOpen(CCmdUI& ui) { ui.Enable(Frame().IsReady()); }
void Workspace::OnUpdateSave(CCmdUI& ui) { ui.Enable(Frame().IsReady() || Session().readyStepsDone); } // also in an outage

bool Workspace::AskFileName(bool open, std::string& path) {
    if (m_lastFolder.empty()) m_lastFolder = GetUserFolder();
    CFileDialog dialog(open, "rvw", PathTail(path),
                       OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST | OFN_NOREADONLYRETURN,
                       "Workspace (*.rvw)|*.rvw||", &m_frame);
    dialog.m_folder = path.empty() ? m_lastFolder : PathFolder(path);
    dialog.m_hasOwnFormat = true;
    if (open && IsUnsavedWelcome(WelcomeFile())) dialog.m_unsaved = WelcomeFile();
    dialog.m_onRenamed = [this](const std::string& old, const std::string& name) { FollowFile(old, name); };
    const bool hadFile = FileExists(m_strWorkspacePath);
    if (dialog.DoModal() != IDOK) {
        if (hadFile && !FileExists(m_strWorkspacePath)) MarkDirty(true); // he has deleted it there, and goes on with its windows
        return false;
    }
    path = dialog.GetPathName();
    m_lastFolder = PathFolder(path);
    return true;
}

void Workspace::OnNew() {
    TurnToFrame();
    if (!m_frame.m_closing->ProcessDirtyWorkspace()) return;
    m_frame.m_expression->DropTyped(); // it was for a window that goes
    Forget();
    CloseAllChildren();
    m_frame.SetFocus(); // the next symbol isn't typed behind the last one
    MarkDirty(false);
}

void Workspace::OnOpen() {
    std::string path = m_strWorkspacePath;
    if (AskFileName(true, path)) Open(path);
}

LRESULT Workspace::OnOpenFromClipboard(WPARAM, LPARAM) {
    std::string path;
    GetClipboardText(path);
    return OpenHanded(path) ? 0 : kWorkspaceStaysClosed;
}

bool Workspace::OpenHanded(const std::string& path) {
    constexpr UINT kTimerHanded = 1233, kLookMs = 500;
    if (IsEnteringAlarm()) { // a script's: the question about the open workspace would take what he types there
        m_frame.StartTimer(
            kTimerHanded, kLookMs, [this, path] { OpenHanded(path); }, true);
        return true;
    }
    m_frame.SetForegroundWindow();
    const auto staysClosed = std::make_shared<bool>(false); // a dialog may put it off until this has returned
    m_frame.WhenNoDialog(
        [=, this] { *staysClosed = path.empty() || (!OpenIfOther(path) && CompareNoCase(path, m_strWorkspacePath) != 0); });
    return !*staysClosed;
}

void Workspace::SaveWorkspaceSaveOption(int choice) {
    Preferences& prefs = Prefs();
    if (choice < kAskToSave || choice > kAlwaysSave || choice == prefs.m_nSavePromptChoice) return;
    prefs.m_nSavePromptChoice = choice;
    WriteProfileIntById("Workspace", "Save Prompt Choices", choice);
    const int prompt = choice != kNeverSave; // older versions know only this
    if (std::exchange(prefs.m_bSavePrompt, prompt) != prompt) WriteProfileIntById("Workspace", "Save Prompt", prompt);
}

// ---- On hot keys

void Workspace::OnHotkey(UINT id) {
    const std::string& path = m_strHotkeyWorkspaces[id - ID_HOTKEY_WORKSPACE_FIRST];
    if (path.empty())
        m_frame.SetMessageText("This key has no workspace yet. Hotkey Workspaces Setup in the File menu gives it one.");
    else if (Frame().IsReady())
        Open(path);
}

void Workspace::LoadHotkeys() {
    StreamData stream;
    if (!stream.Open(HotkeyFile(), false)) return;
    stream.OpenBlock();
    for (std::string& path : m_strHotkeyWorkspaces) stream.GetString(path);
    stream.CloseBlock();
}

void Workspace::StoreHotkeys() {
    SaveOrKeepStream(HotkeyFile(), "The hotkeys", [paths = m_strHotkeyWorkspaces](StreamData& stream) {
        const StreamBlock all(stream);
        for (const std::string& path : paths) stream.PutString(path);
    });
}

void Workspace::OnSetupHotkeys() {
    CDlgHotkeyWorkspaces dialog(m_strHotkeyWorkspaces, &m_frame);
    dialog.m_onRenamed = [this](const std::string& old, const std::string& name) { FollowFile(old, name); };
    if (dialog.DoModal() != IDOK) return;
    m_strHotkeyWorkspaces = dialog.m_paths;
    StoreHotkeys();
    if (!dialog.m_goTo.empty()) OpenIfOther(dialog.m_goTo);
}
