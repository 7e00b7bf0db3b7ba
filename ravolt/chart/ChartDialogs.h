// The colours of charts and of their cursor window, and the choice of a date to go to.
#pragma once
#include "ECommon/ETime.h"
#include "platform/ui/include/Dialog.h"

struct ChartColors { // in the order of the dialog
    int32_t candleUp, candleDown, up, down, filteredTicks, text, back, grid, cursor;
};
class CDlgChartColor : public CDialog {
public:
    explicit CDlgChartColor(const ChartColors& colors, CWnd* parent = nullptr);
    ChartColors m_colors;
};

class CDlgCursorWndColor : public CDialog { // -1: the line's own colour
public:
    CDlgCursorWndColor(COLORREF text, COLORREF back, CWnd* parent = nullptr);
    int32_t m_text, m_back;
};

class CDlgGoToDate : public CDialog {
public:
    explicit CDlgGoToDate(ETime today, CWnd* parent = nullptr); // by the clock that the user sees
    ETime GetDate() const { return m_chosen; }                  // at midnight
    int32_t m_position = 2;                                     // left, centre, right
    int64_t m_date;                                             // shown at first

protected:
    void OnOK() override;

private:
    ETime m_today, m_chosen;
};
