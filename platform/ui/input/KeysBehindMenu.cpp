#include "platform/ui/input/KeysBehindMenu.h"

#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/input/Focus.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QTimer>
#include <QWindow>

#include <deque>
#include <memory>

static int s_loops = 0;
static bool s_isCommandDue = false;
static std::deque<std::unique_ptr<QKeyEvent>> s_held;

static void AwaitCommand();

static void HandOn() {
    if (s_loops) return;
    s_isCommandDue = false;
    while (!s_held.empty()) {
        const std::unique_ptr<QKeyEvent> key = std::move(s_held.front());
        s_held.pop_front();
        if (!s_held.empty()) AwaitCommand(); // this one may open a dialog, whose loop hands on the others
        if (const QWidget* window = NextWithKeys()) QCoreApplication::sendEvent(window->windowHandle(), key.get());
    }
}

static void AwaitCommand() {
    if (!std::exchange(s_isCommandDue, true) && !s_loops) QTimer::singleShot(0, qApp, HandOn);
}

// Some were sent to it while it was still open.
static bool IsClosedMenu(const QWindow& window) { return !window.isVisible() && qobject_cast<const QMenu*>(QWidget::find(window.winId())); }

// What a menu names beside its commands works while it is open, too.
static bool IsCommandKey(const QKeyEvent& key) {
    return key.type() == QEvent::KeyPress && (key.modifiers() & ~Qt::ShiftModifier) == Qt::ControlModifier && key.key() < Qt::Key_Escape
           && qobject_cast<const QMenu*>(QApplication::activePopupWidget());
}

bool IsHeldBehindMenu(const QObject& object, const QEvent& event) {
    if (event.type() == QEvent::Hide && qobject_cast<const QMenu*>(&object) && !IsMenuOpen()) AwaitCommand(); // no submenu
    const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
    if (!isKey || !event.spontaneous() || !object.isWindowType()) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    if (IsCommandKey(key))
        while (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) menu->close();
    else if (!s_isCommandDue && !IsClosedMenu(static_cast<const QWindow&>(object)))
        return false;
    AwaitCommand();
    s_held.push_back(std::make_unique<QKeyEvent>(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                                                 key.nativeModifiers(), key.text(), key.isAutoRepeat(), ushort(key.count())));
    s_held.back()->setTimestamp(key.timestamp());
    return true;
}

KeysAwaitCommand::KeysAwaitCommand() { ++s_loops; }
KeysAwaitCommand::~KeysAwaitCommand() {
    --s_loops;
    if (s_isCommandDue) PostFunction(HandOn);
}
