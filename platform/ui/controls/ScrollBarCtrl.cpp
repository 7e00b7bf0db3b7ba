// A scroll bar as a control of its own.
#include "platform/ui/controls/PeerOf.h"
#include "platform/ui/include/SmallCtrls.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/ScrollBars.h"

namespace {

class ScrollBarPeer : public ControlPeer {
public:
    using ControlPeer::ControlPeer;
    QWidget* MakeWidget(const CREATESTRUCT&, QWidget* around) override {
        const bool upright = style & SBS_VERT;
        return new ScrollBarWidget(upright ? Qt::Vertical : Qt::Horizontal, around, [this, upright](int code, int position) {
            if (parent)
                ::SendMessage(parent->Handle(), upright ? WM_VSCROLL : WM_HSCROLL, MAKELONG(UINT(code), UINT(position)), LPARAM(m_handle));
        });
    }
    void Created() override {
        ControlPeer::Created();
        Bar()->Show(m_info);
    }
    ScrollBarWidget* Bar() const { return static_cast<ScrollBarWidget*>(Widget()); }
    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        if (message == SBM_SETSCROLLINFO) {
            MergeScrollInfo(m_info, *reinterpret_cast<const SCROLLINFO*>(lParam));
            if (Bar()) Bar()->Show(m_info);
            return m_info.nPos;
        }
        if (message == SBM_GETSCROLLINFO) {
            auto& info = *reinterpret_cast<SCROLLINFO*>(lParam);
            const UINT mask = info.fMask;
            info = m_info;
            info.fMask = mask;
            info.nTrackPos = Bar() && Bar()->isSliderDown() ? Bar()->sliderPosition() : m_info.nPos;
            return TRUE;
        }
        return ControlPeer::Default(message, wParam, lParam);
    }
    UINT ColorKind() const override { return CTLCOLOR_SCROLLBAR; }

private:
    SCROLLINFO m_info;
};

} // namespace

std::unique_ptr<WindowPeer> CScrollBar::MakePeer(const CREATESTRUCT&) { return std::make_unique<ScrollBarPeer>(*this); }

bool CScrollBar::Create(DWORD style, const CRect& rect, CWnd* parent, UINT id) {
    return CWnd::Create("ScrollBar", "", style | WS_CHILD, rect, parent, id);
}
