// A whole program with one window, told by its argument how to end. It writes what its application object was called for.
// "shown" and "shown plain" end as soon as the window is painted, the second one with the toolkit alone.
#include "platform/core/include/Process.h"
#include "platform/core/include/Threads.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/include/Wnd.h"

#include <QApplication>
#include <QWidget>

#include <cstdio>
#include <string_view>

class Program : public CWinApp {
    BOOL InitInstance() override {
        Say("init");
        if (m_lpCmdLine == "refuse") return FALSE;
        m_pMainWnd = &m_window;
        m_window.Create("ProgramWindow", "A program", WS_POPUP | WS_CAPTION | WS_VISIBLE, {0, 0, 200, 100}, nullptr);
        if (m_lpCmdLine == "shown") {
            m_window.UpdateWindow();
            EndProcess(0);
        }
        if (m_lpCmdLine == "lost") { // as the toolkit ends it without its display
            m_thread.Start([this] { return m_never.Wait(INFINITE), 0; });
            std::exit(EXIT_FAILURE);
        }
        if (m_lpCmdLine == "code") m_window.PostMessage(WM_QUIT, 5);
        return TRUE;
    }
    BOOL OnIdle(int count) override {
        if (m_idle < 2) Say(count ? "more" : "idle");
        if (++m_idle == 2) m_window.PostMessage(WM_CLOSE);
        return count < 1;
    }
    int ExitInstance() override {
        Say(m_pMainWnd ? "exit with window" : "exit");
        CWinApp::ExitInstance();
        return 3;
    }
    static void Say(const char* what) { std::printf("%s;", what); }
    CWnd m_window;
    int m_idle = 0;
    CEvent m_never;
    CThread m_thread;
} program;

static void ShowPlainWindow(int argc, char** argv) {
    const QApplication application(argc, argv);
    QWidget window;
    window.resize(200, 100);
    window.show();
    window.repaint();
    EndProcess(0);
}

int main(int argc, char** argv) {
    if (argc == 3 && argv[2] == std::string_view("plain")) ShowPlainWindow(argc, argv);
    return RunApplication(argc, argv);
}
