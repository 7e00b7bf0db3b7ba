// Mouse, wheel and keys of a chart. The panes and scales do the detailed work; here it is decided who gets what.
#include "ECommon/Globals.h"
#include "platform/core/include/Services.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/commands.h"
#include "ravolt/base/messages.h"
#include "ravolt/chart/ChartDialogs.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/ChartPrefPool.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <utility>

// ---- Moves, which wait a little so that a quick mouse costs no more than a slow one

void EChartView::OnMouseMove(UINT flags, CPoint point) {
    if (std::exchange(m_bTrackLeave, false)) TrackMouseLeave();
    m_nMouseFlags = flags;
    m_ptMouse = point;
    ++Cpu().mouseMotion.received;
    if (const int delay = Cpu().mouseMotion.DelayMs())
        StartTimer(kTimerHover, delay, &EChartView::TrackMouse);
    else
        TrackMouse();
}

void EChartView::FlushMouseMove() {
    if (m_timers.contains(kTimerHover)) TrackMouse();
}

void EChartView::TrackMouse() {
    StopTimer(kTimerHover);
    Cpu().mouseMotion.CountAction();
    const UINT flags = m_nMouseFlags;
    const CPoint point = m_ptMouse;
    if (m_bDragSeparator) {
        if (GetCapture() == this)
            MoveSeparatorBar(point.y);
        else
            EndSeparatorDrag();
        return;
    }
    if (AskLines([&](PaneLines& lines) { return lines.OnMouseMove(flags, point); })) SetToolCursor();
    if (m_pHScale && m_pHScale->HandleMouseMove(flags, point)) return;
    if (m_bCursorTracking && !m_arrPanes.empty()) {
        m_arrPanes[0]->InvalidateCursorRow();
        m_arrPanes[0]->InvalidateCursorColumn();
    }
    for (auto& pane : m_arrPanes)
        if ((!m_bCursorLocked && pane->HandleMouseMove(flags, point)) || pane->GetVScale()->HandleMouseMove(flags, point)) return;
    if (SeparatorAt(point)) SetCursor(LoadStandardCursor(IDC_SIZENS));
}

void EChartView::OnMouseLeave() {
    m_bTrackLeave = true;
    for (auto& pane : m_arrPanes) pane->ClearCursor(true);
    RefreshCursorWindow(); // no price is under the mouse now
}

// ---- Buttons

int EChartView::PaneAt(CPoint point) const {
    for (size_t i = 0; i < m_arrPanes.size(); ++i)
        if (m_arrPanes[i]->ContainsPoint(point)) return int(i);
    return -1;
}

void EChartView::ReleaseSelectedLines(const CDataPane* except) {
    for (auto& pane : m_arrPanes)
        if (pane.get() != except) pane->Lines().ReleaseSelectedLine();
}

void EChartView::OnLButtonDown(UINT flags, CPoint point) {
    FlushMouseMove();
    m_nPressedPane = -1;
    if (OfferToLines(point, [&](PaneLines& lines) { return lines.OnLButtonDown(flags, point); })) return SetToolCursor();
    if (m_pHScale && m_pHScale->HandleLButtonDown(flags, point)) return;
    for (int i = 0; i < int(m_arrPanes.size()); ++i) {
        CDataPane& pane = *m_arrPanes[size_t(i)];
        if (pane.HandleLButtonDown(flags, point)) {
            m_nPressedPane = m_nActivePane = i;
            ReleaseSelectedLines(&pane);
            ReleaseSelectedStudies(pane);
            return;
        }
        if (pane.GetVScale()->HandleLButtonDown(flags, point)) return;
    }
    if (const int below = SeparatorAt(point)) BeginSeparatorDrag(below, point);
}

void EChartView::OnLButtonUp(UINT flags, CPoint point) {
    FlushMouseMove();
    if (CDataPane* price = GetPricePane()) price->RenewReference();
    if (m_bDragSeparator) return EndSeparatorDrag();
    if (AskLines([&](PaneLines& lines) { return lines.OnLButtonUp(flags, point); })) return SetToolCursor();

    // Whoever has the mouse gets the release, wherever it happens.
    bool taken = m_pHScale && m_pHScale->HasCapture() && m_pHScale->HandleLButtonUp(flags, point);
    for (size_t i = 0; !taken && i < m_arrPanes.size(); ++i) {
        CVScalePane& scale = *m_arrPanes[i]->GetVScale();
        taken = scale.HasCapture() && scale.HandleLButtonUp(flags, point);
    }
    const bool shiftAlone = (flags & (MK_SHIFT | MK_CONTROL)) == MK_SHIFT; // with Ctrl it selects a range of bars
    const bool wantsAlert = !taken && shiftAlone && !CurrentTool() && m_nPressedPane == 0 && PaneAt(point) == 0 && !m_bDragScrolling;
    if (!taken && !ExchangePanes(flags, point)) {
        if (!m_arrPanes.empty() && (flags & MK_CONTROL)) SelectRecords(flags);
        for (size_t i = 0; i < m_arrPanes.size(); ++i) {
            if (!m_arrPanes[i]->HandleLButtonUp(flags, point)) continue;
            if (i == 0 && m_bCursorTracking) m_arrPanes[0]->MarkClickedPrice(); // other panes have other values
            break;
        }
    }
    OnSetCursor(this, HTCLIENT, 0); // while pressed it showed how the pane can be dragged
    StoreVScale();
    RefreshCursorWindow();
    if (const TRecSetCurve* curve = GetCurve(0); curve && wantsAlert)
        curve->AddAlert(m_arrPanes[0]->GetVScale()->ValueFromY(m_arrPanes[0]->ToPanePoint(point).y));
}

// A study pane dropped on another one takes its place.
bool EChartView::ExchangePanes(UINT flags, CPoint point) {
    const int target = PaneAt(point);
    if (m_nPressedPane < 1 || target < 1 || target == m_nPressedPane || m_nPressedPane >= int(m_arrPanes.size())) return false;
    m_arrPanes[size_t(m_nPressedPane)]->HandleLButtonUp(flags, point); // it gives the mouse back
    std::swap(m_arrPanes[size_t(m_nPressedPane)], m_arrPanes[size_t(target)]);
    m_nPressedPane = -1;
    LayoutPanes();
    Frame().MarkWorkspaceDirty();
    if (m_pCursorWnd) m_pCursorWnd->Reset(false);
    SafeInvalidate();
    return true;
}

void EChartView::SelectRecords(UINT flags) {
    if (!m_bCursorTracking) {
        SetCursorTracking(true);
        AfxMessageBox("Tellwick just turned cursor-tracking on. Please begin again.", MB_OK, "Tellwick");
        return;
    }
    constexpr int kBlinkMs = 500;
    if (!(flags & MK_SHIFT ? m_selection.SelectTo(m_nCursorRecord) : m_selection.Select(m_nCursorRecord))) return;
    StartTimer(kTimerBlink, kBlinkMs, &EChartView::Blink);
    SafeInvalidate();
}

void EChartView::Blink() {
    if (!m_selection.Blink()) StopTimer(kTimerBlink);
    InvalidatePanes();
}

// A price scale that the user has moved is remembered for the expression.
void EChartView::StoreVScale() {
    if (!m_bVScaleDragged || !Prefs().m_bRememberVerticalScaling) return;
    if (CDataPane* price = GetPricePane()) ChartPrefs().Store(m_strExpr, price->GetVScale()->GetState());
    m_bVScaleDragged = false;
}

void EChartView::OnLButtonDblClk(UINT flags, CPoint point) {
    FlushMouseMove();
    if (OfferToLines(point, [&](PaneLines& lines) { return lines.OnLButtonDblClk(flags, point); })) return SetToolCursor();
    if (CDataPane* pane = GetPane(PaneAt(point))) pane->OnLButtonDblClk(point);
}

void EChartView::OnRButtonUp(UINT, CPoint point) {
    FlushMouseMove();
    if (PaneLines::AbandonNewLine()) return SetToolCursor();
    const int index = PaneAt(point);
    if (index < 0 || DisplayLineMenu(point)) return;
    m_nActivePane = index;
    if (AllCharts().m_nTool != ID_TOOL_POINTER) {
        ChooseTool(ID_TOOL_POINTER);
        OnSetCursor(this, HTCLIENT, 0);
        return;
    }
    ReleaseSelectedStudies(*GetPane(index));
    GetPane(index)->Studies().SelectStudyAt(point);
    DisplayMenuOf(index, point);
}

void EChartView::DisplayMenuOf(int pane, CPoint point) {
    m_nActivePane = m_nMenuPane = pane;
    if (GetPane(pane)->Studies().SelectedStudy())
        DisplayStudyMenu(point);
    else if (pane == 0)
        DisplayBarPaneMenu(point);
    else
        DisplayPaneMenu(point);
}

// The menu key means the selected line or study, else the prices.
void EChartView::OnContextMenu(CWnd* window, CPoint screen) {
    if (screen != CPoint(-1, -1)) return CQView::OnContextMenu(window, screen);
    if (m_arrPanes.empty()) return;
    int chosen = 0;
    for (int i = 0; i < int(m_arrPanes.size()); ++i) {
        if (const auto place = GetPane(i)->Lines().HitSelectedLine()) {
            m_nActivePane = i;
            return ShowHitLineMenu(*place);
        }
        if (GetPane(i)->Studies().SelectedStudy()) chosen = i;
    }
    DisplayMenuOf(chosen, GetPane(chosen)->GetRect().CenterPoint());
}

// The cursor window turns with the right button into its menu; over the panes the pointer is that of the drawing tool.
BOOL EChartView::OnSetCursor(CWnd* window, UINT hit, UINT message) {
    if (hit == HTCLIENT && (!window || window == this)) {
        CPoint point = GetCursorPos();
        ScreenToClient(point);
        if (PaneAt(point) >= 0) {
            SetToolCursor();
            return TRUE;
        }
        if (SeparatorAt(point)) {
            SetCursor(LoadStandardCursor(IDC_SIZENS));
            return TRUE;
        }
    }
    return CQView::OnSetCursor(window, hit, message);
}

// ---- Keys and wheel

void EChartView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    const bool shift = IsKeyPressed(VK_SHIFT), control = IsKeyPressed(VK_CONTROL);
    const int step = key == VK_LEFT || key == VK_UP ? -1 : 1;
    switch (key) {
    case VK_RETURN:
        if (shift)
            Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kRescaleViews);
        else
            RefreshPanes(true);
        return;
    case VK_CONTROL: OnSetCursor(this, HTCLIENT, 0); return;
    case VK_HOME: ScrollToNewest(); return;
    case VK_LEFT:
    case VK_RIGHT:
        if (MoveSelectedLine(key)) return;
        if (control)
            ScrollPages(step);
        else
            ScrollRecords(step);
        return;
    case VK_UP:
    case VK_DOWN:
        if (MoveSelectedLine(key)) return;
        if (shift)
            Frame().SendMessageToAllViews(WM_VIEW_COMMAND, control ? kScrollPricePages : kScrollPriceSteps, step);
        else
            ScrollPrice(step * (control ? 25 : 5));
        return;
    case VK_ESCAPE:
        if (PaneLines::AbandonNewLine()) SetToolCursor();
        return;
    case VK_DELETE: return; // when it is released
    default: CQView::OnKeyDown(key, repeat, flags);
    }
}

void EChartView::OnKeyUp(UINT key, UINT repeat, UINT flags) {
    if (key == VK_CONTROL) OnSetCursor(this, HTCLIENT, 0);
    // Who has a tool in hand means his lines, never a pane.
    if (key == VK_DELETE && !AskLines(&PaneLines::DeleteSelectedLine) && !DeleteSelectedStudy() && !CurrentTool()) RemovePaneUnderCursor();
    CQView::OnKeyUp(key, repeat, flags);
}

void EChartView::OnChar(UINT character, UINT, UINT) {
    if (m_link.FollowsAny()) Frame().ForwardKeyToToolbar(character);
}

bool EChartView::MoveSelectedLine(UINT key) {
    return Globals().m_bEnable_CursorKeysToMoveLines && AskLines([&](PaneLines& lines) { return lines.OnKey(key); });
}

void EChartView::RemovePaneUnderCursor() {
    if (m_bDragSeparator) return;
    CPoint point = GetCursorPos();
    ScreenToClient(point);
    m_nActivePane = std::max(PaneAt(point), 0);
    if (!m_nActivePane) return;
    RemovePaneAt(m_nActivePane);
    Frame().MarkWorkspaceDirty();
}

BOOL EChartView::OnMouseWheel(UINT flags, short delta, CPoint) {
    constexpr int kNotch = 120;
    const int steps = delta / -kNotch;
    if (flags & MK_CONTROL)
        ScrollPages(steps);
    else
        ScrollRecords(steps);
    return TRUE;
}

// ---- Dates

void EChartView::OnGoToDateCommand() {
    CDlgGoToDate dialog(this);
    if (dialog.DoModal() != IDOK) return;
    const WPARAM date = dialog.GetDate().GetValue();
    if (m_bTimeSync)
        Frame().SendMessageToAllViews(WM_GO_TO_DATE, date, dialog.m_position);
    else
        OnGoToDate(date, dialog.m_position);
}

LRESULT EChartView::OnGoToDate(WPARAM date, LPARAM position) {
    const TRecordSet* set = GetMainRecordSet();
    int32_t first = 0, last = 0;
    if (!set || !set->GetRecRange(&first, &last)) return 1;
    const int32_t anchor = position == 0 ? first : position == 2 ? last : MiddleIndex();
    const int32_t index = IndexOfTime(uint32_t(date));
    if (index != kNoRecord && anchor != kNoRecord) ScrollAndRefresh(index - anchor);
    RefreshPanes(true); // a scale set by hand was meant for other prices
    AwaitAnswer();      // years of minutes take their time
    return 1;
}
