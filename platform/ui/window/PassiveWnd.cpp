#include "platform/ui/include/PassiveWnd.h"

#include "platform/ui/toolkit/Desktop.h"
#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/SurfacePeer.h"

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
            if (LeavesKeys(*m_widget) && !IsBlocked()) TakeKeys(*m_widget);
        });
    }

    // Else the desktop offers them here as another program's message closes, and nobody has them. While he pulls the notice by its title,
    // the toolkit doesn't take it for active.
    void LeaveKeysBehind() {
        if (!LeavesKeys(*m_widget) && !m_widget->isActiveWindow() && !desktop::IsActive(*m_widget->windowHandle())) LeaveKeys(*m_widget);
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
    std::unique_ptr<WindowPresses> m_presses;
};

} // namespace

bool CPassiveWnd::HasKeys() const { return GetActiveWindow() == this && !LeavesKeys(*Peer()->Widget()); }

std::unique_ptr<WindowPeer> CPassiveWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<PassivePeer>(*this); }
