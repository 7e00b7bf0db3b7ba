#include "platform/ui/input/Input.h"

#include "platform/core/include/Clock.h"
#include "platform/core/loop/LoopApplication.h"
#include "platform/ui/drawing/CursorShape.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/ClickOrPull.h"
#include "platform/ui/input/ClickSeries.h"
#include "platform/ui/input/CurrentEvent.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/input/Hands.h"
#include "platform/ui/input/Keys.h"
#include "platform/ui/input/KeysBehindMenu.h"
#include "platform/ui/input/MenuPresses.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/WindowOrder.h"
#include "platform/ui/window/WindowPeer.h"

#include <QAbstractButton>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDropEvent>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMouseEvent>
#include <QScreen>
#include <QToolTip>
#include <QWheelEvent>
#include <QWindow>

namespace {

MSG s_message;
HWND s_capture = 0;
QPointer<QWidget> s_grab; // holds the mouse while no button does
CCursor* s_cursor = nullptr;

CPoint ToPoint(const QPoint& p) { return {p.x(), p.y()}; }
LPARAM Pack(CPoint p) { return LPARAM(MAKELONG(WORD(p.x), WORD(p.y))); }

UINT FlagsOf(Qt::MouseButtons buttons, Qt::KeyboardModifiers keys) {
    UINT flags = 0;
    if (buttons & Qt::LeftButton) flags |= MK_LBUTTON;
    if (buttons & Qt::RightButton) flags |= MK_RBUTTON;
    if (buttons & Qt::MiddleButton) flags |= MK_MBUTTON;
    if (keys & Qt::ShiftModifier) flags |= MK_SHIFT;
    if (keys & Qt::ControlModifier) flags |= MK_CONTROL;
    return flags;
}

void ApplyCursor(QWidget* widget) {
    if (!s_cursor || !widget) return;
    const QCursor& shape = s_cursor->Shape()->cursor;
    if (!widget->testAttribute(Qt::WA_SetCursor) || widget->cursor() != shape) widget->setCursor(shape);
}

bool HasNoTip(QObject* object) {
    const auto* widget = qobject_cast<QWidget*>(object);
    const WindowPeer* peer = widget ? WindowPeer::Of(widget) : nullptr;
    return peer && peer->Widget() == widget && widget->toolTip().isEmpty();
}

class InputFilter : public QObject {
public:
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::MouseButtonRelease) DeleteClosedMenus();
        if (OvertakesPress(*object, *event) || IsSlip(*object, *event) || IsHeldBehindMenu(*object, *event)) return true;
        NoteUse(event->type());
        if (event->type() == QEvent::MouseButtonRelease && IsMenuOpen()) // if it was on an item, or a calendar's day
            NoteGone(ScreenPlaceOf(static_cast<const QMouseEvent&>(*event)));
        if (IsPressTooMany(*object, *event)) return true;
        NoteHands(*object, *event);
        if (object->isWidgetType()) NoteOrder(*static_cast<QWidget*>(object), event->type());
        switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
            if (!object->isWidgetType()) return false;
            return Mouse(static_cast<QWidget*>(object), static_cast<QMouseEvent*>(event))
                   || TakesPressBesideMenu(*object, *static_cast<QMouseEvent*>(event));
        case QEvent::Wheel: return object->isWidgetType() && Wheel(static_cast<QWidget*>(object), static_cast<QWheelEvent*>(event));
        case QEvent::ToolTip: return HasNoTip(object); // else the toolkit would show that of the parent
        case QEvent::Enter:                            // and leave it standing
            if (HasNoTip(object)) QToolTip::hideText();
            return false;
        case QEvent::KeyPress:
        case QEvent::KeyRelease: return object->isWidgetType() && TakeKey(*static_cast<QWidget*>(object), *static_cast<QKeyEvent*>(event));
        case QEvent::ShortcutOverride: // keys come as keys: accelerators and mnemonics are the windows' own business
            if (!object->isWidgetType() || !WindowPeer::Of(static_cast<QWidget*>(object))) return false;
            if (IsForToolkitDialog(*static_cast<QWidget*>(object), *static_cast<QKeyEvent*>(event))) return false;
            event->accept();
            return true;
        case QEvent::ContextMenu:
            return object->isWidgetType() && Context(static_cast<QWidget*>(object), static_cast<QContextMenuEvent*>(event));
        case QEvent::FocusIn:
        case QEvent::FocusOut:
            return object->isWidgetType() && TakeFocusEvent(*static_cast<QWidget*>(object), *static_cast<QFocusEvent*>(event));
        case QEvent::Leave:
            if (object->isWidgetType()) Leave(static_cast<QWidget*>(object));
            return false;
        case QEvent::Hide:
            if (IsClosedByClick(*object)) NoteGone(PressPlace());
            return false;
        case QEvent::Close:
            if (event->spontaneous()) NoteGone(GetCursorPos());
            return false;
        case QEvent::Drop: // while something is dragged, nobody hears of keys
            NoteModifiers(static_cast<QDropEvent*>(event)->keyboardModifiers());
            return false;
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate:
            if (object->isWidgetType()) TakeActivation(*static_cast<QWidget*>(object), event->type() == QEvent::WindowActivate);
            return false;
        default: return false;
        }
    }

private:
    // A mnemonic of its own, such as Save's, from the options below its files.
    static bool IsForToolkitDialog(const QWidget& focus, const QKeyEvent& key) {
        return key.modifiers() == Qt::AltModifier && !WindowPeer::Of(focus.window());
    }

    bool Mouse(QWidget* widget, QMouseEvent* event);
    bool Wheel(QWidget* widget, QWheelEvent* event);
    bool Context(QWidget* widget, QContextMenuEvent* event);
    void Leave(QWidget* widget);

    // Sends the message of an event; `true` in answer: the widget shall not get it (any more).
    static bool Dispatch(WindowPeer& peer, QWidget* widget, QEvent* event, UINT message, WPARAM wParam, LPARAM lParam, CPoint screen) {
        CurrentEvent current(peer.HasInnerWidgets() ? widget : nullptr, event, message);
        event->accept();
        DispatchInput({peer.Handle(), message, wParam, lParam, GetTickCount(), screen});
        event->accept(); // the window has told its parent, if anybody
        return true;
    }

    int m_wheelRest = 0;
};

// The menu bar has the keys after Alt alone. A click elsewhere gives them back, also one that moves no focus itself.
static void LeaveMenuBar(const QWidget* pressed) {
    auto* bar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
    if (!bar || bar == pressed || bar->isAncestorOf(pressed)) return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(bar, &escape);
}

bool InputFilter::Mouse(QWidget* widget, QMouseEvent* event) {
    NoteModifiers(*event);
    WindowPeer* under = WindowPeer::Of(widget);
    WindowPeer* holder = WindowPeer::Of(s_capture);
    if (!under && !holder) return false;
    const CPoint screen = ScreenPlaceOf(*event);
    const QEvent::Type type = event->type();
    // A widget hears of the second press of a double click only as such.
    const bool press = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick,
               release = type == QEvent::MouseButtonRelease;
    if (press) {
        SettleFocus();
        LeaveMenuBar(widget);
    }

    if (!holder && under->clicksPassThrough) return false;
    if (!holder && under->LeavesInputTo(*widget)) {
        if (under->IsBlocked()) return true;
        if (press) ActivateByMouse(*under, HTBORDER, WM_LBUTTONDOWN);
        return false;
    }
    WindowPeer& peer = holder ? *holder : *under;
    if (peer.IsBlocked()) {
        event->accept();
        const CWnd* top = peer.Wnd().GetTopLevelParent();
        if (press && LeavesKeys(*widget->window()) && top->IsWindowEnabled()) // a click on something grey, too, is one into its dialog
            DispatchInput({top->m_hWnd, WM_LBUTTONDOWN, 0, 0, GetTickCount(), screen});
        return true;
    }

    // Offsets from the left button's messages: down, up, double click for each button.
    const Qt::MouseButton button = event->button();
    const UINT first = button == Qt::RightButton ? WM_RBUTTONDOWN : button == Qt::MiddleButton ? WM_MBUTTONDOWN : WM_LBUTTONDOWN;
    if ((press || release) && button != Qt::LeftButton && button != Qt::RightButton && button != Qt::MiddleButton) return false;
    UINT message = press ? first : release ? first + 1 : UINT(WM_MOUSEMOVE);
    const Click click = press ? AddClick(*widget, *event, peer) : Click::First;
    if (click == Click::Unmeant) return true;

    const HWND window = peer.Handle();
    UINT hit = HTCLIENT;
    if (!holder && !peer.HasInnerWidgets()) hit = UINT(::SendMessage(window, WM_NCHITTEST, 0, Pack(screen)));
    if (press) NoteClicked(hit == HTCLOSE, qobject_cast<QAbstractButton*>(widget) ? peer.Wnd().GetWindowText() : "");
    if (click == Click::Second && (hit != HTCLIENT || (peer.classDetails.style & CS_DBLCLKS)))
        message = first + 2; // frames always know double clicks
    if (!holder) {
        if (press && !ActivateByMouse(peer, hit, message)) return true;
        if (WindowPeer::Of(window) != &peer) return true;
        if (!release && !peer.HasInnerWidgets() && !peer.Send(WM_SETCURSOR, window, MAKELONG(hit, message))) return true;
    }
    if (hit == HTNOWHERE) return false;

    QPointer<QWidget> target = peer.Widget();
    if (hit == HTCLIENT) {
        CPoint client = screen;
        peer.Wnd().ScreenToClient(client);
        CurrentEvent current(!holder && peer.HasInnerWidgets() ? widget : nullptr, event, message);
        event->accept();
        DispatchInput({window, message, FlagsOf(event->buttons(), event->modifiers()), Pack(client), GetTickCount(), screen});
    } else {
        constexpr UINT kToFrame = WM_NCMOUSEMOVE - WM_MOUSEMOVE;
        DispatchInput({window, message + kToFrame, hit, Pack(screen), GetTickCount(), screen});
    }
    event->accept();
    if (target && WindowPeer::Of(window) && !peer.HasInnerWidgets()) ApplyCursor(target);
    if (release && !event->buttons() && WindowPeer::Of(s_capture) && !s_grab) { // the capture outlives the button
        s_grab = WindowPeer::Of(s_capture)->Widget();
        if (s_grab) s_grab->grabMouse();
    }
    return true;
}

bool InputFilter::Wheel(QWidget* widget, QWheelEvent* event) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer) return false;
    if (peer->IsBlocked()) return true;
    if (peer->LeavesInputTo(*widget)) return false;
    m_wheelRest += event->angleDelta().y();
    const int delta = m_wheelRest / 120 * 120;
    m_wheelRest -= delta;
    if (!delta && !peer->HasInnerWidgets()) return true;
    const CPoint screen = ToPoint(event->globalPosition().toPoint());
    NoteWheel(peer->Handle());
    return Dispatch(*peer, widget, event, WM_MOUSEWHEEL, MAKELONG(FlagsOf(event->buttons(), event->modifiers()), WORD(delta)), Pack(screen),
                    screen);
}

bool InputFilter::Context(QWidget* widget, QContextMenuEvent* event) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || peer->LeavesInputTo(*widget)) return false;
    const bool keyboard = event->reason() == QContextMenuEvent::Keyboard;
    if (keyboard) NoteKey(); // which the toolkit reports only afterwards
    if (peer->IsBlocked() || (!keyboard && (!peer->HasInnerWidgets() || peer->menuAfterRelease)))
        return true; // comes after the button's release
    const CPoint screen = keyboard ? CPoint{-1, -1} : ToPoint(event->globalPos());
    return Dispatch(*peer, widget, event, WM_CONTEXTMENU, peer->Handle(), Pack(screen), screen);
}

void InputFilter::Leave(QWidget* widget) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || peer->Widget() != widget) return;
    // What it has shown may be over when a list above it closes, and it is asked again only once the mouse moves.
    if (!peer->HasInnerWidgets() && widget->testAttribute(Qt::WA_SetCursor)) widget->setCursor(Qt::ArrowCursor);
    if (!peer->trackLeave) return;
    peer->trackLeave = false;
    peer->Send(WM_MOUSELEAVE, 0, 0);
}

void ToAllDesktopWindows(UINT message, WPARAM wParam, LPARAM lParam) {
    std::vector<HWND> windows;
    for (QWidget* top : QApplication::topLevelWidgets())
        if (WindowPeer* peer = WindowPeer::Of(top)) windows.push_back(peer->Handle());
    for (HWND window : windows) ::SendMessage(window, message, wParam, lParam);
}

} // namespace

void StartInput() {
    static InputFilter& filter = *new InputFilter;
    qApp->installEventFilter(&filter);
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, [](QWindow* window) {
        if (window && window->isVisible()) KeysHaveCome();
        NoteKeysAt(window);
    });
    QObject::connect(qApp, &QGuiApplication::applicationStateChanged, [](Qt::ApplicationState state) {
        static bool s_active = false;
        const bool active = state == Qt::ApplicationActive;
        if (std::exchange(s_active, active) != active) ToAllDesktopWindows(WM_ACTIVATEAPP, active, 0);
    });
    auto displayChanged = [] {
        ToAllDesktopWindows(WM_DISPLAYCHANGE, 32, MAKELONG(UINT(GetSystemMetrics(SM_CXSCREEN)), UINT(GetSystemMetrics(SM_CYSCREEN))));
    };
    QObject::connect(qApp, &QGuiApplication::primaryScreenChanged, displayChanged);
    QObject::connect(qApp, &QGuiApplication::screenAdded, displayChanged);
    QObject::connect(qApp, &QGuiApplication::screenRemoved, displayChanged);
}

const MSG& CurrentMessage() { return s_message; }

bool PreTranslate(MSG& message) {
    s_message = message;
    HookMessage(message);
    if (FilterMessage(message)) return true;
    CWinApp* app = AfxGetApp();
    if (app && app->ProcessMessageFilter(-1, message)) return true;
    if (app) return app->PreTranslateMessage(message);
    return PreTranslateAlong(message);
}

bool PreTranslateAlong(MSG& message) {
    for (CWnd* wnd = CWnd::FromWindowHandle(message.hwnd); wnd;) {
        const HWND up = wnd->Peer()->parent ? wnd->Peer()->parent->Handle() : 0;
        if (wnd->PreTranslateMessage(message)) return true;
        wnd = CWnd::FromWindowHandle(up);
    }
    return false;
}

BOOL CWnd::PreTranslateMessage(MSG&) { return FALSE; }

LRESULT DispatchInput(MSG message) {
    const MSG outer = s_message;
    const LRESULT result = PreTranslate(message) ? 0 : ::SendMessage(message.hwnd, message.message, message.wParam, message.lParam);
    s_message = outer;
    return result;
}

bool ActivateByMouse(WindowPeer& peer, UINT hit, UINT message) {
    CWnd* top = peer.Wnd().GetTopLevelParent();
    const HWND window = peer.Handle();
    const LRESULT answer = ::SendMessage(window, WM_MOUSEACTIVATE, top ? top->m_hWnd : 0, MAKELONG(hit, message));
    return WindowPeer::Of(window) && answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT;
}

// ---- Capture

CWnd* CWnd::GetCapture() { return FromWindowHandle(s_capture); }

static void GiveCapture(HWND next) {
    if (s_grab) s_grab->releaseMouse();
    s_grab = nullptr;
    const HWND old = std::exchange(s_capture, next);
    if (old && old != next) ::SendMessage(old, WM_CAPTURECHANGED, 0, next);
}

CWnd* CWnd::SetCapture() {
    CWnd* old = GetCapture();
    if (!m_peer || old == &m_peer->Wnd()) return old;
    GiveCapture(m_hWnd);
    if (s_capture == m_hWnd && !QGuiApplication::mouseButtons() && m_peer && m_peer->m_widget) {
        s_grab = m_peer->m_widget;
        s_grab->grabMouse();
    }
    return old;
}

void ReleaseCapture() { GiveCapture(0); }

void CancelCapture() {
    const HWND holder = s_capture;
    if (!holder) return;
    ::SendMessage(holder, WM_CANCELMODE);
    ReleaseCapture();
}

void CWnd::TrackMouseLeave() {
    if (m_peer) m_peer->trackLeave = true;
}

// ---- Pointer and keys

CCursor* SetCursor(CCursor* cursor) {
    CCursor* old = std::exchange(s_cursor, cursor);
    const bool byMouse = CurrentEvent::top && CurrentEvent::top->message >= WM_MOUSEMOVE;
    if (!byMouse) // else the event's end shows it, once
        if (WindowPeer* peer = WindowPeer::Of(s_capture ? WindowPeer::Of(s_capture)->Widget() : QApplication::widgetAt(QCursor::pos())))
            ApplyCursor(peer->Widget());
    return old;
}

CPoint ScreenPlaceOf(const QMouseEvent& event) { return ToPoint(event.globalPos()); }
CPoint GetCursorPos() { return ToPoint(QCursor::pos()); }

CWnd* WindowFromPoint(CPoint screen) {
    WindowPeer* peer = WindowPeer::Of(QApplication::widgetAt(screen.x, screen.y));
    return peer ? &peer->Wnd() : nullptr;
}

UINT MouseFlags() { return FlagsOf(QGuiApplication::mouseButtons(), QGuiApplication::queryKeyboardModifiers()); }
