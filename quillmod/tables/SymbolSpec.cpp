#include "quillmod/tables/SymbolSpec.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TextSplit.h"

#include <algorithm>

// "0930 1600", or several of them with commas between. The offset is what the exchange's time is ahead of UTC.
void SymbolSpec::ParseSessionText(std::string_view text, int32_t offset) {
    std::vector<std::string> parts;
    if (text.starts_with("0 2400"))
        parts = {"0 2400"};
    else
        SplitTokens(text, parts, ",");
    m_sessionCount = int32_t(std::min(parts.size(), std::size(m_sessions)));
    for (int32_t i = 0; i < m_sessionCount; ++i) {
        const std::string part = Trim(parts[size_t(i)]);
        const size_t blank = part.find(' ');
        const int32_t end = blank == part.npos ? kMinutesPerDay : CSpecSession::minutesFromHhmm(part.substr(blank));
        m_sessions[i].setByEnd(CSpecSession::minutesFromHhmm(part), end);
        m_sessions[i].shiftSide(offset);
    }
}

const char* CSOLSpecCalendar::GetDate(int index, int32_t& year, int32_t& month, int32_t& day) const {
    if (unsigned(index) >= m_dates.size()) return nullptr;
    const CalendarDate& date = m_dates[size_t(index)];
    year = date.m_year;
    month = date.m_month;
    day = date.m_day;
    return date.m_description.c_str();
}
