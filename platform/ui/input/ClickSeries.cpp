#include "platform/ui/input/ClickSeries.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/include/WinApp.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/input/Input.h"
#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/WindowPeer.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QMouseEvent>
#include <QStyleHints>
#include <QWindow>

namespace {

struct LastPress {
    HWND window = 0, top = 0; // the first is 0 after a double click
    Qt::MouseButton button = Qt::NoButton;
    CPoint at;
    ulong time = 0;
    HWND doubleClicked = 0;
    CRect place;         // of the window
    bool closes = false; // by the cross of a window inside the main one
    std::string caption; // of a button
};
LastPress s_last;
ulong s_pressTime = 0;         // of the one that is being handled
QPointer<QWidget> s_keysTaker; // got them as a dialog opened or went, since the first of several quick clicks
bool s_isClickRepeated = false;
CPoint s_gonePlace; // where the last click has closed a menu, a dialog of the toolkit, or a window by the desktop's cross
uint64_t s_goneTime = 0;

} // namespace

// The desktop has just given the keys to the window that was clicked. What is typed until it has changed that is meant for this one, too.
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
static bool IsBehindLast(HWND top) {
    const CWnd *main = AfxGetMainWnd(), *last = CWnd::FromWindowHandle(s_last.top);
    return main && main->m_hWnd == top && s_last.top != top && !(last && last->IsWindowVisible());
}

static bool GoesOn(const QMouseEvent& press, HWND top) {
    constexpr ulong kSeenAfter = 700; // ms
    constexpr ulong kQuick = 250;     // ms, in which the hand may slip farther
    const ulong since = s_pressTime - s_last.time;
    const CSize samePlace = since <= kQuick ? CSize{10, 10} : CSize{4, 4};
    return s_last.button == press.button() && ScreenPlaceOf(press).IsNear(s_last.at, samePlace)
           && since <= (IsBehindLast(top) ? kSeenAfter : ulong(QGuiApplication::styleHints()->mouseDoubleClickInterval()));
}

// Of the button that was clicked last, such as "More" that says "Less" now.
static bool HasOtherMeaning() {
    const CWnd* last = CWnd::FromWindowHandle(s_last.window);
    return last && !s_last.caption.empty() && last->GetWindowText() != s_last.caption;
}

// Of the button that was clicked last, if it has grown or shrunk, which may have put another one there.
static QWidget* WindowMovedAway() {
    const CWnd* last = CWnd::FromWindowHandle(s_last.window);
    if (!last || !last->IsWindowVisible()) return nullptr;
    const CRect now = last->GetWindowRect();
    return now != s_last.place && !now.PtInRect(s_last.at) ? last->Peer()->Widget()->window() : nullptr;
}

// The third click of a hurried double click doesn't mean what that has opened, or brought below the mouse. It stops at the desktop window:
// the toolkit gives the keys to the widget that is clicked before anybody hears of it there, and the text that was marked for them goes.
bool IsPressTooMany(const QObject& object, const QEvent& event) {
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (!isPress || !object.isWindowType() || IsMenuOpen() || CWnd::GetCapture()) return false;
    const auto& press = static_cast<const QMouseEvent&>(event);
    const QWidget* window = QWidget::find(static_cast<const QWindow&>(object).winId());
    if (!window) return false;
    const bool isWhereItWas = ScreenPlaceOf(press).IsNear(s_gonePlace, {10, 10});
    if (isWhereItWas && TickCount64() - s_goneTime <= uint64_t(QGuiApplication::styleHints()->mouseDoubleClickInterval())) {
        s_goneTime = TickCount64();
        if (IsBesideTaker(*window)) GiveKeysBackTo(*s_keysTaker);
        return true;
    }
    const QWidget* child = window->childAt(window->mapFromGlobal(press.globalPos()));
    const WindowPeer* peer = WindowPeer::Of(child ? child : window);
    while (peer && peer->clicksPassThrough) peer = peer->parent;
    s_pressTime = press.timestamp();
    if (!GoesOn(press, peer ? peer->Wnd().GetTopLevelParent()->m_hWnd : 0)) return s_keysTaker.clear(), false;
    const bool isBesideTaker = IsBesideTaker(*window);
    const bool meetsOther = s_last.doubleClicked && s_last.doubleClicked != (peer ? peer->Handle() : 0);
    const bool hasClosed = s_last.closes && !WindowPeer::Of(s_last.window);
    QWidget* const shrunk = WindowMovedAway();
    // The toolkit's own, such as one for files, that the click has opened.
    const bool isInToolkitDialog = !peer && s_last.top && qobject_cast<const QDialog*>(window);
    if (!isBesideTaker && !meetsOther && !hasClosed && !shrunk && !isInToolkitDialog && !HasOtherMeaning()) return false;
    s_last.time = s_pressTime;
    if (isBesideTaker)
        GiveKeysBackTo(*s_keysTaker);
    else if (shrunk && shrunk != window && !LeavesKeys(*shrunk))
        GiveKeysBackTo(*shrunk);
    return true;
}

Click AddClick(const QWidget& widget, const QMouseEvent& press, const WindowPeer& peer) {
    const bool isSentOn = press.source() == Qt::MouseEventSynthesizedByApplication; // by ClickBehind, while its press is handled
    if (!isSentOn) s_pressTime = press.timestamp();
    const HWND window = peer.Handle(), top = peer.Wnd().GetTopLevelParent()->m_hWnd;
    const bool isBehind = IsBehindLast(top), goesOn = GoesOn(press, top);
    s_isClickRepeated = goesOn;
    const bool hasOpened = goesOn && !isSentOn && s_last.top != top;          // since the clicks before, which this one belongs to
    const bool mayMeanButton = qobject_cast<const QAbstractButton*>(&widget); // such as its OK, which two quick clicks were for
    if (hasOpened && press.button() == Qt::LeftButton && LeavesKeys(*widget.window()) && !mayMeanButton && WindowPeer::Of(s_last.window)) {
        ClickBehind(*peer.Wnd().GetTopLevelParent(), ScreenPlaceOf(press)); // it has opened by itself
        return Click::Unmeant;
    }
    const bool again = goesOn && s_last.window == window;
    const bool isThird = goesOn && s_last.doubleClicked == window; // nor is the fourth a second double click
    s_last = {.window = again || isThird || hasOpened ? 0 : window,
              .top = hasOpened && isBehind ? s_last.top : top, // also by the next click, while the hand goes on
              .button = press.button(),
              .at = ScreenPlaceOf(press),
              .time = s_pressTime,
              .doubleClicked = again || isThird ? window : 0,
              .place = peer.Wnd().GetWindowRect()};
    return hasOpened ? Click::Unmeant : again ? Click::Second : Click::First;
}

void NoteClicked(bool closes, const std::string& button) {
    s_last.closes = closes;
    s_last.caption = button;
}

void EndClicks() {
    s_last = {};
    s_keysTaker.clear();
}

bool IsClickRepeated() { return s_isClickRepeated; }
void NoteKeysTaker(QWidget& window) { s_keysTaker = &window; }

void NoteGone(CPoint click) {
    s_gonePlace = click;
    s_goneTime = TickCount64();
}
