#include "platform/ui/input/MenuPresses.h"

#include "platform/ui/include/Activity.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/toolkit/PrivateCalls.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QWindow>

static QPointer<QWindow> s_pressedAgain;             // until the press has come there
static std::vector<QPointer<QWidget>> s_closedMenus; // until no button is held

static void PostMouse(QWindow& window, const QMouseEvent& event, QEvent::Type type) {
    const QPoint place = window.mapFromGlobal(event.globalPos());
    auto* posted =
        new QMouseEvent(type, place, place, event.screenPos(), event.button(), event.buttons(), event.modifiers(), event.source());
    posted->setTimestamp(event.timestamp());
    QCoreApplication::postEvent(&window, posted);
}

// A quick click's release may be here before the press that was posted anew, and must stay behind it.
bool OvertakesPress(const QObject& object, const QEvent& event) {
    if (!s_pressedAgain || !object.isWindowType()) return false;
    if (event.type() == QEvent::MouseButtonPress && &object == s_pressedAgain) s_pressedAgain.clear();
    if (event.type() != QEvent::MouseButtonRelease) return false;
    PostMouse(*s_pressedAgain, static_cast<const QMouseEvent&>(event), event.type());
    return true;
}

// It would go before the button's release.
bool IsMenuOfText(const QMenu& menu) { return menu.testAttribute(Qt::WA_DeleteOnClose); }

// On X11 the toolkit lets a click beside a menu only close it. Elsewhere it also does what a click there does, and traders rely on that.
bool TakesPressBesideMenu(QObject& object, QMouseEvent& event) {
    auto* menu = qobject_cast<QMenu*>(&object);
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (!menu || !isPress || menu->rect().contains(event.pos())) return false;
    if (event.button() != Qt::LeftButton && event.button() != Qt::RightButton) return false;
    const bool hasClosed = !menu->isVisible(); // since the desktop sent the press there
    while (auto* above = qobject_cast<QMenu*>(menu->parentWidget())) menu = above;
    const QPointer<QMenu> first = menu;
    const bool isOfText = IsMenuOfText(*menu);
    const QWidget* const owner = menu->parentWidget();
    const QWidget* const window = owner ? owner->window() : nullptr;
    if (hasClosed) {
        PressAgain(event, nullptr, window);
        return true;
    }
    menu->setAttribute(Qt::WA_DeleteOnClose, false);
    toolkit::DeliverPastApplicationFilters(object, event);
    const bool isOpen = IsMenuOpen(); // the press was in a menu above
    if (first && isOfText) isOpen ? first->setAttribute(Qt::WA_DeleteOnClose) : DropClosedMenu(*first);
    if (!isOpen) PressAgain(event, isOfText ? nullptr : owner, window);
    return true;
}

// The release may still be on its way to the menu's window, and would be lost with that.
void DropClosedMenu(QWidget& menu) {
    if (QGuiApplication::mouseButtons())
        s_closedMenus.emplace_back(&menu);
    else
        menu.deleteLater();
}

void DeleteClosedMenus() {
    for (const auto& menu : std::exchange(s_closedMenus, {}))
        if (menu) menu->deleteLater();
}

// Whatever has opened the menu is only to close it.
void PressAgain(const QMouseEvent& event, const QWidget* opener, const QWidget* menusWindow) {
    const QWidget* below = QApplication::widgetAt(event.globalPos());
    const WindowPeer* peer = WindowPeer::Of(below);
    if (!peer || peer->IsBlocked() || below == opener) return;
    // The desktop hasn't seen the press. Nor does the toolkit learn which window gets the keys while a menu is open.
    if (!below->isActiveWindow() || (menusWindow && menusWindow != below->window())) {
        peer->Wnd().SetActiveWindow();
        AwaitKeys(*below->window()); // also if the toolkit takes it for the active one
    }
    s_pressedAgain = below->window()->windowHandle();
    PostMouse(*s_pressedAgain, event, QEvent::MouseButtonPress);
}
