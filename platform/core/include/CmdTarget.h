// Whoever handles commands, messages and control notices. A class binds its member functions in its constructor; of two bindings
// for the same thing the later wins, so a derived class overrides its base.
#pragma once
#include "platform/core/include/Types.h"

#include <functional>
#include <memory>
#include <string>

// The state of one command as shown in a menu, a toolbar or a status pane.
class CCmdUI {
public:
    virtual ~CCmdUI() = default;
    virtual void Enable(BOOL on = TRUE) {
        m_enabled = on != 0;
        m_enableChanged = true;
    }
    virtual void SetCheck(int) {} // 0, 1 or 2 (undecided)
    virtual void SetRadio(BOOL) {}
    virtual void SetText(const std::string&) {}
    void ContinueRouting() { m_continue = true; }

    UINT m_nID = 0;
    UINT m_nIndex = 0;
    bool m_enableChanged = false; // a handler that never calls Enable leaves the item enabled
    bool m_enabled = true;
    bool m_continue = false;
};

class CCmdTarget;
struct CCmdInfo {
    CCmdTarget* target = nullptr; // who would handle it
};

constexpr int CN_COMMAND = 0;
constexpr int CN_UPDATE_COMMAND_UI = -1;

class CCmdTarget {
public:
    CCmdTarget();
    virtual ~CCmdTarget();
    CCmdTarget(const CCmdTarget&) = delete;
    CCmdTarget& operator=(const CCmdTarget&) = delete;

    // Code CN_COMMAND runs the command, CN_UPDATE_COMMAND_UI asks its state (extra is the CCmdUI*), others are control notices.
    // With `info` nothing runs: the answer tells whether there is a handler.
    virtual BOOL OnCmdMsg(UINT id, int code, void* extra = nullptr, CCmdInfo* info = nullptr);

protected:
    // Handlers may also take the id, and answer FALSE to let the command travel on.
    template <class T> void OnCommand(UINT id, void (T::*f)()) { OnCommandRange(id, id, f); }
    template <class T> void OnCommand(UINT id, void (T::*f)(UINT)) { OnCommandRange(id, id, f); }
    template <class T> void OnCommand(UINT id, BOOL (T::*f)(UINT)) { OnCommandRange(id, id, f); }
    template <class T> void OnCommandRange(UINT first, UINT last, void (T::*f)()) {
        BindCommand(first, last, CN_COMMAND, [t = static_cast<T*>(this), f](UINT) { return (t->*f)(), TRUE; });
    }
    template <class T> void OnCommandRange(UINT first, UINT last, void (T::*f)(UINT)) {
        BindCommand(first, last, CN_COMMAND, [t = static_cast<T*>(this), f](UINT id) { return (t->*f)(id), TRUE; });
    }
    template <class T> void OnCommandRange(UINT first, UINT last, BOOL (T::*f)(UINT)) {
        BindCommand(first, last, CN_COMMAND, [t = static_cast<T*>(this), f](UINT id) { return (t->*f)(id); });
    }
    template <class T> void OnUpdateCommand(UINT id, void (T::*f)(CCmdUI&)) { OnUpdateCommandRange(id, id, f); }
    template <class T> void OnUpdateCommandRange(UINT first, UINT last, void (T::*f)(CCmdUI&)) {
        BindUpdate(first, last, [t = static_cast<T*>(this), f](CCmdUI& ui) { (t->*f)(ui); });
    }
    template <class T> void OnMessage(UINT message, LRESULT (T::*f)(WPARAM, LPARAM)) {
        BindMessage(message, [t = static_cast<T*>(this), f](WPARAM w, LPARAM l) { return (t->*f)(w, l); });
    }
    template <class T> void OnControl(UINT id, int code, void (T::*f)()) { OnControlRange(id, id, code, f); }
    template <class T> void OnControlRange(UINT first, UINT last, int code, void (T::*f)()) {
        BindCommand(first, last, code, [t = static_cast<T*>(this), f](UINT) { return (t->*f)(), TRUE; });
    }
    template <class T> void OnControlRange(UINT first, UINT last, int code, void (T::*f)(UINT)) {
        BindCommand(first, last, code, [t = static_cast<T*>(this), f](UINT id) { return (t->*f)(id), TRUE; });
    }
    // Without a member function: tables of rows bind their own callables.
    void BindCommand(UINT first, UINT last, int code, std::function<BOOL(UINT)> handler);
    void BindUpdate(UINT first, UINT last, std::function<void(CCmdUI&)> handler);
    void BindMessage(UINT message, std::function<LRESULT(WPARAM, LPARAM)> handler);

    // True when a binding took the message; `result` is the handler's answer.
    bool DispatchMessage(UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

private:
    struct Bindings;
    std::unique_ptr<Bindings> m_bindings;
};
