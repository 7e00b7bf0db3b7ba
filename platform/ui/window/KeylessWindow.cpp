#include "platform/ui/window/KeylessWindow.h"

#include "platform/ui/toolkit/PrivateCalls.h"

#include <QWidget>
#include <QWindow>

void LeaveKeys(QWidget& window) {
    window.winId(); // its handle, which else is made as it shows
    window.overrideWindowFlags(window.windowFlags() | Qt::WindowDoesNotAcceptFocus);
    window.windowHandle()->setFlag(Qt::WindowDoesNotAcceptFocus);
    toolkit::DeclineKeys(*window.windowHandle());
}

bool LeavesKeys(const QWidget& window) { return window.windowFlags() & Qt::WindowDoesNotAcceptFocus; }
