#include "quillmod/base/TimeHelpers.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"

#include <chrono>

using namespace std::chrono;

static year_month_day DateOf(int32_t time) { return floor<days>(sys_seconds{seconds{time}}); }

int32_t DateToEpochSeconds(int year, int month, int day) {
    if (year < 1970 || month < 1 || month > 12) return 0;
    if (year > 9999) return INT32_MAX;
    const sys_days first = std::chrono::year{year} / std::chrono::month{unsigned(month)} / 1;
    return SaturateTime((int64_t(first.time_since_epoch().count()) + day - 1) * kSecondsPerDay);
}

int32_t DateTimeToEpochSeconds(int year, int month, int day, int hour, int minute, int second) {
    if (unsigned(hour) > 23 || unsigned(minute) > 59 || unsigned(second) > 59) return 0;
    return SaturateTime(int64_t(DateToEpochSeconds(year, month, day)) + hour * kSecondsPerHour + minute * 60 + second);
}

int32_t TmToEpochSeconds(const std::tm& fields) {
    return DateTimeToEpochSeconds(fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday, fields.tm_hour, fields.tm_min, fields.tm_sec);
}

int32_t YyyymmddToEpochSeconds(int32_t date) { return date > 0 ? DateToEpochSeconds(date / 10000, date / 100 % 100, date % 100) : 0; }

int32_t EpochSecondsToYyyymmdd(int32_t time) {
    const year_month_day date = DateOf(time);
    return int(date.year()) * 10000 + int(unsigned(date.month())) * 100 + int(unsigned(date.day()));
}

int32_t AlignToIntervalStart(int32_t time, int minutes, int sessionHour, int sessionMinute) {
    if (minutes <= 0) return time;
    int64_t start = int64_t(time) / kSecondsPerDay * kSecondsPerDay + sessionHour * kSecondsPerHour + sessionMinute * 60;
    if (time < start) start -= kSecondsPerDay;
    const int64_t length = int64_t(minutes) * 60;
    return SaturateTime(start + (time - start) / length * length);
}

int32_t BackUpToIntervalStart(int32_t time, int minutes) {
    std::tm local;
    if (minutes <= 0 || !LocalTime(time, local)) return time;
    // The two longest begin at half past, like the sessions that they divide.
    const int past = minutes == 30   ? local.tm_min > 30 ? local.tm_min - 30 : local.tm_min
                     : minutes == 60 ? (local.tm_min + 30) % 60
                                     : local.tm_min % minutes;
    const int32_t start = SaturateTime(int64_t(time) - past * 60 - local.tm_sec);
    if (IsLogged(LogSwitch::Trace)) {
        TraceMessage("backup(%d) moving from %s", minutes, FormatTime("%H:%M:%S", local));
        LocalTime(start, local);
        TraceMessage(" to %s\n", FormatTime("%H:%M:%S", local));
    }
    return start;
}

int32_t PreviousWeekday(int32_t time) {
    if (time < 0) return time;
    const int weekday = (time / kSecondsPerDay + 4) % 7; // Sunday 0
    const int32_t back = weekday == 0 ? 2 * kSecondsPerDay : weekday == 6 ? kSecondsPerDay : 0;
    return time < back ? 0 : time - back;
}

std::string FormatGmtTime(int32_t time) {
    std::tm utc;
    if (!UtcTime(time, utc)) return "INVALID-TIME";
    return Format("GMT %d-%0.2d-%0.2d %0.2d:%0.2d", utc.tm_year + 1900, utc.tm_mon + 1, utc.tm_mday, utc.tm_hour, utc.tm_min);
}
