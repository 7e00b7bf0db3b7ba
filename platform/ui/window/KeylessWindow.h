// A window that opens by itself leaves the keys to the one in which somebody works. Its buttons take clicks.
#pragma once
#include "platform/core/include/Geometry.h"
#include "platform/ui/toolkit/Desktop.h"

#include <QAbstractNativeEventFilter>
#include <QElapsedTimer>
#include <QObject>
#include <QPointer>

#include <functional>
#include <optional>

class QWidget;

void LeaveKeys(QWidget& window);
void TakeKeys(QWidget& window); // from now on, as others do
bool LeavesKeys(const QWidget& window);

// Tells of a press on a window, also on its title or border. The desktop, whose they are, tells nobody, and gives no keys to one that
// leaves them. `released` is given the window that had the keys before, if he has pulled this one aside: he goes on with what it hid.
class WindowPresses : public QObject, QAbstractNativeEventFilter {
public:
    using Released = std::function<void(QWidget* pulledFrom)>;
    WindowPresses(QWidget& window, desktop::WindowPart part, std::function<void()> pressed, Released released = {});
    ~WindowPresses() override;

private:
    bool nativeEventFilter(const QByteArray& type, void* event, long* result) override;

    QWidget& m_window;
    const desktop::WindowPart m_part;
    const std::function<void()> m_pressed;
    const Released m_released;
    std::optional<CPoint> m_pressedAt; // while the button is held
    QPointer<QWidget> m_keysBefore;
    QElapsedTimer m_open;
};
