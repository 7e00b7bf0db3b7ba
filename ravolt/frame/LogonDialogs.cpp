#include "ravolt/frame/LogonDialogs.h"

#include "ECommon/Globals.h"
#include "ECommon/LogonBanner.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/ui/include/Button.h"
#include "platform/ui/include/Edit.h"
#include "platform/ui/include/GdiObjects.h"
#include "platform/ui/include/Pictures.h"
#include "ravolt/base/Profile.h"

using namespace dlg;

constexpr UINT kBanner = 1069, kOnConnect = 1711, kOpenLast = 1063, kStartBlank = 1065;
constexpr UINT kSlideTimer = 1;

static std::vector<DlgRow> LogonRows(const char* userLabel) {
    return {Picture(kBanner),
            Column(),
            Group("Account"),
            Text(CDlgLogon::kUserName, userLabel, &CDlgLogon::m_sUserName),
            Text(CDlgLogon::kPassword, "Password:", &CDlgLogon::m_sPassword).Style(ES_PASSWORD),
            Group("On Connect", kOnConnect),
            Radio(&CDlgLogon::m_nWorkspaceChoice, DlgOption{kOpenLast, "Open Last Workspace"},
                  DlgOption{kStartBlank, "Start With Blank Workspace"}),
            Buttons(),
            Push(IDOK, "Connect"),
            Push(IDCANCEL, "Cancel")};
}

CDlgLogon::CDlgLogon(UINT number, const char* title, std::span<const DlgRow> rows, CWnd* parent)
    : CDialog(number, title, rows, this, parent) {}

BOOL CDlgLogon::OnInitDialog() {
    CDialog::OnInitDialog();
    static_cast<CStatic*>(GetDlgItem(kBanner))->SetBitmap(LoadBitmapFile(LogonBannerFile(), "logon"));
    GotoDlgCtrl(GetDlgItem(FirstField()));
    return FALSE;
}

// ---- Zentrik

static const std::vector<DlgRow> s_zentrikRows = LogonRows("Zentrik Username:");

CDlgLogon_Zentrik::CDlgLogon_Zentrik(CWnd* parent)
    : CDlgLogon(1771, "Please Log On to the Zentrik Data Service", s_zentrikRows, parent),
      m_slides(Globals().m_bEnableLogonDlgEffect || GetKeyState(VK_CONTROL) < 0) {}

BOOL CDlgLogon_Zentrik::OnInitDialog() {
    CDlgLogon::OnInitDialog();
    if (m_slides) {
        PlaySound(PathJoin(GetSoundsFolder(), "kaching.wav"));
        SetTimer(kSlideTimer, 1, [this] { SlideIn(); });
    }
    return FALSE;
}

// From beyond the left side of the screen to the middle of the owner.
void CDlgLogon_Zentrik::SlideIn() {
    CRect now = GetWindowRect();
    CenterWindow();
    const CRect target = GetWindowRect();
    if (std::exchange(m_slides, false)) now.left = -target.Width();
    const int left = now.left + Globals().m_nLogonDialogSlideSpeed;
    if (left >= target.left)
        KillTimer(kSlideTimer);
    else
        SetWindowPos(nullptr, left, target.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER);
}

// ---- Arkwell

static const std::vector<DlgRow> s_arkwellRows = LogonRows("Arkwell Username:");

CDlgLogon_Arkwell::CDlgLogon_Arkwell(CWnd* parent) : CDlgLogon(127, "Please Log On to the Arkwell Data Service", s_arkwellRows, parent) {}

BOOL CDlgLogon_Arkwell::OnInitDialog() {
    if (Globals().m_bMaintainZentrikConnection) // whose logon has settled the workspace
        for (const UINT id : {kOnConnect, kOpenLast, kStartBlank}) GetDlgItem(id)->ShowWindow(SW_HIDE);
    return CDlgLogon::OnInitDialog();
}
