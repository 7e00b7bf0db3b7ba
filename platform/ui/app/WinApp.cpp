#include "platform/ui/include/WinApp.h"
#include "platform/ui/drive/DriveServer.h"

#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/loop/LoopApplication.h"
#include "platform/qt.h"
#include "platform/ui/dialogs/MessageBoxes.h"
#include "platform/ui/include/Document.h"
#include "platform/ui/include/Menu.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/style/Style.h"
#include "platform/ui/window/Gallery.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QSessionManager>
#include <csignal>

#include <cstdlib>

static CWinApp* s_app = nullptr;
constexpr UINT kIdleUpdate = 0x363; // frames and bars look after the state of their commands

CWinApp* AfxGetApp() { return s_app; }
CWnd* AfxGetMainWnd() { return s_app ? s_app->m_pMainWnd : nullptr; }

CWinApp::CWinApp(const std::string& name) : m_name(name) { s_app = this; }
CWinApp::~CWinApp() {
    if (s_app == this) s_app = nullptr;
}

int CWinApp::Run() {
    const int code = RunLoop(), exit = ExitInstance();
    return code ? code : exit;
}

int CWinApp::ExitInstance() { return 0; }

static void UpdateCommands(CWnd& wnd) {
    const HWND window = wnd.m_hWnd;
    wnd.SendMessage(kIdleUpdate, TRUE);
    if (!CWnd::FromWindowHandle(window)) return;
    std::vector<HWND> children;
    for (CWnd* child : wnd.GetChildren())
        if (child->IsWindowVisible()) children.push_back(child->m_hWnd);
    for (HWND child : children)
        if (CWnd* still = CWnd::FromWindowHandle(child)) UpdateCommands(*still);
}

BOOL CWinApp::OnIdle(int count) {
    if (count > 0) return FALSE;
    std::vector<HWND> windows;
    for (QWidget* top : QApplication::topLevelWidgets())
        if (WindowPeer* peer = WindowPeer::Of(top); peer && peer->visible) windows.push_back(peer->Handle());
    for (HWND window : windows)
        if (CWnd* wnd = CWnd::FromWindowHandle(window)) UpdateCommands(*wnd);
    return TRUE;
}

BOOL CWinApp::PreTranslateMessage(MSG& message) { return PreTranslateAlong(message); }
BOOL CWinApp::ProcessMessageFilter(int, MSG&) { return FALSE; }
BOOL CWinApp::OnSaveSession(bool mayAsk) { return !mayAsk || SaveAllModified(); }
BOOL CWinApp::SaveAllModified() { return !m_pDocManager || m_pDocManager->SaveAllModified(); }

void CWinApp::SetRegistryKey(const std::string& company) { m_profile = CProfile(company, m_name); }

void CWinApp::AddDocTemplate(std::unique_ptr<CDocTemplate> docTemplate) {
    if (!m_pDocManager) m_pDocManager = std::make_unique<CDocManager>();
    m_pDocManager->AddDocTemplate(std::move(docTemplate));
}

void CWinApp::LoadStdProfileSettings(int recentFiles) {
    if (recentFiles <= 0) return;
    m_pRecentFileList = std::make_unique<CRecentFileList>(recentFiles, "Recent File List");
    m_pRecentFileList->ReadList();
}

void CWinApp::DoWaitCursor(int change) {
    if (!qApp) return;
    const int before = m_wait;
    m_wait = std::max(m_wait + change, 0);
    if (!before && m_wait)
        QApplication::setOverrideCursor(Qt::WaitCursor);
    else if (before && !m_wait)
        QApplication::restoreOverrideCursor();
}

static void TellNewColors() {
    std::vector<HWND> windows;
    for (QWidget* widget : QApplication::allWidgets())
        if (WindowPeer* peer = WindowPeer::Of(widget); peer && peer->Widget() == widget) windows.push_back(peer->Handle());
    for (HWND window : windows) ::SendMessage(window, WM_SYSCOLORCHANGE);
}

void ServeForeignWindows(); // WndPlace.cpp

struct CWindowApplication::Impl {
    Impl(int argc, char** argv) : count(argc), application((Prepare(argc, argv), count), argv) {
        application.setQuitOnLastWindowClosed(false);
        FollowSession();
        gallery::SetUpScreen();
        SetUpLook(TellNewColors);
        StartInput();
        ServeForeignWindows();
        StartMessageBoxes();
    }
    ~Impl() {
        SetIdleHandler({});
        WindowPeer::DropAll();
    }
    // The toolkit would close all windows instead, and call the logout off because one of them asks something.
    void FollowSession() {
        QGuiApplication::setFallbackSessionManagementEnabled(false);
        QObject::connect(&application, &QGuiApplication::commitDataRequest, [](QSessionManager& session) {
            CWinApp* app = AfxGetApp();
            if (app && !app->OnSaveSession(session.allowsInteraction())) session.cancel();
        });
        // The next login would start the program without what belongs to it.
        QObject::connect(&application, &QGuiApplication::saveStateRequest,
                         [](QSessionManager& session) { session.setRestartHint(QSessionManager::RestartNever); });
    }
    static void Prepare(int argc, char** argv) {
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) { OutputDebugString(FromQt(text)); });
        SetCommandArgs(argc, argv);
        // On Wayland no window may choose its place or come to the front, so its X server is asked first.
        if (std::getenv("DISPLAY"))
            setenv("QT_QPA_PLATFORM", "xcb;wayland", 0);
        else if (!std::getenv("WAYLAND_DISPLAY"))
            setenv("QT_QPA_PLATFORM", "offscreen", 0);
        setenv("QT_NO_FAST_MOVE", "1", 0);    // the quick way paints a window that has moved also where others cover it
        setenv("QT_DBL_CLICK_DIST", "10", 0); // pixels; a quick click may slip as far in our own windows, too
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs); // theirs run a loop in which nothing of ours is served
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeMenuBar); // looking for one waits for the session's bus, which may hang
        QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
        QCoreApplication::setAttribute(Qt::AA_DontCreateNativeWidgetSiblings); // Wayland paints their parts in wrong places
    }
    int count; // the toolkit keeps a reference
    struct Application : LoopApplication<QApplication> {
        using LoopApplication::LoopApplication;
        bool event(QEvent* event) override { // only a session's end sends Quit
            return (event->type() == QEvent::Quit && AfxGetApp() && AfxGetApp()->OnEndSession()) || LoopApplication::event(event);
        }
    } application;
};

CWindowApplication::CWindowApplication(int argc, char** argv) : m_impl(std::make_unique<Impl>(argc, argv)) {}
CWindowApplication::~CWindowApplication() = default;

// When the display is gone, as after a logout, the toolkit calls exit() in the middle of its loop. The destructors of global objects would
// then wait for threads that nobody ends, so the program ends at once. Those of a thread's own objects run before them.
struct RunningMark {
    ~RunningMark() {
        if (!running) return;
        if (CWinApp* app = AfxGetApp()) app->OnDisplayLost();
        EndProcess(EXIT_FAILURE);
    }
    bool running = false;
};
static thread_local RunningMark s_mark;

static int Run(CWinApp& app) {
    s_mark.running = true;
    const int code = app.InitInstance() ? app.Run() : app.ExitInstance();
    s_mark.running = false;
    return code;
}

int RunApplication(int argc, char** argv) {
    std::signal(SIGXFSZ, SIG_IGN); // a file at its limit is a full disk: writing fails, and the user is told
    CWindowApplication windows(argc, argv);
    CWinApp* app = AfxGetApp();
    if (!app) return 1;
    app->m_lpCmdLine = CommandLineText();
    app->m_nCmdShow = StartShow();
    if (app->m_name.empty()) app->m_name = FromQt(QCoreApplication::applicationName());
    SetIdleHandler([app, count = std::make_shared<int>(0)] { // shared: the handler itself is called as a copy
        while (app->OnIdle((*count)++)) {
            if (IsLoopIdle()) continue;
            PostFunction([] {}); // something came in between: afterwards the passes go on
            return;
        }
        *count = 0;
    });
    StartDriveServer();
    return Run(*app);
}

std::unique_ptr<QMfcApp> QMfcApp::instance(CWinApp*) { return std::make_unique<QMfcApp>(); }

int QMfcApp::run(CWinApp* app) {
    const int code = RunLoop(), exit = app->ExitInstance();
    return code ? code : exit;
}
