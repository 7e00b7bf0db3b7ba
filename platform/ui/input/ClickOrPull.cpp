#include "platform/ui/input/ClickOrPull.h"

#include <QCoreApplication>
#include <QMouseEvent>
#include <QPointer>
#include <QWindow>

#include <optional>

namespace {

struct Press {
    QPoint place;
    ulong time;
};
std::optional<Press> s_press; // until its button is released, or has pulled

bool HasPulled(const QMouseEvent& event) {
    constexpr int kSlip = 3, kQuickSlip = 10; // pixels
    constexpr ulong kQuick = 150;             // ms; nobody pulls anything on purpose as briefly
    const QPoint way = event.globalPos() - s_press->place;
    const bool isQuick = event.timestamp() - s_press->time < kQuick;
    return qMax(qAbs(way.x()), qAbs(way.y())) > (isQuick ? kQuickSlip : kSlip);
}

void Tell(QWindow& window, const QMouseEvent& event, QEvent::Type type, const QPoint& place) {
    const QPoint local = window.mapFromGlobal(place);
    const bool isMove = type == QEvent::MouseMove;
    QMouseEvent told(type, local, local, place, isMove ? Qt::NoButton : event.button(),
                     isMove ? event.buttons() | event.button() : event.buttons(), event.modifiers(), event.source());
    told.setTimestamp(event.timestamp());
    QCoreApplication::sendEvent(&window, &told);
}

} // namespace

bool IsSlip(QObject& receiver, QEvent& event) {
    auto* window = qobject_cast<QWindow*>(&receiver);
    if (!window) return false;
    const auto& mouse = static_cast<const QMouseEvent&>(event);
    switch (event.type()) {
    case QEvent::MouseButtonPress:
        s_press.reset(); // with a second button it is no plain click any more
        if (mouse.buttons() == mouse.button()) s_press = {mouse.globalPos(), mouse.timestamp()};
        return false;
    case QEvent::MouseMove:
        if (!s_press) return false;
        if (mouse.buttons() && !HasPulled(mouse)) return true;
        s_press.reset();
        return false;
    case QEvent::MouseButtonRelease: {
        if (!s_press || mouse.globalPos() == s_press->place) return s_press.reset(), false;
        const QPoint place = s_press->place;
        const bool hasPulled = HasPulled(mouse);
        s_press.reset();
        const QPointer<QWindow> still = window;
        Tell(*window, mouse, hasPulled ? QEvent::MouseMove : QEvent::MouseButtonRelease, hasPulled ? mouse.globalPos() : place);
        return !hasPulled || !still;
    }
    default: return false;
    }
}
