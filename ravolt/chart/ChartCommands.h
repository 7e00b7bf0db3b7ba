// The commands that change the look of one chart, and those that open other windows for its symbol. Owned by the chart's window.
#pragma once
#include "ravolt/chart/ChartPart.h"

class CHScalePane;

class ChartCommands : public ChartPart {
public:
    explicit ChartCommands(EChartView& view);
    void OnBroadcastCommand(UINT id, int value); // from another chart, which says the state

    // Each tells the workspace
    void SetChartStyle(int style);
    void SetLogScale(int on);
    void SetAutoScale(int on);
    void SetAutoScalePrice(int on);
    void SetGrid(int on);
    void SetLeadingZeros(int on);
    void SetShowPriceLabel(int on);
    void SetShowStudyLabels(int on);
    void SetShowCursorPriceLabel(int on);
    void SetShowClickPriceLabel(int on);
    void SetExtCursorSend(int on);
    void SetExtCursorReceive(int on);
    void SetRememberVScale(int on);
    void ChangeBars(bool (CHScalePane::*change)()); // their spacing or width
    void ResetSpacing();

private:
    void ChangeDisplay(int& setting, int on);
    void OnRememberVScale();
    void OnFont();
    void OnColors();
    void OnSymbolWindow(UINT id);
    void OnGoToDate();
    void OnEmitTick();
};
