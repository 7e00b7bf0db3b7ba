#include "platform/ui/input/Focus.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/input/CurrentEvent.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/WindowOrder.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QFocusEvent>
#include <QMenu>
#include <QTimer>

static HWND s_focus = 0, s_wantedFocus = 0;
static QPointer<QWidget> s_keysLeave;    // the window that has the keys until the wanted focus gets them
static QPointer<QWidget> s_lastWithKeys; // and takes them
static QPointer<QWidget> s_keysAwaited;  // which the desktop hasn't given the keys yet
static uint64_t s_keysAsked = 0;         // when, or when the last one was passed on

// Some desktops give the keys also to a window that leaves them where they are: a bar's are its frame's, a dialog's anybody's.
static QWidget* MeantBy(QWidget* window) {
    if (!window || !LeavesKeys(*window) || !window->parentWidget()) return window;
    const bool isDialog = window->windowType() == Qt::Dialog && s_lastWithKeys && s_lastWithKeys->isVisible();
    return isDialog ? s_lastWithKeys.data() : window->parentWidget()->window();
}

static QWidget* FocusBehind(QWidget* window) {
    QWidget* meant = MeantBy(window);
    if (meant == window) return nullptr;
    return meant->focusWidget() ? meant->focusWidget() : meant;
}

// The desktop gives the keys to another window a little later than that asks for them. What is typed meanwhile is meant for it already.
// Some desktops never do: then they stay where they are, unless it is a bar that floats over the window that has them.
static bool AreKeysLeaving(QWidget* window) {
    constexpr uint64_t kPatienceMs = 500;
    if (!window || window != s_keysLeave) return false;
    const WindowPeer* wanted = WindowPeer::Of(s_wantedFocus);
    const QWidget* next = wanted && wanted->Widget() ? wanted->Widget()->window() : nullptr;
    const bool isOwnBar = next && next->parentWidget() == MeantBy(window) && next->windowType() == Qt::Tool
                          && (next->windowFlags() & Qt::FramelessWindowHint);
    return isOwnBar || TickCount64() - s_keysAsked < kPatienceMs;
}

QWidget* MeantInsteadOf(const QWidget& widget) {
    const WindowPeer* wanted = WindowPeer::Of(s_wantedFocus);
    if (!wanted || !AreKeysLeaving(widget.window())) return FocusBehind(widget.window()); // a blocked one leaves them to its dialog
    s_keysAsked = TickCount64();
    return wanted->Widget()->window()->focusWidget();
}

QWidget* WantedFocus() {
    const WindowPeer* wanted = WindowPeer::Of(s_wantedFocus);
    return wanted ? wanted->Widget() : nullptr;
}

CWnd* CWnd::GetFocus() {
    const QWidget* behind = FocusBehind(QApplication::activeWindow());
    WindowPeer* peer = WindowPeer::Of(behind ? behind : QApplication::focusWidget());
    CWnd* wanted = FromWindowHandle(s_wantedFocus); // its frame isn't active yet
    return peer && !(wanted && AreKeysLeaving(s_keysLeave)) ? &peer->Wnd() : wanted;
}

CWnd* CWnd::GetFocusInside() const {
    const WindowPeer* inside = m_peer && m_peer->m_widget ? WindowPeer::Of(m_peer->m_widget->focusWidget()) : nullptr;
    return inside ? &inside->Wnd() : nullptr;
}

// The one that gets the keys of a control that consists of several, such as the text field of a list.
static const WindowPeer& FieldOf(const WindowPeer& control) {
    const WindowPeer* field = WindowPeer::Of(control.Widget()->focusProxy());
    return field ? *field : control;
}

CWnd* CWnd::SetFocus() {
    CWnd* old = GetFocus();
    if (!m_peer || !m_peer->m_widget) return old;
    QWidget* widget = m_peer->m_widget;
    if (LeavesKeys(*widget->window())) return widget->setFocus(), old;
    const WindowPeer& field = FieldOf(*m_peer);
    if (old == &field.Wnd()) return old;
    s_wantedFocus = widget->window()->isActiveWindow() ? 0 : field.Handle();
    const bool asks = s_wantedFocus && widget->window()->isVisible();
    s_keysLeave = asks ? QApplication::activeWindow() : nullptr;
    s_keysAsked = TickCount64();
    if (asks) widget->window()->activateWindow();
    // A text field keeps its selection only if it is told that another window takes the keys.
    const QWidget* before = QApplication::focusWidget();
    widget->setFocus(before && before->window() != widget->window() ? Qt::ActiveWindowFocusReason : Qt::OtherFocusReason);
    return old;
}

QWidget* LastWithKeys() { return s_lastWithKeys; }

QWidget* WindowWithKeys() {
    QWidget* active = QApplication::activeWindow();
    const bool isMenu = qobject_cast<const QMenu*>(active); // on a busy machine the desktop may still tell of one that has closed
    const WindowPeer* wanted = WindowPeer::Of(s_wantedFocus);
    if (wanted && wanted->Widget() && (isMenu || AreKeysLeaving(active))) return wanted->Widget()->window();
    return isMenu ? s_lastWithKeys.data() : MeantBy(active);
}

void GiveKeys(QWidget& window) {
    if (!window.isActiveWindow()) s_keysAwaited = &window;
    window.activateWindow();
    if (IsKde()) QTimer::singleShot(0, &window, [&window] { ActivateOnKde(window); }); // as a dialog goes, its owner gets them there
}

QWidget* NextWithKeys() { return s_keysAwaited ? s_keysAwaited.data() : WindowWithKeys(); }
void AwaitKeys(QWidget& window) { s_keysAwaited = &window; }
void KeysHaveCome() { s_keysAwaited.clear(); }
void SettleFocus() { s_keysLeave.clear(); }

void KeepKeys() {
    if (QWidget* window = WindowWithKeys(); window && IsKde()) ActivateOnKde(*window);
}

CWnd* CWnd::GetActiveWindow() {
    WindowPeer* peer = WindowPeer::Of(MeantBy(QApplication::activeWindow()));
    return peer ? &peer->Wnd() : nullptr;
}

CWnd* CWnd::SetActiveWindow() {
    CWnd* old = GetActiveWindow();
    if (CWnd* top = GetTopLevelParent(); top && top->m_peer->m_widget && !LeavesKeys(*top->m_peer->m_widget))
        GiveKeys(*top->m_peer->m_widget);
    return old;
}

bool TakeFocusEvent(QWidget& widget, QFocusEvent& event) {
    WindowPeer* peer = WindowPeer::Of(&widget);
    if (!peer || event.reason() == Qt::PopupFocusReason || peer->LeavesInputTo(widget)) return false;
    if (event.reason() == Qt::MenuBarFocusReason) { // only borrowed, as by a popup; told so, a text field keeps its selection
        QFocusEvent borrowed(event.type(), Qt::PopupFocusReason);
        QCoreApplication::sendEvent(&widget, &borrowed);
        return true;
    }
    const bool in = event.type() == QEvent::FocusIn;
    QWidget* active = QApplication::activeWindow();
    if (active && LeavesKeys(*active) && MeantBy(active) != active) return false; // it hasn't really got the keys
    const HWND window = peer->Handle();
    HWND other = 0;
    if (in) {
        s_wantedFocus = 0;
        s_keysLeave.clear();
        if (s_focus == window) return false; // between two parts of one control
        other = std::exchange(s_focus, window);
    } else {
        WindowPeer* next = WindowPeer::Of(QApplication::focusWidget());
        if (next == peer || s_focus != window) return false;
        other = next ? next->Handle() : 0;
        s_focus = 0;
    }
    const QPointer<QWidget> still = &widget;
    CurrentEvent current(peer->HasInnerWidgets() ? &widget : nullptr, &event, in ? WM_SETFOCUS : WM_KILLFOCUS);
    ::SendMessage(window, in ? WM_SETFOCUS : WM_KILLFOCUS, other, 0);
    return current.delivered || !still;
}

// The desktop may tell of keys that went to another window when they have been asked back already.
static bool LosesMouse(const QWidget& window) {
    const CWnd* capture = CWnd::GetCapture();
    const WindowPeer* holder = capture ? capture->Peer() : nullptr;
    return holder && holder->Widget() && holder->Widget()->window() == &window && s_keysAwaited != &window;
}

void TakeActivation(QWidget& widget, bool active) {
    WindowPeer* peer = WindowPeer::Of(&widget);
    if (!peer || !widget.isWindow() || peer->Widget() != &widget) return;
    WindowPeer* other = WindowPeer::Of(QApplication::activeWindow());
    const LPARAM otherWindow = other && other != peer ? LPARAM(other->Handle()) : 0;
    if (!active && LosesMouse(widget)) CancelCapture();
    if (active && !LeavesKeys(widget)) s_lastWithKeys = &widget;
    if (!peer->Send(WM_NCACTIVATE, active, 0)) return;
    const WORD how = !active ? WA_INACTIVE : QGuiApplication::mouseButtons() ? WA_CLICKACTIVE : WA_ACTIVE;
    peer->Send(WM_ACTIVATE, MAKELONG(how, peer->shown == SW_SHOWMINIMIZED), otherWindow);
}
