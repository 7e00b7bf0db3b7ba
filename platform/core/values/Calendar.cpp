// Dates and times of day, and the rules of the system's time zone.
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/values/CLocale.h"

#include <algorithm>
#include <optional>

namespace {

int64_t OffsetAt(int64_t time) {
    std::tm fields{};
    return LocalTime(time, fields) ? fields.tm_gmtoff : 0;
}

// The first moment with another offset than at `from`, if there is one before `to`.
std::optional<int64_t> NextSwitch(int64_t from, int64_t to) {
    const int64_t offset = OffsetAt(from);
    int64_t day = from;
    while (day < to && OffsetAt(day) == offset) day += kSecondsPerDay;
    if (day >= to) return {};
    int64_t before = day - kSecondsPerDay, after = day;
    while (after - before > 1) {
        const int64_t middle = before + (after - before) / 2;
        (OffsetAt(middle) == offset ? before : after) = middle;
    }
    return after;
}

// The rule tells the wall time that the clocks show just before they are set.
TimeZoneRule RuleFor(int64_t moment, int64_t offsetBefore) {
    std::tm wall{};
    UtcTime(moment + offsetBefore, wall);
    const bool last = [&] {
        std::tm weekLater = wall;
        weekLater.tm_mday += 7;
        UtcTime(MakeUtc(weekLater), weekLater);
        return weekLater.tm_mon != wall.tm_mon;
    }();
    return {wall.tm_mon + 1, last ? 5 : (wall.tm_mday + 6) / 7, wall.tm_wday, wall.tm_hour};
}

} // namespace

bool LocalTime(int64_t time, std::tm& out) {
    const time_t value = time;
    return time >= 0 && localtime_r(&value, &out);
}

bool UtcTime(int64_t time, std::tm& out) {
    const time_t value = time;
    return time >= 0 && gmtime_r(&value, &out);
}

int64_t MakeLocal(std::tm fields) {
    // Whoever fills in or changes fields rarely knows about summer time, so the calendar decides; the caller's mark only tells
    // which of the two hours is meant when the clocks were set back.
    std::tm given = fields;
    fields.tm_isdst = -1;
    int64_t time = mktime(&fields);
    if (given.tm_isdst >= 0 && given.tm_isdst != fields.tm_isdst) {
        const int64_t other = mktime(&given);
        if (given.tm_hour == fields.tm_hour && given.tm_min == fields.tm_min && given.tm_mday == fields.tm_mday) time = other;
    }
    return std::max<int64_t>(time, -1);
}

int64_t MakeUtc(std::tm fields) { return std::max<int64_t>(timegm(&fields), -1); }

std::string FormatTime(std::string_view format, const std::tm& fields) {
    std::string out;
    for (size_t i = 0; i < format.size(); i++) {
        if (format[i] != '%' || i + 1 == format.size()) {
            out += format[i];
            continue;
        }
        const bool bare = format[++i] == '#';
        if (bare && i + 1 < format.size()) i++;
        if (format[i] == 'c') {
            out += FormatTime(bare ? "%#x %#X" : "%x %X", fields);
            continue;
        }
        const char directive[] = {'%', format[i], 0};
        char text[128];
        const size_t length = strftime_l(text, sizeof text, directive, &fields, CLocale());
        size_t start = 0;
        while (bare && start + 1 < length && text[start] == '0' && IsDigit(text[start + 1])) start++;
        out.append(text + start, length - start);
    }
    return out;
}

void GetTimeZone(TimeZone& out) {
    out = {};
    std::tm now{};
    if (!LocalTime(Now(), now)) return;
    std::tm newYear{};
    newYear.tm_year = now.tm_year;
    newYear.tm_mday = 1;
    const int64_t from = MakeUtc(newYear);
    newYear.tm_year++;
    const int64_t to = MakeUtc(newYear);

    const int64_t atStart = OffsetAt(from);
    const auto first = NextSwitch(from, to);
    const auto second = first ? NextSwitch(*first, to) : first;
    if (!second) { // all the year the same, or a last change for good
        out.bias = int(-OffsetAt(Now()) / 60);
        return;
    }
    const int64_t between = OffsetAt(*first);
    const TimeZoneRule toBetween = RuleFor(*first, atStart), back = RuleFor(*second, between);
    const bool summerBetween = between > atStart; // north of the equator
    out.bias = int(-std::min(atStart, between) / 60);
    out.summerBias = int(-std::abs(between - atStart) / 60);
    out.toSummer = summerBetween ? toBetween : back;
    out.toStandard = summerBetween ? back : toBetween;
}
