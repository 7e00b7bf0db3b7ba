// Windows as receivers of messages, their timers, and the message loop of each thread. A window belongs to the thread that made it.
#pragma once
#include "platform/core/include/CmdTarget.h"
#include "platform/core/include/Geometry.h"
#include "platform/core/include/Messages.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct MSG {
    HWND hwnd = 0;
    UINT message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    DWORD time = 0;
    CPoint pt;
};

class CMsgWnd : public CCmdTarget {
public:
    ~CMsgWnd() override;
    HWND m_hWnd = 0;

    bool CreateMessageWindow(const char* windowClass, const char* title); // receives messages and shows nothing
    virtual BOOL DestroyWindow();

    // Ids are the caller's; arming a running one restarts it. Without a function the tick goes to OnTimer.
    UINT SetTimer(UINT id, UINT ms, std::function<void()> tick = {});
    BOOL KillTimer(UINT id); // after it no tick arrives, a pending one included
    LRESULT SendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);
    BOOL PostMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0);

    LRESULT CallWindowProc(UINT message, WPARAM wParam, LPARAM lParam) { return WindowProc(message, wParam, lParam); }

protected:
    virtual LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam); // bindings first, then DefWindowProc
    virtual LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam);
    virtual void OnTimer(UINT id);
    virtual void PostNcDestroy() {} // the last call; may delete the object

    void Attach(HWND handle); // for the window classes of the layer: their handle comes from NewWindowHandle
    void Detach();
};

// Handles of foreign programs work here too (see Bus.h).
LRESULT SendMessage(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0); // 0 when the window is gone
// Never waits; posted messages of one thread form one line. `drop` gets lParam when the message can't be delivered.
BOOL PostMessage(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0, std::function<void(LPARAM)> drop = {});
BOOL IsWindow(HWND window);
CMsgWnd* FromHandle(HWND window); // windows of the calling thread only
HWND NewWindowHandle(CMsgWnd* window, const std::string& windowClass, const std::string& title);
void ReleaseWindowHandle(HWND window);

UINT SetThreadTimer(UINT ms, std::function<void()> tick); // needs no window; answers a new id
BOOL KillThreadTimer(UINT id);

bool RegisterClass(const std::string& name);
bool IsClassRegistered(const std::string& name);
bool UnregisterClass(const std::string& name);       // fails quietly while windows of it exist
UINT RegisterWindowMessage(const std::string& name); // one number in all programs, 0xC000 up; also during static construction

// Filters see keyboard and mouse messages before they are dispatched and may swallow them; hooks see every message.
int AddMessageFilter(std::function<bool(MSG&)> filter);
void RemoveMessageFilter(int id);
int AddMessageHook(std::function<void(const MSG&)> hook);
void RemoveMessageHook(int id);
bool FilterMessage(MSG& message); // for the window classes of the layer: true when a filter swallowed it
void HookMessage(const MSG& message);

int RunLoop(); // until WM_QUIT; answers its code
void PostQuitMessage(int code);
bool IsQuitting();
bool PumpFor(DWORD ms, std::function<bool()> stop = {}); // runs the loop; true when `stop` said so, false after the time or when quitting
void PostFunction(std::function<void()> function);       // runs on the GUI thread, in line with posted messages
bool IsGuiThread();
bool IsHungWindow(HWND window);                     // visible and no message taken for 5 s; may be asked from any thread without a lock
void SetIdleHandler(std::function<void()> handler); // called when the line has run empty; the application object's OnIdle hangs here
int AddIdleHook(std::function<void()> hook);        // called after it, in every loop
void RemoveIdleHook(int id);

// Gives a program without windows the message loop: tests, tools, the market. Programs with windows get theirs from RunApplication.
class CCoreApplication {
public:
    CCoreApplication(int argc, char** argv);
    ~CCoreApplication();
    CCoreApplication(const CCoreApplication&) = delete;
    CCoreApplication& operator=(const CCoreApplication&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
