#include "platform/ui/include/PassiveWnd.h"

#include "platform/ui/window/SurfacePeer.h"

namespace {

class PassivePeer : public SurfacePeer {
public:
    using SurfacePeer::SurfacePeer;
    QWidget* MakeWidget(const CREATESTRUCT& create, QWidget* around) override {
        QWidget* widget = SurfacePeer::MakeWidget(create, around);
        widget->setWindowFlag(Qt::WindowDoesNotAcceptFocus);
        return widget;
    }
};

} // namespace

std::unique_ptr<WindowPeer> CPassiveWnd::MakePeer(const CREATESTRUCT&) { return std::make_unique<PassivePeer>(*this); }
