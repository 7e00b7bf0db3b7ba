// Keys and the mouse in a table, and the cursors of other windows.
#include "platform/core/include/Services.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/Preferences.h"
#include "ravolt/base/messages.h"
#include "ravolt/table/BASView.h"

#include <algorithm>
#include <cmath>

// ---- Keys and the wheel

void EBASView::ScrollRecords(int count) {
    m_awaitedTimes.reset();
    m_records.ScrollBy(count);
    ShowRecords();
}

void EBASView::OnVScroll(UINT code, UINT, CWnd*) {
    const int page = std::max(VisibleLines(), 1);
    switch (code) {
    case SB_LINEUP: return ScrollRecords(1);
    case SB_LINEDOWN: return ScrollRecords(-1);
    case SB_PAGEUP: return ScrollRecords(page);
    case SB_PAGEDOWN: return ScrollRecords(-page);
    }
}

void EBASView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
    if (key != VK_HOME)
        GridView::OnKeyDown(key, repeat, flags);
    else if (IsKeyPressed(VK_SHIFT))
        Frame().SendMessageToAllViews(WM_VIEW_COMMAND, kScrollToNewest, 1);
    else
        ReturnToLiveEnd();
}

void EBASView::OnChar(UINT character, UINT, UINT) { Frame().ForwardKeyToToolbar(character); }

// ---- Dragging the rows. The further the pointer goes, and the longer the button is held, the faster they run.

void EBASView::OnLButtonDown(UINT flags, CPoint point) {
    constexpr UINT kStepMs = 100;
    if (point.y < LinesTop()) return GridView::OnLButtonDown(flags, point);
    SetCapture();
    SetCursor(LoadStandardCursor(IDC_SIZENS));
    m_drag = {.anchorY = point.y, .keys = flags};
    SetTimer(kTimerDragScroll, kStepMs, [this] { StepDragScroll(); });
}

void EBASView::OnMouseMove(UINT flags, CPoint point) {
    constexpr int kLeastMove = 8;
    constexpr double kSpeedPerPixel = 0.1;
    if (!m_drag) return GridView::OnMouseMove(flags, point);
    const int dy = point.y - m_drag->anchorY;
    if (std::abs(dy) < kLeastMove) return;
    const bool turned = m_drag->speed * dy < 0;
    m_drag->speed = turned ? 0 : m_drag->speed + dy * kSpeedPerPixel;
    m_drag->anchorY = point.y;
}

void EBASView::StepDragScroll() {
    constexpr double kFastest = 1000, kGrowth = 1.1;
    if (std::abs(m_drag->speed) < kFastest) m_drag->speed *= kGrowth;
    const int step = int(std::lround(m_drag->speed));
    if (step == 0) return;
    m_drag->scrolled = true;
    ScrollRecords(step);
}

void EBASView::OnCaptureChanged(CWnd* next) {
    GridView::OnCaptureChanged(next);
    if (next == this) return;
    KillTimer(kTimerDragScroll);
    m_drag.reset();
}

// ---- Clicks

void EBASView::OnLButtonUp(UINT flags, CPoint point) {
    if (!m_drag) return GridView::OnLButtonUp(flags, point);
    const DragScroll drag = *std::exchange(m_drag, {});
    KillTimer(kTimerDragScroll);
    ReleaseCapture();
    SetCursor(LoadStandardCursor(IDC_ARROW));
    if (point.y < LinesTop() || !GetClientRect().PtInRect(point)) return;

    const TableRow& row = m_records.Row(LineAt(point.y));
    const int32_t record = row.record;
    const bool exists = row.exists;
    if (exists) SendCursorTime(record);
    if (!drag.scrolled && !(drag.keys & MK_CONTROL)) {
        m_selectAnchor.reset();
        m_selection.Clear();
    } else if (!drag.scrolled && exists)
        Select(record, drag.keys & MK_SHIFT);
    ShowRecords();
}

void EBASView::Select(int32_t record, bool range) {
    m_highlight.SetRange(record, record);
    const int32_t anchor = range ? m_selectAnchor.value_or(record) : record;
    m_selectAnchor = record;
    if (!IsTape() && m_records.Set()->GetIntervalDWord() != ETime::kDaily) {
        AfxMessageBox("Only daily summary data can be edited.", MB_OK, "Edit Summary Data");
        return;
    }
    for (int32_t each = std::min(anchor, record); each <= std::max(anchor, record); ++each) m_selection.Toggle(each, anchor != record);
}

// ---- Extended cursor tracking

void EBASView::SendCursorTime(int32_t record) {
    uint32_t time = 0, next = 0;
    const TRecordSet& set = *m_records.Set();
    if (!Prefs().m_bExtendedCursorTracking || !m_tracking.sendsCursor || !set.GetETime(record, TRecordSet::OpenTime, &time)) return;
    if (!set.GetETime(record + 1, TRecordSet::OpenTime, &next)) next = time; // the newest tick
    m_highlight.SetRange(record, record);
    m_sending = true;
    Frame().SendMessageToAllViews(WM_EXTENDED_CURSOR_TIME, next, LPARAM(time));
    m_sending = false;
}

LRESULT EBASView::OnCursorTime(WPARAM end, LPARAM begin) {
    if (!Prefs().m_bExtendedCursorTracking || m_sending || !m_tracking.receivesCursor || !m_records.Set()) return 1;
    m_highlight.Clear();
    m_awaitedTimes = {uint32_t(begin), uint32_t(end)};
    MarkCursorTimes();
    if (const auto loaded = m_records.Loaded(); m_awaitedTimes && loaded) m_records.ScrollTo(loaded->first); // which asks for older ones
    ShowRecords();
    return 1;
}

void EBASView::MarkCursorTimes() {
    if (!m_awaitedTimes) return;
    const auto loaded = m_records.Loaded();
    const auto marked = m_records.RecordsBetween(m_awaitedTimes->begin, m_awaitedTimes->end);
    if (marked) {
        m_highlight.SetRange(marked->first, marked->last);
        m_records.Center(*marked);
    }
    const bool liesBefore = !loaded || (!marked && m_records.RecordFrom(m_awaitedTimes->begin) == loaded->first);
    if (!liesBefore) m_awaitedTimes.reset();
}

void EBASView::ClearHighlight() {
    m_highlight.Clear();
    m_awaitedTimes.reset();
}
