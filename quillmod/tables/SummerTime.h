// Time zones of the exchanges and the rules of their summer time, from KvrExgMap.tab and KvrDaylightRules.tab.
#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

struct SummerTimeRule {
    enum Kind { kNone = 0, kFirstWeekday = 1, kLastWeekday = 2, kPastWeekday = 3, kDay = 4 };
    struct Switch {
        int32_t m_kind = kNone, m_month = 0, m_weekday = 0, m_weekdayCount = 0, m_day = 0; // weekday 1 is Sunday
    };
    Switch begin, end;
    int32_t m_minutes = 0;
    std::string m_key;

    int Evaluate(int32_t time) const; // the minutes that apply at that time; whole days of the computer's calendar
};

struct ExchangeZone {
    std::string m_exchangeCode, m_timeZoneName, m_ruleName;
    int32_t m_standardOffset = 0; // minutes to add to UTC
};

int32_t ParseOffset(std::string_view text); // minutes, a day at most

using SummerTimeRules = std::map<std::string, SummerTimeRule, std::less<>>;
using ExchangeZones = std::map<std::string, ExchangeZone, std::less<>>;
// Both answer whether the whole text reads. A torn one changes nothing, but for an empty table, which takes what came before the tear:
// without any zone the hours of every symbol would be wrong.
bool ReadSummerTimeRules(std::string_view text, SummerTimeRules& rules);
bool ReadExchangeMap(std::string_view text, ExchangeZones& byExchange, ExchangeZones& byTimeZone);
