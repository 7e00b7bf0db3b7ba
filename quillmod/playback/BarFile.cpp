#include "quillmod/playback/BarFile.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>

namespace {

enum Column { kDate = 1, kTime, kOpen, kHigh, kLow, kLast, kVolume };

int32_t IntervalSeconds(IBar::EINTERVAL interval) {
    switch (interval) {
    case IBar::kDaily: return kSecondsPerDay;
    case IBar::kWeekly: return 7 * kSecondsPerDay;
    case IBar::kMonthly: return 30 * kSecondsPerDay;
    default: return interval > 0 ? SaturateTime(interval * int64_t(60)) : 0;
    }
}

// Empty unless every part is a number from 0 to `largest`.
std::vector<int> ReadParts(const std::string& text, char separator, int largest) {
    std::vector<int> numbers;
    for (const std::string& part : Split(text, separator, false)) {
        const std::optional<int> number = ReadWholeNumber(part);
        if (!number || *number < 0 || *number > largest) return {};
        numbers.push_back(*number);
    }
    return numbers;
}

// Seconds since 1970 of a date such as 1/2/05. A year of two digits is the latest one with them that is not to come.
std::optional<int64_t> ReadDate(const std::string& text) {
    constexpr int kLastYear = 2037, kFirstYear = 1902; // of times in 32 bits
    const std::vector<int> parts = ReadParts(text, '/', kLastYear);
    if (parts.size() != 3 || parts[0] > 12 || parts[1] > 31) return {};
    int year = parts[2];
    if (year < 100) {
        const int thisYear = EpochSecondsToYyyymmdd(SaturateTime(Now())) / 10000;
        year += (thisYear / 100 - (year > thisYear % 100)) * 100;
    }
    const std::chrono::year_month_day date = std::chrono::year(year) / parts[0] / parts[1];
    if (!date.ok() || year < kFirstYear) return {};
    return std::chrono::sys_days(date).time_since_epoch().count() * kSecondsPerDay;
}

// The chart's bar that a time belongs to. Two rows in one would be added up.
int64_t PeriodOf(int32_t time, IBar::EINTERVAL interval) {
    using namespace std::chrono;
    const sys_seconds start{seconds(time)};
    switch (interval) {
    case IBar::kDaily: return floor<days>(start).time_since_epoch().count();
    case IBar::kWeekly: return floor<weeks>(start + days(4)).time_since_epoch().count(); // from Sunday; 1970 began on a Thursday
    case IBar::kMonthly: {
        const year_month_day date(floor<days>(start));
        return int(date.year()) * 12 + int(unsigned(date.month()));
    }
    default: return time;
    }
}

// No row is later. The suite's clock may show an earlier session, but files keep the real time. East of the exchange it may be a day later.
int64_t LatestTime(const std::string& path) {
    FileStatusInfo status;
    FileStatus(path, status);
    return std::max(Now(), status.write) + kSecondsPerDay;
}

// The first column may also count the bars, as it does in the files that the suite writes.
bool IsOfSymbol(const std::string& text, const std::string& symbol) {
    return CompareNoCase(text.c_str(), symbol.c_str()) == 0 || std::ranges::all_of(text, IsDigit);
}

bool IsHeading(const std::vector<std::string>& row) {
    const bool hasDate = row.size() > kDate && row[kDate].find('/') != std::string::npos;
    return !hasDate && std::ranges::none_of(row, [](const std::string& text) { return IsNumber(Trim(text)); });
}

// Answers all that is wrong with the row, or "".
std::string ReadRow(const std::vector<std::string>& row, const std::string& symbol, int64_t latest, BarHistoryPlaybackBar& bar) {
    if (row.size() <= kLast) return "the columns must be symbol, date, time, open, high, low, close and volume";
    std::string faults;
    const auto fault = [&faults](const std::string& text) { faults += (faults.empty() ? "" : "; ") + text; };
    if (const std::string first = Trim(row[0]); !IsOfSymbol(first, symbol)) fault(Format("\"%.40s\" is not %s", first, symbol));
    const std::optional<int64_t> day = ReadDate(row[kDate]);
    if (!day) fault(Format("\"%.40s\" is no date as month/day/year", row[kDate]));
    const std::vector<int> time = ReadParts(row[kTime], ':', 59);
    const bool hasTime = time.size() == 2 && time[0] <= 24;
    if (!hasTime) fault(Format("\"%.40s\" is no time as hour:minute", row[kTime]));
    if (day && *day > latest) fault(Format("\"%.40s\" is still to come", row[kDate]));

    double values[kVolume + 1] = {};
    bool areNumbers = true;
    for (size_t column = kOpen; column <= kVolume && column < row.size(); ++column) {
        const std::string text = Trim(row[column]);
        values[column] = ParseDouble(text);
        if (IsNumber(text) && std::isfinite(values[column]) && values[column] >= 0) continue;
        fault(Format("\"%.40s\" is no %s", text, column == kVolume ? "volume" : "price"));
        areNumbers = false;
    }
    const auto [least, most] = std::minmax({values[kOpen], values[kHigh], values[kLow], values[kLast]});
    if (areNumbers && most > values[kHigh]) fault("the high is not the highest price");
    if (areNumbers && least < values[kLow]) fault("the low is not the lowest price");
    if (!faults.empty()) return faults;

    bar.SetStartTime(int32_t(*day + time[0] * kSecondsPerHour + time[1] * 60));
    bar.SetEndTime(SaturateTime(int64_t(bar.GetStartTime()) + IntervalSeconds(bar.GetInterval())));
    bar.SetOpen(values[kOpen]);
    bar.SetHigh(values[kHigh]);
    bar.SetLow(values[kLow]);
    bar.SetLast(values[kLast]);
    bar.SetVolume(std::floor(values[kVolume]));
    return "";
}

bool IsSameBar(const BarHistoryPlaybackBar& a, const BarHistoryPlaybackBar& b) {
    const IBar::EINTERVAL interval = a.GetInterval();
    return !IBarSet::IsTick(interval) && PeriodOf(a.GetStartTime(), interval) == PeriodOf(b.GetStartTime(), interval);
}

} // namespace

BarFile ReadBarFile(const std::string& path, const std::string& symbol, IBar::EINTERVAL interval) {
    constexpr size_t kMostFaults = 1000; // something else than a bar file may have millions
    CFile file;
    if (IsFolder(path) || !file.Open(path, CFile::modeRead)) return {{}, {path + " cannot be opened"}};
    const int64_t latest = LatestTime(path);
    BarFile read;
    bool isFirstRow = true, wasFalling = false;
    int number = 0;
    for (std::string line; read.faults.size() < kMostFaults && file.ReadLine(line);) {
        ++number;
        const std::vector<std::string> row = Split(Trim(DecodeText(line)), ',', false);
        if (row.empty() || row[0].starts_with('#')) continue;
        BarHistoryPlaybackBar bar(interval);
        std::string fault = ReadRow(row, symbol, latest, bar);
        if (std::exchange(isFirstRow, false) && !fault.empty() && IsHeading(row)) continue;
        if (fault.empty()) {
            const BarHistoryPlaybackBar before = read.bars.empty() ? BarHistoryPlaybackBar() : read.bars.back();
            const bool falls = !read.bars.empty() && bar.GetStartTime() < before.GetStartTime();
            if (falls && !wasFalling) fault = "the oldest bar must come first"; // told once where many rows fall
            if (!read.bars.empty() && IsSameBar(before, bar)) fault = "the row before it has the same bar";
            wasFalling = falls;
            read.bars.push_back(bar);
        }
        if (!fault.empty()) read.faults.push_back(Format("%s, line %d: %s", path, number, fault));
    }
    if (read.bars.empty() && read.faults.empty()) read.faults.push_back(path + " holds no bars");
    return read;
}

std::optional<int> ReadWholeNumber(std::string_view text) {
    const std::string digits = Trim(text);
    const char* const end = digits.data() + digits.size();
    int number = 0;
    const auto [stop, error] = std::from_chars(digits.data() + digits.starts_with('+'), end, number);
    if (error != std::errc() || stop != end) return {};
    return number;
}

std::string FindPlaybackFile(const std::string& name) {
    const std::string beside = PathJoin(ProgramFolder(), name);
    return FileExists(beside) ? beside : name;
}
