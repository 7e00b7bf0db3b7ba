#include "platform/ui/include/PassiveWnd.h"

#include "platform/ui/window/KeylessWindow.h"
#include "platform/ui/window/SurfacePeer.h"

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
            LeaveKeys(*widget); // else the desktop offers them here as another program's message closes, and nobody has them
        }
        return widget;
    }
};

} // namespace

std::unique_ptr<WindowPeer> CPassiveWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<PassivePeer>(*this); }
