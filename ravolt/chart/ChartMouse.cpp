#include "ravolt/chart/ChartMouse.h"

#include "platform/core/include/Services.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/CpuSettings.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/commands.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/panes/DataPane.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

constexpr UINT kTimerBlink = 3, kTimerHover = 6, kTimerPointer = 10;

ChartMouse::ChartMouse(EChartView& view)
    : m_view(view), m_moveTimer(view, kTimerHover, [this] { TrackMouse(); }), m_blinkTimer(view, kTimerBlink, [this] { Blink(); }),
      m_pointerTimer(view, kTimerPointer, [this] { FollowControlKey(); }) {}

// ---- Moves

void ChartMouse::OnMouseMove(UINT flags, CPoint point) {
    if (std::exchange(m_bTrackLeave, false)) m_view.TrackMouseLeave();
    m_nMouseFlags = flags;
    m_ptMouse = point;
    ++Cpu().mouseMotion.received;
    if (const int delay = Cpu().mouseMotion.DelayMs())
        m_moveTimer.Start(delay);
    else
        TrackMouse();
}

void ChartMouse::TrackSoon() {
    if (IsInside()) m_moveTimer.Start(1);
}

void ChartMouse::TrackAnew() {
    if (!m_view.m_bCursorTracking || m_view.m_bCursorLocked) return;
    m_view.m_nCursorRecord = m_view.m_pHScale->GetNewestIndex();
    for (auto& pane : m_view.m_arrPanes) pane->ClearCursor(false);
    m_bTrackAnew = IsInside(); // once the scales know the new prices
}

void ChartMouse::FollowScales() {
    if (!m_view.m_bCursorTracking || m_view.m_bCursorLocked || !IsInside()) return;
    if (m_bTrackAnew && m_view.HasPrices()) {
        m_bTrackAnew = false;
        TrackSoon();
    }
    for (auto& pane : m_view.m_arrPanes) pane->KeepCursorUnder(m_ptMouse);
}

void ChartMouse::ForgetMove() { m_moveTimer.Stop(); }

void ChartMouse::FlushMouseMove() {
    if (m_moveTimer.IsRunning()) TrackMouse();
}

void ChartMouse::TrackMouse() {
    m_moveTimer.Stop();
    Cpu().mouseMotion.CountAction();
    const UINT flags = m_nMouseFlags;
    const CPoint point = m_ptMouse;
    if (m_separators.IsDragged()) return m_separators.Drag(point);
    if (m_view.m_lines.Ask([&](PaneLines& lines) { return lines.OnMouseMove(flags, point); })) SetToolCursor();
    for (auto& pane : m_view.m_arrPanes) pane->Studies().Hover(point);
    if (m_view.m_pHScale && m_view.m_pHScale->HandleMouseMove(flags, point)) return;
    if (CDataPane* price = m_view.GetPricePane(); price && m_view.m_bCursorTracking) {
        price->InvalidateCursorRow();
        price->InvalidateCursorColumn();
    }
    for (auto& pane : m_view.m_arrPanes)
        if ((!m_view.m_bCursorLocked && pane->HandleMouseMove(flags, point)) || pane->GetVScale()->HandleMouseMove(flags, point)) return;
    if (SeparatorAt(point, flags & MK_CONTROL)) SetCursor(LoadStandardCursor(IDC_SIZENS));
}

void ChartMouse::OnMouseLeave() {
    m_bTrackLeave = true;
    for (auto& pane : m_view.m_arrPanes) {
        pane->ClearCursor(true);
        pane->Studies().Hover({});
    }
    m_view.RefreshCursorWindow(); // no price is under the mouse now
}

bool ChartMouse::ShowPointer() {
    CPoint point = GetCursorPos();
    m_view.ScreenToClient(point);
    if (SeparatorAt(point, IsKeyPressed(VK_CONTROL))) {
        SetCursor(LoadStandardCursor(IDC_SIZENS));
    } else if (m_view.PaneAt(point) >= 0) {
        constexpr int kPeriod = 100; // ms
        SetToolCursor();
        if (IsKeyPressed(VK_CONTROL)) m_pointerTimer.Start(kPeriod);
    } else {
        return false;
    }
    return true;
}

// Who draws or picks bars means the pane up to its edge.
int ChartMouse::SeparatorAt(CPoint point, bool picksBars) const {
    return (picksBars || CurrentTool()) && m_view.PaneAt(point) >= 0 ? 0 : m_separators.At(point);
}

// Ctrl has a pointer of its own, and another window may get its release.
void ChartMouse::FollowControlKey() {
    if (IsKeyPressed(VK_CONTROL)) return;
    m_pointerTimer.Stop();
    if (WindowFromPoint(GetCursorPos()) == &m_view) ShowPointer();
}

// ---- Buttons

void ChartMouse::OnLButtonDown(UINT flags, CPoint point) {
    FlushMouseMove();
    m_nPressedPane = -1;
    m_pressedAt = point;
    m_pressedWith = flags & (MK_SHIFT | MK_CONTROL);
    if (m_view.m_lines.Offer(point, [&](PaneLines& lines) { return lines.OnLButtonDown(flags, point); })) return SetToolCursor();
    if (m_view.m_pHScale && m_view.m_pHScale->HandleLButtonDown(flags, point)) return;
    if (PressSeparator(flags, point)) return;
    for (int i = 0; i < int(m_view.m_arrPanes.size()); ++i) {
        CDataPane& pane = *m_view.GetPane(i);
        if (pane.HandleLButtonDown(flags, point)) {
            m_nPressedPane = m_view.m_nActivePane = i;
            return;
        }
        if (pane.GetVScale()->HandleLButtonDown(flags, point)) return;
    }
}

bool ChartMouse::PressSeparator(UINT flags, CPoint point) {
    const int below = SeparatorAt(point, flags & MK_CONTROL);
    if (!below) return false;
    m_view.m_nActivePane = below;
    m_separators.BeginDrag(below, point);
    return true;
}

// True for a line. Whoever pulls the chart means nothing that happens to lie where he has pressed.
bool ChartMouse::ChooseAtPress(CPoint release) {
    CDataPane* pressed = m_view.GetPane(m_nPressedPane);
    if (!pressed || !pressed->HasCapture()) return false;
    if (pressed->IsPulled(release)) {
        m_view.m_lastGesture.TakePull();
        PaneLines::NotePull();
        return false;
    }
    if (!CurrentTool() && !(m_pressedWith & MK_CONTROL) && m_view.m_lines.ClickAt(m_pressedAt)) {
        pressed->EndPress();
        return true;
    }
    m_view.m_lines.ReleaseSelected(pressed);
    m_view.m_studies.ReleaseSelected(pressed);
    pressed->ChooseAt(m_pressedAt);
    return false;
}

void ChartMouse::OnLButtonUp(UINT flags, CPoint point) {
    FlushMouseMove();
    CDataPane* price = m_view.GetPricePane();
    if (price) price->RenewReference();
    if (m_separators.IsDragged()) return m_separators.EndDrag();
    if (m_view.m_lines.Ask([&](PaneLines& lines) { return lines.OnLButtonUp(flags, point); })) return SetToolCursor();

    // Whoever has the mouse gets the release, wherever it happens.
    const auto isTaken = [&](CScalePane& scale) { return scale.HasCapture() && scale.HandleLButtonUp(flags, point); };
    const bool taken = (m_view.m_pHScale && isTaken(*m_view.m_pHScale))
                       || std::ranges::any_of(m_view.m_arrPanes, [&](const auto& pane) { return isTaken(*pane->GetVScale()); });
    // The desktop may hand on the release so late that the next letter, a capital, is already on its way. With Ctrl it selects a range of
    // bars.
    const bool wantsAlert = !taken && m_pressedWith == MK_SHIFT && !CurrentTool() && m_nPressedPane == 0 && m_view.PaneAt(point) == 0
                            && !m_view.m_bDragScrolling;
    if (ChooseAtPress(point)) return SetToolCursor();
    if (!taken && !ExchangePanes(flags, point)) {
        if (price && (m_pressedWith & MK_CONTROL)) SelectRecords(m_pressedWith);
        const auto& panes = m_view.m_arrPanes;
        auto pane = std::ranges::find_if(panes, [](const auto& each) { return each->HasCapture(); });
        if (pane != panes.end())
            (*pane)->HandleLButtonUp(flags, point);
        else
            pane = std::ranges::find_if(panes, [&](const auto& each) { return each->HandleLButtonUp(flags, point); });
        if (price && pane == m_view.m_arrPanes.begin() && m_view.m_bCursorTracking) price->MarkClickedPrice(); // others have other values
    }
    m_view.OnSetCursor(&m_view, HTCLIENT, 0); // while pressed it showed how the pane can be dragged
    m_view.RefreshCursorWindow();
    if (const TRecSetCurve* curve = m_view.GetCurve(0); curve && wantsAlert)
        curve->AddAlert(price->GetVScale()->ValueFromY(price->ToPanePoint(point).y));
}

// A study pane dropped on another one takes its place. Whoever pulls it sideways means the time, and his hand may sink.
bool ChartMouse::ExchangePanes(UINT flags, CPoint point) {
    if (std::abs(point.y - m_pressedAt.y) <= std::abs(point.x - m_pressedAt.x)) return false;
    const int target = m_view.PaneAt(point);
    CDataPane* pressed = m_view.GetPane(m_nPressedPane);
    if (m_nPressedPane < 1 || target < 1 || target == m_nPressedPane || !pressed) return false;
    pressed->HandleLButtonUp(flags, point); // it gives the mouse back
    std::swap(m_view.m_arrPanes[size_t(m_nPressedPane)], m_view.m_arrPanes[size_t(target)]);
    m_nPressedPane = -1;
    m_view.LayoutPanes();
    Frame().MarkWorkspaceDirty();
    m_view.RefreshCursorWindow();
    m_view.SafeInvalidate();
    return true;
}

void ChartMouse::SelectRecords(UINT flags) {
    if (!m_view.m_bCursorTracking) {
        m_view.m_cursor.SetCursorTracking(true);
        AfxMessageBox("Tellwick just turned cursor-tracking on. Please begin again.", MB_OK, "Tellwick");
        return;
    }
    constexpr int kBlinkMs = 500;
    BarSelection& selection = m_view.m_selection;
    if (!(flags & MK_SHIFT ? selection.SelectTo(m_view.m_nCursorRecord) : selection.Select(m_view.m_nCursorRecord))) return;
    m_blinkTimer.Start(kBlinkMs);
    m_view.SafeInvalidate();
}

void ChartMouse::Blink() {
    if (!m_view.m_selection.Blink()) m_blinkTimer.Stop();
    m_view.InvalidatePanes();
}

void ChartMouse::OnLButtonDblClk(UINT flags, CPoint point) {
    FlushMouseMove();
    if (m_view.m_lines.Offer(point, [&](PaneLines& lines) { return lines.OnLButtonDblClk(flags, point); })) return SetToolCursor();
    if (PressSeparator(flags, point)) return;
    m_pressedAt = point;
    m_nPressedPane = m_view.PaneAt(point);
    if (CDataPane* pane = m_view.GetPane(m_nPressedPane)) pane->OnLButtonDblClk(point);
}

void ChartMouse::OnRButtonUp(CPoint point) {
    FlushMouseMove();
    if (PaneLines::AbandonNewLine()) return SetToolCursor();
    const int index = m_view.PaneAt(point);
    if (index < 0 || m_view.m_lines.DisplayLineMenu(point)) return;
    m_view.m_nActivePane = index;
    if (AllCharts().m_nTool != ID_TOOL_POINTER) {
        ChooseTool(ID_TOOL_POINTER);
        m_view.OnSetCursor(&m_view, HTCLIENT, 0);
        return;
    }
    CDataPane& pane = *m_view.GetPane(index);
    m_view.m_studies.ReleaseSelected(&pane);
    pane.Studies().SelectStudyAt(point);
    m_view.m_menus.DisplayMenuOf(index, point);
}
