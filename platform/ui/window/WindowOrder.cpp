#include "platform/ui/window/WindowOrder.h"

#include "platform/ui/include/ClickBehind.h"
#include "platform/ui/input/Focus.h"
#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/window/WindowPeer.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPointer>

#include <algorithm>
#include <vector>

static std::vector<QPointer<QWidget>> s_toTheFront; // desktop windows as they came there, the last one last
static std::vector<QPointer<QWidget>> s_unasked;    // that have come up by themselves

bool IsKde() {
    static const bool s_is = qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains(QLatin1String("KDE"));
    return s_is;
}

static void NoteInFront(QWidget& window) {
    std::erase_if(s_toTheFront, [&](const QWidget* other) { return !other || other == &window; });
    s_toTheFront.emplace_back(&window);
}

// KDE puts a window's older dialogs over its newer ones whenever that is clicked.
static void KeepOrder() {
    QWidget* above = nullptr;
    for (auto window = s_toTheFront.rbegin(); window != s_toTheFront.rend(); ++window) {
        if (!*window || !(*window)->isVisible() || (*window)->windowType() != Qt::Dialog) continue;
        if (above)
            desktop::StackBelow(*(*window)->windowHandle(), *above->windowHandle());
        else
            (*window)->raise();
        above = *window;
    }
}

void ActivateOnKde(QWidget& window) {
    window.activateWindow();
    KeepOrder();
}

// Such as the alert list or the help. A question, which blocks its owner, is to be answered first.
static bool IsBesideWork(const QWidget& window) {
    const WindowPeer* owner = window.windowType() == Qt::Dialog ? WindowPeer::Of(window.parentWidget()) : nullptr;
    return owner && !owner->IsBlocked();
}

void ComeUnasked(QWidget& window) {
    std::erase(s_unasked, nullptr);
    s_unasked.emplace_back(&window);
    QWidget* active = QApplication::activeWindow();
    if (!active || active->windowType() != Qt::Dialog) return;
    const bool wouldHideIt = active->isMaximized() || active->frameGeometry().contains(window.geometry());
    (wouldHideIt && IsBesideWork(*active) ? window : *active).raise();
}

// There is no place beside a maximized one, which may stay open all day, and with each click the desktop puts it over them.
static void KeepUnaskedInSight(const QWidget& widget, QEvent::Type event) {
    constexpr QEvent::Type kRaising[] = {QEvent::WindowActivate, QEvent::WindowStateChange, QEvent::MouseButtonPress,
                                         QEvent::MouseButtonRelease};
    if (s_unasked.empty() || !std::ranges::count(kRaising, event)) return;
    const QWidget* window = widget.window();
    if (!window->isMaximized() || !IsBesideWork(*window)) return;
    std::vector<QWidget*> above;
    for (QWidget* unasked : s_unasked)
        if (unasked && unasked != window) above.push_back(unasked);
    for (auto newer = std::ranges::find(s_toTheFront, window, &QPointer<QWidget>::data); newer != s_toTheFront.end(); ++newer)
        if (*newer && *newer != window && !std::ranges::count(above, newer->data())) above.push_back(*newer); // he has opened it from there
    for (QWidget* front : above) {
        if (!front->isVisible() || front->windowType() != Qt::Dialog) continue;
        NoteInFront(*front);
        front->raise();
    }
}

void NoteOrder(QWidget& widget, QEvent::Type event) {
    const bool isActivated = event == QEvent::WindowActivate && widget.isWindow();
    if (isActivated || (event == QEvent::Show && widget.isWindow())) NoteInFront(widget);
    if (IsKde() && (isActivated || event == QEvent::MouseButtonPress)) {
        NoteInFront(*widget.window());
        KeepOrder();
    }
    KeepUnaskedInSight(widget, event);
}

void ClickBehind(const CWnd& front, CPoint screen) {
    const QPoint there{screen.x, screen.y};
    const auto height = [](const QWidget* window) { // one with an owner lies above it, and what came to the front last above the others
        return std::pair(window->parentWidget() != nullptr, std::ranges::find(s_toTheFront, window) - s_toTheFront.begin());
    };
    QWidget* window = nullptr;
    for (QWidget* top : QApplication::topLevelWidgets()) {
        const bool isHere =
            top->isVisible() && WindowPeer::Of(top) && top != front.Peer()->Widget() && top->frameGeometry().contains(there);
        if (isHere && (!window || height(top) > height(window))) window = top;
    }
    if (!window || !window->geometry().contains(there)) return; // its title bar is the desktop's
    QWidget* child = window->childAt(window->mapFromGlobal(there));
    const QPointer<QWidget> hit = child ? child : window;
    if (WindowPeer* field = WindowPeer::Of(hit); field && WindowWithKeys() != window)
        field->Wnd().SetFocus(); // as the desktop would, before the click may open a dialog
    for (const auto& [type, held] : {std::pair(QEvent::MouseButtonPress, Qt::LeftButton), {QEvent::MouseButtonRelease, Qt::NoButton}}) {
        if (!hit) return; // the press has closed it
        // Whoever holds the mouse since the press gets the hand's own moves and release.
        if (type == QEvent::MouseButtonRelease && CWnd::GetCapture()) return;
        QMouseEvent event(type, hit->mapFromGlobal(there), there, there, Qt::LeftButton, held, QGuiApplication::keyboardModifiers(),
                          Qt::MouseEventSynthesizedByApplication);
        QCoreApplication::sendEvent(hit, &event);
    }
}
