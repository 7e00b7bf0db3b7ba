#include "gatrel/LogonDialog.h"

#include "ECommon/LogonBanner.h"
#include "gatrel/OptionsDialog.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Secrets.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/Pictures.h"

namespace {

enum Control : UINT {
    kUser = 1000,
    kPassword = 1002,
    kSave = 1011,
    kOpenLast = 1063,
    kStartBlank = 1065,
    kBanner = 1069,
    kBannerPage = 1874,
    kOptions = 32772
};
enum OpenType { kLastWorkspace = 0, kBlankWorkspace = 2 };

constexpr char kIni[] = "daskel.ini", kDaskel[] = "DASKEL";
constexpr UINT kOptionsKey = VK_F1 + 1; // F2
constexpr int kLongestValue = 1023;

// What the data manager does when its server is lost.
struct FailoverRow {
    const char *section, *key, *value;
};
constexpr FailoverRow kFailover[] = {
    {kDaskel, "FailoverTCPTimeout", "280"},
    {kDaskel, "FailoverTCPRetry", "1"},
    {kDaskel, "FailoverType", "0"},
    {"Internet", "FailoverTCPTimeout", "280"},
    {"Internet", "FailoverTCPRetry", "1"},
    {"Enterprise server", "FailoverTCPTimeout", "60"},
    {"Enterprise server", "FailoverTCPRetry", "1"},
};

} // namespace

std::string ProgramVersion(int parts) {
    VersionDetails version;
    VersionInfo(ProgramPath(), version);
    std::string text;
    for (int i = 0; i < parts; ++i) text += (i ? "." : "") + std::to_string(version.product[i]);
    return text;
}

CDlgLogon_CompositeWithBanner::CDlgLogon_CompositeWithBanner() : CDialog(1764, "Welcome to Ravolt " + ProgramVersion(3), {}) {
    m_rows = {dlg::Picture(kBanner),
              dlg::Column(),
              dlg::Group("Account"),
              dlg::Text(kUser, "&Username:", &Fields::user).Limit(kLongestValue),
              dlg::Text(kPassword, "&Password:", &Fields::password).Limit(kLongestValue).Style(ES_PASSWORD),
              dlg::Check(kSave, "&Save", &Fields::save),
              dlg::Group("On Connect"),
              dlg::Radio(&Fields::blankWorkspace, DlgOption{kOpenLast, "Open &Last Workspace"},
                         DlgOption{kStartBlank, "Start With &Blank Workspace"}),
              dlg::Column(),
              m_bannerPage.Row(kBannerPage),
              dlg::Buttons(),
              dlg::Push(IDOK, "Connect"),
              dlg::Push(IDCANCEL, "Cancel"),
              dlg::Push(kOptions, "&Options...")};
    SetRows(m_rows, &m_fields);
    m_sizeable = true;
    OnCommand(kOptions, &CDlgLogon_CompositeWithBanner::OnOptions);
}

BOOL CDlgLogon_CompositeWithBanner::OnInitDialog() {
    if (!m_settings.ReadFromProfile()) m_settings.ReadFromProfile(LogonSettings::ProfilePath(6, 1, 1)); // of the version before
    m_settings.CancelRavolt = 1;
    TellIfSettingUnsaved(m_settings.WriteToProfile());
    m_fields.blankWorkspace = m_settings.OpenType != kLastWorkspace;
    m_fields.save = m_settings.Enable_SaveRestorePassword;
    m_fields.user = GetPrivateProfileString(kDaskel, "InternetUserName", InstalledAccount("NewUserName"), kLongestValue, kIni);
    if (m_fields.save) m_fields.password = GetPrivateProfileSecret(kDaskel, "InternetPassword", InstalledAccount("DefaultPassword"), kIni);
    CDialog::OnInitDialog();
    SetIcon(LoadIcon("ravolt", 16), FALSE);
    static_cast<CStatic*>(GetDlgItem(kBanner))->SetBitmap(LoadBitmapFile(LogonBannerFile(), "logon"));
    m_bannerPage.Show(static_cast<CWebView&>(*GetDlgItem(kBannerPage)));
    CWnd* first = GetDlgItem(m_fields.user.empty() ? kUser : kPassword);
    GotoDlgCtrl(first);
    return FALSE;
}

void CDlgLogon_CompositeWithBanner::OnOK() {
    if (!UpdateData()) return;
    bool written = WritePrivateProfileString(kDaskel, "InternetUserName", m_fields.user, kIni)
                   && WritePrivateProfileSecret(kDaskel, "InternetPassword", m_fields.password, kIni);
    for (const FailoverRow& row : kFailover) written &= WritePrivateProfileString(row.section, row.key, row.value, kIni);
    m_settings.CancelRavolt = 0;
    m_settings.Enable_SaveRestorePassword = m_fields.save;
    m_settings.OpenType = m_fields.blankWorkspace ? kBlankWorkspace : kLastWorkspace;
    written &= m_settings.WriteToProfile();
    if (!written) MessageBox("Your logon cannot be saved. Is the disk full?"); // the charting program goes on with what it finds, or asks
    EndDialog(IDOK);
}

void CDlgLogon_CompositeWithBanner::OnSize(UINT kind, int cx, int cy) {
    CDialog::OnSize(kind, cx, cy);
    m_bannerPage.RestartCountdown();
}

void CDlgLogon_CompositeWithBanner::OnOptions() {
    CDlgOptions options(m_settings, this);
    if (options.DoModal() == IDOK) m_settings = options.GetSettings();
}

BOOL CDlgLogon_CompositeWithBanner::PreTranslateMessage(MSG& message) {
    if (message.message == WM_LBUTTONUP && FromWindowHandle(message.hwnd) == GetDlgItem(kBannerPage)) m_bannerPage.RestartCountdown();
    if (message.message != WM_KEYDOWN || message.wParam != kOptionsKey) return CDialog::PreTranslateMessage(message);
    OnOptions();
    return TRUE;
}
