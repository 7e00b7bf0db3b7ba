#include "quillmod/tables/SummerTime.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "quillmod/tables/TagFile.h"

#include <algorithm>
#include <utility>

static constexpr int32_t kFirstWeekdays = 315561600; // 1 January 1980; before it a weekday's rule holds for its whole month

namespace {

struct Day {
    int32_t time;
    int month, day, weekday; // Sunday 1
};

int FirstWeekdayOfMonth(int weekday, const Day& day) { return (weekday % 7 - day.weekday + day.day + 34) % 7 + 1; }

int LastWeekdayOfMonth(int weekday, const Day& day, int year) {
    static constexpr int kLengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    const int length = day.month == 2 && year % 4 == 0 ? 29 : kLengths[day.month - 1];
    const int first = FirstWeekdayOfMonth(weekday, day);
    return first + (length - first) / 7 * 7;
}

// Whether the day has come on which the clocks change, in the month of that change.
bool HasCome(const SummerTimeRule::Switch& change, const Day& day, int year) {
    const bool known = day.time >= kFirstWeekdays;
    switch (change.m_kind) {
    case SummerTimeRule::kFirstWeekday: return !known || day.day >= FirstWeekdayOfMonth(change.m_weekday, day);
    case SummerTimeRule::kLastWeekday: return !known || day.day >= LastWeekdayOfMonth(change.m_weekday, day, year);
    case SummerTimeRule::kPastWeekday: return (day.day - FirstWeekdayOfMonth(change.m_weekday, day) + 7) / 7 >= change.m_weekdayCount;
    case SummerTimeRule::kDay: return day.day >= change.m_day;
    }
    return false;
}

class SummerTimeParser : public ValueParser<SummerTimeParser> {
public:
    using ValueParser::ValueParser;
    SummerTimeRules rules;

    void OnElement(std::string_view name) {
        if (Is(name, "KvrDaylightRule"))
            m_rule = {};
        else if (Is(name, "BeginRule"))
            m_change = &m_rule.begin;
        else if (Is(name, "EndRule"))
            m_change = &m_rule.end;
    }
    void OnElementEnd(std::string_view name) {
        if (Is(name, "KvrDaylightRule"))
            rules[m_rule.m_key] = m_rule;
        else if (Is(name, "BeginRule") || Is(name, "EndRule"))
            m_change = nullptr;
    }
    void OnValue(std::string_view name, std::string_view value) {
        static constexpr std::pair<const char*, int32_t SummerTimeRule::Switch::*> kNumbers[] = {
            {"Month", &SummerTimeRule::Switch::m_month},
            {"Weekday", &SummerTimeRule::Switch::m_weekday},
            {"WeekdayCount", &SummerTimeRule::Switch::m_weekdayCount},
            {"Day", &SummerTimeRule::Switch::m_day},
        };
        static constexpr const char* kKinds[] = {"", "FirstWeekday", "LastWeekday", "PastWeekday", "Day"};
        if (Is(name, "Key"))
            m_rule.m_key = value;
        else if (Is(name, "Minutes"))
            m_rule.m_minutes = ParseOffset(value);
        if (!m_change) return;
        for (const auto& [element, member] : kNumbers)
            if (Is(name, element)) m_change->*member = ParseInt(value);
        for (int kind = 1; kind < 5 && Is(name, "Type"); ++kind)
            if (Is(value, kKinds[kind])) m_change->m_kind = kind;
    }

private:
    SummerTimeRule m_rule;
    SummerTimeRule::Switch* m_change = nullptr;
};

class ExchangeMapParser : public ValueParser<ExchangeMapParser> {
public:
    using ValueParser::ValueParser;
    ExchangeZones byExchange, byTimeZone;

    void OnElement(std::string_view name) {
        if (Is(name, "KvrExchange")) m_zone = {};
    }
    void OnElementEnd(std::string_view name) {
        if (Is(name, "KvrExchange")) byExchange[m_zone.m_exchangeCode] = byTimeZone[m_zone.m_timeZoneName] = m_zone;
    }
    void OnValue(std::string_view name, std::string_view value) {
        if (Is(name, "Exg"))
            m_zone.m_exchangeCode = value;
        else if (Is(name, "ExgTimeZone"))
            m_zone.m_timeZoneName = value;
        else if (Is(name, "ExgRules"))
            m_zone.m_ruleName = value;
        else if (Is(name, "ExgStandardOffset"))
            m_zone.m_standardOffset = ParseOffset(value);
    }

private:
    ExchangeZone m_zone;
};

} // namespace

int SummerTimeRule::Evaluate(int32_t time) const {
    std::tm fields;
    if (begin.m_kind == kNone || end.m_kind == kNone || !LocalTime(time, fields)) return 0;
    const Day day{time, fields.tm_mon + 1, fields.tm_mday, fields.tm_wday + 1};
    const int year = fields.tm_year + 1900;
    if (day.month == begin.m_month) return HasCome(begin, day, year) ? m_minutes : 0;
    if (day.month == end.m_month) return HasCome(end, day, year) ? 0 : m_minutes;
    const bool inside = begin.m_month < end.m_month ? begin.m_month < day.month && day.month < end.m_month
                                                    : begin.m_month > end.m_month && (day.month > begin.m_month || day.month < end.m_month);
    return inside ? m_minutes : 0;
}

int32_t ParseOffset(std::string_view text) { return std::clamp(ParseInt(text), -kMinutesPerDay, kMinutesPerDay); }

bool ReadSummerTimeRules(std::string_view text, SummerTimeRules& rules) {
    SummerTimeParser parser(text);
    const bool whole = parser.Parse();
    if (whole || rules.empty()) rules = std::move(parser.rules);
    return whole;
}

bool ReadExchangeMap(std::string_view text, ExchangeZones& byExchange, ExchangeZones& byTimeZone) {
    ExchangeMapParser parser(text);
    const bool whole = parser.Parse();
    if (whole || byExchange.empty()) {
        byExchange = std::move(parser.byExchange);
        byTimeZone = std::move(parser.byTimeZone);
    }
    return whole;
}
