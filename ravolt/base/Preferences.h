// The user's preferences that the main frame reads at its start, one row each in Preferences.cpp. Whoever adds one adds a member and a row.
// They exist without a frame too, with their start values.
#pragma once
#include "platform/core/include/Types.h"

#include <array>
#include <string>

enum SavePrompt { kAskToSave, kNeverSave, kAlwaysSave }; // when a workspace with changes closes

// The places in Preferences::m_alertState, and the bits of the last one: what a double click in the alert list does.
// clang-format off
enum AlertStatePlace { kKeepPendingDays, kKeepTriggeredDays, kAlertOpenActions };
enum AlertOpenAction : int32_t { kOpenAlertDialog = 1, kOpenAlertWorkspace = 2, kOpenAlertSymbol = 4 };
// clang-format on

struct Preferences {
    // Charts
    int32_t m_bRememberVerticalScaling = 1;
    int32_t m_bWritePerSymbolLines = 1;
    int32_t m_bMouseSelectionOfOnChartStudies = 1;
    int32_t m_nAutoScaleDefaultAction = 1; // 1 price and studies, 2 price
    int32_t m_nBlankBars = 0;              // empty places right of the newest bar
    int32_t m_bMinimizeVScaleWidth = 0;
    uint8_t m_bOldStyleTimeScale = 1;

    // Workspaces and titles
    int32_t m_nChildWindowTitleFormat = 3;
    int32_t m_bShowFullWorkspaceOnTitleBar = 0;
    int32_t m_bSavePrompt = 1, m_nSavePromptChoice = 0;  // choice: of SavePrompt
    int32_t m_bWorkspaceFormat3 = 0;                     // write what version 3 can read
    int32_t m_nMRUMax = 30;                              // symbols that the expression bar remembers
    int32_t m_bExprSend = 0, m_bWorkspaceSend = 0;       // tell other programs
    int32_t m_bExprReceive = 0, m_bWorkspaceReceive = 0; // only kept

    // Connection
    int32_t m_bCloseDmAtShutdown = 1, m_bCloseDmAtShutdownAskConfirmation = 1;
    int32_t m_nBetterServerMode = 0;                                 // 0 always ask, 1 never switch, 2 switch without asking
    int32_t m_cacheBars = 0, m_cacheTicks = 0, m_cacheSnapshots = 0; // these six start with the client library's values
    int32_t m_barCacheSeconds = 0, m_tickCacheSeconds = 0, m_snapshotCacheSeconds = 0;

    // Display
    int32_t m_bLeadingZeros = 1; // of new windows
    int32_t m_nConvert4DigitFractionPrices = 2;
    int32_t m_nTimeZoneIndex = -1; // a key of TimeZones
    int32_t m_nGmtOffsetMinutes = -300;
    int32_t m_bUseWallpaper = 1;
    std::string m_strWallpaperPath;
    std::string m_strHomePage; // of browser windows; empty: the address named HEADLINES
    int32_t m_bShowTipsAtStartup = 0;
    int32_t m_bTestZIzer = 0; // testers are offered no tip

    // Stale quotes in depth windows
    int32_t m_bStaling = 0, m_bAutoStaling = 1, m_bSortStaledMMs = 1;
    int32_t m_bAutoStaleIntroShown = 0;

    // Alerts
    std::array<int32_t, 3> m_alertState{0, 1, kOpenAlertDialog}; // 0 days: for ever
    int32_t m_nAlertFieldIxDefault = 3;
    int32_t m_bDoDialogAlert = 1, m_bDoSoundAlert = 1, m_bDoEmailAlert = 0;
    int32_t m_bAlertDeliveryPageVisited = 0, m_bAlarmDialogExpansion = 0;
    std::string m_strDefaultAlertSound; // empty: the horn
    std::string m_strMailSender, m_strMailRecipients, m_strMailMemo, m_strMailServer, m_strMailUser, m_strMailPassword;
    int32_t m_nMailPort = 25, m_nMailTimeoutMs = 30000, m_bMailAuthenticate = 0, m_bMailUseSsl = 0;
    int32_t m_bMailTested = 0; // with these settings

    // Printing
    int32_t m_bPrintWhiteQSOM = 0; // quote sheets and option views

    // Printing on white, whatever colours a window has
    int32_t m_bPrintWhiteCharts = 0, m_bPrintWhiteClientArea = 0, m_bPrintWhiteTS = 0;

    std::array<int32_t, 4> m_loginRect{}; // only kept: the logon dialogs place themselves

    // Testing "Option 20" to "Option 29"
    std::array<int32_t, 10> m_bTestingOption{1, 1};
    int SymbolMapping() const { return m_bTestingOption[0]; }        // flags for MapSymbol_FindTagOrChain::Set
    int CommaOutsideBrackets() const { return m_bTestingOption[9]; } // the expression bar's comma rule

    // Switches of the program, not of the user: whether these commands exist
    int32_t m_bExtendedCursorTracking = 0;
    int32_t m_bAdaptiveAverage = 0;

    void Read();                     // also those kept in the globals
    void Write() const;              // what is written at the end; the others are written where they change
    void HandOverCacheTimes() const; // to the client library
};
Preferences& Prefs();
