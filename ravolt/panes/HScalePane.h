// The time scale of a chart: equally spaced columns of records, counted back from the newest one, and their labels.
#pragma once
#include "ravolt/panes/ScalePane.h"

#include <algorithm>

class StreamData;
class TRecordSet;

struct HScaleMetrics {
    uint16_t factor = 1;
    uint16_t spacing = 4; // pixels from a record to the next, 1 to 100
    uint16_t width = 1;   // of a bar
    int ComputeNRecs(int pixels) const { return pixels / (spacing * factor > 0 ? spacing * factor : 1); }
};

class CHScalePane : public CScalePane {
public:
    explicit CHScalePane(ChartHost& view);

    int GetBarSpacing() const { return m_metrics.spacing; }
    int GetBarWidth() const { return m_metrics.width; }
    int XFromIndex(int32_t record) const { return m_xLast - (GetLastIndex() - record) * m_metrics.spacing; } // relative to the pane's left
    int32_t XToBarIndex(int x) const { return GetLastIndex() - (m_xLast + m_metrics.spacing / 2 - x) / m_metrics.spacing; }
    int ComputeNRecs() const { return m_metrics.ComputeNRecs(m_xLast); } // how many records are visible
    int ComputeNRecs(int pixels) const { return m_metrics.ComputeNRecs(pixels); }
    int32_t BlankBars() const; // right of the newest one: as many as the user wants, but at most half of the chart

    // The window of records: the newest one, and by how many the chart is scrolled beyond it.
    int32_t GetNewestIndex() const { return m_nNewestIndex; }
    int32_t GetBarOffset() const { return m_nBarOffset; }
    int32_t GetLastIndex() const { return m_nNewestIndex + m_nBarOffset; } // at the right edge
    void PlaceLast(int32_t newest) {
        m_nNewestIndex = newest, m_nBarOffset = 0;
        SetDirty(ChartChange::kLabels);
    }
    void Slide(int32_t count) {
        m_nNewestIndex += count;
        SetDirty(ChartChange::kLabels);
    }
    void ScrollBy(int32_t count) {
        m_nBarOffset += count;
        SetDirty(ChartChange::kLabels);
    }

    // Behind the newest bar there is room for the names of its day's levels, which have no other place after the open.
    void WantRoomUntil(int x) { m_xWanted = std::max(m_xWanted, x); }
    bool FitMargin(); // to what was wanted since the last call; true when the bars have moved

    uint32_t GetAnchorTime() const { return m_anchorTime; } // 0: the newest record
    void SetAnchorTime(uint32_t time) { m_anchorTime = time; }

    // False when there is no change
    bool IncreaseSpacing();
    bool DecreaseSpacing();
    bool IncreaseWidth();
    bool DecreaseWidth();
    void ResetSpacing();

    void Load(StreamData& stream);
    void Save(StreamData& stream) const;
    void Relayout() { OnSize(m_rect.Width(), m_rect.Height()); }

protected:
    void OnSize(int cx, int cy) override;
    void OnMouseMove(UINT flags, CPoint point) override;
    void OnLButtonDown(UINT flags, CPoint point) override;
    void OnLButtonUp(UINT flags, CPoint point) override;
    void BuildLabels(CDC& dc) override;
    void DrawLabels(CDC& dc) override;

private:
    friend class TimeLabels;
    void SetSpacing(int spacing);
    void OnMetricsChanged();
    HScaleMetrics m_metrics;
    int32_t m_nNewestIndex = 0, m_nBarOffset = 0;
    uint32_t m_anchorTime = 0;
    int m_nDataWidth = 0, m_xLast = 0;
    int m_xWanted = 0, m_nameMargin = 0;
    int m_xDrag = 0;
};
