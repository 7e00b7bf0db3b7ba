#include "platform/ui/include/SplitterWnd.h"

#include "platform/ui/include/DC.h"
#include "platform/ui/include/LookColors.h"
#include "platform/ui/include/Pictures.h"

#include <algorithm>

constexpr int kBarHeight = 6;
constexpr UINT kPaneIdsARow = 16;

static UINT PaneId(int row) { return AFX_IDW_PANE_FIRST + UINT(row) * kPaneIdsARow; }

bool CSplitterWnd::CreateStatic(CWnd* parent, int rows, UINT id) {
    constexpr char kClass[] = "SplitterWndEx";
    RegisterWindowClass(kClass, {CS_HREDRAW | CS_VREDRAW, COLOR_BTNFACE});
    m_rows.assign(size_t(rows), {});
    return Create(kClass, "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, {}, parent, id, WS_EX_CONTROLPARENT);
}

bool CSplitterWnd::CreateView(int row, CView* view, CCreateContext* context) {
    return view->Create("", "", WS_CHILD | WS_VISIBLE, {}, this, PaneId(row), WS_EX_CONTROLPARENT, context);
}

CWnd* CSplitterWnd::GetPane(int row) const { return GetDlgItem(PaneId(row)); }

void CSplitterWnd::RecalcLayout() {
    const CRect client = GetClientRect();
    int last = GetRowCount() - 1;
    while (last >= 0 && GetRowInfo(last).ideal < 0) --last;
    int top = 0;
    for (int i = 0; i < GetRowCount(); ++i) {
        Row& row = m_rows[size_t(i)];
        row.top = top;
        row.bar = {};
        CWnd* pane = GetPane(i);
        const bool shown = row.info.ideal >= 0;
        if (pane && shown != bool(pane->GetStyle() & WS_VISIBLE)) pane->ShowWindow(shown ? SW_SHOWNA : SW_HIDE);
        if (!shown) continue;
        const int room = std::max(client.bottom - top - (i == last ? 0 : kBarHeight), 0); // a bar stays within reach
        const int height = i == last ? room : std::min(std::max(row.info.ideal, row.info.least), room);
        if (pane) pane->MoveWindow(0, top, client.Width(), height);
        if (i == last) continue;
        row.bar = {0, top + height, client.right, top + height + kBarHeight};
        top = row.bar.bottom;
    }
    Invalidate();
}

void CSplitterWnd::OnSize(UINT kind, int cx, int cy) {
    CWnd::OnSize(kind, cx, cy);
    RecalcLayout();
}

void CSplitterWnd::OnPaint() {
    CPaintDC dc(this);
    for (const Row& row : m_rows) {
        if (row.bar.IsRectEmpty()) continue;
        dc.FillSolidRect({row.bar.left, row.bar.top, row.bar.right, row.bar.top + 1}, GetLookColor(LookColor::Line));
        dc.FillSolidRect({row.bar.left, row.bar.bottom - 1, row.bar.right, row.bar.bottom}, GetLookColor(LookColor::Line));
    }
}

// ---- Dragging a bar

std::optional<int> CSplitterWnd::RowAboveBar(CPoint point) const {
    for (int i = 0; i < GetRowCount(); ++i)
        if (m_rows[size_t(i)].bar.PtInRect(point)) return i;
    return {};
}

BOOL CSplitterWnd::OnSetCursor(CWnd* window, UINT hit, UINT message) {
    if (window != this) return CWnd::OnSetCursor(window, hit, message);
    SetCursor(LoadStandardCursor(IDC_SIZENS)); // the panes leave nothing of it free but the bars
    return TRUE;
}

void CSplitterWnd::OnLButtonDown(UINT, CPoint point) {
    const std::optional<int> row = RowAboveBar(point);
    if (!row) return;
    SetCapture();
    m_drag = {*row, point.y - m_rows[size_t(*row)].bar.top};
}

void CSplitterWnd::OnMouseMove(UINT, CPoint point) {
    if (!m_drag) return;
    Row& row = m_rows[size_t(m_drag->row)];
    const int bottom = std::min(point.y - m_drag->grip, GetClientRect().bottom - kBarHeight);
    row.info.ideal = std::max({bottom - row.top, row.info.least, 0});
    RecalcLayout();
}

void CSplitterWnd::OnLButtonUp(UINT, CPoint) {
    if (m_drag) ReleaseCapture();
}

void CSplitterWnd::OnCaptureChanged(CWnd* next) {
    CWnd::OnCaptureChanged(next);
    if (std::exchange(m_drag, {})) RecalcLayout();
}
