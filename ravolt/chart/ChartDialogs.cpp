#include "ravolt/chart/ChartDialogs.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/SmallCtrls.h"

using namespace dlg;

// clang-format off
static const DlgRow s_chartColors[] = {
    Group("Candlesticks"), Colour(1105, "Up:", &ChartColors::candleUp), Colour(1106, "Down:", &ChartColors::candleDown),
    Group("Bars"), Colour(1103, "Up:", &ChartColors::up), Colour(1789, "Down:", &ChartColors::down),
    Group("General"),
        Colour(1104, "Filtered Ticks:", &ChartColors::filteredTicks), Colour(1107, "Text:", &ChartColors::text),
        Colour(1108, "Background:", &ChartColors::back), Colour(1109, "Grid:", &ChartColors::grid), Colour(1110, "Cursor:", &ChartColors::cursor),
    Buttons(), Push(1, "OK"), Push(2, "Cancel"),
};
static const DlgRow s_cursorColors[] = {
    Colour(1107, "Text:", &CDlgCursorWndColor::m_text).Auto(), Colour(1108, "Background:", &CDlgCursorWndColor::m_back).Auto(),
    Buttons(), Push(1, "OK"), Push(2, "Cancel"),
};
static const DlgRow s_goToDate[] = {
    Date(59172, "Date:", &CDlgGoToDate::m_date).Focus(),
    Group("Position Date at"),
        Radio(&CDlgGoToDate::m_position, DlgOption{59173, "Left"}, DlgOption{59174, "Center"}, DlgOption{59175, "Right"}),
    Buttons(), Push(1, "OK"), Push(2, "Cancel"),
};
// clang-format on

CDlgChartColor::CDlgChartColor(const ChartColors& colors, CWnd* parent)
    : CDialog(222, "Colors", s_chartColors, &m_colors, parent), m_colors(colors) {}

CDlgCursorWndColor::CDlgCursorWndColor(COLORREF text, COLORREF back, CWnd* parent)
    : CDialog(1616, "Colors", s_cursorColors, this, parent), m_text(int32_t(text)), m_back(int32_t(back)) {}

// ---- Go to a date

constexpr int kFirstYear = 1801;

CDlgGoToDate::CDlgGoToDate(CWnd* parent) : CDialog(2605, "Go To Date", s_goToDate, this, parent), m_date(Now()) {}

void CDlgGoToDate::OnOK() {
    std::tm date{}; // the field's seconds don't reach back before 1970
    const auto* field = dynamic_cast<const CDateTimeCtrl*>(GetDlgItem(59172));
    if (!UpdateData() || !field || !field->GetTime(date)) return;
    m_chosen = 0;
    m_chosen.SetYMD(date.tm_year + 1900, date.tm_mon + 1, date.tm_mday);
    if (date.tm_year + 1900 < kFirstYear)
        AfxMessageBox(Format(LoadString(621), kFirstYear));
    else if (m_chosen > GetLocalETime())
        AfxMessageBox(LoadString(750));
    else
        EndDialog(IDOK);
}
