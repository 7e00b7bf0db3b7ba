#include "brimlet/dialogs/SettingsPage.h"

#include "brimlet/dialogs/NumberChoice.h"
#include "brimlet/dialogs/PageSheet.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/CommonDialogs.h"

using namespace dlg;
using enum SettingId;

constexpr int kChoiceWidth = 190, kHoursADay = 24;

static DlgRow Either(SettingId id, const char* label, const char* off = "Disabled", const char* on = "Enabled") {
    return Choice(UINT(id), label, {}, {off, on}).Size(kChoiceWidth);
}

static DlgRow Typed(SettingId id, const char* label, const std::vector<std::string>& offers) {
    return Choice(UINT(id), label, {}, offers).Editable().Size(kChoiceWidth);
}

static const std::vector<std::string> s_seconds = {"1", "2", "3", "4", "5", "6", "7", "8", "9", "10"};

static const DlgRow s_rows[] = {
    Group("View Settings"),
    Either(UpdateCurrentOnGo, "&Action when clicking Go", "Open New Window", "Update Current Window"),
    Typed(MarkTimeout, "&Mark headline read after displaying for (sec)", s_seconds),
    Either(TimeInGmt, "&Time format", "Local", "GMT"),
    Either(FilterToolbar, "").Hidden(),
    Either(FilterPane, "").Hidden(),
    Either(PreviewBanner, "").Hidden(),
    Either(SinglePreview, "", "Normal", "Single").Hidden(),
    Line("Font of the headlines"),
    Text(UINT(Font), "").ReadOnly().Size(kChoiceWidth),
    Push(CSettingsPage::kChooseFont, "&Fonts..."),
    Line(""),
    Check(UINT(SingleClickActivate), "S&ingle click activate (for single prview mode only)"),
    Group("Alert Settings"),
    Either(AlertEnabled, "&Enable alert by defalt"),
    Either(SoundOnAlert, "&Sound on alert"),
    Typed(AlertTimeout, "S&how system tray pop-up alert for (sec)", s_seconds),
    Group("Historic Headlines"),
    LimitRow(UINT(Limit), "Maximum &Number of Headlines").Size(kChoiceWidth),
    Typed(HoursBack, "All headlines history (ho&urs)", {"1", "2", "3", "4", "8", "12", "24"}),
    Push(CSettingsPage::kClearHistory, "&Clear History"),
};

static void DDX_Switch(CDataExchange& dx, UINT id, int32_t& value) {
    value = value != 0;
    DDX_CBIndex(dx, id, value);
}

static void DDX_Hours(CDataExchange& dx, UINT id, int32_t& value) {
    DDX_NumberChoice(dx, id, value);
    DDV_MinMaxInt(dx, value, 1, kHoursADay);
}

static constexpr struct {
    SettingId id;
    void (*exchange)(CDataExchange&, UINT, int32_t&);
} kEdited[] = {
    {TimeInGmt, DDX_Switch},          {FilterToolbar, DDX_Switch},      {FilterPane, DDX_Switch},        {PreviewBanner, DDX_Switch},
    {SinglePreview, DDX_Switch},      {SingleClickActivate, DDX_Check}, {MarkTimeout, DDX_NumberChoice}, {Limit, DDX_LimitChoice},
    {HoursBack, DDX_Hours},           {AlertEnabled, DDX_Switch},       {SoundOnAlert, DDX_Switch},      {UpdateCurrentOnGo, DDX_Switch},
    {AlertTimeout, DDX_NumberChoice},
};

void ShowSettingsSheet() {
    CSettingsPage page;
    ShowPageInSheet("Settings", page);
}

CSettingsPage::CSettingsPage() : CPropertyPage(kNumber, "General", s_rows) {
    for (const auto& setting : kEdited) m_values[setting.id] = GetSettingInt(setting.id);
    OnCommand(kChooseFont, &CSettingsPage::OnChooseFont);
    OnCommand(kClearHistory, &CSettingsPage::OnClearHistory);
}

void CSettingsPage::DoDataExchange(CDataExchange& dx) {
    for (const auto& setting : kEdited) setting.exchange(dx, UINT(setting.id), m_values[setting.id]);
    if (!dx.m_bSaveAndValidate) ShowFont();
}

void CSettingsPage::ShowFont() {
    constexpr int kPointsAnInch = 72, kUnitsAnInch = 96;
    const char* face = m_font.lfFaceName[0] ? m_font.lfFaceName : "Default"; // the desktop's own has no name
    SetDlgItemText(UINT(Font), Format("%s, Size: %d", face, MulDiv(std::abs(m_font.lfHeight), kPointsAnInch, kUnitsAnInch)));
}

BOOL CSettingsPage::OnCommandNotice(UINT id, int code, CWnd* control) {
    if (IsChangeOfValue(control, code)) SetModified();
    return CPropertyPage::OnCommandNotice(id, code, control);
}

void CSettingsPage::OnChooseFont() {
    if (CFontDialog(m_font, FALSE, this).DoModal() != IDOK) return;
    ShowFont();
    SetModified();
}

BOOL CSettingsPage::OnApply() {
    for (const auto& setting : kEdited) SetSettingInt(setting.id, m_values[setting.id]);
    SetSettingBinary(Font, &m_font, sizeof m_font);
    return TRUE;
}
