// The mouse over a chart. The panes and scales do the detailed work; here it is decided who gets what. Owned by the chart's window.
#pragma once
#include "ravolt/chart/ChartTimer.h"
#include "ravolt/chart/PaneSeparators.h"

class ChartMouse {
public:
    explicit ChartMouse(EChartView& view);

    void OnMouseMove(UINT flags, CPoint point); // acts a little later, so that a quick mouse costs no more than a slow one
    void OnMouseLeave();
    void OnLButtonDown(UINT flags, CPoint point);
    void OnLButtonUp(UINT flags, CPoint point);
    void OnLButtonDblClk(UINT flags, CPoint point);
    void OnRButtonUp(CPoint point);
    bool ShowPointer(); // of what is under it; false when nothing has one of its own

    bool IsInside() const { return !m_bTrackLeave; }
    void TrackSoon(); // as if it had moved
    void TrackAnew(); // the numbers of the records mean other bars now
    void FollowScales();
    void ForgetMove(); // one that is still to be acted on
    void ForgetPane() { m_nPressedPane = -1; }
    const PaneSeparators& Separators() const { return m_separators; }

private:
    int SeparatorAt(CPoint point, bool picksBars) const; // the pane below it, 0: none
    void FlushMouseMove();
    void TrackMouse();
    bool ExchangePanes(UINT flags, CPoint point);
    void SelectRecords(UINT flags);
    bool PressSeparator(UINT flags, CPoint point);
    bool ChooseAtPress(CPoint release);
    void Blink();
    void FollowControlKey();

    EChartView& m_view;
    PaneSeparators m_separators{m_view};
    ChartTimer m_moveTimer, m_blinkTimer, m_pointerTimer;
    bool m_bTrackLeave = true; // ask to be told when the mouse leaves
    bool m_bTrackAnew = false;
    UINT m_nMouseFlags = 0; // of the last move
    CPoint m_ptMouse;
    int m_nPressedPane = -1; // in which the left button went down
    CPoint m_pressedAt;
    UINT m_pressedWith = 0; // MK_SHIFT and MK_CONTROL, as they were then
};
