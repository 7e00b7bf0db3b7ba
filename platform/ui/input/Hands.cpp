#include "platform/ui/input/Hands.h"

#include "platform/core/include/Clock.h"
#include "platform/core/loop/LoopApplication.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/CurrentEvent.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/input/MenuPresses.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QDialog>
#include <QMenu>
#include <QMouseEvent>
#include <QWindow>

#include <algorithm>

static uint32_t s_activity = 0;
static uint64_t s_lastPress = 0, s_lastKey = 0, s_keysBegan = 0, s_lastMove = 0, s_moveBegan = 0, s_returned = 0;
static bool s_isHandOnMouse = false;
static QPointer<QObject> s_pressed; // by the mouse; if it goes, nobody may hear of the button's release
static CPoint s_pressPlace;
static ulong s_pressStamp = 0;
static uint64_t s_pressTime = 0;
static uint32_t s_presses = 0, s_wheels = 0, s_menus = 0, s_closed = 0;
static HWND s_wheeled = 0;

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

void NoteUse(QEvent::Type type) {
    if (IsActivity(type)) NoteActivity();
    if (IsPress(type)) NotePress();
}

// When it happened, which on a busy computer is some time before it is handled. The desktop counts by a clock of its own, and perhaps on
// another computer: the event that came soonest tells how far it is from ours.
static uint64_t TimeOf(const QInputEvent& event) {
    constexpr int64_t kDrift = 1000, kLongest = 10'000; // of so many ms the clocks may differ by one; no event waits longer
    static int64_t s_apart = INT64_MAX / 2, s_soonest = 0;
    const int64_t now = int64_t(TickCount64()), apart = now - int64_t(event.timestamp());
    const int64_t late = apart - s_apart - (now - s_soonest) / kDrift;
    if (!event.timestamp()) return uint64_t(now);
    if (late > 0 && late < kLongest) return uint64_t(now - late);
    s_apart = apart;
    s_soonest = now;
    return uint64_t(now);
}

static void NoteMove(const QMouseEvent& move) {
    if (!IsMouseMoving()) s_moveBegan = TimeOf(move);
    s_lastMove = TickCount64();
}

static void NoteMousePress(QObject& receiver, const QMouseEvent& press) {
    const CPoint place = ScreenPlaceOf(press);
    if (place != s_pressPlace || press.timestamp() != s_pressStamp) ++s_presses; // it comes to each window on its way
    s_pressed = &receiver;
    s_pressTime = TimeOf(press);
    s_pressPlace = place; // also in a menu
    s_pressStamp = press.timestamp();
    s_isHandOnMouse = true;
}

void NoteKey() {
    constexpr uint64_t kRest = 1000; // ms
    const uint64_t now = TickCount64();
    if (s_isHandOnMouse || now - s_lastKey > kRest) s_keysBegan = now;
    s_lastKey = now;
    s_isHandOnMouse = false;
}

void NoteHands(QObject& receiver, const QEvent& event) {
    switch (event.type()) {
    case QEvent::MouseMove: return NoteMove(static_cast<const QMouseEvent&>(event));
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: return NoteMousePress(receiver, static_cast<const QMouseEvent&>(event));
    case QEvent::KeyPress: return NoteKey();
    case QEvent::Show:
        if (const auto* menu = qobject_cast<const QMenu*>(&receiver); menu && !IsMenuOfText(*menu)) ++s_menus;
        return;
    case QEvent::Hide:
        if (receiver.isWidgetType() && static_cast<const QWidget&>(receiver).isWindow()) ++s_closed;
        if (qobject_cast<const QDialog*>(&receiver)) s_lastKey = 0; // by his answer he has seen where he is
        return;
    default: return;
    }
}

void NoteWheel(HWND window) {
    ++s_wheels;
    s_wheeled = window;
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

void NoteFramePress(QWidget& window) {
    ++s_presses;
    s_pressed = &window;
    s_pressPlace = GetCursorPos();
}

// The toolkit's own dialogs tell nobody whether it was a click that has finished them, or a key.
bool IsClosedByClick(const QObject& object) {
    const auto* pressed = qobject_cast<const QWidget*>(s_pressed.data());
    const auto* dialog = qobject_cast<const QDialog*>(&object);
    return dialog && pressed && s_isHandOnMouse && dialog->isAncestorOf(pressed);
}
uint32_t ClosedCount() { return s_closed; }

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
    constexpr uint64_t kWay = 700, kReaction = 200; // ms
    return ClickTime() < then + (s_moveBegan < then + kReaction ? kWay : kQuickestHand);
}
bool IsHandOnMouse() { return s_isHandOnMouse; }
uint64_t KeysBegan() { return s_keysBegan; }
uint64_t ReturnTime() { return s_returned; }
uint32_t MenuCount() { return s_menus; }
bool IsMenuOpen() { return QApplication::activePopupWidget(); }
