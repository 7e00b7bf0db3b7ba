#include "ravolt/chart/CursorWnd.h"

#include "ECommon/EPrice.h"
#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/Menu.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/LayoutFile.h"
#include "ravolt/base/ReadableColor.h"
#include "ravolt/base/commands.h"
#include "ravolt/chart/ChartDialogs.h"
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/chart/ChartView.h"

#include <algorithm>

constexpr int kTitleGap = 10, kValueGap = 6; // right of the texts
constexpr CSize kCardPadding{7, 5};

ECursorWnd::ECursorWnd(EChartView& view) : m_view(view), m_logFont(view.m_lfChart) {
    OnMessage(WM_NCRBUTTONUP, &ECursorWnd::OnRightClick);
    OnCommand(ID_FONT, &ECursorWnd::OnFont);
    OnCommand(ID_USE_WINDOW_FONT, &ECursorWnd::OnUseChartFont);
    OnCommand(ID_COLORS, &ECursorWnd::OnColors);
    BindUpdate(ID_USE_WINDOW_FONT, ID_USE_WINDOW_FONT, [this](CCmdUI& ui) { ui.Enable(m_bOwnFont); });
}

bool ECursorWnd::Create() {
    static const bool registered = [] {
        RegisterWindowClass("CursorWnd", {CS_VREDRAW | CS_HREDRAW, -1, 0});
        return true;
    }();
    m_placing = true;
    const bool created =
        registered && m_view.m_hWnd && CWnd::Create("CursorWnd", "", WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS, {0, 0, 10, 10}, &m_view);
    m_placing = false;
    return created;
}

void ECursorWnd::Show(bool show) {
    if (m_hWnd) ShowWindow(show ? SW_SHOWNORMAL : SW_HIDE);
}

void ECursorWnd::MoveToOrigin() {
    if (m_hWnd) SetWindowPos(nullptr, 0, m_view.GetCoveredHeight(), 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ECursorWnd::KeepInView() {
    if (!m_hWnd) return;
    CRect rect = GetWindowRect(), common;
    m_view.ScreenToClient(rect);
    if (!common.IntersectRect(rect, m_view.GetClientRect())) MoveToOrigin();
}

void ECursorWnd::Reset(bool clearRecord) {
    if (clearRecord) m_nRecord = 0;
    m_bDirty = true;
    if (m_hWnd) Invalidate();
}

void ECursorWnd::SetRecord(int32_t record) {
    m_nRecord = record;
    Reset(false);
}

void ECursorWnd::Refresh() {
    m_labels.clear();
    if (m_nRecord == kNoRecord) return;
    m_view.m_cursor.AddCursorLabels(m_nRecord, m_labels);
    m_bDirty = !Layout();
}

void ECursorWnd::Relayout() {
    Layout();
    if (m_hWnd) Invalidate();
}

// ---- Lines

const LOGFONT& ECursorWnd::GetLabelFont() const { return m_bOwnFont ? m_logFont : m_view.m_lfChart; }

bool ECursorWnd::IsCard() const { return m_crTextOverride == kNoColor && m_crBackOverride == kNoColor; }
CSize ECursorWnd::Padding() const { return IsCard() ? kCardPadding : CSize(); }

bool ECursorWnd::Layout() {
    if (!m_hWnd) return false;
    CDC dc;
    dc.CreateCompatibleDC();
    CFont font(GetLabelFont());
    const CSelect<CFont> selected(dc, font);
    m_cxText = m_cxTitle = 0;
    m_cyLine = dc.GetTextExtent("A").cy;
    for (CursorLabel& label : m_labels) {
        if (label.m_szTitle.empty()) continue;
        if (!label.m_bTextSet) label.FormatDWord();
        if (!m_view.m_bLeadingZeros) StripLeadingZeros(label.m_szText);
        if (label.m_cPriceType == kPriceAscii) label.m_szTitle = "       ";
        m_cxTitle = std::max(m_cxTitle, dc.GetTextExtent(label.m_szTitle).cx + kTitleGap);
        m_cxText = std::max(m_cxText, dc.GetTextExtent(label.m_szText).cx + kValueGap);
    }

    // A part of it stays within the chart on every side.
    const int margin = Globals().m_nCdwAndSnapPane__MinUnitsVisible;
    const CRect client = m_view.GetClientRect();
    CRect rect = GetWindowRect();
    m_view.ScreenToClient(rect);
    const CSize size{m_cxTitle + m_cxText + 2 * Padding().cx, m_cyLine * int(m_labels.size()) + 2 * Padding().cy};
    const CPoint place{std::min(std::max(rect.left, margin - size.cx), client.right - margin),
                       std::max(std::min(rect.top, client.bottom - margin), margin - size.cy)};
    if (CRect(place, size) != rect) {
        m_placing = true;
        SetWindowPos(wndTop, place.x, place.y, size.cx, size.cy, SWP_NOACTIVATE);
        m_placing = false;
    }
    return !m_labels.empty();
}

void ECursorWnd::OnPaint() {
    if (m_bDirty) Refresh();
    CPaintDC dc(this);
    CFont font(GetLabelFont());
    const CSelect<CFont> selected(dc, font);
    const COLORREF card = MixColors(m_view.m_crBack, m_view.TextColor(), 4);
    if (IsCard()) {
        const CBrush border(MixColors(m_view.m_crBack, m_view.TextColor(), 22));
        dc.FillSolidRect(GetClientRect(), card);
        dc.FrameRect(GetClientRect(), &border);
    }
    CRect line(CPoint{Padding().cx, Padding().cy}, CSize{m_cxTitle + m_cxText, m_cyLine});
    for (const CursorLabel& label : m_labels) {
        const bool ofStudy = label.m_crText != m_view.TextColor(); // its line is a block of its colour
        const bool quiet = IsCard() && !ofStudy;
        COLORREF back = quiet ? card : m_crBackOverride == kNoColor ? label.m_crText : m_crBackOverride;
        const COLORREF own = ofStudy && !label.m_bSelected ? TextOnBlock(back) : label.m_crBack;
        COLORREF text = quiet ? m_view.TextColor() : m_crTextOverride == kNoColor ? own : m_crTextOverride;
        if (label.m_bSelected) std::swap(text, back);
        dc.SetBkColor(back);
        const CRect title(line.left, line.top, line.left + m_cxTitle, line.bottom), value(title.right, line.top, line.right, line.bottom);
        dc.SetTextColor(quiet ? MixColors(text, back, 32) : text);
        dc.ExtTextOut(title.left + 2, line.top, ETO_OPAQUE | ETO_CLIPPED, &title, label.m_szTitle);
        dc.SetTextColor(text);
        dc.ExtTextOut(value.left + 1, line.top, ETO_OPAQUE | ETO_CLIPPED, &value, label.m_szText);
        line.OffsetRect(0, m_cyLine);
    }
}

void ECursorWnd::OnNcLButtonDblClk(UINT, CPoint screen) {
    const int y = screen.y - GetWindowRect().top - Padding().cy;
    const int line = m_cyLine > 0 && y >= 0 ? y / m_cyLine : -1;
    if (line >= 0 && line < int(m_labels.size())) m_view.m_cursor.OnCursorLabelClick(line, 1);
}

// ---- The user's choices

void ECursorWnd::Changed() {
    Relayout();
    Frame().MarkWorkspaceDirty();
}

void ECursorWnd::OnMove(int x, int y) {
    CWnd::OnMove(x, y);
    if (!m_placing) Frame().MarkWorkspaceDirty();
}

LRESULT ECursorWnd::OnRightClick(WPARAM, LPARAM) {
    CMenu menu;
    if (!menu.LoadMenu(kCursorWindowMenu)) return 0;
    CMenu& popup = *menu.GetSubMenu(0);
    UpdateMenu(popup, *this);
    const CPoint at = GetCursorPos();
    popup.TrackPopupMenu(TPM_RIGHTBUTTON, at.x, at.y, this);
    return 0;
}

void ECursorWnd::OnFont() {
    LOGFONT font = m_logFont;
    CFontDialog dialog(font, FALSE, this);
    if (dialog.DoModal() != IDOK || (font == m_logFont && m_bOwnFont)) return;
    m_logFont = font;
    m_bOwnFont = 1;
    Changed();
}

void ECursorWnd::OnUseChartFont() {
    m_bOwnFont = 0;
    Changed();
}

void ECursorWnd::OnColors() {
    CDlgCursorWndColor dialog(m_crTextOverride, m_crBackOverride, this);
    if (dialog.DoModal() != IDOK) return;
    if (COLORREF(dialog.m_text) == m_crTextOverride && COLORREF(dialog.m_back) == m_crBackOverride) return;
    m_crTextOverride = COLORREF(dialog.m_text);
    m_crBackOverride = COLORREF(dialog.m_back);
    Changed();
}

// ---- In layouts

void ECursorWnd::Save(StreamData& stream) const {
    CRect rect;
    if (m_hWnd) {
        rect = GetWindowRect();
        m_view.ScreenToClient(rect);
    }
    stream.OpenBlock();
    stream.PutLong(rect.left);
    stream.PutLong(rect.top);
    stream.OpenBlock();
    stream.PutDWord(m_crTextOverride);
    stream.PutDWord(m_crBackOverride);
    stream.PutLong(m_bOwnFont);
    if (m_bOwnFont) stream.PutByte(reinterpret_cast<const uint8_t*>(&m_logFont), sizeof m_logFont);
    stream.CloseBlock();
    stream.CloseBlock();
}

void ECursorWnd::Load(StreamData& stream) {
    stream.OpenBlock();
    constexpr int kFarthest = 10000; // whatever a damaged file says
    const int left = std::clamp(stream.GetLong(), -kFarthest, kFarthest), top = std::clamp(stream.GetLong(), -kFarthest, kFarthest);
    m_crTextOverride = m_crBackOverride = kNoColor;
    m_bOwnFont = 0;
    if (stream.OpenBlock()) {
        m_crTextOverride = stream.GetDWord();
        m_crBackOverride = stream.GetDWord();
        m_bOwnFont = stream.GetLong();
        if (m_bOwnFont) stream.GetByte(reinterpret_cast<uint8_t*>(&m_logFont), sizeof m_logFont);
    }
    stream.CloseBlock();
    stream.CloseBlock();
    m_logFont = SafeFont(m_logFont);
    m_bDirty = true;
    if (!m_hWnd) return;
    m_placing = true;
    SetWindowPos(nullptr, left, top, 100 + std::clamp(-left, 0, 1000), 100 + std::clamp(-top, 0, 1000), SWP_NOZORDER | SWP_NOACTIVATE);
    m_placing = false;
    Invalidate();
}
