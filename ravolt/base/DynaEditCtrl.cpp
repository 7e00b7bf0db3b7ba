#include "ravolt/base/DynaEditCtrl.h"

#include "platform/ui/include/Activity.h"
#include "ravolt/base/FrameCalls.h"

#include <algorithm>

CDynaEditCtrl::CDynaEditCtrl(std::function<void()> finish, std::function<void()> fold)
    : m_finish(std::move(finish)), m_fold(std::move(fold)) {
    OnReflect(EN_UPDATE, &CDynaEditCtrl::FitText);
}

bool CDynaEditCtrl::Create(CPoint at, const CRect& room, CWnd* parent, UINT id) {
    constexpr DWORD kStyle = WS_CHILD | WS_VISIBLE | WS_BORDER | ES_MULTILINE | ES_AUTOVSCROLL | ES_AUTOHSCROLL;
    m_corner = {at.x - 2, at.y - 2};
    m_room = room;
    m_opened = PressCount();
    if (!CInPlaceEdit::Create(kStyle, {m_corner, CSize(18, 26)}, parent, id)) return false;
    SetFocus();
    return true;
}

void CDynaEditCtrl::SetEditFont(const LOGFONT& font) {
    m_font.CreateFontIndirect(font);
    SetFont(&m_font);
    CClientDC dc(this);
    const CSelect selected(dc, &m_font);
    TEXTMETRIC metrics;
    dc.GetTextMetrics(metrics);
    m_minWidth = 3 * metrics.tmAveCharWidth;
    m_extraWidth = metrics.tmAveCharWidth + 4;
    FitText();
}

void CDynaEditCtrl::SetTextColor(COLORREF color) {
    m_crText = color;
    Invalidate();
}

void CDynaEditCtrl::SetBackColor(COLORREF color) {
    m_crBack = color;
    m_brush = CBrush(color);
    m_ownGround = true;
    Invalidate();
}

void CDynaEditCtrl::FitText() {
    std::string text = GetWindowText();
    if (text.empty() || text.ends_with('\n')) text += ' '; // the caret's line counts
    CClientDC dc(this);
    const CSelect font(dc, GetFont());
    CRect needed;
    dc.DrawText(text, needed, DT_CALCRECT | DT_NOPREFIX | DT_NOCLIP);
    const int width = std::max(needed.Width(), m_minWidth) + m_extraWidth;
    const int left = std::min(m_corner.x, std::max(m_room.right - width, m_room.left));
    SetWindowPos(nullptr, left, m_corner.y, width, needed.Height() + 4, SWP_NOZORDER);
}

void CDynaEditCtrl::OnChar(UINT character, UINT repeat, UINT flags) {
    constexpr UINT kCtrlEnter = 10, kEscape = 27;
    if (character == kCtrlEnter || character == kEscape) return m_finish();
    CInPlaceEdit::OnChar(character, repeat, flags);
    if (m_hWnd) Frame().MarkWorkspaceDirty(); // it may have been saved since the field was opened
}

void CDynaEditCtrl::OnLButtonDown(UINT flags, CPoint point) {
    if (IsClickRepeated() && PressCount() == m_opened + 1 && !GetWindowText().empty()) return m_fold();
    CInPlaceEdit::OnLButtonDown(flags, point);
}

CBrush* CDynaEditCtrl::OnReflectedCtlColor(CDC& dc, UINT) {
    if (!m_ownGround) return nullptr;
    dc.SetTextColor(m_crText);
    dc.SetBkColor(m_crBack);
    return &m_brush;
}
