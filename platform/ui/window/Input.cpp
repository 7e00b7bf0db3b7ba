#include "platform/ui/window/Input.h"

#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/TypedNumber.h"
#include "platform/core/loop/LoopApplication.h"
#include "platform/qt.h"
#include "platform/ui/drawing/CursorShape.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/toolkit/PrivateCalls.h"
#include "platform/ui/window/ClickOrPull.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/KeysBehindMenu.h"
#include "platform/ui/window/WindowOrder.h"
#include "platform/ui/window/WindowPeer.h"

#include <QAbstractButton>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QDropEvent>
#include <QFocusEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QScreen>
#include <QStyleHints>
#include <QTimer>
#include <QToolTip>
#include <QWheelEvent>
#include <QWindow>

#include <algorithm>
#include <cstdlib>

namespace {

MSG s_message;
HWND s_capture = 0, s_focus = 0, s_wantedFocus = 0;
QPointer<QWidget> s_keysLeave;    // the window that has the keys until the wanted focus gets them
QPointer<QWidget> s_lastWithKeys; // and takes them
QPointer<QWidget> s_keysAwaited;  // which the desktop hasn't given the keys yet
uint64_t s_keysAsked = 0;         // when, or when the last one was passed on
QPointer<QWidget> s_keysTaker;    // got them as a dialog opened or went, since the first of several quick clicks
QPointer<QWidget> s_grab;         // holds the mouse while no button does
CCursor* s_cursor = nullptr;
bool s_keysDown[256] = {};
constexpr Qt::KeyboardModifiers kCommandKeys = Qt::ControlModifier | Qt::AltModifier;
bool s_writes = false; // with the key that is told, though a finger is still on Ctrl or Alt
uint32_t s_activity = 0;
uint64_t s_lastPress = 0;
uint64_t s_lastMove = 0, s_moveBegan = 0;
bool s_isHandOnMouse = false;
uint64_t s_lastKey = 0, s_keysBegan = 0;
QPointer<QObject> s_pressed;                  // by the mouse; if it goes, nobody may hear of the button's release
QPointer<QWindow> s_pressedAgain;             // until the press has come there
std::vector<QPointer<QWidget>> s_closedMenus; // until no button is held
CPoint s_pressPlace;
ulong s_pressStamp = 0;
uint64_t s_pressTime = 0;
uint64_t s_returned = 0;
bool s_isClickRepeated = false;
CPoint s_gonePlace; // where the last click has closed a menu, a dialog of the toolkit, or a window by the desktop's cross
uint64_t s_goneTime = 0;
uint32_t s_presses = 0, s_wheels = 0, s_menus = 0;
uint32_t s_closed = 0; // windows, menus and lists that have dropped down
HWND s_wheeled = 0;

// The event that a control's message stands for. Its widget gets it from the default of that message, or never.
struct CurrentEvent {
    CurrentEvent(QObject* r, QEvent* e, UINT m) : receiver(r), event(e), message(m), outer(top) { top = this; }
    ~CurrentEvent() { top = outer; }
    CurrentEvent(const CurrentEvent&) = delete;
    CurrentEvent& operator=(const CurrentEvent&) = delete;
    QPointer<QObject> receiver;
    QEvent* event;
    UINT message;
    bool delivered = false;
    CurrentEvent* outer;
    static CurrentEvent* top;
};
CurrentEvent* CurrentEvent::top = nullptr;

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

// Nobody hears of a release while the focus is on its way to another window, or in another program.
void NoteModifiers(Qt::KeyboardModifiers modifiers) {
    s_keysDown[VK_SHIFT] = modifiers & Qt::ShiftModifier;
    s_keysDown[VK_CONTROL] = modifiers & Qt::ControlModifier;
    s_keysDown[VK_MENU] = modifiers & Qt::AltModifier;
}
void NoteModifiers(const QInputEvent& event) {
    if (event.spontaneous()) NoteModifiers(event.modifiers()); // tests and `suite drive` press them one by one
}

void ApplyCursor(QWidget* widget) {
    if (!s_cursor || !widget) return;
    const QCursor& shape = s_cursor->Shape()->cursor;
    if (!widget->testAttribute(Qt::WA_SetCursor) || widget->cursor() != shape) widget->setCursor(shape);
}

// The toolkit's own dialogs tell nobody whether it was a click that has finished them, or a key.
bool IsClosedByClick(const QObject& object) {
    const auto* pressed = qobject_cast<const QWidget*>(s_pressed.data());
    const auto* dialog = qobject_cast<const QDialog*>(&object);
    return dialog && pressed && s_isHandOnMouse && dialog->isAncestorOf(pressed);
}

bool HasNoTip(QObject* object) {
    const auto* widget = qobject_cast<QWidget*>(object);
    const WindowPeer* peer = widget ? WindowPeer::Of(widget) : nullptr;
    return peer && peer->Widget() == widget && widget->toolTip().isEmpty();
}

void PostMouse(QWindow& window, const QMouseEvent& event, QEvent::Type type) {
    const QPoint place = window.mapFromGlobal(event.globalPos());
    auto* posted =
        new QMouseEvent(type, place, place, event.screenPos(), event.button(), event.buttons(), event.modifiers(), event.source());
    posted->setTimestamp(event.timestamp());
    QCoreApplication::postEvent(&window, posted);
}

// A quick click's release may be here before the press that was posted anew, and must stay behind it.
bool OvertakesPress(const QObject& object, const QEvent& event) {
    if (!s_pressedAgain || !object.isWindowType()) return false;
    if (event.type() == QEvent::MouseButtonPress && &object == s_pressedAgain) s_pressedAgain.clear();
    if (event.type() != QEvent::MouseButtonRelease) return false;
    PostMouse(*s_pressedAgain, static_cast<const QMouseEvent&>(event), event.type());
    return true;
}

// It would go before the button's release.
bool IsMenuOfText(const QMenu& menu) { return menu.testAttribute(Qt::WA_DeleteOnClose); }

// On X11 the toolkit lets a click beside a menu only close it. Elsewhere it also does what a click there does, and traders rely on that.
bool TakesPressBesideMenu(QObject& object, QMouseEvent& event) {
    auto* menu = qobject_cast<QMenu*>(&object);
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (!menu || !isPress || menu->rect().contains(event.pos())) return false;
    if (event.button() != Qt::LeftButton && event.button() != Qt::RightButton) return false;
    while (auto* above = qobject_cast<QMenu*>(menu->parentWidget())) menu = above;
    const QPointer<QMenu> first = menu;
    const bool isOfText = IsMenuOfText(*menu);
    const QWidget* const owner = menu->parentWidget();
    const QWidget* const window = owner ? owner->window() : nullptr;
    menu->setAttribute(Qt::WA_DeleteOnClose, false);
    toolkit::DeliverPastApplicationFilters(object, event);
    const bool isOpen = IsMenuOpen(); // the press was in a menu above
    if (first && isOfText) isOpen ? first->setAttribute(Qt::WA_DeleteOnClose) : DropClosedMenu(*first);
    if (!isOpen) PressAgain(event, isOfText ? nullptr : owner, window);
    return true;
}

// What was typed behind a dialog's Enter, while the program was busy, still comes there, and would change what it has just taken.
bool IsAnswered(const QWidget& window) { return window.windowType() == Qt::Dialog && window.isHidden(); }

class InputFilter : public QObject {
public:
    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::MouseButtonRelease)
            for (const auto& menu : std::exchange(s_closedMenus, {}))
                if (menu) menu->deleteLater();
        if (OvertakesPress(*object, *event) || IsSlip(*object, *event) || IsHeldBehindMenu(*object, *event)) return true;
        if (IsActivity(event->type())) NoteActivity();
        if (IsPress(event->type())) NotePress();
        if (event->type() == QEvent::MouseButtonRelease && IsMenuOpen()) NoteGone(); // if it was on an item, or a calendar's day
        if (IsPressTooMany(*object, *event)) return true;
        if (event->type() == QEvent::MouseMove) {
            if (!IsMouseMoving()) s_moveBegan = TickCount64();
            s_lastMove = TickCount64();
        }
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick) {
            const auto& press = static_cast<const QMouseEvent&>(*event);
            const CPoint place = ToPoint(press.globalPos());
            if (place != s_pressPlace || press.timestamp() != s_pressStamp) ++s_presses; // it comes to each window on its way
            s_pressed = object;
            s_pressTime = TickCount64();
            s_pressPlace = place; // also in a menu
            s_pressStamp = press.timestamp();
            s_isHandOnMouse = true;
        }
        if (event->type() == QEvent::KeyPress) NoteKey();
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
        case QEvent::KeyRelease: {
            auto* widget = object->isWidgetType() ? static_cast<QWidget*>(object) : nullptr;
            return widget && (IsAnswered(*widget->window()) || Key(widget, static_cast<QKeyEvent*>(event)));
        }
        case QEvent::ShortcutOverride: // keys come as keys: accelerators and mnemonics are the windows' own business
            if (!object->isWidgetType() || !WindowPeer::Of(static_cast<QWidget*>(object))) return false;
            if (IsForToolkitDialog(*static_cast<QWidget*>(object), *static_cast<QKeyEvent*>(event))) return false;
            event->accept();
            return true;
        case QEvent::ContextMenu:
            return object->isWidgetType() && Context(static_cast<QWidget*>(object), static_cast<QContextMenuEvent*>(event));
        case QEvent::FocusIn:
        case QEvent::FocusOut: return object->isWidgetType() && Focus(static_cast<QWidget*>(object), static_cast<QFocusEvent*>(event));
        case QEvent::Leave:
            if (object->isWidgetType()) Leave(static_cast<QWidget*>(object));
            return false;
        case QEvent::Hide:
            if (object->isWidgetType() && static_cast<QWidget*>(object)->isWindow()) ++s_closed;
            if (IsClosedByClick(*object)) NoteGone();
            if (qobject_cast<const QDialog*>(object)) s_lastKey = 0; // by his answer he has seen where he is
            return false;
        case QEvent::Close:
            if (event->spontaneous()) NoteGone();
            return false;
        case QEvent::Drop: // while something is dragged, nobody hears of keys
            NoteModifiers(static_cast<QDropEvent*>(event)->keyboardModifiers());
            return false;
        case QEvent::Show:
            if (const auto* menu = qobject_cast<const QMenu*>(object); menu && !IsMenuOfText(*menu)) ++s_menus;
            return false;
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate:
            if (object->isWidgetType()) Activate(static_cast<QWidget*>(object), event->type() == QEvent::WindowActivate);
            return false;
        default: return false;
        }
    }

private:
    static bool IsActivity(QEvent::Type type) {
        constexpr QEvent::Type kTypes[] = {QEvent::MouseButtonPress,
                                           QEvent::MouseButtonRelease,
                                           QEvent::MouseButtonDblClick,
                                           QEvent::Wheel,
                                           QEvent::KeyPress,
                                           QEvent::KeyRelease,
                                           QEvent::FocusIn,
                                           QEvent::WindowActivate,
                                           QEvent::WindowDeactivate};
        return std::ranges::find(kTypes, type) != std::end(kTypes);
    }

    static bool IsPress(QEvent::Type type) {
        return type == QEvent::KeyPress || type == QEvent::Wheel || type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick
               || type == QEvent::MouseButtonRelease || type == QEvent::WindowActivate; // by a click or keys that come later, or never
    }

    // A mnemonic of its own, such as Save's, from the options below its files.
    static bool IsForToolkitDialog(const QWidget& focus, const QKeyEvent& key) {
        return key.modifiers() == Qt::AltModifier && !WindowPeer::Of(focus.window());
    }

    // Parts of a window that are no windows themselves (its scroll bars, cards, a menu bar) look after their own input.
    static bool IsForeignPart(const WindowPeer& peer, const QWidget* widget) { return widget != peer.Widget() && !peer.HasInnerWidgets(); }

    static void NoteKey() {
        constexpr uint64_t kRest = 1000; // ms
        const uint64_t now = TickCount64();
        if (s_isHandOnMouse || now - s_lastKey > kRest) s_keysBegan = now;
        s_lastKey = now;
        s_isHandOnMouse = false;
    }

    bool IsPressTooMany(const QObject& object, const QEvent& event);
    bool IsBehindLast(HWND top) const;
    bool GoesOn(const QMouseEvent& press, HWND top) const;
    bool HasOtherMeaning() const;
    QWidget* WindowMovedAway() const;
    bool Mouse(QWidget* widget, QMouseEvent* event);
    bool Wheel(QWidget* widget, QWheelEvent* event);
    bool Key(QWidget* widget, QKeyEvent* event);
    bool Context(QWidget* widget, QContextMenuEvent* event);
    bool Focus(QWidget* widget, QFocusEvent* event);
    void Leave(QWidget* widget);
    void Activate(QWidget* widget, bool active);

    // Sends the message of an event; `true` in answer: the widget shall not get it (any more).
    static bool Dispatch(WindowPeer& peer, QWidget* widget, QEvent* event, UINT message, WPARAM wParam, LPARAM lParam, CPoint screen) {
        CurrentEvent current(peer.HasInnerWidgets() ? widget : nullptr, event, message);
        event->accept();
        DispatchInput({peer.Handle(), message, wParam, lParam, GetTickCount(), screen});
        event->accept(); // the window has told its parent, if anybody
        return true;
    }

    struct {
        HWND window = 0, top = 0; // the first is 0 after a double click
        Qt::MouseButton button = Qt::NoButton;
        CPoint at;
        ulong time = 0;
        HWND doubleClicked = 0;
        CRect place;         // of the window
        bool closes = false; // by the cross of a window inside the main one
        std::string caption; // of a button
    } m_lastPress;
    ulong m_pressTime = 0; // of the one that is being handled
    int m_wheelRest = 0;
};

// The menu bar has the keys after Alt alone. A click elsewhere gives them back, also one that moves no focus itself.
static void LeaveMenuBar(const QWidget* pressed) {
    auto* bar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
    if (!bar || bar == pressed || bar->isAncestorOf(pressed)) return;
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    QCoreApplication::sendEvent(bar, &escape);
}

// The desktop has just given them to the window that was clicked. What is typed until it has changed that is meant for this one, too.
static void GiveKeysBackTo(QWidget& window) {
    GiveKeys(window);
    if (const WindowPeer* field = WindowPeer::Of(window.focusWidget())) field->Wnd().SetFocus();
    desktop::TakeKeysBack(*window.windowHandle());
}

static bool IsBesideTaker(const QWidget& pressed) {
    if (!s_keysTaker || !s_keysTaker->isVisible() || s_keysTaker == &pressed) return false;
    const WindowPeer* peer = WindowPeer::Of(s_keysTaker);
    return !peer || !peer->IsBlocked(); // else the next question has them already
}

// Who clicks a dialog away and clicks on hasn't seen yet what lies behind it.
bool InputFilter::IsBehindLast(HWND top) const {
    const CWnd *main = AfxGetMainWnd(), *last = CWnd::FromWindowHandle(m_lastPress.top);
    return main && main->m_hWnd == top && m_lastPress.top != top && !(last && last->IsWindowVisible());
}

bool InputFilter::GoesOn(const QMouseEvent& press, HWND top) const {
    constexpr ulong kSeenAfter = 700; // ms
    constexpr ulong kQuick = 250;     // ms, in which the hand may slip farther
    const ulong since = m_pressTime - m_lastPress.time;
    const CSize samePlace = since <= kQuick ? CSize{10, 10} : CSize{4, 4};
    return m_lastPress.button == press.button() && ToPoint(press.globalPos()).IsNear(m_lastPress.at, samePlace)
           && since <= (IsBehindLast(top) ? kSeenAfter : ulong(QGuiApplication::styleHints()->mouseDoubleClickInterval()));
}

// Of the button that was clicked last, such as "More" that says "Less" now.
bool InputFilter::HasOtherMeaning() const {
    const CWnd* last = CWnd::FromWindowHandle(m_lastPress.window);
    return last && !m_lastPress.caption.empty() && last->GetWindowText() != m_lastPress.caption;
}

// Of the button that was clicked last, if it has grown or shrunk, which may have put another one there.
QWidget* InputFilter::WindowMovedAway() const {
    const CWnd* last = CWnd::FromWindowHandle(m_lastPress.window);
    if (!last || !last->IsWindowVisible()) return nullptr;
    const CRect now = last->GetWindowRect();
    return now != m_lastPress.place && !now.PtInRect(m_lastPress.at) ? last->Peer()->Widget()->window() : nullptr;
}

// The third click of a hurried double click doesn't mean what that has opened, or brought below the mouse. It stops at the desktop window:
// the toolkit gives the keys to the widget that is clicked before anybody hears of it there, and the text that was marked for them goes.
bool InputFilter::IsPressTooMany(const QObject& object, const QEvent& event) {
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (!isPress || !object.isWindowType() || IsMenuOpen() || s_capture) return false;
    const auto& press = static_cast<const QMouseEvent&>(event);
    const QWidget* window = QWidget::find(static_cast<const QWindow&>(object).winId());
    if (!window) return false;
    const bool isWhereItWas = ToPoint(press.globalPos()).IsNear(s_gonePlace, {10, 10});
    if (isWhereItWas && TickCount64() - s_goneTime <= uint64_t(QGuiApplication::styleHints()->mouseDoubleClickInterval())) {
        s_goneTime = TickCount64();
        if (IsBesideTaker(*window)) GiveKeysBackTo(*s_keysTaker);
        return true;
    }
    const QWidget* child = window->childAt(window->mapFromGlobal(press.globalPos()));
    const WindowPeer* peer = WindowPeer::Of(child ? child : window);
    while (peer && peer->clicksPassThrough) peer = peer->parent;
    m_pressTime = press.timestamp();
    if (!GoesOn(press, peer ? peer->Wnd().GetTopLevelParent()->m_hWnd : 0)) return s_keysTaker.clear(), false;
    const bool isBesideTaker = IsBesideTaker(*window);
    const bool meetsOther = m_lastPress.doubleClicked && m_lastPress.doubleClicked != (peer ? peer->Handle() : 0);
    const bool hasClosed = m_lastPress.closes && !WindowPeer::Of(m_lastPress.window);
    QWidget* const shrunk = WindowMovedAway();
    // The toolkit's own, such as one for files, that the click has opened.
    const bool isInToolkitDialog = !peer && m_lastPress.top && qobject_cast<const QDialog*>(window);
    if (!isBesideTaker && !meetsOther && !hasClosed && !shrunk && !isInToolkitDialog && !HasOtherMeaning()) return false;
    m_lastPress.time = m_pressTime;
    if (isBesideTaker)
        GiveKeysBackTo(*s_keysTaker);
    else if (shrunk && shrunk != window && !LeavesKeys(*shrunk))
        GiveKeysBackTo(*shrunk);
    return true;
}

bool InputFilter::Mouse(QWidget* widget, QMouseEvent* event) {
    NoteModifiers(*event);
    WindowPeer* under = WindowPeer::Of(widget);
    WindowPeer* holder = WindowPeer::Of(s_capture);
    if (!under && !holder) return false;
    const CPoint screen = ToPoint(event->globalPos());
    const QEvent::Type type = event->type();
    // A widget hears of the second press of a double click only as such.
    const bool press = type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick,
               release = type == QEvent::MouseButtonRelease;
    if (press) {
        s_keysLeave.clear();
        LeaveMenuBar(widget);
    }

    if (!holder && under->clicksPassThrough) return false;
    if (!holder && IsForeignPart(*under, widget)) {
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
    bool again = false;
    if (press) {
        const bool isSentOn = event->source() == Qt::MouseEventSynthesizedByApplication; // by ClickBehind, while its press is handled
        if (!isSentOn) m_pressTime = event->timestamp();
        const HWND top = peer.Wnd().GetTopLevelParent()->m_hWnd;
        const bool isBehind = IsBehindLast(top), goesOn = GoesOn(*event, top);
        s_isClickRepeated = goesOn;
        const bool hasOpened = goesOn && !isSentOn && m_lastPress.top != top; // since the clicks before, which this one belongs to
        const bool mayMeanButton = qobject_cast<QAbstractButton*>(widget);    // such as its OK, which two quick clicks were for
        if (hasOpened && button == Qt::LeftButton && LeavesKeys(*widget->window()) && !mayMeanButton
            && WindowPeer::Of(m_lastPress.window)) {
            ClickBehind(*peer.Wnd().GetTopLevelParent(), screen); // it has opened by itself
            return true;
        }
        again = goesOn && m_lastPress.window == peer.Handle();
        const HWND meant = hasOpened && isBehind ? m_lastPress.top : top;          // also by the next click, while the hand goes on
        const bool isThird = goesOn && m_lastPress.doubleClicked == peer.Handle(); // nor is the fourth a second double click
        m_lastPress = {again || isThird || hasOpened ? 0 : peer.Handle(),
                       meant,
                       button,
                       screen,
                       m_pressTime,
                       again || isThird ? peer.Handle() : 0,
                       peer.Wnd().GetWindowRect()};
        if (hasOpened) return true;
    }

    const HWND window = peer.Handle();
    UINT hit = HTCLIENT;
    if (!holder && !peer.HasInnerWidgets()) hit = UINT(::SendMessage(window, WM_NCHITTEST, 0, Pack(screen)));
    if (press) m_lastPress.closes = hit == HTCLOSE;
    if (press && qobject_cast<QAbstractButton*>(widget)) m_lastPress.caption = peer.Wnd().GetWindowText();
    if (again && (hit != HTCLIENT || (peer.classDetails.style & CS_DBLCLKS))) message = first + 2; // frames always know double clicks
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
    if (IsForeignPart(*peer, widget)) return false;
    m_wheelRest += event->angleDelta().y();
    const int delta = m_wheelRest / 120 * 120;
    m_wheelRest -= delta;
    if (!delta && !peer->HasInnerWidgets()) return true;
    const CPoint screen = ToPoint(event->globalPosition().toPoint());
    ++s_wheels;
    s_wheeled = peer->Handle();
    return Dispatch(*peer, widget, event, WM_MOUSEWHEEL, MAKELONG(FlagsOf(event->buttons(), event->modifiers()), WORD(delta)), Pack(screen),
                    screen);
}

// As WM_CHAR brings them (LetterOf).
static std::vector<uint32_t> CharactersOf(const QString& text) {
    std::vector<uint32_t> characters;
    for (const QChar unit : text) {
        const std::string letter = FromQt(QString(unit));
        characters.push_back(letter.size() == 1 ? BYTE(letter[0]) : unit.unicode());
    }
    return characters;
}

// Commands have Latin letters, also while the keyboard writes Greek, Hebrew or Cyrillic ones. The toolkit sees to it only with Ctrl.
static char LatinLetterOf(const QKeyEvent& event) {
    const bool writesOther = event.key() > 0xFF && event.key() < Qt::Key_Escape;
    return writesOther ? toolkit::LatinLetter(event) : char(0);
}

static QString TextOfLatin(char letter, const QKeyEvent& event) {
    const QChar text = QLatin1Char(letter);
    return event.modifiers() & Qt::ShiftModifier ? text : text.toLower();
}

// The toolkit's own menus and message boxes look for the letter that was written.
static bool PressLatinLetter(QWidget& widget, const QKeyEvent& event, char letter) {
    if (!qobject_cast<QMenu*>(&widget) && !qobject_cast<QMenuBar*>(&widget) && !qobject_cast<QAbstractButton*>(&widget)) return false;
    for (const QAction* action : widget.actions())
        if (action->text().startsWith(event.text(), Qt::CaseInsensitive)) return false; // the user's own name for something
    QKeyEvent latin(event.type(), letter, event.modifiers(), TextOfLatin(letter, event), event.isAutoRepeat());
    QCoreApplication::sendEvent(&widget, &latin);
    return true;
}

// A held key goes up and down in one moment. The toolkit takes that for two strokes when the second half comes late, as on a busy machine.
static bool IsRepeated(const QKeyEvent& event) {
    static struct {
        quint32 key = 0;
        ulong time = 0;
    } s_release;
    constexpr ulong kBounce = 200; // ms; nobody means the second of two such strokes, by which a list's next row or window would go
    static struct {
        int key = 0;
        ulong time = 0;
    } s_press;
    if (event.type() == QEvent::KeyPress) {
        const auto before = std::exchange(s_press, {event.key(), event.timestamp()});
        const bool removes = event.key() == Qt::Key_Delete || event.key() == Qt::Key_F4;
        if (removes && event.key() == before.key && before.time && event.timestamp() - before.time < kBounce) return true;
    }
    if (event.type() == QEvent::KeyRelease) s_release = {event.nativeScanCode(), event.timestamp()};
    const bool wasUp = event.type() == QEvent::KeyPress && event.timestamp() && event.nativeScanCode() == s_release.key
                       && event.timestamp() == s_release.time;
    return wasUp || event.isAutoRepeat();
}

static bool MayBounce(const QWidget& widget, int key) {
    const bool isInMenu = qobject_cast<const QMenu*>(&widget) || qobject_cast<const QMenuBar*>(&widget);
    if (key == Qt::Key_Return || key == Qt::Key_Enter) return true;
    if (key == Qt::Key_Escape) return !isInMenu; // many leave menus in a hurry
    return isInMenu && key < Qt::Key_Escape;     // letters; elsewhere they may write a symbol such as AA
}

// A finger that bounces means neither what comes up behind the dialog, menu or list that its first stroke has closed, nor an item of the
// menu that this has opened.
static bool IsBounce(const QWidget& widget, const QKeyEvent& event) {
    constexpr ulong kBounce = 100; // ms, in which nobody presses a key twice on purpose
    static struct {
        int key = 0;
        ulong time = 0;
        const QWidget* window = nullptr;
        uint32_t closed = 0;
    } s_stroke;
    if (event.type() != QEvent::KeyPress || !event.timestamp()) return false;
    const bool isQuick = event.key() == s_stroke.key && event.timestamp() != s_stroke.time // else it's the same one, passed on
                         && event.timestamp() - s_stroke.time < kBounce;
    const bool hasClosed = s_stroke.closed != s_closed;
    const bool hasOpened = qobject_cast<const QMenu*>(&widget) && s_stroke.window != &widget;
    const bool bounces = isQuick && (hasClosed || hasOpened) && MayBounce(widget, event.key());
    if (bounces)
        s_stroke.time = event.timestamp();
    else
        s_stroke = {event.key(), event.timestamp(), widget.window(), s_closed};
    return bounces;
}

// In the flags of a key, beside KF_REPEAT.
constexpr UINT kScanCode = 0xFF, kExtendedKey = 0x100, kAltDown = 0x2000, kKeyUp = 0x8000;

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

static QWidget* NextWithKeys(const QWidget& widget) {
    const WindowPeer* wanted = WindowPeer::Of(s_wantedFocus);
    if (!wanted || !AreKeysLeaving(widget.window())) return FocusBehind(widget.window()); // a blocked one leaves them to its dialog
    s_keysAsked = TickCount64();
    return wanted->Widget()->window()->focusWidget();
}

// The decimal key of a German number pad writes a comma, which parts thousands where the desktop's decimal sign is a point, or begins an
// interval. Behind a name, as in "IBM,5", it is meant so.
static bool IsForeignDecimalPoint(const QWidget& widget, const QKeyEvent& event) {
    const auto* field = qobject_cast<const QLineEdit*>(&widget);
    if (!field || event.type() != QEvent::KeyPress || !(event.modifiers() & Qt::KeypadModifier) || event.text() != QLatin1String(",")
        || DesktopMarks() != NumberMarks::Point)
        return false;
    static const QRegularExpression number(QStringLiteral(R"((^|[ (+*/-])\d+$)"));
    return number.match(field->text().left(field->hasSelectedText() ? field->selectionStart() : field->cursorPosition())).hasMatch();
}

// Of a panel in one of the toolkit's dialogs, which else would get neither Tab nor Enter from there.
static bool IsForDialogAround(const QWidget& control, const QKeyEvent& event) {
    const int key = event.key();
    const bool ofDialog =
        key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape;
    return ofDialog && event.type() == QEvent::KeyPress && qobject_cast<const QDialog*>(control.window());
}

static bool IsBoxOfDialog(const QWidget& widget) {
    const bool isBox = qobject_cast<const QLineEdit*>(&widget) || qobject_cast<const QPlainTextEdit*>(&widget);
    return isBox && widget.window()->windowType() == Qt::Dialog;
}

// A finger often stays on Ctrl or Alt while the next ones begin a number. In a dialog's box only an underlined digit is meant otherwise.
static QString NumberIn(const QWidget& widget, const QKeyEvent& event) {
    constexpr std::string_view kNumber = "0123456789.,-";
    const int key = event.key();
    const bool isNumber = (event.modifiers() & kCommandKeys) && key < 0x80 && kNumber.find(char(key)) != kNumber.npos;
    return isNumber && IsBoxOfDialog(widget) ? QString(QChar(key)) : QString();
}

// The finger that has given a command may still be on Ctrl as others begin a symbol.
static QString LetterBehindCommand(const QKeyEvent& event) {
    constexpr ulong kHurry = 300; // ms
    static struct {
        int key = 0;
        ulong time = 0;
    } s_command; // of the last key with Ctrl
    if (event.type() != QEvent::KeyPress || !event.timestamp()) return {};
    const bool isCommand = event.modifiers() == Qt::ControlModifier && event.key() != Qt::Key_Control && !event.isAutoRepeat();
    const auto before = std::exchange(s_command, {isCommand ? event.key() : 0, event.timestamp()});
    const bool isOther = before.key && before.key != event.key(); // the same one again only insists
    constexpr std::string_view kOfText = "ACVXYZ";                // commands, too, though no table has them
    const bool isLetter = event.key() >= Qt::Key_A && event.key() <= Qt::Key_Z && kOfText.find(char(event.key())) == kOfText.npos;
    return isCommand && isLetter && isOther && event.timestamp() - before.time < kHurry ? QString(QChar(event.key() + 32)) : QString();
}

static bool Write(QWidget& box, const QKeyEvent& event, const QString& sign) {
    const bool outer = std::exchange(s_writes, true);
    QKeyEvent typed(event.type(), event.key(), event.modifiers() & ~kCommandKeys, event.nativeScanCode(), event.nativeVirtualKey(),
                    event.nativeModifiers(), sign, event.isAutoRepeat());
    QCoreApplication::sendEvent(&box, &typed);
    s_writes = outer;
    return true;
}

bool InputFilter::Key(QWidget* widget, QKeyEvent* event) {
    if (QWidget* next = NextWithKeys(*widget)) return QCoreApplication::sendEvent(next, event);
    if (IsBounce(*widget, *event)) return true;
    const bool repeated = IsRepeated(*event);
    NoteModifiers(*event);
    if (IsForeignDecimalPoint(*widget, *event)) {
        QKeyEvent point(event->type(), Qt::Key_Period, event->modifiers(), QStringLiteral("."), event->isAutoRepeat());
        return QCoreApplication::sendEvent(widget, &point);
    }
    const QString number = NumberIn(*widget, *event), letter = LetterBehindCommand(*event);
    if (!number.isEmpty() && (event->modifiers() & Qt::ControlModifier)) return Write(*widget, *event, number);
    const bool down = event->type() == QEvent::KeyPress;
    const char latin = LatinLetterOf(*event);
    const UINT key = latin ? UINT(latin) : KeyFromQt(event->key(), event->modifiers(), event->nativeScanCode());
    if (key && key < 256) s_keysDown[key] = down;
    if (down) { // two clicks with a key between them are no double click
        m_lastPress = {};
        s_keysTaker.clear();
    }
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || (IsForeignPart(*peer, widget) && !peer->IsBlocked())) return down && latin && PressLatinLetter(*widget, *event, latin);
    if (IsForDialogAround(*widget, *event)) return QCoreApplication::sendEvent(widget->window(), event), true;
    event->accept();
    if (peer->IsBlocked() || (!down && repeated)) return true;

    const bool alt = (event->modifiers() & Qt::AltModifier) && !(event->modifiers() & Qt::ControlModifier);
    const bool extended = key >= VK_PRIOR && key <= VK_DELETE && !(event->modifiers() & Qt::KeypadModifier);
    const UINT flags = (event->nativeScanCode() & kScanCode) | (extended ? kExtendedKey : 0) | (alt ? kAltDown : 0)
                       | (repeated || !down ? KF_REPEAT : 0) | (down ? 0 : kKeyUp);
    const LPARAM details = LPARAM(MAKELONG(1, flags));
    const HWND window = peer->Handle();
    const UINT base = alt || key == VK_F1 + 9 ? WM_SYSKEYDOWN : WM_KEYDOWN;
    const CPoint screen = GetCursorPos();

    std::vector<uint32_t> characters;
    if (down) {
        characters = CharactersOf(alt && latin ? TextOfLatin(latin, *event) : event->text());
        if (key == VK_RETURN) characters = {event->modifiers() & Qt::ControlModifier ? UINT('\n') : UINT('\r')};
        if (key == VK_DELETE) characters.clear();
    }
    const bool letterWithAlt = alt && !characters.empty() && characters[0] >= ' '; // a command, which a text field would write down
    CurrentEvent current(peer->HasInnerWidgets() && !letterWithAlt ? widget : nullptr, event,
                         characters.empty() ? base + (down ? 0 : 1) : base + 2);
    MSG message{window, base + (down ? 0 : 1), key, details, GetTickCount(), screen};
    if (PreTranslate(message)) return true;
    if (!number.isEmpty()) return Write(*widget, *event, number);
    if (!letter.isEmpty()) return Write(*widget, *event, letter);
    if (down && key == VK_F1 + 9 && event->modifiers() == Qt::ShiftModifier) { // the menu key of keyboards that have none
        const QPoint middle = widget->rect().center();
        QContextMenuEvent menu(QContextMenuEvent::Keyboard, middle, widget->mapToGlobal(middle));
        QCoreApplication::sendEvent(widget, &menu);
        return true;
    }
    ::SendMessage(message.hwnd, message.message, message.wParam, message.lParam);
    for (const uint32_t character : characters) {
        if (!WindowPeer::Of(window)) break;
        DispatchInput({window, base + 2, character, details, GetTickCount(), screen});
    }
    event->accept();
    return true;
}

bool InputFilter::Context(QWidget* widget, QContextMenuEvent* event) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || IsForeignPart(*peer, widget)) return false;
    const bool keyboard = event->reason() == QContextMenuEvent::Keyboard;
    if (keyboard) NoteKey(); // which the toolkit reports only afterwards
    if (peer->IsBlocked() || (!keyboard && (!peer->HasInnerWidgets() || peer->menuAfterRelease)))
        return true; // comes after the button's release
    const CPoint screen = keyboard ? CPoint{-1, -1} : ToPoint(event->globalPos());
    return Dispatch(*peer, widget, event, WM_CONTEXTMENU, peer->Handle(), Pack(screen), screen);
}

bool InputFilter::Focus(QWidget* widget, QFocusEvent* event) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || event->reason() == Qt::PopupFocusReason || IsForeignPart(*peer, widget)) return false;
    if (event->reason() == Qt::MenuBarFocusReason) { // only borrowed, as by a popup; told so, a text field keeps its selection
        QFocusEvent borrowed(event->type(), Qt::PopupFocusReason);
        QCoreApplication::sendEvent(widget, &borrowed);
        return true;
    }
    const bool in = event->type() == QEvent::FocusIn;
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
    const QPointer<QWidget> still = widget;
    CurrentEvent current(peer->HasInnerWidgets() ? widget : nullptr, event, in ? WM_SETFOCUS : WM_KILLFOCUS);
    ::SendMessage(window, in ? WM_SETFOCUS : WM_KILLFOCUS, other, 0);
    return current.delivered || !still;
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

// The desktop may tell of keys that went to another window when they have been asked back already.
static bool LosesMouse(const QWidget& window) {
    const WindowPeer* holder = WindowPeer::Of(s_capture);
    return holder && holder->Widget() && holder->Widget()->window() == &window && s_keysAwaited != &window;
}

void InputFilter::Activate(QWidget* widget, bool active) {
    WindowPeer* peer = WindowPeer::Of(widget);
    if (!peer || !widget->isWindow() || peer->Widget() != widget) return;
    WindowPeer* other = WindowPeer::Of(QApplication::activeWindow());
    const LPARAM otherWindow = other && other != peer ? LPARAM(other->Handle()) : 0;
    if (!active && LosesMouse(*widget)) CancelCapture();
    if (active && !LeavesKeys(*widget)) s_lastWithKeys = widget;
    if (!peer->Send(WM_NCACTIVATE, active, 0)) return;
    const WORD how = !active ? WA_INACTIVE : QGuiApplication::mouseButtons() ? WA_CLICKACTIVE : WA_ACTIVE;
    peer->Send(WM_ACTIVATE, MAKELONG(how, peer->shown == SW_SHOWMINIMIZED), otherWindow);
}

void ToAllDesktopWindows(UINT message, WPARAM wParam, LPARAM lParam) {
    std::vector<HWND> windows;
    for (QWidget* top : QApplication::topLevelWidgets())
        if (WindowPeer* peer = WindowPeer::Of(top)) windows.push_back(peer->Handle());
    for (HWND window : windows) ::SendMessage(window, message, wParam, lParam);
}

// He comes back to the main window from one that still stands, here or in another program. A dialog that has closed leads there by itself.
void NoteKeysAt(QWindow* window) {
    static QPointer<QWindow> s_last;
    static bool s_isAway = false;
    const bool stands = s_last && s_last != window && s_last->isVisible();
    if (!window) {
        s_isAway = stands;
        return;
    }
    const CWnd* main = AfxGetMainWnd();
    const bool isMain = main && main->m_hWnd && main->Peer()->Widget()->windowHandle() == window;
    if (std::exchange(s_isAway, false) || (stands && isMain)) s_returned = TickCount64();
    s_last = window;
}

} // namespace

void StartInput() {
    static InputFilter& filter = *new InputFilter;
    qApp->installEventFilter(&filter);
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, [](QWindow* window) {
        if (window && window->isVisible()) s_keysAwaited.clear();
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

uint32_t ActivityCount() { return s_activity; }
void NoteActivity() { ++s_activity; }
void NotePress() { s_lastPress = TickCount64(); }
uint64_t LastPress() {
    if ((QGuiApplication::mouseButtons() && s_pressed) || IsPressWaiting()) s_lastPress = TickCount64();
    return s_lastPress;
}
CPoint PressPlace() { return s_pressPlace; }
uint32_t PressCount() { return s_presses; }
uint64_t ClickTime() {
    const UINT handled = CurrentEvent::top ? CurrentEvent::top->message : 0;
    const bool releases = handled == WM_LBUTTONUP || handled == WM_RBUTTONUP || handled == WM_MBUTTONUP;
    return QGuiApplication::mouseButtons() || releases ? s_pressTime : TickCount64();
}
bool IsClickRepeated() { return s_isClickRepeated; }
uint32_t WheelCount() { return s_wheels; }
CWnd* WheeledWindow() { return CWnd::FromWindowHandle(s_wheeled); }
CWnd* PressedWindow() {
    const auto* widget = qobject_cast<const QWidget*>(s_pressed.data());
    WindowPeer* peer = widget ? WindowPeer::Of(widget) : nullptr;
    return peer ? &peer->Wnd() : nullptr;
}
bool IsMouseMoving() {
    constexpr uint64_t kRest = 300; // ms
    return TickCount64() - s_lastMove < kRest;
}
bool WasHandOnItsWay(uint64_t then) {
    constexpr uint64_t kWay = 700, kReaction = 200, kQuickest = 400; // ms, the last from a look to a press on what it has found
    return ClickTime() < then + (s_moveBegan < then + kReaction ? kWay : kQuickest);
}
bool IsHandOnMouse() { return s_isHandOnMouse; }
uint64_t KeysBegan() { return s_keysBegan; }
uint64_t ReturnTime() { return s_returned; }
uint32_t MenuCount() { return s_menus; }
bool IsMenuOpen() { return QApplication::activePopupWidget(); }

// The release may still be on its way to the menu's window, and would be lost with that.
void DropClosedMenu(QWidget& menu) {
    if (QGuiApplication::mouseButtons())
        s_closedMenus.emplace_back(&menu);
    else
        menu.deleteLater();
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

bool DeliverCurrentEvent(UINT message) {
    CurrentEvent* current = CurrentEvent::top;
    if (!current || !current->receiver || current->message != message || current->delivered) return false;
    current->delivered = true;
    toolkit::DeliverPastApplicationFilters(*current->receiver, *current->event);
    return true;
}

bool IsInputAtHand() { return CurrentEvent::top && CurrentEvent::top->receiver; }
bool WasEventTaken() { return CurrentEvent::top && CurrentEvent::top->event->isAccepted(); }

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

// ---- Focus

CWnd* CWnd::GetFocus() {
    const QWidget* behind = FocusBehind(QApplication::activeWindow());
    WindowPeer* peer = WindowPeer::Of(behind ? behind : QApplication::focusWidget());
    CWnd* wanted = FromWindowHandle(s_wantedFocus); // its frame isn't active yet
    return peer && !(wanted && AreKeysLeaving(s_keysLeave)) ? &peer->Wnd() : wanted;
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

// Whatever has opened the menu is only to close it.
void PressAgain(const QMouseEvent& event, const QWidget* opener, const QWidget* menusWindow) {
    const QWidget* below = QApplication::widgetAt(event.globalPos());
    const WindowPeer* peer = WindowPeer::Of(below);
    if (!peer || peer->IsBlocked() || below == opener) return;
    // The desktop hasn't seen the press. Nor does the toolkit learn which window gets the keys while a menu is open.
    if (!below->isActiveWindow() || (menusWindow && menusWindow != below->window())) {
        peer->Wnd().SetActiveWindow();
        s_keysAwaited = below->window(); // also if the toolkit takes it for the active one
    }
    s_pressedAgain = below->window()->windowHandle();
    PostMouse(*s_pressedAgain, event, QEvent::MouseButtonPress);
}

void NoteKeysTaker(QWidget& window) { s_keysTaker = &window; }

void NoteFramePress(QWidget& window) {
    ++s_presses;
    s_pressed = &window;
    s_pressPlace = GetCursorPos();
}

void NoteGone() {
    s_gonePlace = GetCursorPos();
    s_goneTime = TickCount64();
}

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

// ---- Pointer and keys

CCursor* SetCursor(CCursor* cursor) {
    CCursor* old = std::exchange(s_cursor, cursor);
    const bool byMouse = CurrentEvent::top && CurrentEvent::top->message >= WM_MOUSEMOVE;
    if (!byMouse) // else the event's end shows it, once
        if (WindowPeer* peer = WindowPeer::Of(s_capture ? WindowPeer::Of(s_capture)->Widget() : QApplication::widgetAt(QCursor::pos())))
            ApplyCursor(peer->Widget());
    return old;
}

CPoint GetCursorPos() { return ToPoint(QCursor::pos()); }

CWnd* WindowFromPoint(CPoint screen) {
    WindowPeer* peer = WindowPeer::Of(QApplication::widgetAt(screen.x, screen.y));
    return peer ? &peer->Wnd() : nullptr;
}

UINT MouseFlags() { return FlagsOf(QGuiApplication::mouseButtons(), QGuiApplication::queryKeyboardModifiers()); }

Qt::KeyboardModifiers ModifiersOfKey() {
    const Qt::KeyboardModifiers held = QGuiApplication::keyboardModifiers();
    return s_writes ? held & ~kCommandKeys : held;
}

bool IsKeyPressed(UINT key) {
    if (s_writes && (key == VK_CONTROL || key == VK_MENU)) return false;
    const Qt::KeyboardModifiers keys = QGuiApplication::queryKeyboardModifiers();
    switch (key) {
    case VK_LBUTTON: return QGuiApplication::mouseButtons() & Qt::LeftButton;
    case VK_RBUTTON: return QGuiApplication::mouseButtons() & Qt::RightButton;
    case VK_MBUTTON: return QGuiApplication::mouseButtons() & Qt::MiddleButton;
    case VK_SHIFT: return (keys & Qt::ShiftModifier) || s_keysDown[VK_SHIFT];
    case VK_CONTROL: return (keys & Qt::ControlModifier) || s_keysDown[VK_CONTROL];
    case VK_MENU: return (keys & Qt::AltModifier) || s_keysDown[VK_MENU];
    }
    return key < 256 && s_keysDown[key];
}

short GetKeyState(UINT key) { return IsKeyPressed(key) ? short(0x8000) : short(0); }
short GetAsyncKeyState(UINT key) { return GetKeyState(key); }

namespace {
struct KeyRow {
    int qt;
    UINT key;
};
constexpr KeyRow kKeys[] = {{Qt::Key_Backspace, VK_BACK},
                            {Qt::Key_Tab, VK_TAB},
                            {Qt::Key_Backtab, VK_TAB},
                            {Qt::Key_Return, VK_RETURN},
                            {Qt::Key_Enter, VK_RETURN},
                            {Qt::Key_Shift, VK_SHIFT},
                            {Qt::Key_Control, VK_CONTROL},
                            {Qt::Key_Alt, VK_MENU},
                            {Qt::Key_AltGr, VK_MENU},
                            {Qt::Key_Pause, VK_PAUSE},
                            {Qt::Key_CapsLock, VK_CAPITAL},
                            {Qt::Key_Escape, VK_ESCAPE},
                            {Qt::Key_Space, VK_SPACE},
                            {Qt::Key_PageUp, VK_PRIOR},
                            {Qt::Key_PageDown, VK_NEXT},
                            {Qt::Key_End, VK_END},
                            {Qt::Key_Home, VK_HOME},
                            {Qt::Key_Left, VK_LEFT},
                            {Qt::Key_Up, VK_UP},
                            {Qt::Key_Right, VK_RIGHT},
                            {Qt::Key_Down, VK_DOWN},
                            {Qt::Key_Print, VK_SNAPSHOT},
                            {Qt::Key_Insert, VK_INSERT},
                            {Qt::Key_Delete, VK_DELETE},
                            {Qt::Key_Meta, VK_LWIN},
                            {Qt::Key_Menu, VK_APPS},
                            {Qt::Key_NumLock, VK_NUMLOCK},
                            {Qt::Key_ScrollLock, VK_SCROLL},
                            {Qt::Key_Semicolon, VK_OEM_1},
                            {Qt::Key_Colon, VK_OEM_1},
                            {Qt::Key_Equal, VK_OEM_PLUS},
                            {Qt::Key_Plus, VK_OEM_PLUS},
                            {Qt::Key_Comma, VK_OEM_COMMA},
                            {Qt::Key_Less, VK_OEM_COMMA},
                            {Qt::Key_Minus, VK_OEM_MINUS},
                            {Qt::Key_Underscore, VK_OEM_MINUS},
                            {Qt::Key_Period, VK_OEM_PERIOD},
                            {Qt::Key_Greater, VK_OEM_PERIOD},
                            {Qt::Key_Slash, VK_OEM_2},
                            {Qt::Key_Question, VK_OEM_2},
                            {Qt::Key_QuoteLeft, VK_OEM_3},
                            {Qt::Key_AsciiTilde, VK_OEM_3},
                            {Qt::Key_BracketLeft, VK_OEM_4},
                            {Qt::Key_BraceLeft, VK_OEM_4},
                            {Qt::Key_Backslash, VK_OEM_5},
                            {Qt::Key_Bar, VK_OEM_5},
                            {Qt::Key_BracketRight, VK_OEM_6},
                            {Qt::Key_BraceRight, VK_OEM_6},
                            {Qt::Key_Apostrophe, VK_OEM_7},
                            {Qt::Key_QuoteDbl, VK_OEM_7},
                            {Qt::Key_Exclam, '1'},
                            {Qt::Key_At, '2'},
                            {Qt::Key_NumberSign, '3'},
                            {Qt::Key_Dollar, '4'},
                            {Qt::Key_Percent, '5'},
                            {Qt::Key_AsciiCircum, '6'},
                            {Qt::Key_Ampersand, '7'},
                            {Qt::Key_Asterisk, '8'},
                            {Qt::Key_ParenLeft, '9'},
                            {Qt::Key_ParenRight, '0'}};
constexpr KeyRow kPad[] = {{Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
                           {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Comma, VK_DECIMAL}, {Qt::Key_Slash, VK_DIVIDE}};
} // namespace

// Digits go by their place, since the row writes other signs in many countries, and those lie elsewhere on other keyboards.
UINT KeyFromQt(int key, Qt::KeyboardModifiers modifiers, quint32 place) {
    constexpr quint32 kFirstDigit = 10; // the server's number of the key "1"; "0" comes behind "9"
    constexpr std::string_view kDigitRow = "1234567890";
    if (modifiers & Qt::KeypadModifier) {
        if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + UINT(key - Qt::Key_0);
        for (const KeyRow& row : kPad)
            if (row.qt == key) return row.key;
    }
    if (place >= kFirstDigit && place - kFirstDigit < kDigitRow.size()) return UINT(kDigitRow[place - kFirstDigit]);
    if ((key >= Qt::Key_0 && key <= Qt::Key_9) || (key >= Qt::Key_A && key <= Qt::Key_Z)) return UINT(key);
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + UINT(key - Qt::Key_F1);
    for (const KeyRow& row : kKeys)
        if (row.qt == key) return place && IsDigit(row.key) ? 0 : row.key;
    return 0;
}

int KeyToQt(UINT key) {
    if (IsDigit(key) || IsUpper(key)) return int(key);
    if (key >= VK_F1 && key < VK_F1 + 24) return Qt::Key_F1 + int(key - VK_F1);
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD0 + 9) return Qt::Key_0 + int(key - VK_NUMPAD0);
    for (const KeyRow& row : kKeys)
        if (row.key == key) return row.qt;
    return Qt::Key_unknown;
}

void SendKeyInput(UINT key, bool shift, bool control, bool alt) {
    QWidget* target = QApplication::focusWidget();
    if (WindowPeer* wanted = WindowPeer::Of(s_wantedFocus); !target && wanted) target = wanted->Widget(); // its frame isn't active yet
    if (!target) return;
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, shift);
    modifiers.setFlag(Qt::ControlModifier, control);
    modifiers.setFlag(Qt::AltModifier, alt);
    QString text;
    if (IsUpper(key))
        text = QChar(control ? key - 64 : shift ? key : key + 32);
    else if ((IsDigit(key) && !shift) || key == VK_SPACE || key == VK_BACK || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE)
        text = QChar(key);
    for (QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(target, new QKeyEvent(type, KeyToQt(key), modifiers, text));
}
