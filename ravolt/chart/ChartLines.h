// What a chart does for its drawings: their commands, their menu, and which pane's get the mouse.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/chart/ChartPart.h"

class CDataPane;
class PaneLines;

class ChartLines : public ChartPart {
public:
    explicit ChartLines(EChartView& view);

    bool Ask(const std::function<bool(PaneLines&)>& question); // of each pane, up to the first yes; that may have closed the chart
    bool Offer(CPoint point, const std::function<bool(PaneLines&)>& offer);
    void ReleaseSelected(const CDataPane* except = nullptr);
    bool ClickAt(CPoint point); // false when no line is there, like the next
    bool DisplayLineMenu(CPoint point);
    bool DisplaySelectedLineMenu(); // false when none is selected

private:
    bool HitAt(CPoint point);
    bool MayRemove(const std::string& whose); // asks
    void OnEditLines();
    void ShowHitLineMenu(CPoint point); // of the active pane
};
