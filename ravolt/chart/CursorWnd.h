// The small window over a chart that lists the values of the record under the cursor. The chart owns the object.
#pragma once
#include "platform/ui/include/Wnd.h"
#include "ravolt/chart/CursorLabel.h"

#include <vector>

class EChartView;
class StreamData;

class ECursorWnd : public CWnd {
public:
    explicit ECursorWnd(EChartView& view);
    bool Create();
    void Show(bool show);
    bool IsVisible() const;
    void MoveToOrigin();
    void KeepInView();
    void Reset(bool clearRecord); // the lines are others now
    void SetRecord(int32_t record, bool updateNow);
    void Refresh();
    void Relayout();
    void Save(StreamData& stream) const;
    void Load(StreamData& stream);

protected:
    void OnPaint() override;
    BOOL OnEraseBkgnd(CDC& dc) override;
    UINT OnNcHitTest(CPoint screen) override; // a press anywhere drags it
    void OnMove(int x, int y) override;
    void OnNcLButtonDblClk(UINT hit, CPoint screen) override;
    void OnContextMenu(CWnd* window, CPoint screen) override;

private:
    bool Layout(); // false without a line
    const LOGFONT& GetLabelFont() const;
    void OnFont();
    void OnUseChartFont();
    void OnColors();

    EChartView& m_view;
    std::vector<CursorLabel> m_labels;
    int m_cxText = 0, m_cxTitle = 0, m_cyLine = 0;
    bool m_bDirty = true;
    int32_t m_nRecord = 0;
    int m_bOwnFont = 0;
    LOGFONT m_logFont;
    COLORREF m_crTextOverride = kNoColor, m_crBackOverride = kNoColor;
};
