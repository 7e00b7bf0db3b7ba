// The cursor of a chart, and the window that shows the values under it. Owned by the chart's window.
#pragma once
#include "ravolt/chart/CursorWnd.h"

#include <memory>

class ChartCursor {
public:
    explicit ChartCursor(EChartView& view) : m_view(view) {}

    void SetCursorTracking(int on);
    void ShowDataWindow(int show);
    bool IsDataWindowVisible() const { return m_pCursorWnd && m_pCursorWnd->IsVisible(); }
    void ResetCursorWindow();                // back to its corner
    void UpdateCursorWindow(int32_t record); // only when there is one, like the next ones
    void RefreshCursorWindow();
    void Relayout();
    void KeepVisible();

    void OnCursorTime(uint32_t time, uint32_t next); // of the bar under another chart's cursor, and of the one behind it
    void ToggleLock();
    void ReturnToLock(); // after another symbol or interval, whose records have other numbers
    void AddCursorLabels(int32_t record, std::vector<CursorLabel>& labels);
    void OnCursorLabelClick(int line, int y);

    void Save(StreamData& stream) const;
    void Load(StreamData& stream, bool layout);

private:
    void CreateCursorWindow();

    EChartView& m_view;
    std::unique_ptr<ECursorWnd> m_pCursorWnd;
    uint32_t m_lockedTime = 0;
};
