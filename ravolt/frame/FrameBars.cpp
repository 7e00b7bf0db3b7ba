#include "ravolt/frame/FrameBars.h"

#include "ravolt/base/commands.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"

enum BarId : UINT { kExpressionBar = 111, kMainBar = 59392, kStudiesBar = 59640, kDrawBar = 59643, kChartBar = 59646 };
static const char* const kStateName = "eBar\\conf";

// clang-format off
constexpr UINT kMainButtons[] = {
    ID_NEW_CHART, ID_NEW_TIME_AND_SALES, ID_NEW_BAR_DATA, 0,
    ID_NEW_QUOTE_SHEET, ID_NEW_SINGLE_QUOTE, ID_NEW_HOT_LIST, ID_NEW_OPTION_MONTAGE, 0,
    ID_NEW_MARKET_DEPTH, ID_NEW_REGIONALS, 0, ID_NEW_BROWSER, 0, ID_FONT, ID_GRID, 0, ID_OPEN_WORKSPACE, ID_SAVE_WORKSPACE};
constexpr UINT kChartButtons[] = {
    ID_STYLE_BAR, ID_STYLE_CANDLE, ID_STYLE_LINE, ID_STYLE_HISTOGRAM, 0,
    ID_LOG_SCALE, ID_AUTO_SCALE_ALL, ID_AUTO_SCALE_PRICE, 0,
    ID_CURSOR_TRACKING, ID_DATA_WINDOW, ID_SNAPSHOT_BAR, 0,
    ID_SPACING_MORE, ID_SPACING_LESS, ID_WIDTH_MORE, ID_WIDTH_LESS, ID_SPACING_RESET};
constexpr UINT kDrawButtons[] = {
    ID_TOOL_POINTER, ID_TOOL_LINE, ID_TOOL_RAY, ID_TOOL_EXTENDED, ID_TOOL_RETRACEMENT, ID_TOOL_PROJECTION, ID_TOOL_EXTENSION,
    ID_TOOL_FIBONACCI_TIME, ID_TOOL_CIRCLES, ID_TOOL_FIBONACCI_CYCLES, ID_TOOL_TIME_CYCLES, ID_TOOL_REGRESSION,
    ID_TOOL_PITCHFORK, ID_TOOL_PITCHFORK_SCHIFF, ID_TOOL_PITCHFORK_INSIDE, ID_TOOL_PITCHFAN, ID_TOOL_NOTE, 0, ID_PRICE_MAGNET, 0, ID_LINE_PREFERENCES};
constexpr UINT kStudiesButtons[] = {
    ID_TOGGLE_WAVE, ID_TOGGLE_FLOAT_TURNOVER, ID_TOGGLE_VOLUME_AT_PRICE, ID_TOGGLE_DAILY_PIVOT, ID_TOGGLE_WEEKLY_PIVOT, ID_TOGGLE_PARABOLIC_SAR};
// clang-format on

// The commands of the View menu that show or hide a bar. A later bar adds its row.
static constexpr struct {
    UINT command, bar;
} kToggles[] = {{ID_VIEW_EXPRESSION_BAR, kExpressionBar},
                {ID_VIEW_CHART_BAR, kChartBar},
                {ID_VIEW_DRAWING_BAR, kDrawBar},
                {ID_VIEW_STUDIES_BAR, kStudiesBar}};

static CControlBar* BarOf(const CFrameWnd& frame, UINT command) {
    for (const auto& row : kToggles)
        if (row.command == command) return frame.GetControlBar(row.bar);
    return nullptr;
}
static bool IsShown(const CControlBar& bar) { return bar.GetStyle() & WS_VISIBLE; }

FrameBars::FrameBars(CMainFrame& frame) : FramePart(frame) {
    for (const auto& row : kToggles) {
        OnCommand(row.command, &FrameBars::OnToggleBar);
        OnUpdateCommand(row.command, &FrameBars::OnUpdateToggleBar);
    }
    OnCommand(ID_DOCK_ALL, &FrameBars::DockAll);
}

void FrameBars::Create() {
    m_frame.EnableDocking(CBRS_ALIGN_ANY);
    m_wndMainToolBar.Make(m_frame, kMainBar, "Ravolt", 26657, kMainButtons, true);
    m_wndChartToolBar.Make(m_frame, kChartBar, "Chart", 26628, kChartButtons, true);
    m_wndDrawToolBar.Make(m_frame, kDrawBar, "Drawing", 261, kDrawButtons, false);
    m_wndStudiesToolBar.Make(m_frame, kStudiesBar, "Studies", 26627, kStudiesButtons, false);
}

void FrameBars::DockNextTo(CControlBar& bar, CControlBar& neighbour) {
    if (!bar.m_hWnd) return;
    m_frame.RecalcLayout();
    const DWORD side = neighbour.GetBarStyle() & CBRS_ALIGN_ANY;
    CRect place = neighbour.GetWindowRect();
    if (side & (CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM))
        place.OffsetRect(1, 0);
    else
        place.OffsetRect(0, 1);
    m_frame.DockControlBar(&bar, side, neighbour.m_hWnd ? &place : nullptr);
}

void FrameBars::DockAll() {
    CControlBar* first = m_frame.GetControlBar(kExpressionBar);
    if (first) m_frame.DockControlBar(first, CBRS_ALIGN_TOP);
    m_frame.DockControlBar(&m_wndChartToolBar, CBRS_ALIGN_LEFT);
    DockNextTo(m_wndDrawToolBar, m_wndChartToolBar);
    if (first)
        DockNextTo(m_wndMainToolBar, *first);
    else
        m_frame.DockControlBar(&m_wndMainToolBar, CBRS_ALIGN_TOP);
    DockNextTo(m_wndStudiesToolBar, m_wndMainToolBar);
}

void FrameBars::LoadState() { m_frame.LoadBarState(kStateName); }
void FrameBars::SaveState() const { m_frame.SaveBarState(kStateName); }

void FrameBars::OnToggleBar(UINT id) {
    if (CControlBar* bar = BarOf(m_frame, id)) m_frame.ShowControlBar(bar, !IsShown(*bar));
}

void FrameBars::OnUpdateToggleBar(CCmdUI& ui) {
    const CControlBar* bar = BarOf(m_frame, ui.m_nID);
    ui.Enable(bar != nullptr);
    ui.SetCheck(bar && IsShown(*bar));
}
