#include "ravolt/base/Preferences.h"

#include "ECommon/Globals.h"
#include "client/include/HostSettings.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/OwnWallpaper.h"
#include "ravolt/base/Profile.h"

#include <variant>

// Where a value is kept; a missing one leaves the member as it is.
struct PreferenceRow {
    const char *section, *name;
    std::variant<int32_t Preferences::*, int32_t CGlobals::*> member;
};
static const PreferenceRow kRows[] = {
    {"Charts", "Remember Vertical Scaling", &Preferences::m_bRememberVerticalScaling},
    {"Charts", "Write Per-Symbol Lines to Chart Layout Files", &Preferences::m_bWritePerSymbolLines},
    {"Charts", "MouseSelectionOfOnChartStudies", &Preferences::m_bMouseSelectionOfOnChartStudies},
    {"Charts", "Auto Scale Default Action", &Preferences::m_nAutoScaleDefaultAction},
    {"Charts", "Keep Cdw Visible When Chart Shrinks", &CGlobals::m_bCdwAndSnapPane__KeepVisible},
    {"Charts", "CdwAndSnapPaneMinPelsVisible", &CGlobals::m_nCdwAndSnapPane__MinUnitsVisible},
    {"Workspace", "ChildWindowTitleFormat", &Preferences::m_nChildWindowTitleFormat},
    {"Workspace", "Show Full Workspace On Title Bar", &Preferences::m_bShowFullWorkspaceOnTitleBar},
    {"Workspace", "Save Prompt", &Preferences::m_bSavePrompt},
    {"Workspace", "WorkspaceFormat3", &Preferences::m_bWorkspaceFormat3},
    {"Workspace", "MRUMax", &Preferences::m_nMRUMax},
    {"Workspace", "ExprSend2", &Preferences::m_bExprSend},
    {"Workspace", "WorkspaceSend2", &Preferences::m_bWorkspaceSend},
    {"Connection", "Close Dm At Shutdown", &Preferences::m_bCloseDmAtShutdown},
    {"Connection", "Close Dm At Shutdown Ask Confirmation", &Preferences::m_bCloseDmAtShutdownAskConfirmation},
    {"Connection", "BetterServerMode", &Preferences::m_nBetterServerMode},
    {"Connection", "QmgrBufferSizeChunks", &CGlobals::m_nQmgrBufferSizeChunks},
    {"Display", "Convert 4-Digit-Fraction Prices", &Preferences::m_nConvert4DigitFractionPrices},
    {"Display", "SetEquityDisplayPrecisionToTwo", &CGlobals::m_bEnableSetEquityDisplayPrecisionToTwo},
    {"Display", "AbbreviateVolumes", &CGlobals::m_bEnableVolumeAbbreviation},
    {"LevelII", "Staling", &Preferences::m_bStaling},
    {"LevelII", "AutoStaling", &Preferences::m_bAutoStaling},
    {"LevelII", "Sort Staled MMs", &Preferences::m_bSortStaledMMs},
    {"LevelII", "AutoStaleIntroShown", &Preferences::m_bAutoStaleIntroShown},
    {"Printing", "PrintWhiteQSOM", &Preferences::m_bPrintWhiteQSOM},
    {"Printing", "PrintWhiteCharts", &Preferences::m_bPrintWhiteCharts},
    {"Printing", "PrintWhiteClientArea", &Preferences::m_bPrintWhiteClientArea},
    {"Printing", "PrintWhiteTS", &Preferences::m_bPrintWhiteTS},
    {"Regional", "Time Zone", &Preferences::m_nTimeZoneIndex},
    {"Wallpaper5402", "Use", &Preferences::m_bUseWallpaper},
    {"MultiMinute Bars", "MultiMinuteBarsDivideEvenly", &CGlobals::m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly},
    {"Cache", "Cache Timeout Secs", &CGlobals::m_nCacheTimeoutSecs},
    {"Cache", "Cache Size MB", &CGlobals::m_nCacheSizeMB},
};

Preferences& Prefs() {
    static Preferences preferences;
    return preferences;
}

void Preferences::Read() {
    CGlobals& globals = Globals();
    SetChartingDefaults(globals);
    globals.m_bEnable_CursorKeysToMoveLines = 1;
    for (const PreferenceRow& row : kRows) {
        const auto read = [&](int32_t& value) { value = GetProfileIntById(row.section, row.name, value); };
        if (const auto* own = std::get_if<int32_t Preferences::*>(&row.member))
            read(this->*(*own));
        else
            read(globals.*std::get<int32_t CGlobals::*>(row.member));
    }
    for (size_t i = 0; i < m_bTestingOption.size(); ++i)
        m_bTestingOption[i] = GetProfileIntById("Testing", Format("Option %d", 20 + int(i)), m_bTestingOption[i]);

    m_nSavePromptChoice = GetProfileIntById("Workspace", "Save Prompt Choices", m_bSavePrompt ? 0 : 1);
    if (m_nSavePromptChoice < 0 || m_nSavePromptChoice > 2) m_nSavePromptChoice = 0;
    if (m_nBetterServerMode == 2) m_nBetterServerMode = 0; // switching unasked holds for one run
    m_nGmtOffsetMinutes = TimeZoneOffset(m_nTimeZoneIndex);

    GetProfileBinaryById("FeatureMisc", "LoginRect", &m_loginRect, sizeof m_loginRect);
    GetProfileStringById("Wallpaper5402", "WallpaperPath5402", m_strWallpaperPath);
    m_strWallpaperPath = Trim(m_strWallpaperPath);
    if (m_strWallpaperPath.empty()) m_strWallpaperPath = kStartWallpaper.Path();

    // Other programs look for these two, so they exist from the first start on.
    WriteProfileIntById("Connection", "Close Dm At Shutdown", m_bCloseDmAtShutdown);
    WriteProfileIntById("Connection", "Close Dm At Shutdown Ask Confirmation", m_bCloseDmAtShutdownAskConfirmation);
}

void Preferences::Write() const {
    WriteProfileBinaryById("FeatureMisc", "LoginRect", &m_loginRect, sizeof m_loginRect);
    WriteProfileIntById("LevelII", "AutoStaleIntroShown", m_bAutoStaleIntroShown);
    WriteProfileIntById("Wallpaper5402", "Use", m_bUseWallpaper);
    WriteProfileStringById("Wallpaper5402", "WallpaperPath5402", FindOwnWallpaper(m_strWallpaperPath) ? "" : m_strWallpaperPath);
}
