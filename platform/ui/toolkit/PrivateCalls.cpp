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

static xcb_atom_t AtomOf(std::string_view name) {
    const auto reply =
        Own(xcb_intern_atom_reply(Display(), xcb_intern_atom(Display(), false, uint16_t(name.size()), name.data()), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

void DeclineKeys(QWindow& window) {
    xcb_connection_t* display = Display();
    if (!display) return;
    const auto id = xcb_window_t(window.winId());
    const xcb_atom_t protocols = AtomOf("WM_PROTOCOLS"), offer = AtomOf("WM_TAKE_FOCUS");
    const auto held = Own(xcb_get_property_reply(display, xcb_get_property(display, false, id, protocols, XCB_ATOM_ATOM, 0, 32), nullptr));
    if (!held) return;
    auto* begin = static_cast<xcb_atom_t*>(xcb_get_property_value(held.get()));
    auto* end = std::remove(begin, begin + held->value_len, offer);
    xcb_change_property(display, XCB_PROP_MODE_REPLACE, id, protocols, XCB_ATOM_ATOM, 32, uint32_t(end - begin), begin);
}

void TakeKeys(QWindow& window) {
    if (Display()) xcb_set_input_focus(Display(), XCB_INPUT_FOCUS_PARENT, xcb_window_t(window.winId()), XCB_CURRENT_TIME);
}

// As a pager does, since many desktops doubt what a program asks for by itself.
static void AskDesktop(QWindow& window, xcb_atom_t request, uint32_t other = 0, uint32_t detail = 0) {
    constexpr uint32_t kFromPager = 2;
    xcb_client_message_event_t message{.response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = xcb_window_t(window.winId())};
    message.type = request;
    const uint32_t details[] = {kFromPager, other, detail};
    std::copy(std::begin(details), std::end(details), message.data.data32);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(Display())).data->root;
    xcb_send_event(Display(), false, root, XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
}

void StackBelow(QWindow& window, QWindow& other) {
    if (!Display()) return;
    static const xcb_atom_t s_restack = AtomOf("_NET_RESTACK_WINDOW");
    AskDesktop(window, s_restack, uint32_t(other.winId()), XCB_STACK_MODE_BELOW);
}

// The toolkit itself would go past the desktop here, whose own change then often comes last.
void TakeKeysBack(QWindow& window) {
    if (!Display()) return;
    static const xcb_atom_t s_activate = AtomOf("_NET_ACTIVE_WINDOW");
    AskDesktop(window, s_activate);
}

char LatinLetter(const QKeyEvent& event) {
    for (const int sequence : QKeyMapper::possibleKeys(const_cast<QKeyEvent*>(&event)))
        if (const int key = sequence & ~int(Qt::KeyboardModifierMask); key >= Qt::Key_A && key <= Qt::Key_Z) return char(key);
    return 0;
}

} // namespace toolkit
