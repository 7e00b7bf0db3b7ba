#include "platform/ui/window/KeylessWindow.h"

#include "platform/ui/toolkit/PrivateCalls.h"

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
