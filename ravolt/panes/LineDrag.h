// The mouse at work on one drawing: it places its points one after the other, or moves one of them or the whole. The pane's lines own it
// for that time. Each step starts from the drawing as it was at the last click, so nothing adds up, and giving up loses nothing.
#pragma once
#include "ravolt/panes/Line.h"
#include "ravolt/panes/Pane.h"

class LineDrag {
public:
    enum Kind {
        kPlacing,  // a new drawing, whose first point is set
        kDragging, // until the button is released
        kCarrying  // a clone, until the next click
    };
    LineDrag(Kind kind, CLine& line, const ChartAxes& axes, CPoint start);

    void Drag(const ChartAxes& axes, CPoint point, UINT flags);
    bool OnButton(const ChartAxes& axes, CPoint point, UINT flags, bool released); // true: the work is done
    void GiveUp() { m_line.EditPieces() = m_before; }

    Kind GetKind() const { return m_kind; }
    CLine& Line() const { return m_line; }
    bool HasChanged() const { return m_line.Pieces() != m_before; }
    void NoteStored() { m_isStored = true; }
    bool IsStored() const { return m_isStored; } // the workspace's file has the drawing as it was on its way
    int Step() const { return m_step; }          // of placing three points: 1 once the first leg has a length, 2 once it is fixed

private:
    static constexpr int kWhole = Figures::kNoPoint;
    bool MovePoint(const ChartAxes& axes, CPoint point, UINT flags);
    bool FixPoint(const ChartAxes& axes, CPoint point, bool released);
    void Restart(CPoint point);

    const Kind m_kind;
    CLine& m_line;
    std::vector<CChartLine> m_before;
    int m_point; // that follows the mouse, or kWhole
    int m_step = 0;
    bool m_isStored = false;
    CDragTracker m_tracker{3, 3};
    CCharPoint m_grabbed; // what was under the mouse; the chart may scroll during a drag
};
