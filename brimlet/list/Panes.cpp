#include "brimlet/list/Panes.h"

#include "brimlet/base/commands.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/LookColors.h"

bool CStripPane::CreateStrip(CWnd& list, UINT id) {
    constexpr char kClass[] = "StripPane";
    RegisterWindowClass(kClass, {CS_HREDRAW | CS_VREDRAW, COLOR_BTNFACE});
    return CWnd::Create(kClass, "", WS_CHILD, {}, &list, id, WS_EX_CONTROLPARENT);
}

void CStripPane::OnPaint() {
    CPaintDC dc(this);
    CRect edge = GetClientRect();
    edge.top = edge.bottom - kBorder;
    dc.FillSolidRect(edge, GetLookColor(LookColor::Line));
}

namespace {

struct TextButton {
    ToolButton tool;
    const char* text;
};

constexpr TextButton kFilterButtons[] = {{{ID_DISPLAY_ALL, "all-headlines"}, "Show All"},
                                         {{ID_DISPLAY_UNREAD, "unread"}, "UnRead"},
                                         {{ID_DISPLAY_READ, "read"}, "Read"},
                                         {{ID_DISPLAY_FLAGGED, "flag"}, "Flagged"}};
constexpr TextButton kAlertButtons[] = {{{ID_QUERY_ALERT, "alert"}, "Enable Alert"}};

bool MakeBar(CToolBar& bar, CWnd& pane, std::span<const TextButton> buttons) {
    if (!bar.Create(&pane, WS_CHILD | WS_VISIBLE | CBRS_TOP | CBRS_TOOLTIPS | CBRS_SIZE_FIXED)) return false;
    bar.SetBorders({2, 1, 2, 1});
    bar.SetSizes({24, 24}, {16, 16});
    std::vector<ToolButton> tools;
    for (const TextButton& button : buttons) tools.push_back(button.tool);
    if (!bar.LoadToolBar(tools)) return false;
    for (const TextButton& button : buttons) bar.SetButtonText(bar.CommandToIndex(button.tool.command), button.text);
    return true;
}

} // namespace

bool CToolbarPane::Create(CWnd& list) {
    return CreateStrip(list, kId) && MakeBar(m_filters, *this, kFilterButtons) && MakeBar(m_alert, *this, kAlertButtons);
}

void CToolbarPane::OnSize(UINT kind, int cx, int cy) {
    CStripPane::OnSize(kind, cx, cy);
    if (!m_alert.m_hWnd) return;
    const CSize filters = m_filters.CalcFixedLayout(FALSE, TRUE), alert = m_alert.CalcFixedLayout(FALSE, TRUE);
    const int width = std::max(cx - alert.cx - 2 * kBorder, filters.cx + 2 * kBorder);
    m_filters.MoveWindow(kBorder, kBorder, width, filters.cy);
    m_alert.MoveWindow(kBorder + width, kBorder, alert.cx, filters.cy);
}

bool CFilterPane::Create(CWnd& list) { return CreateStrip(list, kId) && m_bar.Create(*this, list); }

void CFilterPane::OnSize(UINT kind, int cx, int cy) {
    CStripPane::OnSize(kind, cx, cy);
    if (m_bar.m_hWnd) m_bar.MoveWindow(kBorder, kBorder, cx - 2 * kBorder, cy - 2 * kBorder);
}
