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

void EnsurePlacementVisible(WINDOWPLACEMENT& placement, bool whole) {
    CRect desktop;
    GetDesktopRect(desktop);
    CRect& rect = placement.rcNormalPosition;
    constexpr int kFarthest = 1 << 20; // a damaged place must not overflow
    for (auto* edge : {&rect.left, &rect.top, &rect.right, &rect.bottom}) *edge = std::clamp<int>(*edge, -kFarthest, kFarthest);
    const int cx = whole ? rect.Width() : 50, cy = whole ? rect.Height() : 50;
    rect.OffsetRect(std::min(desktop.right - rect.left - cx, 0), 0);
    rect.OffsetRect(std::max(cx - (rect.right - desktop.left), 0), 0);
    rect.OffsetRect(0, std::min(desktop.bottom - rect.top - cy, 0));
    rect.OffsetRect(0, std::max(cy - (rect.bottom - desktop.top), 0));
}
