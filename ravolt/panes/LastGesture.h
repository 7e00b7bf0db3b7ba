// The last press of the mouse in a chart: a click, or a pull of its bars. Delete asks before it removes another pane than the clicked one.
// Owned by the chart.
#pragma once
#include "ravolt/base/LastTouch.h"

#include <optional>

class CDataPane;

class LastGesture {
public:
    void TakePress(const CDataPane* pane); // of any button; null beside the panes
    void TakePull();                       // that press has moved the bars, so it was no click
    void TakeScroll() { m_hasScrolled = true; }

    bool HasScrolled() const { return m_hasScrolled || m_pullEnd; } // since he last clicked: the arrows go on with that

    bool IsLatest() const { return !m_touch.PressesSince(); }                      // on the whole screen
    uint64_t Time() const { return m_touch.Time(); }                               // as TickCount64() counts
    bool PointsPast(const CWnd& chart) const { return m_touch.PointsPast(chart); } // with the mouse, by now
    bool IsLongAgo() const; // he has been in another program since, or an alert's dialog has come up, or was pulled aside
    const std::optional<CPoint>& PullEnd() const { return m_pullEnd; } // on the screen; none behind a click
    const CDataPane* ClickedPane() const { return m_clickedPane; }     // behind a pull, that of the click before; it may be gone

private:
    LastTouch m_touch;
    const CDataPane* m_clickedPane = nullptr;
    const CDataPane* m_clickedBefore = nullptr; // null when something outside the chart was pressed between
    std::optional<CPoint> m_pullEnd;
    bool m_hasScrolled = false; // by the wheel or a key that means no line
};
