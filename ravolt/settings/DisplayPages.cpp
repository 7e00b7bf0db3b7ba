#include "ravolt/settings/DisplayPages.h"

#include "ECommon/TimeZones.h"
#include "client/include/ArkwellClient.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/ListBox.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/SavePrompt.h"
#include "ravolt/panes/ChartPrefPool.h"

#include <algorithm>

using namespace dlg;
using P = Preferences;

// ---- Browser

constexpr UINT kHomePage = 1083, kLoadDefault = 2614;

static std::string DefaultHomePage() { return NamedUrl("HEADLINES"); }

CMainPropertyPage_Browser::CMainPropertyPage_Browser()
    : PreferencePage(kBrowserPage, 104, "Browser", {Group("Home Page"), Text(kHomePage, ""), Push(kLoadDefault, "Load Default")}) {
    OnClick(kLoadDefault, [this] {
        SetDlgItemText(kHomePage, DefaultHomePage());
        GotoFirstField();
    });
}

// The default is kept as an empty text, so that it follows the installation's list of addresses.
void CMainPropertyPage_Browser::DoDataExchange(CDataExchange& dx) {
    std::string& kept = m_draft[&P::m_strHomePage];
    std::string shown = kept.empty() ? DefaultHomePage() : kept;
    DDX_Text(dx, kHomePage, shown);
    if (dx.m_bSaveAndValidate) kept = Trim(shown) == DefaultHomePage() ? "" : Trim(shown);
}

// ---- Workspaces

constexpr UINT kSaveChoice = 1851;

static std::vector<DlgRow> WorkspaceRows() {
    return {Group("When opening a workspace or closing Ravolt..."),
            Choice(kSaveChoice, "", Drafted(&P::m_nSavePromptChoice), SavePromptChoices()),
            Group("Format of information on child window title bars, by example:"),
            Choice(2447, "", Drafted(&P::m_nChildWindowTitleFormat),
                   {"Microsoft Corporation, 5 minute", "Microsoft Corporation, 5 ", "NASDAQ:MSFT,5 minute",
                    "NASDAQ:MSFT,5  Microsoft Corporation", "MSFT,5 Microsoft Corporation", "NASDAQ:MSFT,5", "MSFT,5  "}),
            Check(1859, "Show workspace full path on Ravolt title bar", Drafted(&P::m_bShowFullWorkspaceOnTitleBar)),
            Line("Recent symbol list contains"),
            Number(1151, "", Drafted(&P::m_nMRUMax), 0, 1000).Spin(1041),
            Label(kNoId, "symbols."),
            Group("Broadcast"),
            Line(""),
            Check(1284, "Expression Changes", Drafted(&P::m_bExprSend)),
            Check(1285, "Workspace Changes", Drafted(&P::m_bWorkspaceSend)),
            Group("Listen For"),
            Line(""),
            Check(1286, "Expression Changes", Drafted(&P::m_bExprReceive)),
            Check(1287, "Workspace Changes", Drafted(&P::m_bWorkspaceReceive))};
}

CMainPropertyPage_Workspaces::CMainPropertyPage_Workspaces() : PreferencePage(kWorkspacesPage, 1563, "Workspaces", WorkspaceRows()) {
    OnControl(kSaveChoice, CBN_SELCHANGE, &CMainPropertyPage_Workspaces::OnSaveChoice);
}

void CMainPropertyPage_Workspaces::DoDataExchange(CDataExchange& dx) {
    PreferencePage::DoDataExchange(dx);
    m_draft[&P::m_bSavePrompt] = m_draft[&P::m_nSavePromptChoice] != kNeverSave; // older versions know only this
}

void CMainPropertyPage_Workspaces::OnSaveChoice() { TellSavePromptRisk(static_cast<CComboBox*>(GetDlgItem(kSaveChoice))->GetCurSel()); }

// ---- Display

constexpr UINT kNarrowScales = 1148;
static constexpr char kNarrowScalesText[] = "Minimize Vertical Scale Pane Width";

static std::vector<DlgRow> DisplayRows() {
    return {Group("Price Format"),
            Check(1149, "Abbreviate Volumes", Drafted(&CGlobals::m_bEnableVolumeAbbreviation)),
            Check(1159, "By default, display leading zeros", Drafted(&P::m_bLeadingZeros)),
            Check(1160, "Set equity display precision to two decimal places", Drafted(&CGlobals::m_bEnableSetEquityDisplayPrecisionToTwo)),
            Label(kNoId, "(Changes will become fully effective after program is restarted)"),
            Group("Charts"),
            Check(kNarrowScales, kNarrowScalesText, Drafted(&P::m_bMinimizeVScaleWidth)),
            Check(2608, "Abbreviate Time Labels", Drafted(&P::m_bOldStyleTimeScale)),
            Line("Right margin is"),
            Number(1263, "", Drafted(&P::m_nBlankBars), 0, 1000).Spin(1041),
            Label(kNoId, "bars from edge")};
}

CMainPropertyPage_Display::CMainPropertyPage_Display() : PreferencePage(kDisplayPage, 1568, "Display", DisplayRows()) {
    TellWhenChecked(
        kNarrowScales,
        "This feature might increase CPU use and\r\npossibly slow the appearance of price\r\ndata. If price graphs are not drawn "
        "in a\r\ntimely fashion, click in the chart window\r\nand press <enter>.\r\n\r\nUnless screen real estate is in short\r\n"
        "supply, we suggest you leave it off.",
        kNarrowScalesText);
}

// ---- Charts

constexpr UINT kClearScales = 1797, kLinesInLayouts = 1850, kScaleAll = 1324, kScalePrices = 1325, kKeepVisible = 2592;

static std::string ClearScalesCaption() { return Format("Clear All %d Entries", ChartPrefs().GetCount()); }

static std::vector<DlgRow> ChartRows() {
    return {Group("Auto-Store and -Recall of Vertical Scaling Preferences"),
            Memo(kDescription, "").ReadOnly().Size(kPageTextWidth, 110),
            Line(""),
            Check(1796, "Enable This Feature", Drafted(&P::m_bRememberVerticalScaling)).Focus(),
            Push(kClearScales, ClearScalesCaption()),
            Group("Default Auto Scale Action (if no stored VScale Pref is available)"),
            Explanation("When an Auto Scale option is not enabled on a chart, how should the y (price) axis be adjusted to display a newly "
                        "loaded symbol, or when <enter> or <home> is pressed?",
                        1001),
            Radio({}, {{kScaleAll, "Auto Scale Prices and Studies"}, {kScalePrices, "Auto Scale Prices"}}),
            Group("Cursor Data Window and Snapshot Pane"),
            Line(""),
            Check(kKeepVisible, "Keep visible when chart window shrinks", Drafted(&CGlobals::m_bCdwAndSnapPane__KeepVisible)),
            Number(2593, "", Drafted(&CGlobals::m_nCdwAndSnapPane__MinUnitsVisible), 5, 30).Spin(2594),
            Label(kNoId, "units min."),
            Group("Lines and Studies"),
            Line(""),
            Check(kLinesInLayouts, "Include lines in chart layout files", Drafted(&P::m_bWritePerSymbolLines)),
            Check(1924, "Allow on-chart studies to be selected by left mouse click", Drafted(&P::m_bMouseSelectionOfOnChartStudies))};
}

static constexpr char kScalesText[] =
    "Ravolt can remember the vertical scale settings last used with a symbol, and apply them when the symbol is loaded at a later time. To "
    "enable this feature: 1) click the checkbox below; and 2) in a chart window's menu, turn on 'Remember VScale Preferences'.  Settings "
    "are remembered across workspace changes, and are saved between sessions in the file ChartPrefs.dat.\r\n\r\n"
    "When a chart window has enabled this feature: 1) any change made by the user to the window's vertical scaling will be saved as the "
    "global preference for that expression, and 2) the window will recover and use the last-saved global setting, if any, when displaying "
    "a new expression.\r\n\r\n"
    "You may wish to enable this feature only for a single window in your workspace, so that inadvertent changes to scaling in other "
    "windows will not overwrite the remembered settings.";

CMainPropertyPage_Charts::CMainPropertyPage_Charts() : PreferencePage(kChartsPage, 1596, "Charts", ChartRows()) {
    OnCommand(kClearScales, &CMainPropertyPage_Charts::OnClearScales);
    OnClick(kLinesInLayouts, [] {
        AfxMessageBox("When a chart layout (RVL) file is created, it inherits all\r\nlines in the parent chart. For some users, this may "
                      "amount\r\nto several hundred lines. You can prevent lines from being\r\nwritten to RVL files by disabling this "
                      "option.\r\n",
                      MB_ICONASTERISK);
    });
}

void CMainPropertyPage_Charts::DoDataExchange(CDataExchange& dx) {
    if (!dx.m_bSaveAndValidate) SetDlgItemText(kDescription, kScalesText);
    PreferencePage::DoDataExchange(dx);
    int32_t& action = m_draft[&P::m_nAutoScaleDefaultAction]; // counts from 1
    int32_t index = std::clamp(action, 1, 2) - 1;
    DDX_Radio(dx, kScaleAll, index);
    action = index + 1;
}

void CMainPropertyPage_Charts::OnClearScales() {
    ChartPrefs().RemoveAll();
    DeleteFile(ChartPrefsFile());
    SetDlgItemText(kClearScales, ClearScalesCaption());
}

// ---- Compatibility

constexpr UINT kFormat3 = 1848;

CMainPropertyPage_Compatibility::CMainPropertyPage_Compatibility()
    : PreferencePage(kCompatibilityPage, 1617, "Compatibility",
                     {Group("Older Versions"), Check(kFormat3, "Write workspace files in 3.x format", Drafted(&P::m_bWorkspaceFormat3))}) {
    TellWhenChecked(
        kFormat3,
        "Leave this setting on only if you want to share workspaces\r\nwith Ravolt 3.x, and will not use them with Ravolt 4 "
        "earlier\r\nthan 4.1.0.13.\r\n\r\nThis setting will ensure that the regression line format is\r\ncompatible with Ravolt "
        "3.x. However, it will not remove newly\r\nadded kinds of content that will cause the earlier Ravolt to\r\nterminate "
        "abnormally, including: Option Montage windows, StochRSI\r\nstudy, Overlay Expression study.\r\n\r\nWe strongly "
        "recommend you not allow one Ravolt version to read\r\nworkspaces or layout files written by a later version.",
        "Caution", MB_ICONEXCLAMATION);
}

// ---- Time zone

constexpr UINT kZones = 1926, kRestoreZone = 1308;

static int32_t ZoneIndex(int key) {
    const auto zone = std::ranges::find(TimeZones(), key, &TimeZoneRow::key);
    return zone == TimeZones().end() ? -1 : int32_t(zone - TimeZones().begin());
}

static std::vector<DlgRow> TimeZoneRows() {
    std::vector<std::string> texts;
    for (const TimeZoneRow& zone : TimeZones()) texts.emplace_back(zone.text);
    DlgRow zones = Choice(kZones, "", {}, texts);
    zones.disabled = !pArkwellClient->GetParam(Param::CanShiftTimeZone);
    return {Explanation("By default, the time shown is that of the U.S. East Coast, adjusted for daylight savings. You may change this by "
                        "applying an hour offset, below. It follows the daylight-savings time of the places beside it."),
            Group("Time Zone Shift, Hours", 1928), zones, Push(kRestoreZone, "Restore Default Settings")};
}

CMainPropertyPage_TimeZone::CMainPropertyPage_TimeZone() : PreferencePage(kTimeZonePage, 1648, "Time Zone", TimeZoneRows()) {
    OnClick(kRestoreZone, [this] {
        m_draft[&P::m_nTimeZoneIndex] = P().m_nTimeZoneIndex;
        UpdateData(FALSE);
        GotoFirstField();
    });
}

void CMainPropertyPage_TimeZone::DoDataExchange(CDataExchange& dx) {
    int32_t& key = m_draft[&P::m_nTimeZoneIndex];
    int32_t index = ZoneIndex(key);
    DDX_CBIndex(dx, kZones, index);
    if (index >= 0) key = TimeZones()[size_t(index)].key;
}
