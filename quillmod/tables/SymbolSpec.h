// What Specs.tab and calendars.tab say of instruments, exchanges, time zones and holidays.
#pragma once
#include "quillmod/include/IMarketInfo.h"
#include "quillmod/tables/PriceFormat.h"
#include "quillmod/tables/RegExp.h"
#include "quillmod/tables/SpecSession.h"

#include <string>
#include <vector>

struct SymbolSpec {
    std::string m_sourceLine, m_name, m_description, m_exchange, m_priceFormatText;
    CSpecSession m_sessions[4];
    int32_t m_sessionCount = 1;
    PriceFormat m_priceFormat;
    double m_minimumTick = 0; // 0: not given

    void ParseSessionText(std::string_view text, int32_t offset);
};

struct SymbolSpecClass : SymbolSpec {
    std::string m_pattern;
    CRegExp m_expression;
};

struct TimeZoneSpec {
    std::string m_sourceLine, m_name, m_text;
    int32_t m_offset = 0; // minutes to add to UTC, with the summer time that held when the table was read
    int32_t m_summerTimeNamed = 0;
};

struct ExchangeSpec {
    std::string m_sourceLine, m_name, m_description, m_timeZoneName, m_calendarName, m_extra;
    bool m_declared = false; // by Specs.tab itself
    int32_t m_delay = -1;    // minutes
};

struct CalendarDate {
    std::string m_description;
    int32_t m_year = 0, m_month = 0, m_day = 0;
};

class CSOLSpecCalendar : public ICalendar {
public:
    std::string m_name;
    std::vector<CalendarDate> m_dates;

    int GetDateCount() const override { return int(m_dates.size()); }
    const char* GetDate(int index, int32_t& year, int32_t& month, int32_t& day) const override;
};
