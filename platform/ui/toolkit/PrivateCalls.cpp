#include "platform/ui/toolkit/PrivateCalls.h"

#include <private/qcoreapplication_p.h>
#include <private/qhighdpiscaling_p.h>
#include <private/qkeymapper_p.h>
#include <private/qmenu_p.h>
#include <qpa/qplatformnativeinterface.h>
#include <qpa/qwindowsysteminterface.h>
#include <xcb/xcb.h>

#include <algorithm>
#include <memory>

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

template <typename Reply> static std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) { return {reply, &free}; }

static xcb_connection_t* Display() {
    return static_cast<xcb_connection_t*>(QGuiApplication::platformNativeInterface()->nativeResourceForIntegration("connection"));
}

void DeclineKeys(QWindow& window) {
    xcb_connection_t* display = Display();
    if (!display) return;
    const auto atomOf = [=](std::string_view name) {
        const auto reply =
            Own(xcb_intern_atom_reply(display, xcb_intern_atom(display, false, uint16_t(name.size()), name.data()), nullptr));
        return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
    };
    const auto id = xcb_window_t(window.winId());
    const xcb_atom_t protocols = atomOf("WM_PROTOCOLS"), offer = atomOf("WM_TAKE_FOCUS");
    const auto held = Own(xcb_get_property_reply(display, xcb_get_property(display, false, id, protocols, XCB_ATOM_ATOM, 0, 32), nullptr));
    if (!held) return;
    auto* begin = static_cast<xcb_atom_t*>(xcb_get_property_value(held.get()));
    auto* end = std::remove(begin, begin + held->value_len, offer);
    xcb_change_property(display, XCB_PROP_MODE_REPLACE, id, protocols, XCB_ATOM_ATOM, 32, uint32_t(end - begin), begin);
}

void TakeKeys(QWindow& window) {
    if (Display()) xcb_set_input_focus(Display(), XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()), XCB_CURRENT_TIME);
}

char LatinLetter(const QKeyEvent& event) {
    for (const int sequence : QKeyMapper::possibleKeys(const_cast<QKeyEvent*>(&event)))
        if (const int key = sequence & ~int(Qt::KeyboardModifierMask); key >= Qt::Key_A && key <= Qt::Key_Z) return char(key);
    return 0;
}

} // namespace toolkit
