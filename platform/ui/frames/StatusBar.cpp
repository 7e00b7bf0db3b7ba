#include "platform/ui/include/StatusBar.h"

#include "platform/qt.h"
#include "platform/ui/include/DC.h"
#include "platform/ui/include/FrameWnd.h"
#include "platform/ui/include/Tip.h"
#include "platform/ui/style/Colors.h"
#include "platform/ui/window/SurfacePainter.h"

#include <algorithm>

constexpr int kPadding = 9, kMargin = 10, kLine = 18; // beside a text, at the ends of the bar, height of a pane

bool CStatusBar::Create(CWnd* parent, DWORD style, UINT id) {
    m_borders = {};
    if (!CWnd::Create("", "", style, {}, parent, id)) return false;
    SetFont(GetStatusFont());
    return true;
}

bool CStatusBar::SetIndicators(std::span<const UINT> ids) {
    m_panes.clear();
    CClientDC dc(this);
    for (UINT id : ids) {
        Pane& pane = m_panes.emplace_back();
        pane.id = id;
        pane.text = id ? CommandPrompt(id) : "";
        pane.style = m_panes.size() == 1 ? UINT(SBPS_STRETCH) : UINT(SBPS_NORMAL);
        pane.width = pane.text.empty() ? 0 : dc.GetTextExtent(pane.text).cx;
    }
    m_nCount = int(m_panes.size());
    Arrange();
    return true;
}

static bool Has(const auto& panes, int index) { return index >= 0 && index < int(panes.size()); }

int CStatusBar::CommandToIndex(UINT id) const {
    const auto at = std::find_if(m_panes.begin(), m_panes.end(), [id](const Pane& pane) { return pane.id == id; });
    return at == m_panes.end() ? -1 : int(at - m_panes.begin());
}

UINT CStatusBar::GetItemID(int index) const { return Has(m_panes, index) ? m_panes[size_t(index)].id : 0; }

bool CStatusBar::GetItemRect(int index, CRect& rect) const {
    if (!Has(m_panes, index)) return false;
    rect = m_panes[size_t(index)].rect;
    return true;
}

void CStatusBar::SetPaneInfo(int index, UINT id, UINT style, int width) {
    if (!Has(m_panes, index)) return;
    Pane& pane = m_panes[size_t(index)];
    if (pane.id == id && pane.style == style && pane.width == width) return;
    pane.id = id, pane.style = style, pane.width = width;
    Arrange();
    Invalidate();
}

UINT CStatusBar::GetPaneStyle(int index) const { return Has(m_panes, index) ? m_panes[size_t(index)].style : 0; }

void CStatusBar::SetPaneStyle(int index, UINT style) {
    if (Has(m_panes, index)) SetPaneInfo(index, m_panes[size_t(index)].id, style, m_panes[size_t(index)].width);
}

bool CStatusBar::SetPaneText(int index, const std::string& text, BOOL update) {
    if (!Has(m_panes, index)) return false;
    Pane& pane = m_panes[size_t(index)];
    if (pane.text == text && !(pane.style & SBPS_OWNERDRAW)) return true; // an owner asks for a new drawing this way
    pane.text = text;
    if (update) InvalidateRect(pane.rect);
    return true;
}

std::string CStatusBar::GetPaneText(int index) const { return Has(m_panes, index) ? m_panes[size_t(index)].text : ""; }

void CStatusBar::SetPaneTip(int index, const std::string& text) {
    if (Has(m_panes, index)) m_panes[size_t(index)].tip = text;
}

bool CStatusBar::HostControl(int index, CWnd& control) {
    if (!Has(m_panes, index)) return false;
    m_panes[size_t(index)].control = &control;
    if (control.GetParent() != this) control.SetParent(this);
    Arrange();
    return true;
}

CSize CStatusBar::CalcFixedLayout(BOOL stretch, BOOL) { return {stretch ? 32767 : 0, look::kStatusBarHeight}; }

// The stretching panes share what the others leave.
void CStatusBar::Arrange() {
    const CRect client = GetClientRect();
    int free = client.Width() - 2 * kMargin, stretching = 0;
    for (const Pane& pane : m_panes) {
        free -= &pane == &m_panes.front() ? 0 : 2 * kPadding + 1;
        if (pane.style & SBPS_STRETCH)
            ++stretching;
        else
            free -= pane.width;
    }
    int left = kMargin;
    const int top = (look::kStatusBarHeight - kLine) / 2;
    for (Pane& pane : m_panes) {
        if (&pane != &m_panes.front()) left += 2 * kPadding + 1;
        const int width = pane.style & SBPS_STRETCH ? std::max(free / std::max(stretching, 1), 0) : pane.width;
        pane.rect = {CPoint{left, top}, CSize{width, kLine}};
        left += width;
        if (pane.control && pane.control->m_hWnd) pane.control->MoveWindow(pane.rect);
    }
}

void CStatusBar::OnSize(UINT kind, int cx, int cy) {
    CControlBar::OnSize(kind, cx, cy);
    Arrange();
    Invalidate();
}

void CStatusBar::OnPaint() {
    CPaintDC dc(this);
    const UiColors& c = Colors();
    const COLORREF line = ToColorRef(c.line);
    dc.SetBkMode(TRANSPARENT);
    const HWND self = m_hWnd;
    for (size_t i = 0; i < m_panes.size(); ++i) {
        const Pane& pane = m_panes[i];
        if (i && !(pane.style & SBPS_NOBORDERS))
            dc.FillSolidRect({pane.rect.left - kPadding - 1, 6, pane.rect.left - kPadding, look::kStatusBarHeight - 6}, line);
        if (!dc.RectVisible(pane.rect)) continue;
        if (pane.style & SBPS_OWNERDRAW) {
            if (!m_frame) continue;
            DRAWITEMSTRUCT item;
            item.CtlID = GetDlgCtrlID();
            item.itemID = int(i);
            item.hwndItem = m_hWnd;
            item.hDC = &dc;
            item.rcItem = pane.rect;
            item.rcItem.InflateRect(4, 0); // a coloured ground stands a little beyond its text
            const int state = dc.SaveDC();
            m_frame->SendMessage(WM_DRAWITEM, item.CtlID, LPARAM(&item));
            if (!FromWindowHandle(self)) return;
            dc.RestoreDC(state);
            continue;
        }
        if (pane.style & SBPS_DISABLED) continue;
        dc.SetTextColor(ToColorRef(i ? c.secondaryText : c.text));
        dc.DrawText(pane.text, pane.rect, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    }
}

namespace {
class PaneState : public CCmdUI {
public:
    PaneState(CStatusBar& bar, int index) : m_bar(bar) { m_nIndex = UINT(index), m_nID = bar.GetItemID(index); }
    void Enable(BOOL on) override {
        CCmdUI::Enable(on);
        const UINT style = m_bar.GetPaneStyle(int(m_nIndex));
        m_bar.SetPaneStyle(int(m_nIndex), on ? style & ~UINT(SBPS_DISABLED) : style | SBPS_DISABLED);
    }
    void SetCheck(int state) override {
        const UINT style = m_bar.GetPaneStyle(int(m_nIndex));
        m_bar.SetPaneStyle(int(m_nIndex), state ? style | SBPS_POPOUT : style & ~UINT(SBPS_POPOUT));
    }
    void SetText(const std::string& text) override { m_bar.SetPaneText(int(m_nIndex), text); }

private:
    CStatusBar& m_bar;
};
} // namespace

void CStatusBar::OnUpdateCmdUI(CFrameWnd* target, BOOL) {
    for (int i = 0; i < int(m_panes.size()); ++i) {
        PaneState state(*this, i);
        if (state.m_nID && !OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state))
            target->OnCmdMsg(state.m_nID, CN_UPDATE_COMMAND_UI, &state);
    }
    UpdateDialogControls(target, FALSE);
}

void CStatusBar::OnMouseMove(UINT flags, CPoint point) {
    CControlBar::OnMouseMove(flags, point);
    std::string tip;
    for (const Pane& pane : m_panes)
        if (point.x >= pane.rect.left && point.x < pane.rect.right) tip = pane.tip;
    SetTip(*this, tip);
}
