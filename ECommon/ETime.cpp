#include "ECommon/ETime.h"

#include "ECommon/Globals.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr int kFirstYear = 1801, kYears = 272;
constexpr int64_t kDaysFrom1601 = 73048; // 1 January 1601 to 1 January 1801

constexpr bool IsLeapYear(int year) { return year % 4 == 0 && year != 1900; }

constexpr std::array<uint32_t, kYears> kYearEnds = [] { // days from 1801 to the end of each year
    std::array<uint32_t, kYears> ends{};
    uint32_t sum = 0;
    for (int i = 0; i < kYears; ++i) ends[size_t(i)] = sum += IsLeapYear(kFirstYear + i) ? 366 : 365;
    return ends;
}();

constexpr std::array<uint32_t, 13> MonthStarts(bool leap) {
    constexpr int kLengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    std::array<uint32_t, 13> starts{};
    for (size_t i = 0; i < 12; ++i) starts[i + 1] = starts[i] + uint32_t(kLengths[i] + (leap && i == 1));
    return starts;
}
constexpr std::array<uint32_t, 13> kMonthStarts[] = {MonthStarts(false), MonthStarts(true)};

// Walks the fields of a typed date or time. A field ends at a separator or at the end of the text.
class Fields {
public:
    explicit Fields(const char* text) : m_text(text), m_size(std::strlen(text)) {}
    int Next() {
        m_start = m_position;
        while (m_position < m_size && !std::strchr("/-\\: ", m_text[m_position])) ++m_position;
        const int value = Number(m_start, m_position - m_start);
        m_ranOut = m_position == m_size;
        if (!m_ranOut) ++m_position;
        return value;
    }
    bool RanOut() const { return m_ranOut; }
    int Part(size_t offset, size_t length) const { return Number(m_start + offset, length); } // of the last field
    size_t LastLength() const { return m_position - m_start; }
    size_t Left() const { return m_size - m_position; }
    size_t Size() const { return m_size; }
    const char* Rest() const { return m_text + m_position; }

private:
    int Number(size_t start, size_t length) const {
        if (start >= m_size) return 0;
        return ParseInt(std::string_view(m_text + start, std::min(length, m_size - start)));
    }
    const char* m_text;
    size_t m_size, m_position = 0, m_start = 0;
    bool m_ranOut = false;
};

} // namespace

ETime::ETime(const FILETIME& time) {
    const int64_t seconds = int64_t(uint64_t(time.dwHighDateTime) << 32 | time.dwLowDateTime) / 10000000 - kDaysFrom1601 * kSecondsPerDay;
    m_value = uint32_t(std::clamp<int64_t>(seconds / 2, MinValue().m_value, MaxValue().m_value));
}

void ETime::GetYMD(int& year, int& month, int& day) const {
    const uint32_t days = m_value / kDay;
    size_t i = days / 366; // that year, or the one before it
    while (i < kYears && kYearEnds[i] <= days) ++i;
    year = kFirstYear + int(i);
    const uint32_t inYear = days - (i ? kYearEnds[i - 1] : 0);
    const auto& starts = kMonthStarts[IsLeapYear(year)];
    month = 12;
    while (starts[size_t(month) - 1] > inYear) --month;
    day = int(inYear - starts[size_t(month) - 1]) + 1;
}

void ETime::GetHMS(int& hours, int& minutes, int& seconds) const {
    const uint32_t t = GetTimeOfDay();
    hours = int(t / kHour);
    minutes = int(t % kHour / kMinute);
    seconds = int(t % kMinute) * 2;
}

void ETime::SetYMD(int year, int month, int day) {
    if (year <= kFirstYear) {
        m_value = MinValue().m_value;
    } else if (year >= kFirstYear + kYears) {
        m_value = MaxValue().m_value;
    } else {
        month = std::clamp(month, 1, 12);
        const uint32_t days =
            kYearEnds[size_t(year - 1 - kFirstYear)] + kMonthStarts[IsLeapYear(year)][size_t(month) - 1] + uint32_t(day - 1);
        m_value = GetTimeOfDay() + days * kDay;
    }
}

void ETime::SetHMS(int hours, int minutes, int seconds) {
    m_value = GetDate().m_value + uint32_t(hours) * kHour + uint32_t(minutes) * kMinute + uint32_t(seconds / 2);
}

void ETime::SetYMDFromNumber(int yyyymmdd) { SetYMD(yyyymmdd / 10000, yyyymmdd / 100 % 100, yyyymmdd % 100); }

void ETime::SetFromSystemTime(const SYSTEMTIME& time) {
    m_value = 0;
    SetYMD(time.wYear, time.wMonth, time.wDay);
    SetHMS(time.wHour, time.wMinute, time.wSecond);
}

bool ETime::ToFileTime(FILETIME& out) const {
    const uint64_t ticks = (uint64_t(m_value) * 2 + uint64_t(kDaysFrom1601) * kSecondsPerDay) * 10000000;
    out = {uint32_t(ticks), uint32_t(ticks >> 32)};
    return true;
}

void ETime::SetFromCTime(int64_t time) {
    m_value = 0;
    std::tm fields{};
    if (!LocalTime(time, fields)) return;
    SetYMD(fields.tm_year + 1900, fields.tm_mon + 1, fields.tm_mday);
    SetHMS(fields.tm_hour, fields.tm_min, fields.tm_sec);
}

void ETime::SetToLocalNow() { SetFromCTime(Now()); }

ETime GetLocalETime() {
    ETime time;
    time.SetToLocalNow();
    return time;
}

bool ETime::IsToday() const {
    std::tm today{};
    int year, month, day;
    GetYMD(year, month, day);
    return UtcTime(Now(), today) && year == today.tm_year + 1900 && month == today.tm_mon + 1 && day == today.tm_mday;
}

bool ETime::IsSummerTime() const {
    int year, month, day;
    GetYMD(year, month, day);
    const MyDstAdjustItem* rule = Globals().m_DstAdjust.GetItem(year);
    if (!rule || month < rule->startMonth || month > rule->endMonth) return false;
    const bool after2 = GetTimeOfDay() >= 2 * kHour;
    if (month == rule->startMonth) return day > rule->startDay || (day == rule->startDay && after2);
    if (month == rule->endMonth) return day < rule->endDay || (day == rule->endDay && !after2);
    return true;
}

int ETime::AddYears(int years) {
    const uint32_t before = m_value;
    int year, month, day;
    GetYMD(year, month, day);
    SetYMD(year + years, month, day);
    return m_value == before ? 0 : years;
}

void ETime::AddMonths(int months) {
    int year, month, day;
    GetYMD(year, month, day);
    const int total = year * 12 + month - 1 + months;
    SetYMD(total / 12, total % 12 + 1, day);
}

void ETime::SetToStartOfYear() {
    int year, month, day;
    GetYMD(year, month, day);
    m_value = 0;
    SetYMD(year, 1, 1);
}

void ETime::SetToStartOfQuarter() {
    int year, month, day;
    GetYMD(year, month, day);
    m_value = 0;
    SetYMD(year, month - (month - 1) % 3, 1);
}

void ETime::SetToStartOfMonth() {
    int year, month, day;
    GetYMD(year, month, day);
    m_value = 0;
    SetYMD(year, month, 1);
}

const char* ETime::Parse(const char* text, bool date, bool time) {
    if (!text) return text;
    Fields fields(text);
    if (date && fields.Size() >= 6) {
        int month = fields.Next(), day, year;
        if (fields.RanOut()) { // no separator at all: 12252005
            month = fields.Part(0, 2);
            day = fields.Part(2, 2);
            year = fields.Part(4, std::string_view::npos);
        } else {
            day = fields.Next();
            year = fields.Next();
        }
        if (year >= 0 && year < 100) year += year < 70 ? 2000 : 1900; // no market's history begins before 1970
        SetYMD(year, month, day);
    }
    if (time && fields.Left() >= 4) {
        int hours = fields.Next(), minutes, seconds;
        if (fields.RanOut()) { // 1030 or 103000
            hours = fields.Part(0, 2);
            minutes = fields.Part(2, 2);
            seconds = fields.LastLength() >= 6 ? fields.Part(4, 2) : 0;
        } else {
            minutes = fields.Next();
            seconds = fields.Next();
        }
        SetHMS(hours, minutes, seconds);
    }
    return fields.Rest();
}

bool ETime::ParseYYYYMMDD(const char* text) {
    if (!text || std::strlen(text) != 8) return false;
    const std::string_view digits(text);
    m_value = 0;
    SetYMD(ParseInt(digits.substr(0, 4)), ParseInt(digits.substr(4, 2)), ParseInt(digits.substr(6, 2)));
    return true;
}

std::string ETime::Format(bool date, bool time, bool compact) const {
    int year, month, day, hours, minutes, seconds;
    GetYMD(year, month, day);
    GetHMS(hours, minutes, seconds);
    std::string text;
    if (date) text = ::Format(compact ? "%02d%02d%02d" : "%02d/%02d/%02d", month, day, year);
    if (date && time && !compact) text += ' ';
    if (time) text += ::Format(compact ? "%02d%02d%02d" : "%02d:%02d:%02d", hours, minutes, seconds);
    return text;
}

std::string ETime::FormatShort() const {
    int year, month, day, hours, minutes, seconds;
    GetYMD(year, month, day);
    GetHMS(hours, minutes, seconds);
    return ::Format("%02d/%02d/%02d,%02d:%02d", month, day, year % 100, hours, minutes);
}

std::string ETime::GetNowText() { return GetLocalETime().Format(); }
std::string ETime::Dump() const { return ::Format("[%s (%08X) <ETime>]", Format(), m_value); }
std::string ETime::DumpInterval() const { return ::Format("[%s (%08X) <ETime>]", GetIntervalName(), m_value); }

std::string ETime::GetIntervalName() const {
    switch (m_value) {
    case kTicks: return "Ticks";
    case kDaily: return "Daily";
    case kWeekly: return "Weekly";
    case kMonthly: return "Monthly";
    case kQuarterly: return "Quarterly";
    case kYearly: return "Yearly";
    default: return ::Format("%d minute", m_value / kMinute);
    }
}

ETimer::ETimer() : dwLastTime(ClockMs()), dwNextTime(dwLastTime) {}

void ETimer::Start(uint32_t span) {
    dwSpan = span;
    Restart();
}

void ETimer::Restart() {
    dwLastTime = ClockMs();
    dwNextTime = dwLastTime + dwSpan;
}

void ETimer::ExpireNow() { dwNextTime = dwLastTime; }

bool ETimer::IsExpired(uint32_t now, bool restart) {
    if (now == 0) { // whoever passes no time wants it to end now
        if (restart) Restart();
        return true;
    }
    if (TickDiff(now, dwNextTime) >= 0) {
        if (restart) {
            dwLastTime = dwNextTime;
            dwNextTime += dwSpan;
        }
        return true;
    }
    if (TickDiff(now, dwLastTime) < 0) { // the clock went back
        if (restart) {
            dwLastTime = now;
            dwNextTime = now + dwSpan;
        }
        return true;
    }
    return false;
}

bool ETimer::IsExpiredNow(bool restart) { return IsExpired(ClockMs(), restart); }

uint32_t ETimer::Remaining(uint32_t now) const {
    const int32_t left = TickDiff(dwNextTime, now);
    return left > 0 ? std::min(uint32_t(left), dwSpan) : 0;
}

std::string ETimer::Dump() const { return ::Format("dwLastTime=%08X; dwNextTime=%08X; dwSpan=%08X", dwLastTime, dwNextTime, dwSpan); }
