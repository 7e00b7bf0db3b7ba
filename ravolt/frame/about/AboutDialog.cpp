#include "ravolt/frame/about/AboutDialog.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Pictures.h"
#include "quillmod/include/Quillmod.h"
#include "ravolt/base/FrameCalls.h"
#include "ravolt/base/ModuleVersionInfo.h"
#include "ravolt/base/NamedUrls.h"
#include "ravolt/base/PageAddress.h"
#include "ravolt/base/Program.h"
#include "ravolt/frame/DaskelWatch.h"
#include "ravolt/frame/about/CreditsCtrl.h"

using namespace dlg;

constexpr UINT kPicture = 1069, kCredits = 2466, kSystemInfo = 1334, kRefreshTimer = 1, kRefreshMs = 2000;
constexpr int kPanelHeight = 320;

static const DlgRow s_rows[] = {Picture(kPicture, "about"),
                                Column(),
                                Custom(kCredits, [] { return std::make_unique<CCreditsCtrl>(); }).Size(400, kPanelHeight),
                                Buttons(DlgRow::kBottom),
                                Push(kSystemInfo, "System Info..."),
                                Push(IDOK, "OK").Focus()};

static std::string SystemInfoProgram() {
    CRegKey key;
    std::string path;
    return key.Open(kRegMachine, "Software\\Microsoft\\Shared Tools\\MSInfo") && key.GetText("Path", path) ? Trim(path) : "";
}

CDlgAbout::CDlgAbout(CWnd* parent) : CDialog(100, VersionText() + " ", s_rows, nullptr, parent) {
    OnCommand(kSystemInfo, &CDlgAbout::OnSystemInfo);
}

BOOL CDlgAbout::OnInitDialog() {
    SetIcon(LoadIcon("ravolt"));
    GetDlgItem(kSystemInfo)->EnableWindow(!SystemInfoProgram().empty());
    DaskelWatch::ReadVersion();
    ShowCredits();
    SetTimer(kRefreshTimer, kRefreshMs, [this] { // the data manager may start later
        if (!Globals().m_bDaskelVersionKnown && Frame().IsReady()) DaskelWatch::ReadVersion();
        ShowCredits();
    });
    return CDialog::OnInitDialog();
}

void CDlgAbout::ShowCredits() { static_cast<CCreditsCtrl*>(GetDlgItem(kCredits))->SetDataString(Credits()); }

void CDlgAbout::OnSystemInfo() {
    const std::string path = SystemInfoProgram();
    if (!CProcess().Start({path, '"' + path + '"'})) AfxMessageBox(Format("%s cannot be started.", path), MB_ICONEXCLAMATION);
}

static std::string Version(const std::string& text, int size = 14) {
    return Format("<font size='%d' style='i' color='244,244,0'>%s<br></font>", size, CreditsText(text));
}

static std::string Link(const char* invitation, const char* name) {
    const std::string address = CreditsText(RequestAddress(NamedUrl(name)));
    return Format(" %s <br><font size='18' style='ui' color='255,255,0'><a href='%s' color='0,255,255'>%s</a></font><p>", invitation,
                  address, address);
}

std::string CDlgAbout::Credits() {
    const CGlobals& globals = Globals();
    const CModuleVersionInfo program;
    VersionDetails version;
    VersionInfo(ProgramPath(), version);
    int32_t libraryBuild = 0;
    if (globals.m_pQuillmod) globals.m_pQuillmod->GetIntSetting(kSettingBuildDate, &libraryBuild);

    std::string text = "<font color='255,255,255' face='Garamond' size='14' align='center'><p><p>";
    text += Format("<font size='28' style='i' color='0,255,255'> %s <br></font><font size='8'><br></font>", VersionText());
    text += Version(Format(" Version %d.%d.%d.%d", version.file[0], version.file[1], version.file[2], version.file[3]), 16);
    text += Version(" Build " + program.GetFileDateText(), 16) + "<br>";
    text += Version(libraryBuild ? Format("Quillmod %d", libraryBuild) : "(Quillmod now initializing)");
    if (globals.m_bDaskelVersionKnown)
        text +=
            Version(Format("Data Manager Build %d", globals.m_nDaskelFileVersion.back())) + Version("Path: " + globals.m_sDaskelPath, 11);
    else
        text += Version("Data Manager: (version not known yet)");
    text += "<br>Ravolt is a part of the Zentrik suite for traders.<br>It gives no advice on what to buy or sell.<p>";
    text += Link("To learn about Zentrik click...", "PRODUCT_INDEX") + Link("For support click...", "GETTING_HELP");
    text += "Quorvel\x99 is the name of its wave-count study.<p>";
    text += "Prices come from the data service that you log on to.<br>Those of the sample market are computed, not traded.<p></font>";
    return text;
}
