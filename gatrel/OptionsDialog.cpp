#include "gatrel/OptionsDialog.h"

#include "gatrel/LogonDialog.h"
#include "platform/core/include/Services.h"

namespace {

constexpr UINT kBothFeeds = 1021, kSameLogons = 1022, kDefaults = 1039;

struct HostRow {
    const char* label;
    UINT host, set;
    std::string LogonSettings::*text;
    int32_t LogonSettings::*own;
};
constexpr HostRow kHosts[] = {
    {"TicSrv Host:", 1026, 1028, &LogonSettings::TicSrv, &LogonSettings::UserSupplied_TicSrv},
    {"Daily Host:", 1001, 1029, &LogonSettings::HistSrv, &LogonSettings::UserSupplied_HistSrv},
    {"NL2 Host:", 1027, 1030, &LogonSettings::NL2Srv, &LogonSettings::UserSupplied_NL2Srv},
    {"International TicSrv Host:", 1003, 1031, &LogonSettings::IntlTicSrv, &LogonSettings::UserSupplied_IntlTicSrv},
    {"News Host:", 1004, 1032, &LogonSettings::DediRor, &LogonSettings::UserSupplied_DediRor},
    {"Hot Lists Host:", 1005, 1033, &LogonSettings::hotListSrv, &LogonSettings::UserSupplied_hotListSrv},
};

std::span<const DlgRow> OptionRows() {
    static const std::vector<DlgRow> rows = [] {
        std::vector<DlgRow> all;
        all.push_back(dlg::Group("Connection Options"));
        for (const HostRow& row : kHosts) {
            all.push_back(dlg::Line(row.label));
            all.push_back(dlg::Text(row.host, "", row.text).If(row.set).Limit(259));
            all.push_back(dlg::Check(row.set, "Set", row.own));
        }
        all.push_back(dlg::Group("Special Features and Testing"));
        all.push_back(dlg::Check(kBothFeeds, "Enable both feeds in same session", &LogonSettings::EnableBothFeedsInSingleSession));
        all.push_back(
            dlg::Check(kSameLogons, "Assume Zentrik and Arkwell feeds require the same logons", &LogonSettings::AutoFirstLogon_Arkwell));
        all.push_back(dlg::Buttons());
        all.push_back(dlg::Push(IDOK, "OK"));
        all.push_back(dlg::Push(IDCANCEL, "Cancel"));
        all.push_back(dlg::Push(kDefaults, "Load Defaults"));
        return all;
    }();
    return rows;
}

} // namespace

CDlgOptions::CDlgOptions(const LogonSettings& settings, CWnd* parent)
    : CDialog(129, "Logon Options, Ravolt " + ProgramVersion(4), OptionRows(), &m_settings, parent), m_settings(settings) {
    OnCommand(kBothFeeds, &CDlgOptions::OnBothFeeds);
    OnCommand(kDefaults, &CDlgOptions::OnLoadDefaults);
}

void CDlgOptions::OnBothFeeds() {
    if (!IsDlgButtonChecked(kBothFeeds)) m_settings.UseZentrik = 1;
}

void CDlgOptions::OnLoadDefaults() {
    m_settings = LogonSettings();
    UpdateData(FALSE);
}
