#include "client/include/HostSettings.h"

#include "ECommon/Globals.h"
#include "quillmod/include/Quillmod.h"
#include "quillmod/include/Settings.h"

void SetChartingDefaults(CGlobals& globals) { globals.m_bEnableSetEquityDisplayPrecisionToTwo = 1; }

void ConfigureDataManager(Quillmod& manager, const CGlobals& globals) {
    const struct {
        int32_t setting, value;
    } rows[] = {
        {kSettingEditableBars, 0},
        {kSettingIgnoreStatusErrors, 1},
        {kSettingAutoApplyCIDs, 0}, // the bar operators read their series again
        {kSettingFeedMask, kFeedQuotes | kFeedTicks | kFeedSecondTicks | kFeedDepth | kFeedHistory},
        {kSettingPauseAfterStart, 0}, // the data-manager program listens before it is idle
        {kSettingServerClock, 0},
        {kSettingNewDayRules, globals.m_bClearPreMarketPrices},
        {kSettingKeepFormT, 1},
        {kSettingKeepAsk, 1},
        {kSettingKeepBid, 1},
        {kSettingClearCloseInSession, globals.m_bClearOpenMarketPrices},
        {kSettingContinuousContracts, 0},
        {kSettingHashQuotes, 0},
        {kSettingForwards, 1}, // "ES 1!" goes on to the next contract when the market does
        {kSettingTicsNotifyEarly, 0},
        {kSettingShareBarSets, 0},
    };
    for (const auto& [setting, value] : rows) manager.SetIntSetting(setting, value);
    // On these exchanges each bid counts as a trade. FX is none of them: it sends trades, and its history is made of those.
    manager.SetStringSetting(kTextQuoteOnlyExchanges, "FI,FXC,MM,BA,PX,CE,CL,COES,GFT,CM,EBS,GAIN,FXCM,FXDD,TDFX,HOTS,HSFX,FXTT");
}
