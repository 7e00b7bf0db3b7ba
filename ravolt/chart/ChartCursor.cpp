#include "ravolt/chart/ChartCursor.h"

#include "ECommon/Globals.h"
#include "ECommon/StreamData.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/StreamBlock.h"
#include "ravolt/chart/ChartView.h"
#include "ravolt/panes/DataPane.h"

void ChartCursor::CreateCursorWindow() {
    m_pCursorWnd = std::make_unique<ECursorWnd>(m_view);
    m_pCursorWnd->Create();
    m_pCursorWnd->MoveToOrigin();
}

void ChartCursor::SetCursorTracking(int on) {
    m_view.m_bCursorTracking = on;
    if (on) {
        if (m_pCursorWnd)
            m_pCursorWnd->KeepInView();
        else {
            CreateCursorWindow();
            m_pCursorWnd->Show(false);
        }
        if (CDataPane* price = m_view.GetPricePane()) price->GetVScale()->HideClickMarker();
        m_view.m_mouse.TrackSoon();
    } else {
        for (auto& pane : m_view.m_arrPanes) pane->ClearCursor(false);
        if (m_view.m_pHScale) UpdateCursorWindow(m_view.m_pHScale->GetNewestIndex());
    }
    Frame().MarkWorkspaceDirty();
}

void ChartCursor::ShowDataWindow(int show) {
    if (!show) {
        if (m_pCursorWnd) m_pCursorWnd->Show(false);
        Frame().MarkWorkspaceDirty();
        return;
    }
    if (!m_pCursorWnd) CreateCursorWindow();
    m_pCursorWnd->Show(true);
    if (!Globals().m_bCdwAndSnapPane__KeepVisible) m_pCursorWnd->KeepInView();
    if (m_view.m_pHScale) UpdateCursorWindow(m_view.m_pHScale->GetNewestIndex());
    SetCursorTracking(true);
}

void ChartCursor::ResetCursorWindow() {
    if (IsDataWindowVisible()) m_pCursorWnd->MoveToOrigin();
}

void ChartCursor::UpdateCursorWindow(int32_t record) {
    if (m_pCursorWnd) m_pCursorWnd->SetRecord(record);
}

void ChartCursor::RefreshCursorWindow() {
    if (m_pCursorWnd) m_pCursorWnd->Reset(false);
}

void ChartCursor::Relayout() {
    if (m_pCursorWnd) m_pCursorWnd->Relayout();
}

void ChartCursor::KeepVisible() { m_view.KeepChildVisible(m_pCursorWnd.get()); }

void ChartCursor::AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels) {
    if (record == kNoRecord) return;
    for (auto& pane : m_view.m_arrPanes) pane->AddCursorLabels(record, labels);
}

void ChartCursor::OnCursorLabelClick(int line, int y) {
    for (auto& pane : m_view.m_arrPanes) pane->OnCursorLabelClick(line, y);
}

void ChartCursor::OnCursorTime(uint32_t time, uint32_t next) {
    const TRecordSet* set = m_view.GetMainRecordSet();
    if (m_view.m_bCursorLocked || !set || !time || (!m_view.m_bCursorTracking && !m_pCursorWnd)) return;
    const int32_t record = set->GetIndex(time, nullptr);
    if (record == kNoRecord) return;
    // A week begins on a Sunday, and its first day is behind that.
    uint32_t ended, begins;
    const bool isBetween = set->GetETime(record, TRecordSet::CloseTime, &ended) && ended < time
                           && set->GetETime(record + 1, TRecordSet::OpenTime, &begins) && begins < next;
    m_view.SetCursorRecordAll(record + isBetween);
}

void ChartCursor::ToggleLock() {
    m_view.m_bCursorLocked = !m_view.m_bCursorLocked;
    const CDataPane* price = m_view.GetPricePane();
    const TRecordSet* set = m_view.GetMainRecordSet();
    const int32_t record = m_view.m_bCursorLocked && price && set ? price->GetCursorRecord() : kNoRecord;
    if (record == kNoRecord || !set->GetETime(record, TRecordSet::OpenTime, &m_lockedTime)) m_lockedTime = 0;
}

void ChartCursor::ReturnToLock() {
    const TRecordSet* set = m_view.GetMainRecordSet();
    if (!m_view.m_bCursorLocked || !m_view.m_bCursorTracking || !set || !m_lockedTime) return;
    const int32_t record = set->GetIndex(m_lockedTime, nullptr);
    if (record != kNoRecord) m_view.SetCursorRecordAll(record);
}

// ---- In layouts

void ChartCursor::Save(StreamData& stream) const {
    const StreamBlock block(stream);
    stream.PutLong(m_view.m_bCursorTracking);
    stream.PutLong(IsDataWindowVisible());
    if (m_pCursorWnd) m_pCursorWnd->Save(stream);
}

// A layout also hides the window.
void ChartCursor::Load(StreamData& stream, bool layout) {
    const StreamBlock block(stream);
    m_view.m_bCursorTracking = stream.GetLong();
    const bool shown = stream.GetLong() != 0;
    if (shown) {
        if (!m_pCursorWnd) CreateCursorWindow();
        m_pCursorWnd->Load(stream);
    }
    if (m_pCursorWnd && (shown || layout)) m_pCursorWnd->Show(shown);
}
