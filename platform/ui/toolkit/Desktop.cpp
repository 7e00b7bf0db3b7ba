#include "platform/ui/toolkit/Desktop.h"

#include "platform/ui/toolkit/PrivateCalls.h"

#include <QRect>
#include <QWindow>

#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include <X11/extensions/XI2.h>

#include <algorithm>
#include <memory>

using toolkit::Display;

namespace desktop {

template <typename Reply> static std::unique_ptr<Reply, decltype(&free)> Own(Reply* reply) { return {reply, &free}; }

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

static xcb_window_t Root() { return xcb_setup_roots_iterator(xcb_get_setup(Display())).data->root; }

static xcb_extension_t s_input{"XInputExtension", 0};

void HearPresses(bool hears) {
    const xcb_query_extension_reply_t* input = Display() ? xcb_get_extension_data(Display(), &s_input) : nullptr;
    if (!input || !input->present) return;
    struct {
        uint32_t head = 0; // the library's
        xcb_window_t window = Root();
        uint16_t masks = 1, unused = 0;
        uint16_t device = XIAllMasterDevices, maskLength = 1;
        uint32_t mask = 0;
    } select;
    if (hears) select.mask = XI_RawButtonPressMask | XI_RawButtonReleaseMask;
    constexpr uint8_t kSelectEvents = 46;
    const xcb_protocol_request_t request{.count = 1, .ext = &s_input, .opcode = kSelectEvents, .isvoid = 1};
    iovec parts[] = {{}, {}, {&select, sizeof select}}; // the library keeps two before the request's for itself
    xcb_send_request(Display(), 0, parts + 2, &request);
}

static bool IsOfLeftButton(const void* nativeEvent, uint16_t kind) {
    struct Press {
        uint8_t type, extension;
        uint16_t sequence;
        uint32_t length;
        uint16_t event, device;
        uint32_t time, button;
    };
    const auto& press = *static_cast<const Press*>(nativeEvent);
    return (press.type & 0x7F) == XCB_GE_GENERIC && press.extension == xcb_get_extension_data(Display(), &s_input)->major_opcode
           && press.event == kind && press.button == XCB_BUTTON_INDEX_1;
}

bool IsLeftPress(const void* nativeEvent) { return IsOfLeftButton(nativeEvent, XI_RawButtonPress); }
bool IsLeftRelease(const void* nativeEvent) { return IsOfLeftButton(nativeEvent, XI_RawButtonRelease); }

bool IsMouseOn(QWindow& window, WindowPart part) {
    const auto id = xcb_window_t(window.winId());
    const auto mouse = Own(xcb_query_pointer_reply(Display(), xcb_query_pointer(Display(), id), nullptr));
    const auto inside = Own(xcb_get_geometry_reply(Display(), xcb_get_geometry(Display(), id), nullptr));
    if (!mouse || !inside) return false;
    const bool isInside = mouse->win_x >= 0 && mouse->win_x < inside->width && mouse->win_y >= 0 && mouse->win_y < inside->height;
    if (isInside && part == WindowPart::Frame) return false;
    const auto top = Own(xcb_query_pointer_reply(Display(), xcb_query_pointer(Display(), mouse->root), nullptr));
    for (xcb_window_t around = id; top && around && around != mouse->root;) {
        if (around == top->child) return true;
        const auto tree = Own(xcb_query_tree_reply(Display(), xcb_query_tree(Display(), around), nullptr));
        around = tree ? tree->parent : 0;
    }
    return false;
}

static void AskDesktop(xcb_window_t window, xcb_atom_t request, std::initializer_list<uint32_t> details) {
    xcb_client_message_event_t message{.response_type = XCB_CLIENT_MESSAGE, .format = 32, .window = window};
    message.type = request;
    std::ranges::copy(details, message.data.data32);
    xcb_send_event(Display(), false, Root(), XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&message));
}

constexpr uint32_t kFromPager = 2; // many desktops doubt what a program asks for by itself

void StackBelow(QWindow& window, QWindow& other) {
    if (!Display()) return;
    static const xcb_atom_t s_restack = AtomOf("_NET_RESTACK_WINDOW");
    AskDesktop(xcb_window_t(window.winId()), s_restack, {kFromPager, uint32_t(other.winId()), XCB_STACK_MODE_BELOW});
}

// Else it offers the blocked window below, too, where the next keys would come back to the dialog.
void TellModal(QWindow& dialog) {
    if (!Display()) return;
    static const xcb_atom_t s_state = AtomOf("_NET_WM_STATE"), s_modal = AtomOf("_NET_WM_STATE_MODAL");
    constexpr uint32_t kAdd = 1;
    AskDesktop(xcb_window_t(dialog.winId()), s_state, {kAdd, s_modal, 0, kFromPager});
}

static xcb_atom_t DialogMark() {
    static const xcb_atom_t s_mark = AtomOf("_RAVOLT_DIALOG");
    return s_mark;
}

void MarkAsDialog(QWindow& dialog) {
    constexpr uint32_t kYes = 1;
    if (Display())
        xcb_change_property(Display(), XCB_PROP_MODE_REPLACE, xcb_window_t(dialog.winId()), DialogMark(), XCB_ATOM_CARDINAL, 32, 1, &kYes);
}

static uint32_t NumberOf(xcb_window_t window, xcb_atom_t property) {
    const auto request = xcb_get_property(Display(), false, window, property, XCB_ATOM_ANY, 0, 1);
    const auto held = Own(xcb_get_property_reply(Display(), request, nullptr));
    return held && held->format == 32 && held->value_len ? *static_cast<uint32_t*>(xcb_get_property_value(held.get())) : 0;
}

static QRect PlaceWithFrame(xcb_window_t window) {
    for (;;) {
        const auto tree = Own(xcb_query_tree_reply(Display(), xcb_query_tree(Display(), window), nullptr));
        if (!tree) return {}; // it has just closed
        if (tree->parent == tree->root) break;
        window = tree->parent;
    }
    const auto place = Own(xcb_get_geometry_reply(Display(), xcb_get_geometry(Display(), window), nullptr));
    return place ? QRect(place->x, place->y, place->width, place->height) : QRect();
}

static xcb_window_t ActiveWindow() {
    static const xcb_atom_t s_active = AtomOf("_NET_ACTIVE_WINDOW");
    return NumberOf(Root(), s_active);
}

bool IsActive(const QWindow& window) { return Display() && ActiveWindow() == window.winId(); }

bool IsOverActiveDialog(const QWindow& window) {
    if (!Display()) return false;
    const xcb_window_t active = ActiveWindow();
    return active && NumberOf(active, DialogMark()) && PlaceWithFrame(active).intersects(toolkit::PixelsOnDisplay(window));
}

// The toolkit itself would go past the desktop here, whose own change then often comes last.
void TakeKeysBack(QWindow& window) {
    if (!Display()) return;
    static const xcb_atom_t s_activate = AtomOf("_NET_ACTIVE_WINDOW");
    AskDesktop(xcb_window_t(window.winId()), s_activate, {kFromPager});
}

} // namespace desktop
