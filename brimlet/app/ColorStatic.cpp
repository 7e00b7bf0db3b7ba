#include "brimlet/app/ColorStatic.h"

#include "platform/ui/include/DC.h"

void CColorStatic::Show(const std::string& text, COLORREF dot) {
    if (std::exchange(m_dot, dot) == dot && GetWindowText() == text) return;
    SetWindowText(text);
    Invalidate();
}

void CColorStatic::OnPaint() {
    constexpr int kDiameter = 7;
    CPaintDC dc(this);
    CRect area = GetClientRect();
    dc.FillSolidRect(area, GetSysColor(COLOR_BTNFACE));
    if (m_dot == kNoColor) return;
    CBrush fill(m_dot);
    const CSelect pen(dc, StockPen(NULL_PEN));
    const CSelect brush(dc, fill);
    dc.Ellipse({CPoint{0, area.CenterPoint().y - kDiameter / 2}, CSize{kDiameter, kDiameter}});

    area.left += kDotWidth;
    const CSelect font(dc, GetStatusFont());
    dc.SetBkMode(TRANSPARENT);
    dc.SetTextColor(GetSysColor(COLOR_INACTIVECAPTIONTEXT));
    dc.DrawText(GetWindowText(), area, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
}
