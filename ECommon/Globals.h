// The one settings and state block of a program. The client library gets it from its host and reads and writes members directly.
#pragma once
#include "ECommon/ETime.h"
#include "ECommon/LogonSettings.h"
#include "ECommon/MyDstAdjust.h"
#include "ECommon/MyMessageQueue.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

class BarHistoryPlaybackPlugin;
class CMyStatusListener;
class COptionExpirationData;
class DataTest;
class DNS;
class MySnapshotFieldFilter;
class MySymbolEventLog;
class Quillmod;
class QuotePlaybackPlugin;

struct TableFile {
    std::string tablePath; // the data manager's table
    std::string infoPath;  // the information file that is made from it; may be empty
};

class CGlobals {
public:
    CGlobals();  // from now on pGlobals
    ~CGlobals(); // pGlobals is null again
    CGlobals(const CGlobals&) = delete;
    CGlobals& operator=(const CGlobals&) = delete;

#define SETTING(key, start) int32_t m_##key = start;
#include "ECommon/GlobalSettings.inc"
#undef SETTING

    std::string m_sInterestSymbol_Zentrik = "$IRX";
    std::string m_sInterestSymbol_Arkwell = "INDEX:IRX.X";
    std::string m_sProgramPathNoFileName; // folders end in their separator
    std::string m_sProgramFileName;
    std::string m_sAppPath;
    std::string m_sRuntimeRoot; // where the data manager starts
    std::string m_sIndustryGroupsPath;
    std::string m_sSettingsName = "Settings";
    std::string m_sStatisticsName = "Statistics";
    std::string m_szModulePath;
    std::string m_szProgramFolder;
    std::string m_sPelTextFolder;          // market-hours and corporate-actions tables
    std::array<TableFile, 4> m_TableFiles; // Zentrik market hours, market hours, corporate actions, others
    int m_nVersionMajor = 6, m_nVersionMinor = 2, m_nVersionBuild = 1, m_nVersionRevision = 0;

    // Accounts and services
    LogonSettings m_LogonSettings;
    int m_bLogonChoiceRead = 0;
    std::string m_szUserName, m_szPassword; // of the Zentrik service
    uint8_t m_byFeedMask = 0;               // kept services: 1 Arkwell, 2 Zentrik
    int m_bMaintainArkwellConnection_Began = 0;
    int m_bMaintainZentrikConnection_Began = 0;

    // The data-manager library; null until its logon, so nobody keeps the pointer
    Quillmod* m_pQuillmod = nullptr;
    std::shared_ptr<CMyStatusListener> m_pStatusListener;
    std::shared_ptr<BarHistoryPlaybackPlugin> m_pBarHistoryPlayback;
    std::shared_ptr<QuotePlaybackPlugin> m_pQuotePlayback;
    std::shared_ptr<DataTest> m_pDataTest;
    int m_nCacheTimeoutSecs = 10; // of its bar sets
    int m_nCacheSizeMB = 0;       // 0: no limit
    std::string m_sDaskelPath;
    std::array<int, 4> m_nDaskelProductVersion{}, m_nDaskelFileVersion{};
    int m_bDaskelVersionKnown = 0;

    // Shared between the program and the client library
    MyDstAdjust m_DstAdjust;
    DNS* m_pDnsCache = nullptr; // made and deleted by the main frame
    CCriticalSection m_csAppLock;
    std::shared_ptr<MyMessageQueue> m_pMessageQueue;
    HWND m_hMainWnd = 0;
    std::vector<int32_t> m_arrOperatorCounts = std::vector<int32_t>(100); // live operators by type
    MySymbolEventLog* m_pSymbolEventLog = nullptr;
    std::string m_sReportSymbol;
    std::string m_sDiagnosticTextPath;
    int64_t m_tsClockOffset = 0; // seconds
    int m_bClientClosing = 0;
    int m_nCloseStage = 0; // 1: the first stage is over, 2: closed
    bool m_bRecordSetCreation = false;
    void SetRecordSetCreationFlag(bool on) { m_bRecordSetCreation = on; }

    // Options and interest
    int m_nOptionView1 = 0, m_nOptionView2 = 4, m_nOptionView3 = 1, m_nOptionView4 = 0, m_nOptionView5 = 0;
    std::shared_ptr<COptionExpirationData> m_pOptionExpiration;
    int m_nOptionRequestCounter = 0;
    std::string m_sInterestRateSymbol = "$IRX";
    double m_dSymbolInterestRateFactor = 1;
    int m_nHowInterestRateCalculated = 1; // 0 the user's rate, 1 from the symbol
    double m_dUserInterestRateYearlyPercent = 5;
    int m_nBlackScholesMethod = 0;

    // Time and sales
    int m_nTsInitialRequestDays = 1, m_nTsIncrementalRequestDays = 1, m_nTsStopAfterNewTicks = 15, m_nTsIncrementalIterations = 100;

    // Quotes: which fields are blanked between the close and the next session, and when
    std::shared_ptr<MySnapshotFieldFilter> m_pSnapshotFieldFilter;
    int m_nHotlistItems = m_nHotListMaxItems_InitialValue;
    int m_nPreMarketAction = 0; // 0 never, 1 clear
    int m_nPreMarketFrom = 1;   // from 0 the close, 1 a set time
    ETime m_tPreMarketFromTime;
    int m_nPreMarketTo = 0; // until 0 pre-market, 1 the main session
    int m_bExcludeOptionsFromCleardown = 1, m_bExcludeIndicesFromCleardown = 1, m_bExcludeMutualFundsFromCleardown = 1,
        m_bExcludeMoneyFundsFromCleardown = 0;
    std::array<int32_t, 256> m_abClearField{};
    int m_bCleardownTestUseDateTime = 0, m_bCleardownTestUseOpenTime = 0, m_bCleardownTestUseCurrDay = 0;
    ETime m_tCleardownTestDateTime, m_tCleardownTestOpenTime, m_tCleardownTestCurrDay;
    int m_bCleardownForceOpen = 0, m_bCleardownForceClosed = 0, m_bCleardownForceInPremarket = 0, m_bCleardownForceNotInPremarket = 0;

private:
    friend CGlobals& Globals();
    struct Zeros {};
    explicit CGlobals(Zeros);
};

extern CGlobals* pGlobals;
CGlobals& Globals(); // the program's block, or one with every setting 0 as long as there is none
