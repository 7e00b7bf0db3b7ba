#include "daskel/dialogs/DaskelFrame.h"

#include "daskel/base/Strings.h"
#include "daskel/dialogs/DiagnosticsDialog.h"
#include "daskel/dialogs/PelmorBox.h"
#include "daskel/dialogs/SettingsDialog.h"
#include "daskel/dialogs/SymbolMonitor.h"
#include "daskel/dialogs/UsersDialog.h"
#include "daskel/feed/DkApi.h"
#include "daskel/tables/DkTables.h"
#include "platform/core/include/Bus.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/Pictures.h"

namespace {

using F = DaskelFrame;
constexpr UINT kResource = 2189, kStatusTimer = 1, kStatusDelayMs = 30;
constexpr int kWidth = 700, kHeight = 500, kLeastWidth = 560, kLeastHeight = 440;
constexpr int kFeedPane = 2;
constexpr UINT kPanes[] = {0, texts::Blank, texts::NoDataPane}; // each as wide as its text

constexpr CommandRow kCommands[] = {
    {F::kSaveDatabase, "Save &Database", "Write the symbol list and all records to disk"},
    {F::kSettings, "&Settings...", "Choose the input, the servers and the account"},
    {F::kExit, "E&xit", "End the data manager; its clients get no more data"},
    {F::kReconnect, "&Reconnect", "Close the input and open it again"},
    {F::kResynchronise, "Re&synchronize Clients", "Have the programs of this computer connect and ask again"},
    {F::kCancelAll, "&Cancel All Subscriptions", "Ask the data server to stop sending every symbol"},
    {F::kUsers, "&Authorized Services...", "Choose who may connect from other computers, and what they get"},
    {F::kDiagnostics, "&Diagnostics", "Show the counters and the clients"},
    {F::kMonitor, "Symbol &Monitor", "Show the stored record of one symbol"},
    {F::kResetStatistics, "&Reset Statistics", "Set all counters to zero"},
    {F::kLog, "Write &Log", "Write what happens to daskel.log"},
    {F::kAbout, "&About Data Manager", "Show the version"},
};
const CommandTable s_commands(kCommands);

using namespace menu;
// clang-format off
constexpr MenuRow kMenu[] = {
    Popup("&File"), Item(F::kSettings, ""), Item(F::kUsers, ""), Sep(), Item(F::kSaveDatabase, ""), Sep(), Item(F::kExit, ""), End(),
    Popup("F&eed"), Item(F::kReconnect, ""), Item(F::kResynchronise, ""), Item(F::kCancelAll, ""), End(),
    Popup("&Tools"), Item(F::kDiagnostics, ""), Item(F::kMonitor, ""), Sep(), Item(F::kResetStatistics, ""), Item(F::kLog, ""), End(),
    Popup("&Help"), Item(F::kAbout, ""), End()};
// clang-format on
const MenuTable s_menu(kResource, kMenu);

} // namespace

DaskelFrame* DaskelFrame::Open(CMainWindow& shell) {
    auto* frame = new DaskelFrame(shell);
    if (!frame->LoadFrame(kResource, WS_OVERLAPPEDWINDOW)) return nullptr;
    frame->SetWindowPos(nullptr, 0, 0, kWidth, kHeight, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
    frame->CenterWindow();
    return frame;
}

DaskelFrame::DaskelFrame(CMainWindow& shell) : m_shell(shell) {
    SetTitle(kTitle);
    const auto bind = [this](UINT command, std::function<void()> run) {
        BindCommand(command, command, CN_COMMAND, [run](UINT) {
            run();
            return TRUE;
        });
    };
    bind(kSaveDatabase, [this] { m_shell.SaveDatabase(); });
    bind(kSettings, [this] { SettingsDialog(m_shell, this).DoModal(); });
    bind(kExit, [this] { OnClose(); });
    bind(kReconnect, [this] { m_shell.ReconnectFeed(); });
    bind(kResynchronise, [this] { m_shell.Resynchronise(); });
    bind(kCancelAll, [this] { OnCancelAll(); });
    bind(kUsers, [this] { UsersDialog(m_shell, this).DoModal(); });
    bind(kDiagnostics, [this] { OpenBeside(m_diagnostics, m_shell); });
    bind(kMonitor, [this] { OpenBeside(m_monitor, m_shell); });
    bind(kResetStatistics, [this] { m_shell.ResetStatistics(); });
    CCmdLine& options = m_shell.GetOptions();
    bind(kLog, [&options] { options.SetLogging(!options.IsLogging()); });
    bind(kAbout, [this] { OnAbout(); });
    BindUpdate(kLog, kLog, [&options](CCmdUI& ui) { ui.SetCheck(options.IsLogging()); });
    BindUpdate(kCancelAll, kCancelAll, [this](CCmdUI& ui) { ui.Enable(m_shell.Link() != nullptr); });
    for (const UINT pane : kPanes) BindUpdate(pane, pane, [](CCmdUI& ui) { ui.Enable(); });
}

DaskelFrame::~DaskelFrame() = default;

int DaskelFrame::OnCreate(CREATESTRUCT& create) {
    if (CFrameWnd::OnCreate(create) == -1 || !m_statusBar.Create(this) || !m_statusBar.SetIndicators(kPanes) || !m_area.Create(*this))
        return -1;
    SetIcon(LoadIcon("daskel"));
    m_statusBar.SetPaneTip(kFeedPane, "Whether data are flowing");
    m_shell.SetFace(this);
    ShowStatus();
    // A program that wants to end this one asks first whether others need it.
    ServeRequests("served programs", [this](const std::string&) { return m_shell.ServedPrograms(); });
    return 0;
}

void DaskelFrame::OnClose() {
    CMainWindow& shell = m_shell; // the frame may end while the question is open
    if (shell.ServedPrograms().empty()
        || MessageBox("Other programs get their quotes from the data manager. Without it their prices stand still, and no alert "
                      "can be triggered.\n\nEnd it all the same?",
                      kTitle, MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2)
               == IDYES)
        shell.CloseOnRequest();
}

void DaskelFrame::OnEndSession(BOOL ending) {
    if (ending) m_shell.SendMessage(WM_CLOSE);
}

void DaskelFrame::OnDestroy() {
    m_shell.SetFace(nullptr);
    CFrameWnd::OnDestroy();
}

void DaskelFrame::OnGetMinMaxInfo(MINMAXINFO& info) { info.ptMinTrackSize = {kLeastWidth, kLeastHeight}; }

BOOL DaskelFrame::OnHelpInfo(HELPINFO&) {
    HtmlHelp(0);
    return TRUE;
}

// The shell tells in the middle of its work, and often several times in a row.
void DaskelFrame::StatusChanged() {
    if (!std::exchange(m_statusDue, true)) SetTimer(kStatusTimer, kStatusDelayMs, [this] { ShowStatus(); });
}

void DaskelFrame::ShowStatus() {
    KillTimer(kStatusTimer);
    m_statusDue = false;
    m_area.Show(MakeStatusReport(m_shell));
    if (const std::string text = LoadString(m_shell.Feed().PaneText()); text != m_statusBar.GetPaneText(kFeedPane))
        m_statusBar.SetPaneText(kFeedPane, text);
}

void DaskelFrame::Show(bool show) { ShowWindow(show ? SW_RESTORE : SW_HIDE); }

void DaskelFrame::ShowNotification(UINT title, UINT notice) {
    const bool shown = m_noticeBox && m_noticeBox->m_hWnd;
    if (notice == texts::CloseNotice) return m_noticeBox.reset();
    if (!shown) OpenBeside(m_noticeBox);
    if (!shown || title == texts::Blank) m_noticeBox->ShowTexts(title, notice);
}

void DaskelFrame::MonitoredRecordChanged() {
    if (m_monitor) m_monitor->MarkStale();
}

template <class Dialog, class... Arguments> void DaskelFrame::OpenBeside(std::unique_ptr<Dialog>& dialog, Arguments&... arguments) {
    if (dialog && dialog->m_hWnd) {
        dialog->SetForegroundWindow();
        return;
    }
    dialog = std::make_unique<Dialog>(arguments...);
    dialog->Create(this);
}

void DaskelFrame::OnCancelAll() {
    CMainWindow& shell = m_shell; // the frame may end while the question is open
    if (MessageBox("Cancel all subscriptions? Prices then stand still in all programs, also where one says that it is ready. "
                   "\"Reconnect\" in this menu brings them back.",
                   kTitle, MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2)
        == IDYES)
        shell.CancelAll();
}

void DaskelFrame::OnAbout() {
    MessageBox(Format("Zentrik Data Manager %s, build %s\n\nData access: %s\nProxy settings: %s\n%s", LoadString(texts::Version),
                      LoadString(texts::BuildNumber), m_shell.Api()->LibraryText(), m_shell.Api()->ProxyLibraryText(),
                      m_shell.Tables().RealTimeCodes().GetTitle()),
               "About Data Manager", MB_ICONASTERISK);
}
