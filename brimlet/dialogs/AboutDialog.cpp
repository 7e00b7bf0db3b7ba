#include "brimlet/dialogs/AboutDialog.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "platform/ui/include/Dialog.h"

using namespace dlg;

static std::string ProductVersion() {
    VersionDetails version;
    if (!VersionInfo(ProgramPath(), version)) return "";
    return Format("%d.%d.%d.%d", version.product[0], version.product[1], version.product[2], version.product[3]);
}

static std::string BuildTime() {
    FileStatusInfo file;
    std::tm time;
    if (!FileStatus(ProgramPath(), file) || !LocalTime(file.create, time)) return "";
    return FormatTime(time.tm_hour || time.tm_min || time.tm_sec ? "%x %X" : "%x", time);
}

void ShowAbout() {
    constexpr UINT kNumber = 100;
    constexpr int kTextWidth = 340;
    const DlgRow rows[] = {
        Line(""),
        Picture(0, "brimlet"),
        Label(0, Format("Hollet, the news reader of Zentrik\nVersion %s\nBuilt %s", ProductVersion(), BuildTime())),
        Group("Copyright Zentrik"),
        Label(0, "Headlines and stories belong to the services that publish them, and are shown for your own use.").Size(kTextWidth),
        Buttons(DlgRow::kBottom),
        Push(IDOK, "OK"),
    };
    CDialog(kNumber, "About Hollet", rows).DoModal();
}
