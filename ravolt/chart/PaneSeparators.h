// The bars between the panes of a chart, which can be dragged to give one pane more room and the other less. Owned by the chart's window.
#pragma once
#include "platform/ui/include/DC.h"

class EChartView;

class PaneSeparators {
public:
    static constexpr int kHeight = 4;

    explicit PaneSeparators(EChartView& view) : m_view(view) {}

    int At(CPoint point) const; // the pane below it, 0: none; also from a little beside it
    void Draw(CDC& dc) const;

    void BeginDrag(int pane, CPoint point);
    bool IsDragged() const { return m_pane != 0; }
    void Drag(CPoint point); // ends when another window has taken the mouse
    void EndDrag();

private:
    CRect DraggedBar() const;
    int MiddleOf(int pane) const; // of the bar above it

    EChartView& m_view;
    int m_pane = 0; // below the dragged one
    int m_y = 0;    // where that is now
    int m_grip = 0; // how far below its middle the mouse has taken it
};
