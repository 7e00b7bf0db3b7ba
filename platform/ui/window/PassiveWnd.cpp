#include "platform/ui/include/PassiveWnd.h"

#include "platform/ui/toolkit/PrivateCalls.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QBasicTimer>
#include <QEvent>
#include <QWindow>

namespace {

// A notice lies above all windows but the dialog that has the keys, in whichever program of the suite: hidden, that would still take an
// Enter.
class WayForDialogs : public QObject {
public:
    explicit WayForDialogs(QWidget& notice) : QObject(&notice), m_notice(notice) { notice.installEventFilter(this); }

    bool eventFilter(QObject*, QEvent* event) override {
        constexpr int kLookMs = 100;
        if (event->type() == QEvent::Show) m_timer.start(kLookMs, this);
        if (event->type() == QEvent::Hide) {
            m_timer.stop();
            m_dialog = 0; // it comes back above all
        }
        return false;
    }

private:
    void timerEvent(QTimerEvent*) override {
        const uint32_t dialog = toolkit::ActiveDialog();
        if (std::exchange(m_dialog, dialog) == dialog) return;
        toolkit::SetAboveAll(*m_notice.windowHandle(), !dialog);
        if (!dialog) return;
        m_notice.raise(); // some desktops have put it below the program's main window
        toolkit::StackAbove(dialog, *m_notice.windowHandle());
    }

    QWidget& m_notice;
    QBasicTimer m_timer;
    uint32_t m_dialog = 0; // the one above it
};

class PassivePeer : public SurfacePeer {
public:
    using SurfacePeer::SurfacePeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* around) override {
        QWidget* widget = SurfacePeer::MakeWidget(create, around);
        widget->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        // A notice is seen while the user works in another program. Some desktops hide tool windows then.
        if (create.dwExStyle & WS_EX_TOPMOST) {
            widget->setAttribute(Qt::WA_X11NetWmWindowTypeDialog);
            LeaveKeys(*widget); // else the desktop offers them here as another program's message closes, and nobody has them
            new WayForDialogs(*widget);
        }
        return widget;
    }
};

} // namespace

std::unique_ptr<WindowPeer> CPassiveWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<PassivePeer>(*this); }
