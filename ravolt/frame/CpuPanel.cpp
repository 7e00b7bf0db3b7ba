#include "ravolt/frame/CpuPanel.h"

#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/SmallCtrls.h"

#include <span>

namespace {

enum Control : UINT { kStatistics = 1000, kDefaults = 1847, kReset = 1157, kHelp = 1932 };
constexpr UINT kRefreshTimer = 1, kRefreshMs = 1000;
constexpr int kSteps = 200; // of a hundredth of a second
constexpr int kSliderWidth = 180, kSecondsWidth = 56;

struct Row {
    CpuThrottle CpuSettings::*throttle;
    UINT slider, text, beep;
    const char *label, *statistics;
};
constexpr Row kPaths[] = {
    {&CpuSettings::mouseMotion, 2091, 2094, 2096, "Chart Mouse Motion", "CHART MOUSE MOVES: received: %d; acted on; %d\r\n"},
    {&CpuSettings::chartData, 2092, 1003, 2095, "Chart Data Changes", "CHART DATA CHANGES: received: %d; acted on: %d\r\n"},
    {&CpuSettings::timeAndSales, 2093, 1007, 2098, "T&&S Data Changes", "T&S DATA NOTIFICATIONS: received: %d; acted on: %d\r\n"},
    {&CpuSettings::quoteSheet, 2097, 1008, 2099, "Quote Sheet Redraws", "QUOTE SHEET REDRAWS: received: %d; acted on: %d\r\n"},
};

std::span<const DlgRow> PanelRows() {
    static const std::vector<DlgRow> rows = [] {
        std::vector<DlgRow> all;
        all.push_back(dlg::Group("Events"));
        all.push_back(dlg::Memo(kStatistics, "").ReadOnly().Size(0, 104));
        all.push_back(dlg::Group("Delays"));
        all.push_back(dlg::Grid({"0.0 to 2 sec", "Seconds", "Beep on every 10th..."}));
        for (const Row& path : kPaths) {
            all.push_back(dlg::Line(path.label));
            all.push_back(dlg::Slider(path.slider, "", {}, 1, kSteps).Size(kSliderWidth));
            all.push_back(dlg::Text(path.text, "").ReadOnly().Size(kSecondsWidth));
            all.push_back(dlg::Check(path.beep, ""));
        }
        all.push_back(dlg::Buttons());
        all.push_back(dlg::Push(IDOK, "OK"));
        all.push_back(dlg::Push(kDefaults, "Use Defaults"));
        all.push_back(dlg::Push(kReset, "Reset Stats"));
        all.push_back(dlg::Push(kHelp, "Help"));
        all.push_back(dlg::Push(IDCANCEL, "Cancel"));
        return all;
    }();
    return rows;
}

constexpr char kHelpText[] =
    "The CPU Control Panel lets you adjust how much of\r\nthe computer's processing power Ravolt uses for\r\ntasks like redrawing "
    "windows.\r\n\r\n"
    "It's the first implementation, and contains only three\r\ncontrols over CPU use:\r\n\r\n"
    " -- Mouse Motion: Set the slider to some number\r\nbetween .2 and .6 second. The cursor crosshairs\r\nwill then lag the cursor, and "
    "the Cursor Data "
    "Window\r\nand screen will be refreshed less often, saving CPU.\r\n\r\n"
    " -- Chart Data: Most symbols don't trade quickly enough\r\nfor this setting to make a large difference. You may find\r\nsituations "
    "where it DOES "
    "help a lot, possibly on charts\r\nwhich have many studies. Please tell us what you find.\r\nThere is plenty of opportunity to "
    "optimize how CPU is "
    "used\r\nwhen drawing charts; this area can be improved if subscribers\r\nassign it high priority.\r\n\r\n"
    " -- T&S Display: This can save a lot of CPU, especially\r\non fast-trading symbols like E-Mini. Move the slider right\r\nas far as "
    "you like; T&S "
    "records will be drawn less often.\r\n\r\n"
    " -- Quote Sheet Display: This controls the redraw rate.\nDefault setting is 1 second.\r\n\r\n"
    "Under consideration for future builds: changes in CPU use\r\nfor Level II, and multi-study charts. We welcome your\r\nfeedback.";

} // namespace

static CpuPanel* s_panel = nullptr; // frees itself

void CpuPanel::Show() {
    if (s_panel) return;
    s_panel = new CpuPanel;
    Cpu().panelOpen = true;
    s_panel->Create();
}

void CpuPanel::Close() {
    if (s_panel) s_panel->PostMessage(WM_CLOSE);
}

CpuPanel::CpuPanel() : CDialog(1700, "CPU Usage Control Panel", PanelRows()) {
    for (size_t i = 0; i < m_found.size(); ++i) m_found[i] = {(Cpu().*kPaths[i].throttle).interval, (Cpu().*kPaths[i].throttle).beep};
    for (const Row& path : kPaths) OnCommandRange(path.beep, path.beep, &CpuPanel::OnBeep);
    OnCommand(kDefaults, &CpuPanel::OnDefaults);
    OnCommand(kReset, &CpuPanel::OnResetStatistics);
    OnCommand(kHelp, &CpuPanel::OnHelp);
}

BOOL CpuPanel::OnInitDialog() {
    CDialog::OnInitDialog();
    ShowValues();
    ShowStatistics();
    SetTimer(kRefreshTimer, kRefreshMs, [this] {
        if (!IsIconic()) ShowStatistics();
    });
    return TRUE;
}

void CpuPanel::ShowValues() {
    for (const Row& path : kPaths) {
        const CpuThrottle& throttle = Cpu().*path.throttle;
        if (auto* slider = dynamic_cast<CSliderCtrl*>(GetDescendantWindow(path.slider))) slider->SetPos(int(throttle.interval * 100));
        SetDlgItemText(path.text, Format("%.2f", throttle.interval));
        CheckDlgButton(path.beep, throttle.beep != 0);
    }
}

void CpuPanel::ShowStatistics() {
    std::string text;
    for (const Row& path : kPaths) text += Format(path.statistics, (Cpu().*path.throttle).received, (Cpu().*path.throttle).done);
    SetDlgItemText(kStatistics, text);
}

void CpuPanel::OnHScroll(UINT code, UINT position, CWnd* bar) {
    CDialog::OnHScroll(code, position, bar);
    for (const Row& path : kPaths) {
        const auto* slider = dynamic_cast<CSliderCtrl*>(GetDescendantWindow(path.slider));
        if (!slider || slider != bar) continue;
        (Cpu().*path.throttle).interval = slider->GetPos() / 100.0;
        SetDlgItemText(path.text, Format("%.2f", slider->GetPos() / 100.0));
    }
}

void CpuPanel::OnBeep(UINT id) {
    for (const Row& path : kPaths)
        if (path.beep == id) (Cpu().*path.throttle).beep = IsDlgButtonChecked(id) != 0;
}

void CpuPanel::OnDefaults() {
    for (const Row& path : kPaths) {
        CpuThrottle& throttle = Cpu().*path.throttle;
        throttle.interval = throttle.standard;
        throttle.beep = 0;
    }
    ShowValues();
}

void CpuPanel::OnResetStatistics() {
    for (const Row& path : kPaths) (Cpu().*path.throttle).received = (Cpu().*path.throttle).done = 0;
    ShowStatistics();
}

void CpuPanel::OnHelp() { MessageBox(kHelpText); }

void CpuPanel::OnCancel() {
    for (size_t i = 0; i < m_found.size(); ++i) {
        (Cpu().*kPaths[i].throttle).interval = m_found[i].interval;
        (Cpu().*kPaths[i].throttle).beep = m_found[i].beep;
    }
    DestroyWindow();
}

void CpuPanel::PostNcDestroy() {
    s_panel = nullptr;
    Cpu().panelOpen = false;
    delete this;
}
