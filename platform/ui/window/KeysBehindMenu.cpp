#include "platform/ui/window/KeysBehindMenu.h"

#include "platform/ui/window/Input.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QTimer>
#include <QWindow>

static bool IsClosedMenu(const QObject& object) {
    const auto& window = static_cast<const QWindow&>(object);
    return !window.isVisible() && qobject_cast<const QMenu*>(QWidget::find(window.winId()));
}

bool KeysBehindMenu::Holds(const QObject& window, const QEvent& event) {
    const bool isKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
    if (!isKey || !event.spontaneous() || !window.isWindowType() || (m_held.empty() && !IsClosedMenu(window))) return false;
    const auto& key = static_cast<const QKeyEvent&>(event);
    if (m_held.empty()) QTimer::singleShot(0, this, [this] { HandOn(); }); // behind the command, which is only posted yet
    m_held.push_back(std::make_unique<QKeyEvent>(key.type(), key.key(), key.modifiers(), key.nativeScanCode(), key.nativeVirtualKey(),
                                                 key.nativeModifiers(), key.text(), key.isAutoRepeat(), ushort(key.count())));
    m_held.back()->setTimestamp(key.timestamp());
    return true;
}

void KeysBehindMenu::HandOn() {
    for (const auto& key : std::exchange(m_held, {}))
        if (const QWidget* window = NextWithKeys()) QCoreApplication::sendEvent(window->windowHandle(), key.get());
}
