// The user's preferences that the main frame reads at its start and writes at its end, one row each in Preferences.cpp. Whoever adds one
// adds a member and a row. They exist without a frame too, with their start values.
#pragma once
#include "platform/core/include/Types.h"

#include <array>
#include <string>

struct Preferences {
    // Charts
    int m_bRememberVerticalScaling = 1;
    int m_bWritePerSymbolLines = 1;
    int m_bMouseSelectionOfOnChartStudies = 1;
    int m_nAutoScaleDefaultAction = 1; // 1 price and studies, 2 price

    // Workspaces and titles
    int m_nChildWindowTitleFormat = 3;
    int m_bShowFullWorkspaceOnTitleBar = 0;
    int m_bWorkspaceFormat3 = 0;
    int m_bSavePrompt = 1, m_nSavePromptChoice = 0; // choice: 0 ask, 1 don't save, 2 save without asking
    int m_nMRUMax = 30;
    int m_bExprSend = 0, m_bWorkspaceSend = 0, m_bExprReceive = 0, m_bWorkspaceReceive = 0;
    int m_nStockShares = 0, m_nOptionsContracts = 0, m_nFuturesContracts = 0;

    // Connection
    int m_bCloseDmAtShutdown = 1, m_bCloseDmAtShutdownAskConfirmation = 1;
    int m_nBetterServerMode = 0; // 0 always ask, 1 never switch, 2 switch without asking

    // Display
    int m_nConvert4DigitFractionPrices = 2;
    int m_nTimeZoneIndex = -1;
    int m_nGmtOffsetMinutes = -300;
    int m_bUseWallpaper = 1;
    std::string m_strWallpaperPath; // empty: the program's own picture
    int m_bPrintWhiteCharts = 0, m_bPrintWhiteClientArea = 0, m_bPrintWhiteQSOM = 0, m_bPrintWhiteTS = 0;
    int m_bShowTipsAtStartup = 0;
    int m_bTestZIzer = 0;

    // Testing "Option 20" to "Option 29"
    std::array<int, 10> m_bTestingOption{1, 1};
    int SymbolMapping() const { return m_bTestingOption[0]; } // flags for MapSymbol_FindTagOrChain::Set
    int LockRecordSets() const { return m_bTestingOption[2]; }
    int CommaOutsideBrackets() const { return m_bTestingOption[9]; } // the expression bar's comma rule

    // Switches of the program, not of the user
    int m_bExtendedCursorTracking = 0; // its commands exist
    int m_bAdaptiveAverage = 0;

    void Read();
    void Write() const; // those that are written at exit; the others are written where they change
};
Preferences& Prefs();
