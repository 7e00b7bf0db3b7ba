#include "platform/ui/window/ScrollBars.h"

#include "platform/ui/include/Wnd.h"
#include "platform/ui/window/LayerMessages.h"
#include "platform/ui/window/SurfacePeer.h"

#include <algorithm>

ScrollBarWidget::ScrollBarWidget(Qt::Orientation direction, QWidget* parent, Told told)
    : QScrollBar(direction, parent), m_told(std::move(told)) {
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::NoContextMenu);
    connect(this, &QScrollBar::actionTriggered, [this](int action) { Tell(action); });
    connect(this, &QScrollBar::sliderReleased, this, &ScrollBarWidget::Released);
}

void ScrollBarWidget::Released() {
    const int position = sliderPosition();
    m_told(SB_THUMBPOSITION, position);
    m_told(SB_ENDSCROLL, position);
    setValue(m_position);
}

void ScrollBarWidget::Show(const SCROLLINFO& info) {
    m_position = info.nPos;
    const bool blocked = blockSignals(true);
    setPageStep(int(std::max<UINT>(info.nPage, 1)));
    setRange(info.nMin, std::max(info.nMin, ScrollLimit(info)));
    if (!isSliderDown()) setValue(info.nPos);
    blockSignals(blocked);
    setEnabled(maximum() > minimum());
    update();
}

void ScrollBarWidget::Tell(int action) {
    static constexpr struct {
        int action, code;
    } kCodes[] = {{SliderSingleStepSub, SB_LINEUP}, {SliderSingleStepAdd, SB_LINEDOWN}, {SliderPageStepSub, SB_PAGEUP},
                  {SliderPageStepAdd, SB_PAGEDOWN}, {SliderToMinimum, SB_TOP},          {SliderToMaximum, SB_BOTTOM},
                  {SliderMove, SB_THUMBTRACK}};
    for (const auto& row : kCodes) {
        if (row.action != action) continue;
        m_told(row.code, sliderPosition());
        if (!isSliderDown()) {
            m_told(SB_ENDSCROLL, m_position);
            setSliderPosition(m_position);
        }
        return;
    }
}

int ScrollLimit(const SCROLLINFO& info) {
    const int64_t last = int64_t(info.nMax) - std::max<int64_t>(int64_t(info.nPage) - 1, 0);
    return int(std::max<int64_t>(last, info.nMin));
}

void MergeScrollInfo(SCROLLINFO& kept, const SCROLLINFO& given) {
    if (given.fMask & SIF_RANGE) kept.nMin = given.nMin, kept.nMax = std::max(given.nMin, given.nMax);
    if (given.fMask & SIF_PAGE) kept.nPage = given.nPage;
    if (given.fMask & SIF_POS) kept.nPos = given.nPos;
    kept.nPage = UINT(std::min<int64_t>(kept.nPage, int64_t(kept.nMax) - kept.nMin + 1));
    kept.nPos = std::clamp(kept.nPos, kept.nMin, ScrollLimit(kept));
    kept.fMask = given.fMask;
}

static SurfacePeer::Bar* BarOf(const CWnd& wnd, int bar) {
    auto* surface = dynamic_cast<SurfacePeer*>(wnd.Peer());
    return surface && (bar == SB_HORZ || bar == SB_VERT) ? &surface->bars[bar] : nullptr;
}

// Controls answer these by message, so that a bar of its own behaves like one at the edge of a window.
int CWnd::SetScrollInfo(int bar, const SCROLLINFO& info, BOOL redraw) {
    if (bar == SB_CTL) return int(SendMessage(SBM_SETSCROLLINFO, WPARAM(redraw), LPARAM(&info)));
    SurfacePeer::Bar* b = BarOf(*this, bar);
    if (!b) return 0;
    MergeScrollInfo(b->info, info);
    const int position = b->info.nPos;
    static_cast<SurfacePeer*>(m_peer)->UpdateBar(bar); // may resize the client area, and so end the window
    return position;
}

BOOL CWnd::GetScrollInfo(int bar, SCROLLINFO& info) const {
    if (bar == SB_CTL) return m_hWnd && ::SendMessage(m_hWnd, SBM_GETSCROLLINFO, 0, LPARAM(&info));
    const SurfacePeer::Bar* b = BarOf(*this, bar);
    if (!b) return FALSE;
    const UINT mask = info.fMask;
    info = b->info;
    info.fMask = mask;
    info.nTrackPos = b->widget && b->widget->isSliderDown() ? b->widget->sliderPosition() : b->info.nPos;
    return TRUE;
}

int CWnd::GetScrollPos(int bar) const {
    SCROLLINFO info;
    return GetScrollInfo(bar, info) ? info.nPos : 0;
}

void CWnd::SetScrollRange(int bar, int low, int high, BOOL redraw) {
    SCROLLINFO info;
    info.fMask = SIF_RANGE;
    info.nMin = low;
    info.nMax = high;
    SetScrollInfo(bar, info, redraw);
}

int CWnd::GetScrollLimit(int bar) const {
    SCROLLINFO info;
    return GetScrollInfo(bar, info) ? ScrollLimit(info) : 0;
}

void CWnd::ScrollWindow(int dx, int dy, const CRect* rect, const CRect* clip) {
    if (auto* surface = dynamic_cast<SurfacePeer*>(m_peer)) {
        const CRect whole = GetClientRect();
        surface->Scroll(dx, dy, rect ? *rect : whole, clip ? *clip : whole);
        if (!rect)
            for (CWnd* child : GetChildren())
                child->SetWindowPos(nullptr, child->Peer()->known.left + dx, child->Peer()->known.top + dy, 0, 0,
                                    SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    }
}
