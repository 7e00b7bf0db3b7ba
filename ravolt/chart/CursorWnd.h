// The small window over a chart that lists the values of the record under the cursor. The chart owns the object.
#pragma once
#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/Wnd.h"
#include "ravolt/panes/CursorLabel.h"

#include <vector>

class EChartView;
class StreamData;

class ECursorWnd : public CWnd {
public:
    explicit ECursorWnd(EChartView& view);
    bool Create();
    void Show(bool show);
    bool IsVisible() const { return m_hWnd && GetStyle() & WS_VISIBLE; } // also in a minimised chart
    void MoveToOrigin();
    void KeepInView();            // back to the corner when nothing of it can be seen
    void Reset(bool clearRecord); // the lines are others now
    void SetRecord(int32_t record);
    void Relayout(); // the chart's font has changed
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);

protected:
    void OnPaint() override;
    BOOL OnEraseBkgnd(CDC&) override { return TRUE; }
    UINT OnNcHitTest(CPoint) override { return HTCAPTION; } // a press anywhere drags it
    void OnMove(int x, int y) override;
    void OnNcLButtonDblClk(UINT hit, CPoint screen) override;

private:
    void Refresh();
    bool IsCard() const; // without colours of its own the prices stand on a quiet card
    CSize Padding() const;
    bool Layout(); // false without a line
    const LOGFONT& GetLabelFont() const;
    LRESULT OnRightClick(WPARAM hit, LPARAM);
    void OnFont();
    void OnUseChartFont();
    void OnColors();
    void Changed(); // by the user

    EChartView& m_view;
    std::vector<CursorLabel> m_labels;
    int m_cxText = 0, m_cxTitle = 0, m_cyLine = 0;
    bool m_bDirty = true;
    bool m_placing = false; // moved by the program, not by the user
    int32_t m_nRecord = 0;
    int m_bOwnFont = 0;
    LOGFONT m_logFont;
    COLORREF m_crTextOverride = kNoColor, m_crBackOverride = kNoColor;
};
