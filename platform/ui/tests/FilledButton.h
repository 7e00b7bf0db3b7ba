#pragma once
#include "platform/ui/include/Wnd.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QScreen>

// Whether it stands on the screen as the button that Enter presses.
inline bool IsFilled(const CWnd& button) {
    QWidget& widget = *button.Peer()->Widget();
    const QPoint spot = widget.mapTo(widget.window(), QPoint(widget.width() / 2, 3));
    const QImage shown = widget.screen()->grabWindow(widget.window()->winId(), spot.x(), spot.y(), 1, 1).toImage();
    return shown.pixelColor(0, 0) == QApplication::palette().color(QPalette::Highlight);
}
