#include "brimlet/documents/GlimberDocManager.h"

#include "brimlet/base/commands.h"
#include "brimlet/documents/HeaderDoc.h"
#include "brimlet/documents/PreviewPaneDoc.h"
#include "brimlet/documents/StoredFiles.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/MDIFrameWnd.h"
#include "platform/ui/include/StoredLook.h"
#include "platform/ui/include/WinApp.h"

namespace {

using Kind = CGlimberDocTemplate::Kind;

constexpr char kTemplateExtension[] = ".hqt", kUntitled[] = "Untitled";

Kind KindOf(const ItemName& name) { return name.story ? Kind::Preview : Kind::HeadlineList; }

// Several copies of the program may run, and end, at the same time.
std::string KeptFile(const std::string& process) { return PathJoin(ProgramFolder(), "Unsaved lists " + process + kTemplateExtension); }
std::string OwnKeptFile() { return KeptFile(std::to_string(CurrentProcessId())); }

bool IsOfRunningCopy(const std::string& keptFile) {
    return std::ranges::any_of(ListProcesses(), [&](const ProcessInfo& process) {
        return process.name == "brimlet.exe" && process.id != CurrentProcessId()
               && SamePath(keptFile, KeptFile(std::to_string(process.id)));
    });
}

CRect PlaceOf(const CFrameWnd& frame) {
    WINDOWPLACEMENT placement;
    frame.GetWindowPlacement(placement);
    return placement.rcNormalPosition;
}

TemplateWindow::Standing StandingOf(CFrameWnd& frame) {
    using enum TemplateWindow::Standing;
    if (frame.GetTopLevelFrame()->GetActiveFrame() != &frame) return Behind;
    return frame.IsZoomed() ? Maximized : InFront;
}

// The file may come from a larger screen, or be damaged.
void MoveToStoredPlace(CFrameWnd& frame, CRect rect) {
    constexpr int kSmallest = 20;
    CRect desktop;
    GetDesktopRect(desktop);
    const int64_t width = int64_t(rect.right) - rect.left, height = int64_t(rect.bottom) - rect.top;
    if (width < kSmallest || height < kSmallest) return;
    EnsureRectVisible(rect, desktop, false); // from here on nothing overflows
    rect.right = rect.left + int(std::min<int64_t>(width, desktop.Width()));
    rect.bottom = rect.top + int(std::min<int64_t>(height, desktop.Height()));
    frame.MoveWindow(rect);
}

// What filled a larger main frame fills this one. Of all others the caption stays within reach.
void FitIn(const std::vector<CFrameWnd*>& frames) {
    auto* main = dynamic_cast<CMDIFrameWnd*>(AfxGetMainWnd());
    if (!main) return;
    const CRect room = main->MDIClient()->GetClientRect();
    const auto isCut = [&](const CRect& place) { return place.right > room.right || place.bottom > room.bottom; };
    if (std::ranges::any_of(frames, isCut, [](const CFrameWnd* frame) { return PlaceOf(*frame); })) main->MDIFitFilled();
    for (CFrameWnd* frame : frames) {
        CRect rect = PlaceOf(*frame);
        EnsureRectVisible(rect, room, false);
        rect.OffsetRect(0, std::max(-rect.top, 0));
        frame->MoveWindow(rect);
    }
}

} // namespace

CGlimberDocTemplate::CGlimberDocTemplate(Kind kind, std::function<CFrameWnd*()> frame, std::function<CView*()> view)
    : CDocTemplate(kind == Kind::Preview ? IDR_PREVIEW : IDR_HEADLINE_LIST,
                   kind == Kind::Preview ? MakeDoc<CPreviewPaneDoc>() : MakeDoc<CHeaderDoc>(), std::move(frame), view),
      m_kind(kind), m_view(std::move(view)) {}

CDocTemplate::Match CGlimberDocTemplate::MatchDocType(const std::string& text, CDocument*& open) {
    const auto name = ItemName::Parse(text);
    if (!name) return CDocTemplate::MatchDocType(text, open);
    open = nullptr;
    if (KindOf(*name) != m_kind) return NoMatch;
    for (CDocument* each : Documents()) {
        auto* document = static_cast<CGlimberDoc*>(each);
        if (document->IsHeld() || !document->MatchItemName(*name)) continue;
        open = document;
        return AlreadyOpen;
    }
    return YesNative;
}

// ---- Documents

CGlimberDocTemplate& CGlimberDocManager::TemplateOf(Kind kind) const {
    const auto isIt = [kind](const auto& each) { return static_cast<CGlimberDocTemplate&>(*each).GetKind() == kind; };
    return static_cast<CGlimberDocTemplate&>(**std::ranges::find_if(Templates(), isIt));
}

CGlimberDocTemplate& CGlimberDocManager::TemplateFor(const std::string& itemName) const {
    return TemplateOf(KindOf(*ItemName::Parse(itemName)));
}

std::vector<CGlimberDoc*> CGlimberDocManager::AllDocuments() const {
    std::vector<CGlimberDoc*> documents;
    for (const auto& docTemplate : Templates())
        for (CDocument* document : docTemplate->Documents()) documents.push_back(static_cast<CGlimberDoc*>(document));
    return documents;
}

std::vector<CGlimberDoc*> CGlimberDocManager::UsersDocuments() const {
    std::vector<CGlimberDoc*> documents = AllDocuments();
    std::erase_if(documents, [](const CGlimberDoc* document) { return document->IsHeld(); });
    return documents;
}

CDocument* CGlimberDocManager::FirstDocument() const {
    const auto documents = UsersDocuments();
    return documents.empty() ? nullptr : documents.front();
}

CDocument* CGlimberDocManager::OpenDocumentFile(const std::string& text) {
    if (ItemName::Parse(text)) return OpenItem(text);
    const bool quoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
    return OpenFile(AbsolutePath(quoted ? text.substr(1, text.size() - 2) : text));
}

CDocument* CGlimberDocManager::OpenItem(const std::string& itemName) {
    CDocument* open = nullptr;
    if (TemplateFor(itemName).MatchDocType(itemName, open) != CDocTemplate::AlreadyOpen) return OpenInNewWindow(itemName);
    auto* document = static_cast<CGlimberDoc*>(open);
    document->LoadQueryText(itemName);
    document->BringForward();
    return document;
}

CGlimberDoc* CGlimberDocManager::OpenInNewWindow(const std::string& itemName) {
    auto* document = static_cast<CGlimberDoc*>(TemplateFor(itemName).OpenDocumentFile(itemName.c_str()));
    if (document) document->BringForward(); // in a program that was started for a client this shows the main frame
    return document;
}

CDocument* CGlimberDocManager::OpenFile(const std::string& path) {
    if (FirstDocument() && !m_templatePath.empty() && SamePath(path, m_templatePath)) return FirstDocument();
    if (CompareNoCase(PathExt(path), kTemplateExtension) == 0) return LoadTemplate(path) ? FirstDocument() : nullptr;
    return CDocManager::OpenDocumentFile(path);
}

CGlimberDoc* CGlimberDocManager::LoadIntoLast(Kind kind, const std::string& itemName) {
    CGlimberDoc* last = nullptr;
    for (CGlimberDoc* document : UsersDocuments())
        if (document->GetDocTemplate() == &TemplateOf(kind)) last = document;
    if (!last || !last->LoadQueryText(itemName)) return nullptr;
    last->BringForward();
    return last;
}

// ---- Templates

void CGlimberDocManager::OpenTemplate() {
    if (const std::string path = AskForPath(FileAccess::Load, IDR_TEMPLATE_FILE, "Open", m_templatePath); !path.empty()) LoadTemplate(path);
}

bool CGlimberDocManager::LoadTemplate(const std::string& path) {
    std::vector<TemplateWindow> windows;
    const auto read = [&] { return TryAndTell(FileAccess::Load, path, [&] { windows = ReadTemplateFile(path).windows; }); };
    if (!read() || !SaveAllModified() || !read()) return false; // the answer may have written this very file
    CloseTemplate();
    if (!OpenWindows(windows)) return false; // it doesn't become the current one: a later save would write it without the missing windows
    for (CGlimberDoc* document : UsersDocuments()) document->SetModifiedFlag(FALSE);
    MakeCurrent(path);
    return true;
}

bool CGlimberDocManager::OpenWindows(const std::vector<TemplateWindow>& windows) {
    std::vector<CFrameWnd*> frames;
    CFrameWnd* front = nullptr;
    bool isMaximized = false;
    for (const auto& [itemName, rect, alert, options, standing] : windows) {
        CGlimberDoc* document = OpenInNewWindow(itemName); // also when two of them match, as two lists that were edited may
        if (!document) {
            AfxMessageBox(kOpenFailed, MB_ICONEXCLAMATION);
            return false;
        }
        MoveToStoredPlace(*frames.emplace_back(document->Frame()), rect);
        auto* list = dynamic_cast<CHeaderDoc*>(document);
        if (list && alert) list->SetAlertEnabled(*alert);
        if (list && options) list->SetOptions(*options);
        if (standing == TemplateWindow::Standing::Behind) continue;
        front = document->Frame();
        isMaximized = standing == TemplateWindow::Standing::Maximized;
    }
    FitIn(frames);
    // Only now: a window that opens over a maximized one takes over its size.
    if (front) front->ActivateFrame(isMaximized ? SW_SHOWMAXIMIZED : -1);
    return true;
}

std::vector<TemplateWindow> CGlimberDocManager::UsersWindows() const {
    std::vector<TemplateWindow> windows;
    for (CGlimberDoc* document : UsersDocuments()) {
        if (!document->Frame() || document->Link().Text().empty()) continue;
        const auto* list = dynamic_cast<const CHeaderDoc*>(document);
        windows.push_back({document->MakeItemName(), PlaceOf(*document->Frame()), list && list->IsAlertEnabled(),
                           list ? list->Options() : ListOptions(), StandingOf(*document->Frame())});
    }
    return windows;
}

bool CGlimberDocManager::WriteTemplate(const std::string& path) const {
    if (!TryAndTell(FileAccess::Save, path, [&] { WriteTemplateFile(path, UsersWindows()); })) return false;
    for (CGlimberDoc* document : UsersDocuments()) document->SetModifiedFlag(FALSE);
    std::ignore = DeleteFile(OwnKeptFile());
    return true;
}

static void AddToRecent(const std::string& path) {
    if (const auto& recent = AfxGetApp()->m_pRecentFileList) recent->Add(AbsolutePath(path));
}

void CGlimberDocManager::MakeCurrent(const std::string& path) {
    m_templatePath = AbsolutePath(path);
    AddToRecent(m_templatePath);
}

bool CGlimberDocManager::SaveTemplate() {
    std::string path = m_templatePath;
    if (path.empty()) path = AskForPath(FileAccess::Save, IDR_TEMPLATE_FILE, "Save As", std::string(kUntitled) + kTemplateExtension);
    if (path.empty() || !WriteTemplate(path)) return false;
    MakeCurrent(path);
    return true;
}

void CGlimberDocManager::SaveTemplateAs() {
    const std::string path = AskForPath(FileAccess::Save, IDR_TEMPLATE_FILE, "Save Copy As", m_templatePath);
    if (!path.empty() && WriteTemplate(path)) AddToRecent(path);
}

void CGlimberDocManager::CloseTemplate() {
    for (CGlimberDoc* document : UsersDocuments()) document->OnCloseDocument();
    m_templatePath.clear();
}

// An object that its client has shown among them only loses its window.
void CGlimberDocManager::CloseUsersWindows() {
    CloseTemplate();
    for (CGlimberDoc* document : AllDocuments())
        if (!document->IsEmbedded() && document->Frame()) document->Frame()->DestroyWindow();
}

BOOL CGlimberDocManager::SaveAllModified() {
    if (std::ranges::any_of(UsersDocuments(), &CDocument::IsModified)) {
        const std::string title = m_templatePath.empty() ? kUntitled : PathTail(m_templatePath);
        const int answer = AfxMessageBox(Format("Save changes to %s?", title), MB_YESNOCANCEL | MB_ICONEXCLAMATION);
        if (answer != IDNO && (answer != IDYES || !SaveTemplate())) return FALSE;
    }
    std::ignore = DeleteFile(OwnKeptFile()); // the answer holds for what was kept of them, too
    return TRUE;
}

bool CGlimberDocManager::KeepLists() const {
    return FailureOf(FileAccess::Save, OwnKeptFile(), [this] { WriteTemplateFile(OwnKeptFile(), UsersWindows(), m_templatePath); }).empty();
}

void CGlimberDocManager::KeepUnsaved() {
    if (std::ranges::any_of(UsersDocuments(), &CDocument::IsModified))
        std::ignore = KeepLists(); // nobody is there to be told
    else
        std::ignore = DeleteFile(OwnKeptFile()); // saved since a logout that was called off
}

// What was opened stays kept until it is saved or declined, so that a crash loses nothing either.
bool CGlimberDocManager::OfferUnsaved() {
    bool opened = false;
    for (const FoundFile& file : FindFiles(KeptFile("*"))) {
        if (IsOfRunningCopy(file.path)) continue;
        const int answer =
            AfxMessageBox("Hollet was ended before your lists were saved.\n\nOpen them? No discards them, and Cancel keeps them "
                          "for the next time.",
                          MB_YESNOCANCEL | MB_ICONQUESTION);
        StoredTemplate kept;
        if (answer == IDCANCEL) continue;
        if (answer == IDYES) {
            const bool joinsOthers = FirstDocument(); // of another copy, and together they are neither's template
            if (!TryAndTell(FileAccess::Load, file.path, [&] { kept = ReadTemplateFile(file.path); }) || !OpenWindows(kept.windows))
                continue;
            m_templatePath = joinsOthers ? "" : kept.unsavedFrom;
            for (CGlimberDoc* document : UsersDocuments()) document->SetModifiedFlag(TRUE);
            opened = true;
            if (!KeepLists() || SamePath(file.path, OwnKeptFile())) continue;
        }
        std::ignore = DeleteFile(file.path);
    }
    return opened;
}
