#include "platform/ui/window/KeylessWindow.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/include/Activity.h"
#include "platform/ui/include/Wnd.h"
#include "platform/ui/input/Focus.h"

#include <QApplication>
#include <QTimer>
#include <QWidget>
#include <QWindow>

static void SetLeavesKeys(QWidget& window, bool leaves) {
    window.overrideWindowFlags(window.windowFlags().setFlag(Qt::WindowDoesNotAcceptFocus, leaves));
    window.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus, leaves);
}

static uint64_t s_noticed = 0;

void LeaveKeys(QWidget& window) {
    if (!window.isVisible()) s_noticed = TickCount64();
    window.winId(); // its handle, which else is made as it shows
    SetLeavesKeys(window, true);
    desktop::DeclineKeys(*window.windowHandle());
}

void TakeKeys(QWidget& window) {
    SetLeavesKeys(window, false);
    desktop::TakeKeys(*window.windowHandle());
}

uint64_t NoticeTime() { return s_noticed; }

bool LeavesKeys(const QWidget& window) { return window.windowFlags() & Qt::WindowDoesNotAcceptFocus; }

static int s_listening = 0;

WindowPresses::WindowPresses(QWidget& window, desktop::WindowPart part, std::function<void()> pressed, Released released)
    : m_window(window), m_part(part), m_pressed(std::move(pressed)), m_released(std::move(released)) {
    m_open.start();
    if (!s_listening++) desktop::HearPresses(true);
    qApp->installNativeEventFilter(this);
}

WindowPresses::~WindowPresses() {
    if (!--s_listening) desktop::HearPresses(false);
}

bool WindowPresses::nativeEventFilter(const QByteArray& type, void* event, long*) {
    constexpr int kSeenAfter = 500; // ms; until then the click was meant for what the window has just hidden
    constexpr CSize kShake{4, 4};
    if (type != "xcb_generic_event_t") return false;
    if (desktop::IsLeftRelease(event)) {
        const std::optional<CPoint> pressedAt = std::exchange(m_pressedAt, std::nullopt);
        const bool isPulled = pressedAt && !GetCursorPos().IsNear(*pressedAt, kShake);
        if (pressedAt && m_released) QTimer::singleShot(0, this, [=, this] { m_released(isPulled ? m_keysBefore.data() : nullptr); });
    }
    if (!desktop::IsLeftPress(event) || m_open.elapsed() < kSeenAfter) return false;
    const bool closesMenu = QApplication::activePopupWidget();
    if (closesMenu || !m_window.isVisible() || !desktop::IsMouseOn(*m_window.windowHandle(), m_part)) return false;
    m_pressedAt = GetCursorPos();
    m_keysBefore = WindowWithKeys();
    QTimer::singleShot(0, this, m_pressed);
    return false;
}
