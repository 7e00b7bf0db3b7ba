#include "ravolt/base/Program.h"

#include "platform/core.h"
#include "platform/ui/include/CommonDialogs.h"
#include "platform/ui/include/WinApp.h"
#include "ravolt/base/ModuleVersionInfo.h"

const std::string& VersionText() {
    static const std::string text = [] {
        const CModuleVersionInfo version;
        if (!version.IsValid()) return std::string(NameAndVersion());
        return Format("Ravolt %d.%d.%d", version.GetMajor(), version.GetMinor(), version.GetBuild());
    }();
    return text;
}

std::vector<std::string>& ProgramArguments() {
    static std::vector<std::string> arguments;
    return arguments;
}

void WinHelp(DWORD context) {
    constexpr UINT kShowContext = 15;
    HtmlHelp(context, kShowContext);
}
