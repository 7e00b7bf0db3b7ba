// What the tests of alerts share.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "ravolt/alerts/AlarmManager.h"

#include <gmock/gmock.h>

constexpr DWORD kPatience = 40000;

inline CAlarm AlarmAt(AlarmCondition condition, const char* target, int16_t field = Snap::Last, uint8_t priceType = kPriceDecimal2) {
    CAlarm alarm{.m_nField = field, .m_nCondition = condition, .m_nPriceType = priceType, .m_dwEvent = ALARM_EVENT_DIALOG};
    EXPECT_TRUE(alarm.SetTarget(target)) << target;
    return alarm;
}

inline std::vector<CAlarm> AllAlarms(const CAlarmManager& manager) { // the oldest first
    std::vector<CAlarm> alarms;
    for (const CAlarmSymbol* symbol : manager.Symbols())
        for (const auto& [id, alarm] : symbol->m_alarms) alarms.push_back(alarm);
    std::ranges::sort(alarms, {}, &CAlarm::m_id);
    return alarms;
}

inline void EndTurn() {
    bool ended = false;
    PostFunction([&] { ended = true; });
    PumpFor(kPatience, [&] { return ended; });
}
