#include "platform/ui/window/KeylessWindow.h"

#include <QApplication>
#include <QTimer>
#include <QWidget>
#include <QWindow>

static void SetLeavesKeys(QWidget& window, bool leaves) {
    window.overrideWindowFlags(window.windowFlags().setFlag(Qt::WindowDoesNotAcceptFocus, leaves));
    window.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, leaves);
}

void LeaveKeys(QWidget& window) {
    window.winId(); // its handle, which else is made as it shows
    SetLeavesKeys(window, true);
    toolkit::DeclineKeys(*window.windowHandle());
}

void TakeKeys(QWidget& window) {
    SetLeavesKeys(window, false);
    toolkit::TakeKeys(*window.windowHandle());
}

bool LeavesKeys(const QWidget& window) { return window.windowFlags() & Qt::WindowDoesNotAcceptFocus; }

WindowPresses::WindowPresses(QWidget& window, toolkit::WindowPart part, std::function<void()> pressed)
    : m_window(window), m_part(part), m_pressed(std::move(pressed)) {
    m_open.start();
    toolkit::HearPresses();
    qApp->installNativeEventFilter(this);
}

bool WindowPresses::nativeEventFilter(const QByteArray& type, void* event, long*) {
    constexpr int kSeenAfter = 500; // ms; until then the click was meant for what the window has just hidden
    if (type != "xcb_generic_event_t" || !toolkit::IsLeftPress(event) || m_open.elapsed() < kSeenAfter) return false;
    const bool closesMenu = QApplication::activePopupWidget();
    if (!closesMenu && m_window.isVisible() && toolkit::IsMouseOn(*m_window.windowHandle(), m_part)) QTimer::singleShot(0, this, m_pressed);
    return false;
}
