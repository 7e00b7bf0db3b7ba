#include "platform/core/include/MsgWnd.h"

#include "platform/core/loop/ThreadLine.h"
#include "platform/core/loop/WindowTable.h"

#include <set>
#include <utility>

CMsgWnd::~CMsgWnd() {
    if (m_hWnd) ReleaseWindowHandle(m_hWnd);
}

bool CMsgWnd::CreateMessageWindow(const char* windowClass, const char* title) {
    if (m_hWnd) return false;
    Attach(NewWindowHandle(this, windowClass ? windowClass : "", title ? title : ""));
    return true;
}

BOOL CMsgWnd::DestroyWindow() {
    const HWND window = m_hWnd;
    if (FromHandle(window) != this) return FALSE;
    for (UINT message : {WM_DESTROY, WM_NCDESTROY}) {
        WindowProc(message, 0, 0);
        if (FromHandle(window) != this) return TRUE; // a handler has gone further than we
    }
    Detach();
    PostNcDestroy();
    return TRUE;
}

void CMsgWnd::Attach(HWND handle) { m_hWnd = handle; }

void CMsgWnd::Detach() { ReleaseWindowHandle(std::exchange(m_hWnd, 0)); }

LRESULT CMsgWnd::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    LRESULT result = 0;
    return DispatchMessage(message, wParam, lParam, result) ? result : DefWindowProc(message, wParam, lParam);
}

LRESULT CMsgWnd::DefWindowProc(UINT message, WPARAM wParam, LPARAM) {
    if (message == WM_TIMER)
        OnTimer(UINT(wParam));
    else if (message == WM_CLOSE)
        DestroyWindow();
    return 0;
}

void CMsgWnd::OnTimer(UINT) {}

LRESULT CMsgWnd::SendMessage(UINT message, WPARAM wParam, LPARAM lParam) { return ::SendMessage(m_hWnd, message, wParam, lParam); }
BOOL CMsgWnd::PostMessage(UINT message, WPARAM wParam, LPARAM lParam) { return ::PostMessage(m_hWnd, message, wParam, lParam); }

// Timers belong to the window's thread; from another one the request travels like a message.
template <class F> static LRESULT OnThreadOf(HWND window, F function) {
    ThreadLine* line = WindowTable::LineOf(window);
    if (!line) return 0;
    if (line->IsCurrent()) return function(*line);
    return line->SendAndWait({.window = window, .function = [line, &function] { return LRESULT(function(*line)); }});
}

UINT CMsgWnd::SetTimer(UINT id, UINT ms, std::function<void()> tick) {
    return UINT(OnThreadOf(m_hWnd, [&](ThreadLine& line) {
        line.SetTimer(m_hWnd, id, ms, std::move(tick));
        return id ? id : 1;
    }));
}

BOOL CMsgWnd::KillTimer(UINT id) {
    return BOOL(OnThreadOf(m_hWnd, [&](ThreadLine& line) { return line.KillTimer(m_hWnd, id); }));
}

CMsgWnd* FromHandle(HWND window) { return WindowTable::Find(window, ThreadLine::Current()); }

HWND NewWindowHandle(CMsgWnd* window, const std::string& windowClass, const std::string& title) {
    return WindowTable::Add(window, ThreadLine::Current(), windowClass, title);
}

void ReleaseWindowHandle(HWND window) {
    ThreadLine* line = WindowTable::LineOf(window);
    if (!line) return;
    WindowTable::Remove(window);
    if (line->IsCurrent())
        line->WindowGone(window);
    else
        line->Post({.extra = std::unique_ptr<ThreadLine::Extra>(new ThreadLine::Extra{{}, [line, window] { line->WindowGone(window); }})});
}

UINT SetThreadTimer(UINT ms, std::function<void()> tick) {
    static std::atomic<UINT> last = 0;
    UINT id;
    do id = ++last;
    while (!id);
    ThreadLine::Current().SetTimer(0, id, ms, std::move(tick));
    return id;
}

BOOL KillThreadTimer(UINT id) { return ThreadLine::Current().KillTimer(0, id); }

namespace {
struct Classes {
    std::mutex lock;
    std::set<std::string> names;
};
Classes& AllClasses() {
    static Classes& classes = *new Classes;
    return classes;
}
} // namespace

bool RegisterClass(const std::string& name) {
    std::lock_guard guard(AllClasses().lock);
    return AllClasses().names.insert(name).second;
}

bool IsClassRegistered(const std::string& name) {
    std::lock_guard guard(AllClasses().lock);
    return AllClasses().names.contains(name);
}

bool UnregisterClass(const std::string& name) {
    std::lock_guard guard(AllClasses().lock);
    return !WindowTable::HasWindowsOf(name) && AllClasses().names.erase(name) > 0;
}

// Made from the name alone, so every program arrives at the same number without asking, even before its suite folder is known.
UINT RegisterWindowMessage(const std::string& name) {
    uint32_t hash = 2166136261u;
    for (char c : name) hash = (hash ^ uint8_t(c >= 'A' && c <= 'Z' ? c + 32 : c)) * 16777619u;
    return 0xC000 + (hash ^ hash >> 14 ^ hash >> 28) % 0x4000;
}

int AddMessageFilter(std::function<bool(MSG&)> filter) { return ThreadLine::Current().filters.Add(std::move(filter)); }
void RemoveMessageFilter(int id) { ThreadLine::Current().filters.Remove(id); }
int AddMessageHook(std::function<void(const MSG&)> hook) { return ThreadLine::Current().hooks.Add(std::move(hook)); }
void RemoveMessageHook(int id) { ThreadLine::Current().hooks.Remove(id); }

bool FilterMessage(MSG& message) {
    bool swallowed = false;
    ThreadLine::Current().filters.Walk([&](const auto& filter) { return !(swallowed = filter(message)); });
    return swallowed;
}

void HookMessage(const MSG& message) {
    ThreadLine::Current().hooks.Walk([&](const auto& hook) {
        hook(message);
        return true;
    });
}

int RunLoop() { return ThreadLine::Current().Loop().Run(); }

void PostQuitMessage(int code) { ThreadLine::Current().Post({.message = WM_QUIT, .wParam = WPARAM(code)}); }

bool IsQuitting() { return ThreadLine::Current().quitting; }

bool PumpFor(DWORD ms, std::function<bool()> stop) {
    if (stop && stop()) return true;
    if (IsQuitting()) return false;
    return ThreadLine::Current().Loop().PumpFor(ms, stop);
}

void PostFunction(std::function<void()> function) {
    ThreadLine::Gui().Post({.extra = std::unique_ptr<ThreadLine::Extra>(new ThreadLine::Extra{{}, std::move(function)})});
}

bool IsGuiThread() { return ThreadLine::Gui().IsCurrent(); }
