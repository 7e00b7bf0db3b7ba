#include "ravolt/base/Preferences.h"

#include "ECommon/TimeZones.h"
#include "client/include/ArkwellClient.h"
#include "client/include/HostSettings.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/MontageSettings.h"
#include "ravolt/base/OwnWallpaper.h"
#include "ravolt/base/PreferenceTable.h"
#include "ravolt/base/Profile.h"

static bool ZentrikIsPrimary() { return Globals().m_LogonSettings.UseZentrik; }
static bool HasMoneyFundSwitch() { return Globals().m_bEnable_ExcludeMoneyFundsFromCleardown; }

static const PreferenceRow kRows[] = {
    {"Charts", "Remember Vertical Scaling", &Preferences::m_bRememberVerticalScaling},
    {"Charts", "Write Per-Symbol Lines to Chart Layout Files", &Preferences::m_bWritePerSymbolLines},
    {"Charts", "MouseSelectionOfOnChartStudies", &Preferences::m_bMouseSelectionOfOnChartStudies, kRelayoutCharts},
    {"Charts", "Auto Scale Default Action", &Preferences::m_nAutoScaleDefaultAction},
    {"Charts", "Extended Cursor Tracking", &Preferences::m_bExtendedCursorTracking}, // on no page
    {"Charts", "Keep Cdw Visible When Chart Shrinks", &CGlobals::m_bCdwAndSnapPane__KeepVisible, kRelayoutCharts},
    {"Charts", "CdwAndSnapPaneMinPelsVisible", &CGlobals::m_nCdwAndSnapPane__MinUnitsVisible, kRelayoutCharts},
    {"Workspace", "ChildWindowTitleFormat", &Preferences::m_nChildWindowTitleFormat, kRetitleWindows},
    {"Workspace", "Show Full Workspace On Title Bar", &Preferences::m_bShowFullWorkspaceOnTitleBar, kRetitleFrame},
    {"Workspace", "Save Prompt", &Preferences::m_bSavePrompt},
    {"Workspace", "Save Prompt Choices", &Preferences::m_nSavePromptChoice},
    {"Workspace", "WorkspaceFormat3", &Preferences::m_bWorkspaceFormat3},
    {"Workspace", "MRUMax", &Preferences::m_nMRUMax, kTrimRecentSymbols},
    {"Workspace", "ExprSend2", &Preferences::m_bExprSend},
    {"Workspace", "WorkspaceSend2", &Preferences::m_bWorkspaceSend},
    {"Workspace", "ExprReceive2", &Preferences::m_bExprReceive},
    {"Workspace", "WorkspaceReceive2", &Preferences::m_bWorkspaceReceive},
    // Existing profiles have two of the cache switches under these odd names.
    {"Connection", "Lines Group (by Type) Properties\nLines Group (by Type) Properties", &Preferences::m_cacheBars, kSetCaches},
    {"Connection", "Allow_Cache_TS_6_0_3", &Preferences::m_cacheTicks, kSetCaches},
    {"Connection", "Lines Group (by Symbol) Properties\nLines Group (by Symbol) Properties", &Preferences::m_cacheSnapshots, kSetCaches},
    {"Connection", "BarTime_6.0.1.10", &Preferences::m_barCacheSeconds, kSetCaches},
    {"Connection", "T&S Time_6.0.1.10", &Preferences::m_tickCacheSeconds, kSetCaches},
    {"Connection", "Snapshot Time", &Preferences::m_snapshotCacheSeconds, kSetCaches},
    {"Connection", "Close Dm At Shutdown", &Preferences::m_bCloseDmAtShutdown},
    {"Connection", "Close Dm At Shutdown Ask Confirmation", &Preferences::m_bCloseDmAtShutdownAskConfirmation},
    {"Connection", "BetterServerMode", &Preferences::m_nBetterServerMode},
    {"Connection", "QmgrBufferSizeChunks", &CGlobals::m_nQmgrBufferSizeChunks},
    {"Display", "Convert 4-Digit-Fraction Prices", &Preferences::m_nConvert4DigitFractionPrices},
    {"LevelII", "Staling", &Preferences::m_bStaling, kRestaleDepth},
    {"LevelII", "AutoStaling", &Preferences::m_bAutoStaling, kRestaleDepth},
    {"LevelII", "Sort Staled MMs", &Preferences::m_bSortStaledMMs, kRestaleDepth},
    {"LevelII", "AutoStaleIntroShown", &Preferences::m_bAutoStaleIntroShown},
    {"Display", "SetEquityDisplayPrecisionToTwo", &CGlobals::m_bEnableSetEquityDisplayPrecisionToTwo, kRefreshWindows},
    {"Display", "AbbreviateVolumes", &CGlobals::m_bEnableVolumeAbbreviation, kRefreshWindows},
    {"Display", "LeadingZeros", &Preferences::m_bLeadingZeros, kSetLeadingZeros},
    {"Display", "BlankBars", &Preferences::m_nBlankBars, kSetRightMargin},
    {"Display", "MinimizeVScaleWidth", &Preferences::m_bMinimizeVScaleWidth, kRelayoutCharts},
    {"Display", "OldStyleTimeScale", &Preferences::m_bOldStyleTimeScale, kRelayoutCharts},
    {"Browser", "LastUrl", &Preferences::m_strHomePage},
    {"TipOfTheDay", "Enabled", &Preferences::m_bShowTipsAtStartup},
    {"Internal", "Test ZIzer", &Preferences::m_bTestZIzer},
    {"Alerts", "State", &Preferences::m_alertState},
    {"Alerts", "AlertFieldIxDefault", &Preferences::m_nAlertFieldIxDefault},
    {"Alerts", "DoDialogAlert", &Preferences::m_bDoDialogAlert},
    {"Alerts", "DoSoundAlert", &Preferences::m_bDoSoundAlert},
    {"Alerts", "DoEmailAlert", &Preferences::m_bDoEmailAlert},
    {"Alerts", "Alert Delivery Page Visited Once", &Preferences::m_bAlertDeliveryPageVisited},
    {"Alerts", "AlarmDialogExpansion", &Preferences::m_bAlarmDialogExpansion},
    {"Alerts", "DefaultSound", &Preferences::m_strDefaultAlertSound},
    {"Alerts", "Sender", &Preferences::m_strMailSender},
    {"Alerts", "Recipients", &Preferences::m_strMailRecipients},
    {"Alerts", "Memo", &Preferences::m_strMailMemo},
    {"Alerts", "Server", &Preferences::m_strMailServer},
    {"Alerts", "Port", &Preferences::m_nMailPort},
    {"Alerts", "Server Timeout", &Preferences::m_nMailTimeoutMs},
    {"Alerts", "Username", &Preferences::m_strMailUser},
    {"Alerts", "Autentify", &Preferences::m_bMailAuthenticate},
    {"Alerts", "UseSSL", &Preferences::m_bMailUseSsl},
    {"Alerts", "Email Tested", &Preferences::m_bMailTested},
    {.section = "Alerts", .name = "Password", .member = &Preferences::m_strMailPassword, .isSecret = true},
    {"Printing", "PrintWhiteQSOM", &Preferences::m_bPrintWhiteQSOM},
    {"Printing", "PrintWhiteCharts", &Preferences::m_bPrintWhiteCharts},
    {"Printing", "PrintWhiteClientArea", &Preferences::m_bPrintWhiteClientArea},
    {"Printing", "PrintWhiteTS", &Preferences::m_bPrintWhiteTS},
    {"Regional", "Time Zone", &Preferences::m_nTimeZoneIndex, kSetTimeZone},
    {"Wallpaper5402", "Use", &Preferences::m_bUseWallpaper},
    {"MultiMinute Bars", "MultiMinuteBarsDivideEvenly", &CGlobals::m_bEnable_MultiMinuteBarSetOption_DivideBarsEvenly},
    {"Cache", "Cache Timeout Secs", &CGlobals::m_nCacheTimeoutSecs},
    {"Cache", "Cache Size MB", &CGlobals::m_nCacheSizeMB},
    {"Time And Sales", "Initial Request Days", &CGlobals::m_nTsInitialRequestDays},
    {"Time And Sales", "Incremental Request Days", &CGlobals::m_nTsIncrementalRequestDays},
    {"Time And Sales", "Stop After How Many New Ticks", &CGlobals::m_nTsStopAfterNewTicks},
    {"Time And Sales", "Incremental Iterations", &CGlobals::m_nTsIncrementalIterations},
    {"HotLists", "Hotlist Items", &CGlobals::m_nHotlistItems, kLimitHotLists},
    {"HotLists", "Hotlist Refresh Interval Secs", &CGlobals::m_nZentrikHotlistRefreshInterval},
    {"PreMarket", "PreMarketAction_DefaultOff", &CGlobals::m_nPreMarketAction, kCheckCleardown},
    {"PreMarket", "PreMarketFrom", &CGlobals::m_nPreMarketFrom, kCheckCleardown},
    {"PreMarket", "PreMarketFromTime", &CGlobals::m_tPreMarketFromTime, kCheckCleardown},
    {"PreMarket", "PreMarketTo", &CGlobals::m_nPreMarketTo, kCheckCleardown},
    {"PreMarket", "ExcludeOptionsFromCleardown", &CGlobals::m_bExcludeOptionsFromCleardown, kCheckCleardown},
    {"PreMarket", "ExcludeIndicesFromCleardown", &CGlobals::m_bExcludeIndicesFromCleardown, kCheckCleardown},
    {"PreMarket", "Exclude Mutual Funds From Cleardown", &CGlobals::m_bExcludeMutualFundsFromCleardown, kCheckCleardown},
    {"PreMarket", "Exclude Money Funds From Cleardown", &CGlobals::m_bExcludeMoneyFundsFromCleardown, kCheckCleardown, HasMoneyFundSwitch},
    {"Option Montage", "HowInterestRateCalculated", &CGlobals::m_nHowInterestRateCalculated, kRepriceOptions, ZentrikIsPrimary},
    {"Option Montage", "InterestRateSymbol", &CGlobals::m_sInterestRateSymbol, kAskInterestRate | kRepriceOptions, ZentrikIsPrimary},
    {"Option Montage", "UserInterestRateYearlyPercent", &CGlobals::m_dUserInterestRateYearlyPercent, kRepriceOptions, ZentrikIsPrimary},
    {"Option Montage", "SymbolInterestRateFactor", &CGlobals::m_dSymbolInterestRateFactor, kRepriceOptions, ZentrikIsPrimary},
    {"Option Montage", "BlackScholesMethod", &CGlobals::m_nBlackScholesMethod, kNoEffect, ZentrikIsPrimary},
};

std::span<const PreferenceRow> PreferenceRows() { return kRows; }

static constexpr struct {
    Param parameter;
    int32_t Preferences::*member;
} kCacheParameters[] = {{Param::CacheBars, &Preferences::m_cacheBars},
                        {Param::CacheTicks, &Preferences::m_cacheTicks},
                        {Param::CacheSnapshots, &Preferences::m_cacheSnapshots},
                        {Param::BarCacheSeconds, &Preferences::m_barCacheSeconds},
                        {Param::TickCacheSeconds, &Preferences::m_tickCacheSeconds},
                        {Param::SnapshotCacheSeconds, &Preferences::m_snapshotCacheSeconds}};

Preferences& Prefs() {
    static Preferences preferences;
    return preferences;
}

// Start values that depend on the installation, the data service or the client library.
static void SetStartValues(Preferences& prefs, CGlobals& globals) {
    SetChartingDefaults(globals);
    globals.m_bEnable_CursorKeysToMoveLines = 1;
    globals.m_nHotlistItems = globals.m_nHotListMaxItems_InitialValue;
    if (!ZentrikIsPrimary()) {
        globals.m_sInterestRateSymbol = "INDEX:IRX.X";
        globals.m_dSymbolInterestRateFactor = 0.1;
    }
    prefs.m_bShowTipsAtStartup = globals.m_bInstallDefault_EnableTipOfTheDayAtStartup;
    prefs.m_nSavePromptChoice = GetProfileIntById("Workspace", "Save Prompt", 1) ? 0 : 1;
    for (const auto& row : kCacheParameters) prefs.*row.member = int32_t(pArkwellClient->GetParam(row.parameter));
}

void Preferences::Read() {
    SetStartValues(*this, Globals());
    for (const PreferenceRow& row : kRows) row.Read();
    for (size_t i = 0; i < m_bTestingOption.size(); ++i)
        m_bTestingOption[i] = GetProfileIntById("Testing", Format("Option %d", 20 + int(i)), m_bTestingOption[i]);

    if (m_nSavePromptChoice < 0 || m_nSavePromptChoice > 2) m_nSavePromptChoice = 0;
    constexpr int32_t kMostOnThePages = 1000; // a damaged profile may say more
    for (int32_t* count : {&m_nBlankBars, &m_nMRUMax}) *count = std::clamp(*count, 0, kMostOnThePages);
    if (m_nBetterServerMode == 2) m_nBetterServerMode = 0; // switching unasked holds for one run
    m_nGmtOffsetMinutes = TimeZoneOffset(m_nTimeZoneIndex);

    GetProfileBinaryById("FeatureMisc", "LoginRect", &m_loginRect, sizeof m_loginRect);
    GetProfileStringById("Wallpaper5402", "WallpaperPath5402", m_strWallpaperPath);
    m_strWallpaperPath = Trim(m_strWallpaperPath);
    if (m_strWallpaperPath.empty()) m_strWallpaperPath = kStartWallpaper.Path();
    ReadMontagePreferences();

    // Other programs look for these two, so they exist from the first start on.
    StorePreference(&Preferences::m_bCloseDmAtShutdown);
    StorePreference(&Preferences::m_bCloseDmAtShutdownAskConfirmation);
}

void Preferences::HandOverCacheTimes() const {
    for (const auto& row : kCacheParameters) pArkwellClient->SetParam(row.parameter, uintptr_t(this->*row.member));
}

void Preferences::Write() const {
    WriteMontagePreferences();
    WriteProfileBinaryById("FeatureMisc", "LoginRect", &m_loginRect, sizeof m_loginRect);
    StorePreference(&Preferences::m_bAutoStaleIntroShown);
    StorePreference(&Preferences::m_bUseWallpaper);
    WriteProfileStringById("Wallpaper5402", "WallpaperPath5402", FindOwnWallpaper(m_strWallpaperPath) ? "" : m_strWallpaperPath);
}
