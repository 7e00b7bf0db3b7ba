#include "platform/ui/include/PassiveWnd.h"

#include "platform/core/include/Clock.h"
#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/SurfacePeer.h"

#include <QGuiApplication>
#include <QTimer>
#include <QWindow>

namespace {

class PassivePeer : public SurfacePeer {
public:
    using SurfacePeer::SurfacePeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* around) override {
        QWidget* widget = SurfacePeer::MakeWidget(create, around);
        widget->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        // A notice is seen while the user works in another program. Some desktops hide tool windows then.
        if (create.dwExStyle & WS_EX_TOPMOST) {
            widget->setAttribute(Qt::WA_X11NetWmWindowTypeDialog);
            m_look.callOnTimeout([this] { MakeWay(); });
            QObject::connect(qGuiApp, &QGuiApplication::focusWindowChanged, &m_look, [this](const QWindow* window) {
                if (window) m_held = window == m_widget->windowHandle() ? TickCount64() : 0;
            });
        }
        return widget;
    }

    void Show(int how) override {
        constexpr int kLookMs = 100;
        if (!m_widget || !(exStyle & WS_EX_TOPMOST)) return SurfacePeer::Show(how);
        LeaveKeys(*m_widget);
        SurfacePeer::Show(how);
        if (visible) {
            m_look.start(kLookMs);
            HearPresses();
        }
        MakeWay();
    }

private:
    // Who has clicked a notice means it by his next keys. In the window behind, Delete would take a row.
    void HearPresses() {
        m_presses = std::make_unique<WindowPresses>(*m_widget, desktop::WindowPart::Whole, [this] {
            if (!LeavesKeys(*m_widget) || IsBlocked()) return;
            m_held = TickCount64();
            TakeKeys(*m_widget);
        });
    }

    // Else the desktop offers them here as another program's message closes, and nobody has them. While he pulls the notice by its title,
    // the toolkit doesn't take it for active.
    void LeaveKeysBehind() {
        constexpr uint64_t kBusy = 1000; // ms in which nobody may have them, as the desktop handles a press or hands them over
        if (LeavesKeys(*m_widget)) return;
        if (m_widget->isActiveWindow() || desktop::IsActive(*m_widget->windowHandle()))
            m_held = TickCount64();
        else if (TickCount64() > m_held + kBusy)
            LeaveKeys(*m_widget);
    }

    // A notice lies above all windows, so it goes while it would hide the dialog that has the keys, in whichever program of the suite:
    // that would still take an Enter. To be put below the dialog isn't enough: many desktops move a program's windows together.
    void MakeWay() {
        if (!visible || !m_widget) return m_look.stop();
        LeaveKeysBehind();
        const bool isSeen = !desktop::IsOverActiveDialog(*m_widget->windowHandle());
        if (isSeen == m_widget->isVisible()) return;
        m_widget->setAttribute(Qt::WA_ShowWithoutActivating);
        m_widget->setVisible(isSeen);
        if (isSeen) HearPresses();
    }

    QTimer m_look;
    uint64_t m_held = 0; // when it had the keys last, or asked for them; 0: its user has turned to another window
    std::unique_ptr<WindowPresses> m_presses;
};

} // namespace

bool CPassiveWnd::HasKeys() const { return GetActiveWindow() == this && !LeavesKeys(*Peer()->Widget()); }

std::unique_ptr<WindowPeer> CPassiveWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<PassivePeer>(*this); }
