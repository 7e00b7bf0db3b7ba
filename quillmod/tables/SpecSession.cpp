#include "quillmod/tables/SpecSession.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TextSplit.h"

#include <algorithm>

static constexpr std::string_view kDayNames[] = {"su", "m", "t", "w", "th", "f", "s"};

DaySet CSpecSession::parse(std::string_view text) {
    std::vector<std::string> tokens;
    SplitTokens(text, tokens, " ");
    DaySet days = 0;
    for (const std::string& token : tokens) {
        const auto found = std::find_if(std::begin(kDayNames), std::end(kDayNames),
                                        [&](std::string_view name) { return CompareNoCase(token, name) == 0; });
        if (found != std::end(kDayNames))
            days |= 1 << (found - std::begin(kDayNames));
        else
            ReportCheck("CSpecSession", __LINE__, __func__, "Unknown token encountered in CSpecSession::parse()");
    }
    return days;
}

void CSpecSession::setByLength(int32_t start, int32_t length, DaySet days, int side) {
    const int64_t end = int64_t(start) + length;
    m_length = length;
    m_side[side != kTableSide] = {start, end > kMinutesPerDay ? int32_t((end - 1) % kMinutesPerDay + 1) : int32_t(end), days};
}

void CSpecSession::setByEnd(int32_t start, int32_t end) {
    m_side[kTableSide] = {start, end, kDefaultDays};
    m_length = end > start ? end - start : end - start + kMinutesPerDay;
}

void CSpecSession::shiftSide(int32_t offset) {
    const Times& table = m_side[kTableSide];
    int32_t start = table.start - offset;
    DaySet days = table.days;
    if (start >= kMinutesPerDay) {
        start -= kMinutesPerDay;
        days = (days << 1 | days >> 6) & 127;
    }
    if (start < 0) {
        start += kMinutesPerDay;
        days = (days >> 1 | days << 6) & 127;
    }
    setByLength(start, m_length, days, kShiftedSide);
}

static int32_t MinutesOf(std::string_view text) {
    const int32_t hhmm = std::clamp(ParseInt(text), -9999, 9999); // sums with whatever stands in a damaged table must hold
    return hhmm / 100 * 60 + hhmm % 100;
}

int32_t CSpecSession::minutesFromHhmm(std::string_view text) { return MinutesOf(text); }

int32_t CSpecSession::minutesFromHhmmShifted(std::string_view text, int32_t offset) {
    const int32_t minutes = MinutesOf(text) - offset;
    return minutes < 0 ? minutes + kMinutesPerDay : minutes > kMinutesPerDay ? minutes - kMinutesPerDay : minutes;
}
