#include "ravolt/alerts/NextExtreme.h"

#include "client/include/ArkwellClient.h"
#include "client/include/QuoteAge.h"
#include "ravolt/alerts/AlarmQuote.h"
#include "ravolt/quotes/SplitSince.h"

#include <algorithm>

using enum AwaitedExtreme;

// One on the day's high waits for the next only that day.
static bool AwaitsNext(const CAlarm& alarm, const AlarmQuote* quote) {
    const bool isOfDay = alarm.m_nField == Snap::High || alarm.m_nField == Snap::Low;
    return alarm.m_awaitedExtreme == kNext && !(isOfDay && quote && IsOfEarlierDay(*quote->Set(), alarm.m_tCreated));
}

// One was corrected, or is a year old now.
static bool IsBehind(const CAlarm& alarm, uint32_t extreme) {
    const auto now = int32_t(extreme), before = int32_t(alarm.m_dwExtreme);
    const bool isHigh = alarm.m_nField == Snap::High || alarm.m_nField == Snap::YearHigh || alarm.m_nField == Snap::ContractHigh;
    return isHigh ? now < before : now > before;
}

// Half of an old share's price may lie between two prices. The alert's target and the market's next record have the upper one.
static std::optional<double> PresentExtreme(const CAlarm& alarm, const std::string& symbol, const SnapshotSet& quote) {
    if (!quote.GetExactValue(alarm.m_nField)) return {};
    return PriceInSharesOf(pArkwellClient->GetServerETime().GetDate(), symbol, quote, alarm.m_nField);
}

void TakeOverExtreme(CAlarm& alarm, const CAlarm& before, const AlarmQuote* quote) {
    if (!before.IsPending() || before.m_awaitedExtreme == kNotKnownYet) {
        alarm.m_awaitedExtreme = kNotKnownYet; // the high that fired it may still stand there
    } else if (alarm.WaitsForTheSameAs(before) && AwaitsNext(before, quote)) {
        alarm.m_awaitedExtreme = kNext;
        alarm.m_dwExtreme = before.m_dwExtreme;
    }
}

bool NoteExtreme(CAlarm& alarm, const std::string& symbol, const AlarmQuote* quote) {
    const bool isOnExtreme = quote && std::ranges::count(kHighsAndLows, alarm.m_nField);
    const auto extreme = isOnExtreme ? PresentExtreme(alarm, symbol, *quote->Set()) : std::nullopt;
    if (extreme) {
        const bool awaitsNext = alarm.IsReachedBy(*extreme) && !IsFromEarlierDay(*quote->Set(), alarm.m_nField);
        alarm.m_awaitedExtreme = awaitsNext ? kNext : kAny;
        alarm.m_dwExtreme = alarm.UnitsOf(*extreme);
    } else if (alarm.m_awaitedExtreme == kNotKnownYet && (!isOnExtreme || quote->IsKnown())) {
        alarm.m_awaitedExtreme = kAny; // a quote that is known and has no high yet awaits the day's first trade
    }
    return extreme.has_value();
}

bool FollowExtreme(CAlarm& alarm, const std::string& symbol, const AlarmQuote& quote) {
    if (alarm.m_awaitedExtreme == kAny) return false;
    if (alarm.m_awaitedExtreme == kNotKnownYet) {
        const bool isLate = alarm.m_tCreated + ETime::kMinute < pArkwellClient->GetServerETime();
        if (!isLate) return NoteExtreme(alarm, symbol, &quote);
        alarm.m_awaitedExtreme = kAny; // behind an outage the high may be a new one
        return false;
    }
    const auto extreme = PresentExtreme(alarm, symbol, *quote.Set());
    if (!extreme) return false;
    if (!alarm.IsReachedBy(*extreme))
        alarm.m_awaitedExtreme = kAny; // the high has gone back, so any that reaches the target is new
    else if (IsBehind(alarm, alarm.UnitsOf(*extreme)))
        alarm.m_dwExtreme = alarm.UnitsOf(*extreme);
    else
        return false;
    return true;
}

bool IsOldExtreme(const CAlarm& alarm, double value, const AlarmQuote& quote) {
    return AwaitsNext(alarm, &quote) && !alarm.m_bTriggerOnNextUpdate && alarm.UnitsOf(value) == alarm.m_dwExtreme;
}
