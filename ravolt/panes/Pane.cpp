#include "ravolt/panes/Pane.h"

#include "platform/ui/include/Wnd.h"

#include <cstdlib>

void CPane::SetRect(const CRect& rect) {
    if (!(rect == m_rect)) {
        Invalidate();
        m_rect = rect;
        Invalidate();
    }
    OnSize(rect.Width(), rect.Height());
}

void CPane::InvalidateRect(const CRect& rect) {
    CRect part;
    if (part.IntersectRect(rect, m_rect)) m_parent.InvalidateArea(part);
}

void CPane::Draw(CDC& dc) {
    m_rectData = m_rect;
    if (!dc.IsPrinting()) {
        CRect clip;
        if (dc.GetClipBox(clip) <= 1) return;
        m_rectData.IntersectRect(clip, m_rect);
    }
    const int saved = dc.SaveDC();
    dc.IntersectClipRect(m_rect);
    dc.FillSolidRect(m_rectData, dc.GetBkColor());
    DrawContents(dc);
    dc.RestoreDC(saved);
}

void CPane::CaptureMouse() {
    m_bCapture = true;
    if (CWnd* window = m_parent.GetWnd()) window->SetCapture();
}

void CPane::ReleaseMouse() {
    if (!m_bCapture) return;
    if (m_parent.GetWnd() && HasCapture()) ReleaseCapture();
    m_bCapture = false;
}

bool CPane::HasCapture() const {
    CWnd* window = m_parent.GetWnd();
    return m_bCapture && (!window || CWnd::GetCapture() == window);
}

bool CPane::HandleMouseMove(UINT flags, CPoint point) {
    if (!ContainsPoint(point)) return false;
    m_bMouseVisited = true;
    OnMouseMove(flags, point);
    return true;
}

bool CPane::HandleLButtonDown(UINT flags, CPoint point) {
    if (!ContainsPoint(point)) return false;
    OnLButtonDown(flags, point);
    return true;
}

bool CPane::HandleLButtonUp(UINT flags, CPoint point) {
    if (!m_bCapture && !ContainsPoint(point)) return false;
    OnLButtonUp(flags, point);
    return true;
}

void CDragTracker::Begin(CPoint point) {
    m_ptStart = point;
    m_bMoved = false;
    m_bArmed = true;
}

bool CDragTracker::HasMoved(CPoint point) {
    if (!m_bArmed) return false;
    m_dx = point.x - m_ptStart.x;
    m_dy = point.y - m_ptStart.y;
    m_bMoved |= std::abs(m_dx) >= m_cxThreshold || std::abs(m_dy) >= m_cyThreshold;
    return m_bMoved;
}

bool CDragTracker::GetOffset(int& dx, int& dy) const {
    if (!m_bMoved) return false;
    dx = m_dx;
    dy = m_dy;
    return true;
}
