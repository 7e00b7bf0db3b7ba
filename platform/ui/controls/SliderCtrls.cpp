// Sliders and progress bars.
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/style/Colors.h"

#include <QProgressBar>
#include <QSlider>

#include <algorithm>

namespace {

class SliderPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        auto* slider = new QSlider(style & TBS_VERT ? Qt::Vertical : Qt::Horizontal, around);
        slider->setRange(0, 100);
        slider->setPageStep(10);
        if ((style & TBS_AUTOTICKS) && !(style & TBS_NOTICKS))
            slider->setTickPosition(style & TBS_BOTH ? QSlider::TicksBothSides : QSlider::TicksBelow);
        QObject::connect(slider, &QSlider::valueChanged,
                         [this](int value) { Tell(Slider()->isSliderDown() ? SB_THUMBTRACK : SB_THUMBPOSITION, value); });
        QObject::connect(slider, &QSlider::sliderReleased, [this] { Tell(SB_ENDSCROLL, 0); });
        return slider;
    }
    QSlider* Slider() const { return static_cast<QSlider*>(Widget()); }
    void Tell(int code, int position) {
        if (!m_quiet && parent && !AreNoticesHeld(parent))
            ::SendMessage(parent->Handle(), style & TBS_VERT ? WM_VSCROLL : WM_HSCROLL, MAKELONG(UINT(code), UINT(position)),
                          LPARAM(m_handle));
    }
    void Change(const std::function<void(QSlider&)>& change) {
        m_quiet = true;
        change(*Slider());
        m_quiet = false;
    }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        return message == WM_GETDLGCODE ? LRESULT(DLGC_WANTARROWS) : ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_STATIC; }

private:
    bool m_quiet = false;
};

class ProgressPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        auto* bar = new QProgressBar(around);
        bar->setRange(0, 100);
        bar->setTextVisible(false);
        bar->setMinimumHeight(6);
        return bar;
    }
    QProgressBar* Bar() const { return static_cast<QProgressBar*>(Widget()); }
    UINT ColorKind() const override { return CTLCOLOR_STATIC; }
    int position = 0, step = 10;
};

} // namespace

std::unique_ptr<WindowPeer> CSliderCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<SliderPeer>(*this); }
bool CSliderCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("msctls_trackbar32", "", style | WS_CHILD, rect, parent, id);
}

static void Change(CSliderCtrl& slider, const std::function<void(QSlider&)>& change) {
    if (auto* peer = PeerOf<SliderPeer>(slider)) peer->Change(change);
}

void CSliderCtrl::SetRange(int low, int high, BOOL) {
    Change(*this, [&](QSlider& s) { s.setRange(low, high); });
}
void CSliderCtrl::SetPos(int position) {
    Change(*this, [&](QSlider& s) { s.setValue(position); });
}
int CSliderCtrl::GetPos() const {
    auto* peer = PeerOf<SliderPeer>(*this);
    return peer ? peer->Slider()->value() : 0;
}

std::unique_ptr<WindowPeer> CProgressCtrl::MakePeer(const CREATESTRUCT&) { return std::make_unique<ProgressPeer>(*this); }
bool CProgressCtrl::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("msctls_progress32", "", style | WS_CHILD, rect, parent, id);
}

void CProgressCtrl::SetRange(int low, int high) {
    if (auto* peer = PeerOf<ProgressPeer>(*this)) peer->Bar()->setRange(low, std::max(low, high));
}
int CProgressCtrl::SetPos(int position) {
    auto* peer = PeerOf<ProgressPeer>(*this);
    if (!peer) return 0;
    const int old = std::exchange(peer->position, std::clamp(position, peer->Bar()->minimum(), peer->Bar()->maximum()));
    peer->Bar()->setValue(peer->position);
    return old;
}
