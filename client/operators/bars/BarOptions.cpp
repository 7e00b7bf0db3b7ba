#include "client/operators/bars/BarOptions.h"

#include "ECommon/Globals.h"
#include "quillmod/include/IBarSet.h"

void SetBarOptions(IBarSubscriptionOptions& options, bool intraday, bool regularOnly, bool live) {
    const CGlobals& globals = Globals();
    const auto pick = [&](int32_t minute, int32_t daily) { return intraday ? minute : daily; };
    const int closeHour = pick(globals.m_nMinute_nCloseHour, globals.m_nDaily_nCloseHour);
    options.SetSessionStart(pick(globals.m_nMinute_nOpenHour, globals.m_nDaily_nOpenHour),
                            pick(globals.m_nMinute_nOpenMinute, globals.m_nDaily_nOpenMinute));
    if (closeHour >= 24)
        options.SetSessionEnd(23, 59);
    else
        options.SetSessionEnd(closeHour, pick(globals.m_nMinute_nCloseMinute, globals.m_nDaily_nCloseMinute));
    options.SetSessionFilter(regularOnly && pick(globals.m_nMinute_bStripToSession, globals.m_nDaily_bStripToSession));
    options.SetRealTime(live && pick(globals.m_nMinute_bRealtime, globals.m_nDaily_bRealtime));
    options.SetSplitAdjust(0);
}
