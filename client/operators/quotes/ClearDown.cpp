#include "client/operators/quotes/ClearDown.h"

#include "ECommon/Globals.h"
#include "client/operators/quotes/ESummary.h"
#include "client/operators/quotes/SnapshotFields.h"
#include "quillmod/include/IQuote.h"

namespace {

constexpr uint32_t kUsualOpen = 9 * ETime::kHour + ETime::kHour / 2;
enum Action { kNeverClear = 0 };
enum From { kFromClose = 0 };
enum To { kToPreMarket = 0 };

bool IsExcluded(char category) {
    const CGlobals& globals = Globals();
    switch (category) {
    case 'A': return globals.m_bExcludeIndicesFromCleardown;
    case 'G':
    case 'I':
    case 'J': return globals.m_bExcludeOptionsFromCleardown;
    case 'K': return globals.m_bExcludeMutualFundsFromCleardown;
    case 'L': return globals.m_bExcludeMoneyFundsFromCleardown;
    default: return false;
    }
}

} // namespace

bool IsClearedDown(const IQuote& quote, const ESummary& summary, ETime now) {
    const CGlobals& globals = Globals();
    char category = 0;
    quote.GetChar(IQuote::FIELD_CATEGORY, category);
    if (IsExcluded(category)) return false;
    if (globals.m_bEnable_TurnCleardownFilterOn) return true;
    if (globals.m_nPreMarketAction == kNeverClear) return false;

    // Words that a tester sets take the place of the market's state.
    const auto forced = [](bool state, int yes, int no) { return yes ? true : no ? false : state; };
    if (forced(!quote.IsTradingSessionClosed(), globals.m_bCleardownForceOpen, globals.m_bCleardownForceClosed)) return false;
    const bool preMarket = forced(quote.IsPremarket(), globals.m_bCleardownForceInPremarket, globals.m_bCleardownForceNotInPremarket);
    if (preMarket && globals.m_nPreMarketTo == kToPreMarket) return false;
    if (globals.m_nPreMarketFrom == kFromClose) return true;

    // From the set time until the next opening, which may lie behind midnight.
    int32_t stored = 0;
    uint32_t open = summary.GetField(Sum::OpenTime, &stored) ? ETime(uint32_t(stored)).GetTimeOfDay() : kUsualOpen;
    if (globals.m_bCleardownTestUseOpenTime) open = globals.m_tCleardownTestOpenTime.GetTimeOfDay();
    if (globals.m_bCleardownTestUseDateTime) now = globals.m_tCleardownTestDateTime;
    const uint32_t from = globals.m_tPreMarketFromTime.GetTimeOfDay();
    return (now.GetTimeOfDay() + ETime::kDay - from) % ETime::kDay < (open + ETime::kDay - from) % ETime::kDay;
}
