#include "quillmod/base/SubscriptionOptions.h"

#include "platform/core/include/Clock.h"
#include "quillmod/base/TimeHelpers.h"

BarSubscriptionOptions::BarSubscriptionOptions() : m_endTime(SaturateTime(Now())) {}

BarSubscriptionOptions::BarSubscriptionOptions(const IBarSubscriptionOptions* source) : BarSubscriptionOptions() {
    if (!source) {
        m_endHour = m_endMinute = 0;
        return;
    }
    m_startTime = source->GetStartTime();
    m_endTime = source->GetEndTime();
    m_multiplier = source->GetMultiplier();
    m_barCount = source->GetBarCount();
    m_startHour = source->GetSessionStartHour();
    m_startMinute = source->GetSessionStartMinute();
    m_endHour = source->GetSessionEndHour();
    m_endMinute = source->GetSessionEndMinute();
    m_sessionFilter = source->GetSessionFilter();
    m_realTime = source->GetRealTime();
    m_midnightSwitch = source->GetMidnightSwitch();
    m_optionSwitch = source->GetOptionSwitch();
    m_splitAdjust = source->GetSplitAdjust();
    m_useSettlement = source->GetUseSettlement();
}

void BarSubscriptionOptions::Clone(IBarSubscriptionOptions** out) const {
    if (out) *out = new BarSubscriptionOptions(this);
}

TicSubscriptionOptions::TicSubscriptionOptions() : m_endTime(SaturateTime(Now())) {}

TicSubscriptionOptions::TicSubscriptionOptions(const ITicSubscriptionOptions* source) : TicSubscriptionOptions() {
    if (!source) return;
    m_startTime = source->GetStartTime();
    m_endTime = source->GetEndTime();
    m_ticCount = source->GetTicCount();
    m_hour = source->GetHour();
    m_minute = source->GetMinute();
    m_realTime = source->GetRealTime();
    m_formT = source->GetFormT();
    m_tradesOnly = source->GetTradesOnly();
    m_quotesOnly = source->GetQuotesOnly();
    m_filter = source->GetFilter();
    m_cid = source->GetCID();
    m_adjust = source->GetAdjust();
}
