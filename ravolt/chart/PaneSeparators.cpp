#include "ravolt/chart/PaneSeparators.h"

#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/MixColors.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"

#include <utility>

int PaneSeparators::At(CPoint point) const {
    constexpr int kBeside = 3; // a pull that misses the bar would move a whole pane
    for (size_t i = 1; i < m_view.m_arrPanes.size(); ++i)
        if (const int top = m_view.m_arrPanes[i]->GetRect().top; point.y >= top - kHeight - kBeside && point.y < top + kBeside)
            return int(i);
    return 0;
}

void PaneSeparators::Draw(CDC& dc) const {
    const COLORREF back = m_view.m_crBack, text = m_view.TextColor();
    const bool ownGround = dc.IsPrinting() || back != GetSysColor(COLOR_WINDOW); // the desktop may be dark, and this chart light
    const COLORREF face = ownGround ? MixColors(back, text, 5) : GetSysColor(COLOR_BTNFACE);
    for (size_t i = 1; i < m_view.m_arrPanes.size(); ++i) {
        const CDataPane& below = *m_view.m_arrPanes[i];
        const int top = below.GetRect().top;
        const CRect bar{0, top - kHeight, below.GetVScale()->GetRect().right, top};
        dc.FillSolidRect(bar, face);
        dc.Draw3dRect(bar, face, ownGround ? MixColors(back, text, 25) : GetSysColor(COLOR_BTNSHADOW));
    }
    if (IsDragged()) dc.FillSolidRect(DraggedBar(), GetSysColor(COLOR_HIGHLIGHT));
}

// ---- Dragging

CRect PaneSeparators::DraggedBar() const { return {0, m_y - kHeight / 2, m_view.GetClientRect().right, m_y + kHeight / 2}; }

int PaneSeparators::MiddleOf(int pane) const { return m_view.GetPane(pane)->GetRect().top - kHeight / 2; }

void PaneSeparators::BeginDrag(int pane, CPoint point) {
    m_pane = pane;
    m_y = MiddleOf(pane);
    m_grip = point.y - m_y;
    SetCursor(LoadStandardCursor(IDC_SIZENS));
    m_view.SetCapture();
    m_view.InvalidateArea(DraggedBar());
}

void PaneSeparators::Drag(CPoint point) {
    if (m_view.GetCapture() != &m_view) return EndDrag();
    const CDataPane *above = m_view.GetPane(m_pane - 1), *below = m_view.GetPane(m_pane);
    const int y = point.y - m_grip;
    if (!above || !below || y == m_y) return;
    if (y <= above->GetRect().top + kHeight || y >= below->GetRect().bottom - kHeight) return;
    m_view.InvalidateArea(DraggedBar());
    m_y = y;
    m_view.InvalidateArea(DraggedBar());
}

void PaneSeparators::EndDrag() {
    if (m_view.GetCapture() == &m_view) ReleaseCapture();
    m_view.InvalidateArea(DraggedBar());
    const int pane = std::exchange(m_pane, 0);
    CDataPane *above = m_view.GetPane(pane - 1), *below = m_view.GetPane(pane);
    if (!above || !below || m_y == MiddleOf(pane)) return;
    const int height = above->GetRect().Height() + below->GetRect().Height();
    const int share = above->GetHeightPercent() + below->GetHeightPercent();
    if (height <= 0) return;
    below->SetHeightPercent((below->GetRect().bottom + kHeight / 2 - m_y) * share / height);
    above->SetHeightPercent(share - below->GetHeightPercent());
    m_view.LayoutPanes();
    Frame().MarkWorkspaceDirty();
    m_view.SafeInvalidate();
}
