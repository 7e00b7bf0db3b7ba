#include "platform/ui/include/ControlBar.h"

#include "platform/qt.h"
#include "platform/ui/bars/DockLayout.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/ToolBar.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/window/SurfacePainter.h"

#include <algorithm>

constexpr UINT kIdleUpdate = 0x363;
constexpr DWORD kBarBits = 0xFFFF;

namespace {

class ControlBarPeer : public SurfacePeer {
public:
    explicit ControlBarPeer(CControlBar& bar) : SurfacePeer(bar), m_bar(bar) {}

    QMargins FrameMargins() const override {
        CRect inside;
        m_bar.CalcInsideRect(inside, !(m_bar.GetBarStyle() & CBRS_ORIENT_VERT));
        return SurfacePeer::FrameMargins() + QMargins(inside.left, inside.top, -inside.right, -inside.bottom);
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        CFrameWnd* frame = m_bar.GetDockingFrame();
        switch (message) {
        case WM_NCPAINT: {
            CWindowDC dc(&Wnd());
            CRect whole(0, 0, m_widget->width(), m_widget->height());
            dc.ExcludeClipRect(FromQt(ClientArea()));
            dc.FillSolidRect(whole, ToColorRef(Colors().window));
            m_bar.DrawBorders(dc, whole);
            m_bar.DrawGripper(dc, whole);
            return 0;
        }
        case WM_ERASEBKGND: {
            auto& dc = *reinterpret_cast<CDC*>(wParam);
            CRect box;
            dc.GetClipBox(box);
            dc.FillSolidRect(box, ToColorRef(Colors().window));
            return TRUE;
        }
        case WM_COMMAND:
        case WM_NOTIFY:
        case WM_DRAWITEM:
        case WM_MEASUREITEM:
        case WM_COMPAREITEM:
        case WM_DELETEITEM: return frame ? frame->SendMessage(message, wParam, lParam) : 0;
        case kIdleUpdate:
            if (frame) m_bar.OnUpdateCmdUI(frame, BOOL(wParam));
            return 0;
        case WM_LBUTTONDOWN:
        case WM_NCLBUTTONDOWN: // free ground: what is a button has taken the press
            if (frame) DockLayout::Drag(m_bar, GetCursorPos());
            return 0;
        case WM_LBUTTONDBLCLK:
            if (IsOnButton()) return m_bar.SendMessage(WM_LBUTTONDOWN, wParam, lParam); // it was pressed twice in a hurry
            [[fallthrough]];
        case WM_NCLBUTTONDBLCLK:
            if (frame) DockLayout::Toggle(m_bar);
            return 0;
        }
        return SurfacePeer::Default(message, wParam, lParam);
    }

private:
    bool IsOnButton() const {
        CPoint at = CurrentMessage().pt;
        m_bar.ScreenToClient(at);
        const auto* tools = dynamic_cast<const CToolBar*>(&m_bar);
        return tools && tools->HitTest(at) >= 0;
    }
    CControlBar& m_bar;
};

} // namespace

CControlBar::CControlBar() = default;
CControlBar::~CControlBar() {
    if (m_hWnd) DestroyWindow(); // while its frame can still be told
}

std::unique_ptr<WindowPeer> CControlBar::MakePeer(const CREATESTRUCT&) { return std::make_unique<ControlBarPeer>(*this); }

BOOL CControlBar::PreCreateWindow(CREATESTRUCT& create) {
    m_dwStyle = create.style & kBarBits;
    create.style &= ~kBarBits;
    if (create.lpszClass.empty()) create.lpszClass = "AfxControlBar42";
    return TRUE;
}

int CControlBar::OnCreate(CREATESTRUCT& create) {
    if (CWnd::OnCreate(create) == -1) return -1;
    CWnd* parent = GetParent();
    m_frame = parent ? parent->AsFrameWnd() : nullptr;
    if (!m_frame && parent) m_frame = parent->GetParentFrame();
    if (m_frame) {
        m_frame->m_bars.push_back(this);
        m_frame->DelayRecalcLayout();
    }
    return 0;
}

void CControlBar::OnDestroy() {
    if (m_frame) {
        m_frame->m_dock->Remove(*this);
        std::erase(m_frame->m_bars, this);
        m_frame->DelayRecalcLayout();
        m_frame = nullptr;
    }
    CWnd::OnDestroy();
}

void CControlBar::SetBarStyle(DWORD style) {
    if (std::exchange(m_dwStyle, style & kBarBits) == m_dwStyle) return;
    if (auto* surface = dynamic_cast<SurfacePeer*>(Peer())) surface->UpdateFrame();
}

void CControlBar::SetBorders(const CRect& borders) {
    m_borders = borders;
    if (auto* surface = dynamic_cast<SurfacePeer*>(Peer())) surface->UpdateFrame();
}

void CControlBar::EnableDocking(DWORD sides) { m_dockSides = sides & CBRS_ALIGN_ANY; }

CSize CControlBar::CalcFixedLayout(BOOL stretch, BOOL horizontal) {
    return {stretch && horizontal ? 32767 : 0, stretch && !horizontal ? 32767 : 0};
}

CSize CControlBar::CalcDynamicLayout(int, DWORD mode) { return CalcFixedLayout((mode & LM_STRETCH) != 0, (mode & LM_HORZ) != 0); }

// Upright bars have their gripper at the top.
void CControlBar::CalcInsideRect(CRect& rect, BOOL horizontal) const {
    if (horizontal)
        rect.DeflateRect(m_borders.left, m_borders.top, m_borders.right, m_borders.bottom);
    else
        rect.DeflateRect(m_borders.top, m_borders.left, m_borders.bottom, m_borders.right);
}

void CControlBar::DrawBorders(CDC&, CRect&) {} // bars lie flat on the frame

void CControlBar::DrawGripper(CDC& dc, const CRect& rect) {
    if (IsFloating() || !m_dockSides) return;
    const COLORREF dot = ToColorRef(Mix(Colors().window, Colors().text, 0.34));
    const bool horizontal = !(m_dwStyle & CBRS_ORIENT_VERT);
    const int length = horizontal ? rect.Height() : rect.Width(), first = (length - 14) / 2;
    for (int i = 0; i < 4; ++i) {
        const int along = first + i * 4;
        dc.FillSolidRect(horizontal ? CRect({rect.left + 4, rect.top + along}, CSize{2, 2})
                                    : CRect({rect.left + along, rect.top + 4}, CSize{2, 2}),
                         dot);
    }
}

void CControlBar::OnPaint() { CPaintDC dc(this); }

void CControlBar::OnUpdateCmdUI(CFrameWnd* target, BOOL disableIfNoHandler) { UpdateDialogControls(target, disableIfNoHandler); }
