#include "brimlet/app/GlimberApplication.h"

#include "brimlet/automation/AutomationServer.h"
#include "brimlet/automation/Classes.h"
#include "brimlet/base/commands.h"
#include "brimlet/documents/GlimberDocManager.h"
#include "outside/mardrel/QueryText.h"
#include "outside/marketline/Dialer.h"
#include "outside/symbolsearch/symbolsearch.h"
#include "platform/core/include/EndRequests.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/CommonDialogs.h"

namespace {

constexpr int kRecentFiles = 4;

enum class Purpose { User, Automation, Register, Unregister };

struct CommandLine {
    Purpose purpose = Purpose::User;
    std::string file;
};

// A path begins with "/" too, so only the known words are switches.
CommandLine Parse(const std::vector<std::string>& arguments) {
    constexpr std::pair<std::string_view, Purpose> kSwitches[] = {
        {"embedding", Purpose::Automation}, {"automation", Purpose::Automation}, {"register", Purpose::Register},
        {"regserver", Purpose::Register},   {"unregister", Purpose::Unregister}, {"unregserver", Purpose::Unregister},
    };
    CommandLine line;
    for (const std::string& argument : arguments) {
        const std::string word = argument.starts_with('/') || argument.starts_with('-') ? Lower(argument.substr(1)) : "";
        if (const auto known = std::ranges::find_if(kSwitches, [&](const auto& row) { return row.first == word; });
            known != std::end(kSwitches))
            line.purpose = known->second;
        else if (line.file.empty() && !argument.starts_with('-'))
            line.file = argument;
    }
    return line;
}

template <class Function> Function* Export(void* module, const std::string& name) {
    return module ? reinterpret_cast<Function*>(FindSymbol(module, name)) : nullptr;
}

// The sample market's port is not certain, so its pages are named by a pattern. Empty while it doesn't run.
std::string AimedAtMarket(const std::string& address) {
    const std::string pattern = Format("http://%s/", kDataServerPattern);
    if (!address.starts_with(pattern)) return address;
    const int port = marketline::PortOfRunning("market", "line");
    return port ? Format("http://%s:%d/%s", marketline::kThisComputer, port, address.substr(pattern.size())) : "";
}

} // namespace

CGlimberApplication::CGlimberApplication() : CWinApp(kProductName) { m_pDocManager = std::make_unique<CGlimberDocManager>(); }
CGlimberApplication::~CGlimberApplication() = default;

CGlimberDocManager& CGlimberApplication::Documents() const { return static_cast<CGlimberDocManager&>(*m_pDocManager); }
bool CGlimberApplication::IsUserInControl() const { return m_pMainWnd && (m_pMainWnd->GetStyle() & WS_VISIBLE); }

// ---- Start and end

BOOL CGlimberApplication::InitInstance() { return Start(CommandArgs()); }

bool CGlimberApplication::Start(const std::vector<std::string>& arguments) {
    const CommandLine line = Parse(arguments);
    SetRegistryKey(kCompany);
    if (line.purpose == Purpose::Unregister) {
        UnregisterClasses();
        return false;
    }
    if (line.purpose == Purpose::Automation)
        LeaveStandardOutput();
    else
        TellIfSettingUnsaved(RegisterClasses());
    if (line.purpose == Purpose::Register) return false;

    LoadStdProfileSettings(kRecentFiles);
    AddTemplates();
    BindCommands();
    BindWindowCommands();
    LoadServer();
    if (!CreateMainFrame()) return false;
    m_automation = std::make_unique<AutomationServer>(*this);
    m_endRequests = std::make_unique<EndRequests>([this] {
        Documents().KeepUnsaved();
        EndProcess(EXIT_SUCCESS);
    });
    if (line.purpose == Purpose::Automation) return true;

    ShowMainFrame(); // first, since a template's windows are kept inside it
    // A template would replace these windows. The usual start names a first query, which would take one of them.
    const bool opensTemplate = !line.file.empty() && !ItemName::Parse(line.file);
    if (HasDisplay() && !opensTemplate && Documents().OfferUnsaved()) return true;
    if (!line.file.empty()) return OpenAtStart(line.file);
    AwaitQuery();
    return true;
}

bool CGlimberApplication::OpenAtStart(const std::string& name) {
    CDocument* document = Documents().OpenDocumentFile(name);
    if (document) document->SetModifiedFlag(FALSE); // it comes again by itself, so the user isn't asked to save it
    if (ItemName::Parse(name)) ShowStoredFilter();  // each of a template's lists stores its own, and the bar is to stay as it was left
    return document || !Documents().TemplatePath().empty(); // a template may be empty
}

// The library stays loaded until the process ends: what it has posted may still be waiting.
void CGlimberApplication::LoadServer() {
    void* library = LoadModule(Profile().GetString("Server", "Path", "mardrel.dll"));
    if (!library) {
        AfxMessageBox("Failed to load server.", MB_ICONHAND);
        return;
    }
    auto* create = Export<decltype(CreateServer)>(library, "CreateServer");
    if (!create || create(&m_server) < 0) return m_server.reset();
    if (m_server && m_server->Initialize(To16(m_name + ".ini")) < 0) OutputDebugString("The news library could not be initialised.");
}

// Nobody is asked then: the next start offers what wasn't saved.
BOOL CGlimberApplication::OnSaveSession(bool) {
    Documents().KeepUnsaved();
    return TRUE;
}

void CGlimberApplication::OnDisplayLost() { Documents().KeepUnsaved(); }

int CGlimberApplication::ExitInstance() {
    m_endRequests.reset();
    m_automation.reset();
    Documents().CloseAllDocuments();
    if (CWnd* frame = std::exchange(m_pMainWnd, nullptr)) frame->DestroyWindow();
    m_alertPopup.reset();
    if (m_server) std::exchange(m_server, nullptr)->Shutdown();
    return CWinApp::ExitInstance();
}

bool CGlimberApplication::CloseForUserOnly() {
    if (!m_automation || !m_automation->HasObjects()) return false;
    if (!SaveAllModified()) return true;
    Documents().CloseUsersWindows();
    m_pMainWnd->ShowWindow(SW_HIDE);
    m_automation->EndIfUnused(); // the last client may have left while the user was asked
    return true;
}

// ---- Commands

void CGlimberApplication::BindCommands() {
    const auto bind = [this](UINT id, std::function<void()> action) {
        BindCommand(id, id, CN_COMMAND, [action](UINT) {
            action();
            return TRUE;
        });
    };
    bind(ID_TEMPLATE_OPEN, [this] { Documents().OpenTemplate(); });
    bind(ID_TEMPLATE_CLOSE, [this] {
        if (Documents().SaveAllModified()) Documents().CloseTemplate();
    });
    bind(ID_TEMPLATE_SAVE, [this] { Documents().SaveTemplate(); });
    bind(ID_TEMPLATE_SAVE_AS, [this] { Documents().SaveTemplateAs(); });
    BindUpdate(ID_TEMPLATE_CLOSE, ID_TEMPLATE_SAVE_AS, [this](CCmdUI& ui) { ui.Enable(!Documents().UsersDocuments().empty()); });

    OnCommandRange(ID_FILE_MRU_FIRST, ID_FILE_MRU_LAST, &CGlimberApplication::OnRecentFile);
    BindUpdate(ID_FILE_MRU_FIRST, ID_FILE_MRU_FIRST, [this](CCmdUI& ui) { m_pRecentFileList->UpdateMenu(ui); });
    bind(ID_APP_EXIT, [this] { m_pMainWnd->SendMessage(WM_CLOSE); });

    OnCommand(ID_ONLINE_SUPPORT, &CGlimberApplication::OnOnlineSupport);
    for (const UINT id : {ID_HELP, ID_HELP_FINDER, ID_CONTEXT_HELP, ID_DEFAULT_HELP}) bind(id, [] { HtmlHelp(kHelpContext); });
}

void CGlimberApplication::OnRecentFile(UINT id) {
    const int index = int(id - ID_FILE_MRU_FIRST);
    if (index >= m_pRecentFileList->GetSize()) return;
    const std::string path = (*m_pRecentFileList)[index];
    if (!path.empty() && !Documents().OpenDocumentFile(path) && !FileExists(path)) m_pRecentFileList->Remove(index);
}

void CGlimberApplication::OnOnlineSupport() {
    const std::string address = GetSettingText(SettingId::SupportPage);
    if (!ShellOpen(AimedAtMarket(address))) AfxMessageBox(Format("The page \"%s\" cannot be opened.", address), MB_ICONEXCLAMATION);
}

// ---- For the rest of the program

void CGlimberApplication::BroadcastSettingChange(SettingId id) {
    for (CGlimberDoc* document : Documents().AllDocuments()) document->OnSettingChanged(id);
    TellAlertPopup(id);
}

bool CGlimberApplication::LookupSymbols(std::string& symbols) {
    auto* search = Export<decltype(SearchSymbols)>(LoadModule("symbolsearch.dll"), "SearchSymbols");
    if (!search) {
        AfxMessageBox("Symbol search engine not presented on your machine. Please install.", MB_ICONEXCLAMATION);
        return false;
    }
    CWnd* owner = CWnd::GetActiveWindow() ? CWnd::GetActiveWindow() : m_pMainWnd; // it may be asked for from a dialog
    CVariant picked;
    if (search(owner ? owner->m_hWnd : 0, &picked) != kSymbolsPicked || !picked.As<CVariant::Texts>()) return false;
    std::vector<std::string> listed;
    if (symbols.find_first_of(kAfterSymbol) != symbols.npos) // a single symbol gives way, as it does to a typed one
        listed = ReadWordList(symbols, kAfterSymbol);
    for (const std::string& symbol : *picked.As<CVariant::Texts>())
        if (std::ranges::count(listed, symbol) == 0) listed.push_back(symbol);
    symbols = WithCommas(listed);
    return true;
}
