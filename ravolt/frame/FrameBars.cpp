#include "ravolt/frame/FrameBars.h"

#include "platform/core/include/Registry.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/Profile.h"
#include "ravolt/base/commands.h"
#include "ravolt/browser/BrowserCommands.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/frame/ExpressionBar.h"
#include "ravolt/frame/MainFrame.h"
#include "ravolt/frame/RegistryCopy.h"
#include "ravolt/options/OptionCommands.h"

#include <algorithm>

enum BarId : UINT {
    kExpressionBar = 111,
    kMainBar = 59392,
    kWaveBar = 59639,
    kStudiesBar = 59640,
    kDrawBar = 59643,
    kBrowserBar = 59644,
    kQuotesBar = 59645,
    kChartBar = 59646
};
static const char* const kStateName = "eBar\\conf";

// clang-format off
constexpr ToolButton kMainButtons[] = {
    {ID_NEW_CHART, "chart"},
    {ID_NEW_TIME_AND_SALES, "time-and-sales"},
    {ID_NEW_BAR_DATA, "table"},
    {},
    {ID_NEW_QUOTE_SHEET, "quote-sheet"},
    {ID_NEW_SINGLE_QUOTE, "single-quote"},
    {ID_NEW_HOT_LIST, "hot-list"},
    {ID_NEW_OPTION_MONTAGE, "option-montage"},
    {},
    {ID_NEW_MARKET_DEPTH, "market-depth"},
    {ID_NEW_REGIONALS, "regionals"},
    {},
    {ID_NEW_BROWSER, "browser"},
    {},
    {ID_FONT, "font"},
    {ID_GRID, "grid"},
    {},
    {ID_OPEN_WORKSPACE, "open"},
    {ID_SAVE_WORKSPACE, "save"},
};
constexpr ToolButton kChartButtons[] = {
    {ID_STYLE_BAR, "bars"},
    {ID_STYLE_CANDLE, "candle"},
    {ID_STYLE_LINE, "line"},
    {ID_STYLE_HISTOGRAM, "histogram"},
    {},
    {ID_LOG_SCALE, "log-scale"},
    {ID_AUTO_SCALE_ALL, "auto-scale-all"},
    {ID_AUTO_SCALE_PRICE, "auto-scale-price"},
    {},
    {ID_CURSOR_TRACKING, "cursor-tracking"},
    {ID_DATA_WINDOW, "data-window"},
    {ID_SNAPSHOT_BAR, "snapshot-bar"},
    {},
    {ID_SPACING_MORE, "spacing-more"},
    {ID_SPACING_LESS, "spacing-less"},
    {ID_WIDTH_MORE, "width-more"},
    {ID_WIDTH_LESS, "width-less"},
    {ID_SPACING_RESET, "reset"},
};
constexpr ToolButton kQuotesButtons[] = {
    {ID_HOT_LISTS, "hot-list"},
    {ID_OPTION_CHAINS, "option-chain"},
    {ID_SECTOR_LISTS, "sectors"},
    {},
    {ID_SORT_ORDER, "sort"},
    {ID_SORT_LOCKED, "sort-locked"},
    {},
    {ID_INSERT_ROW, "insert-row"},
    {ID_INSERT_SUBTOTAL, "insert-subtotal"},
    {ID_INSERT_TOTAL, "insert-total"},
    {ID_INSERT_DIVIDER, "insert-divider"},
    {},
    {ID_AUTO_SIZE_BOTH, "auto-size"},
};
constexpr ToolButton kBrowserButtons[] = {
    {ID_BROWSER_BACK, "back"},
    {ID_BROWSER_FORWARD, "forward"},
    {ID_BROWSER_REFRESH, "refresh"},
    {},
    {ID_BROWSER_HOME, "home"},
    {ID_BROWSER_BROKER, "broker"},
    {ID_NEW_HEADLINES, "headlines"},
};
static std::vector<ToolButton> DrawButtons() {
    std::vector<ToolButton> buttons{{ID_TOOL_POINTER, "tool-pointer"}};
    for (const ToolRow& row : ToolRows())
        if (row.pageKey) buttons.push_back({row.command, row.picture});
    buttons.insert(buttons.end(), {{}, {ID_PRICE_MAGNET, "magnet"}, {}, {ID_LINE_PREFERENCES, "sliders"}});
    return buttons;
}
constexpr ToolButton kStudiesButtons[] = {
    {ID_TOGGLE_WAVE, "study-wave"},
    {ID_TOGGLE_FLOAT_TURNOVER, "study-float-turnover"},
    {ID_TOGGLE_VOLUME_AT_PRICE, "study-volume-at-price"},
    {ID_TOGGLE_DAILY_PIVOT, "study-daily-pivot"},
    {ID_TOGGLE_WEEKLY_PIVOT, "study-weekly-pivot"},
    {ID_TOGGLE_PARABOLIC_SAR, "study-parabolic-sar"},
};
enum WaveControl : UINT { kWaveControl1 = 33345, kWaveControl2, kWaveControl3, kWaveControl4, kWaveControl5 }; // nobody handles them
constexpr ToolButton kWaveButtons[] = {
    {ID_TOGGLE_WAVE, "study-wave"},
    {kWaveControl1, "wave-1"},
    {kWaveControl2, "wave-2"},
    {kWaveControl3, "wave-3"},
    {kWaveControl4, "wave-4"},
    {kWaveControl5, "wave-5"},
};
constexpr CommandRow kWaveCommands[] = {
    {kWaveControl1, "", "Quorvel\x99 Control 1\nQuorvel\x99 Control 1"},
    {kWaveControl2, "", "Quorvel\x99 Control 2\nQuorvel\x99 Control 2"},
    {kWaveControl3, "", "Quorvel\x99 Control 3\nQuorvel\x99 Control 3"},
    {kWaveControl4, "", "Quorvel\x99 Control 4\nQuorvel\x99 Control 4"},
    {kWaveControl5, "", "Quorvel\x99 Control 5\nQuorvel\x99 Control 5"},
};
static const CommandTable s_waveCommands(kWaveCommands);
// clang-format on

// The commands of the View menu that show or hide a bar. A later bar adds its row.
static constexpr struct {
    UINT command, bar;
} kToggles[] = {{ID_VIEW_EXPRESSION_BAR, kExpressionBar}, {ID_VIEW_CHART_BAR, kChartBar},    {ID_VIEW_QUOTES_BAR, kQuotesBar},
                {ID_VIEW_DRAWING_BAR, kDrawBar},          {ID_VIEW_WAVE_BAR, kWaveBar},      {ID_VIEW_STUDIES_BAR, kStudiesBar},
                {ID_VIEW_OPTIONS_BAR, kOptionToolBarId},  {ID_VIEW_BROWSER_BAR, kBrowserBar}};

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
    m_wndMainToolBar.Make(m_frame, kMainBar, "Ravolt", kMainButtons, true);
    m_wndChartToolBar.Make(m_frame, kChartBar, "Chart", kChartButtons, true);
    m_wndQuotesToolBar.Make(m_frame, kQuotesBar, "Quotes", kQuotesButtons, false);
    m_wndBrowserToolBar.Make(m_frame, kBrowserBar, "Browser", kBrowserButtons, false);
    m_wndDrawToolBar.Make(m_frame, kDrawBar, "Drawing", DrawButtons(), false);
    m_wndOptionToolBar.Make(m_frame);
    m_wndStudiesToolBar.Make(m_frame, kStudiesBar, "Studies", kStudiesButtons, false);
    if (m_wndWaveToolBar.Make(m_frame, kWaveBar, "Quorvel", kWaveButtons, false))
        m_wndWaveToolBar.EnableDocking(CBRS_ALIGN_TOP | CBRS_ALIGN_BOTTOM);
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
    m_frame.ShowControlBar(&m_wndMainToolBar, TRUE); // no menu item would bring it back once it was floated and closed
    m_frame.DockControlBar(&m_wndBrowserToolBar, CBRS_ALIGN_BOTTOM);
    DockNextTo(m_wndStudiesToolBar, m_wndMainToolBar);
    DockNextTo(m_wndQuotesToolBar, m_wndBrowserToolBar);
    DockNextTo(m_wndWaveToolBar, m_wndStudiesToolBar);
    if (m_wndOptionToolBar.m_hWnd) m_frame.DockControlBar(&m_wndOptionToolBar, CBRS_ALIGN_TOP); // too long to share a row
}

// Earlier versions kept the state under a name of their installation, in keys that begin with that name.
static void TakeOverOlderState() {
    constexpr std::string_view kOlderName = "BarStateNew-Ravolt-_Build_";
    const CWinApp* app = AfxGetApp();
    const std::string root = app ? AfxGetApp()->Profile().Path() : "";
    CRegKey profile;
    if (root.empty() || !profile.Open(kRegUser, root + '\\' + std::string(kOlderName) + "-Summary") || !profile.Open(kRegUser, root))
        return;
    std::vector<std::string> keys;
    for (std::string key; profile.EnumKey(DWORD(keys.size()), key) == kRegOk;) keys.push_back(key);
    for (const std::string& key : keys) {
        if (!Upper(key).starts_with(Upper(kOlderName))) continue;
        const std::string from = root + '\\' + key, to = root + '\\' + kStateName + key.substr(kOlderName.size());
        if (CopyRegistryTree(kRegUser, from, kRegUser, to, std::string(kOlderName), kStateName)) CRegKey::DeleteTree(kRegUser, from);
    }
}

void FrameBars::LoadState() {
    TakeOverOlderState();
    m_frame.LoadBarState(kStateName);
    m_wndOptionToolBar.SetHabit(COptionToolBar::Habit(std::clamp(GetProfileIntById("Option Montage", "ToolBar", 0), 0, 2)));
}

void FrameBars::SaveState() const {
    m_frame.SaveBarState(kStateName);
    WriteProfileIntById("Option Montage", "ToolBar", int(m_wndOptionToolBar.GetHabit()));
}

void FrameBars::OnToggleBar(UINT id) {
    if (CControlBar* bar = BarOf(m_frame, id)) m_frame.ShowControlBar(bar, !IsShown(*bar));
}

void FrameBars::OnUpdateToggleBar(CCmdUI& ui) {
    const CControlBar* bar = BarOf(m_frame, ui.m_nID);
    ui.Enable(bar != nullptr);
    ui.SetCheck(bar && IsShown(*bar));
}
