#include "platform/ui/toolkit/PrivateCalls.h"

#include <private/qcoreapplication_p.h>
#include <private/qhighdpiscaling_p.h>
#include <private/qkeymapper_p.h>
#include <private/qmenu_p.h>
#include <qpa/qplatformnativeinterface.h>
#include <qpa/qwindowsysteminterface.h>

namespace toolkit {

// The toolkit exports no type information of this class, which checked builds would ask for.
__attribute__((no_sanitize("vptr"))) void PlaceMenuItems(const QMenu& menu, const QVector<QRect>& places) {
    QMenuPrivate* d = QMenuPrivate::get(const_cast<QMenu*>(&menu));
    d->actionRects = places;
    d->ncols = 1; // else the toolkit moves it to the top of the screen
}

void DeliverPastApplicationFilters(QObject& receiver, QEvent& event) {
    if (!QCoreApplicationPrivate::sendThroughObjectEventFilters(&receiver, &event)) receiver.event(&event);
}

void ScaleWindows(double factor) {
    if (!QHighDpiScaling::isActive()) QHighDpiScaling::setGlobalFactor(factor);
}

void SetScreen(const QRect& place) {
    QWindowSystemInterface::handleScreenGeometryChange(QGuiApplication::primaryScreen(), place, place);
    QWindowSystemInterface::flushWindowSystemEvents();
}

void SetWindowPlace(QWindow& window, const QRect& place) { QWindowSystemInterface::handleGeometryChange(&window, place); }

xcb_connection_t* Display() {
    if (!qGuiApp) return nullptr;
    return static_cast<xcb_connection_t*>(QGuiApplication::platformNativeInterface()->nativeResourceForIntegration("connection"));
}

QRect PixelsOnDisplay(const QWindow& window) { return QHighDpi::toNativePixels(window.frameGeometry(), &window); }

char LatinLetter(const QKeyEvent& event) {
    for (const int sequence : QKeyMapper::possibleKeys(const_cast<QKeyEvent*>(&event)))
        if (const int key = sequence & ~int(Qt::KeyboardModifierMask); key >= Qt::Key_A && key <= Qt::Key_Z) return char(key);
    return 0;
}

} // namespace toolkit
