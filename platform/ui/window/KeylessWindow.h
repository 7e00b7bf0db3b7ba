// A window that opens by itself leaves the keys to the one in which somebody works. Its buttons take clicks.
#pragma once
#include "platform/ui/toolkit/Desktop.h"

#include <QAbstractNativeEventFilter>
#include <QElapsedTimer>
#include <QObject>

#include <functional>

class QWidget;

void LeaveKeys(QWidget& window);
void TakeKeys(QWidget& window); // from now on, as others do
bool LeavesKeys(const QWidget& window);

// Tells of a press on a window, also on its title or border. The desktop, whose they are, tells nobody, and gives no keys to one that
// leaves them.
class WindowPresses : public QObject, QAbstractNativeEventFilter {
public:
    WindowPresses(QWidget& window, desktop::WindowPart part, std::function<void()> pressed);
    ~WindowPresses() override;

private:
    bool nativeEventFilter(const QByteArray& type, void* event, long* result) override;

    QWidget& m_window;
    const desktop::WindowPart m_part;
    const std::function<void()> m_pressed;
    QElapsedTimer m_open;
};
