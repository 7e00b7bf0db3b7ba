#include "ravolt/chart/ChartDialogs.h"

#include "ECommon/DisplayTime.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/SmallCtrls.h"

using namespace dlg;
constexpr UINT kDateField = 59172;

// clang-format off
static const DlgRow s_chartColors[] = {
    Group("Candlesticks"), Colour(1105, "Up:", &ChartColors::candleUp), Colour(1106, "Down:", &ChartColors::candleDown),
    Group("Bars"), Colour(1103, "Up:", &ChartColors::up), Colour(1789, "Down:", &ChartColors::down),
    Group("General"),
        Colour(1104, "Filtered Ticks:", &ChartColors::filteredTicks), Colour(1107, "Text:", &ChartColors::text),
        Colour(1108, "Background:", &ChartColors::back), Colour(1109, "Grid:", &ChartColors::grid), Colour(1110, "Cursor:", &ChartColors::cursor),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"),
};
static const DlgRow s_cursorColors[] = {
    Colour(1107, "Text:", &CDlgCursorWndColor::m_text).Auto(), Colour(1108, "Background:", &CDlgCursorWndColor::m_back).Auto(),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"),
};
static const DlgRow s_goToDate[] = {
    Date(kDateField, "Date:", &CDlgGoToDate::m_date).Focus(),
    Group("Position Date at"),
        Radio(&CDlgGoToDate::m_position, DlgOption{59173, "Left"}, DlgOption{59174, "Center"}, DlgOption{59175, "Right"}),
    Buttons(), Push(IDOK, "OK"), Push(IDCANCEL, "Cancel"),
};
// clang-format on

CDlgChartColor::CDlgChartColor(const ChartColors& colors, CWnd* parent)
    : CDialog(222, "Colors", s_chartColors, &m_colors, parent), m_colors(colors) {}

CDlgCursorWndColor::CDlgCursorWndColor(COLORREF text, COLORREF back, CWnd* parent)
    : CDialog(1616, "Colors", s_cursorColors, this, parent), m_text(int32_t(text)), m_back(int32_t(back)) {}

// ---- Go to a date

constexpr int kFirstYear = 1801;

CDlgGoToDate::CDlgGoToDate(ETime today, CWnd* parent)
    : CDialog(2605, "Go To Date", s_goToDate, this, parent), m_date(DateForPicker(today)), m_today(today) {}

void CDlgGoToDate::OnOK() {
    std::tm date{}; // the field's seconds don't reach back before 1970
    const auto* field = dynamic_cast<const CDateTimeCtrl*>(GetDlgItem(kDateField));
    if (!UpdateData() || !field || !field->GetTime(date)) return;
    m_chosen = 0;
    m_chosen.SetYMD(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday);
    if (date.tm_year + 1900 < kFirstYear)
        AfxMessageBox(Format("Date older than %d is not supported.", kFirstYear));
    else if (m_chosen > m_today)
        AfxMessageBox("Date exceeds today.");
    else
        EndDialog(IDOK);
}
