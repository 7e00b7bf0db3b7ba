// The menus behind the right button of a chart, and the web pages for its symbol.
#pragma once
#include "platform/core/include/Geometry.h"
#include "ravolt/chart/ChartPart.h"

class ChartMenus : public ChartPart {
public:
    explicit ChartMenus(EChartView& view);

    void DisplayMenuOf(int pane, CPoint point); // or of its selected study
    void DisplayMenuOfSelection();              // for the menu key: of the selected line or study, else of the prices
    int Pane() const { return m_nMenuPane; }    // whose menu gives the command; 0 without one
    void ForgetPane() { m_nMenuPane = 0; }

private:
    void ShowMenu(UINT resource, CPoint point);
    void OnChartURL(UINT id);

    int m_nMenuPane = 0;
};
