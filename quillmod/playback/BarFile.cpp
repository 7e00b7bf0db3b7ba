#include "quillmod/playback/BarFile.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"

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

// Answers what is wrong with the row, or "".
std::string ReadRow(const std::vector<std::string>& row, BarHistoryPlaybackBar& bar) {
    if (row.size() <= kLast) return "the columns must be symbol, date, time, open, high, low, close and volume";
    const std::optional<int64_t> day = ReadDate(row[kDate]);
    if (!day) return Format("\"%.40s\" is no date as month/day/year", row[kDate]);
    const std::vector<int> time = ReadParts(row[kTime], ':', 59);
    if (time.size() != 2 || time[0] > 24) return Format("\"%.40s\" is no time as hour:minute", row[kTime]);
    double values[kVolume + 1] = {};
    for (size_t column = kOpen; column <= kVolume && column < row.size(); ++column) {
        const std::string text = Trim(row[column]);
        values[column] = ParseDouble(text);
        if (!IsNumber(text) || !std::isfinite(values[column]) || (column == kVolume && values[column] < 0))
            return Format("\"%.40s\" is no %s", text, column == kVolume ? "volume" : "price");
    }
    bar.SetStartTime(int32_t(*day + time[0] * kSecondsPerHour + time[1] * 60));
    bar.SetEndTime(SaturateTime(int64_t(bar.GetStartTime()) + IntervalSeconds(bar.GetInterval())));
    bar.SetOpen(values[kOpen]);
    bar.SetHigh(values[kHigh]);
    bar.SetLow(values[kLow]);
    bar.SetLast(values[kLast]);
    bar.SetVolume(std::floor(values[kVolume]));
    return "";
}

} // namespace

BarFile ReadBarFile(const std::string& path, IBar::EINTERVAL interval) {
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return {{}, path + " cannot be opened"};
    BarFile read;
    bool isFirstRow = true;
    int number = 0;
    for (std::string line; file.ReadLine(line);) {
        ++number;
        const std::vector<std::string> row = Split(Trim(line), ',', false);
        if (row.empty()) continue;
        BarHistoryPlaybackBar bar(interval);
        std::string fault = ReadRow(row, bar);
        const bool hasDate = row.size() > kDate && row[kDate].find('/') != std::string::npos;
        if (std::exchange(isFirstRow, false) && !fault.empty() && !hasDate && !IsDigit(row[0][0])) continue; // the heading
        if (fault.empty() && !read.bars.empty() && bar.GetStartTime() < read.bars.back().GetStartTime())
            fault = "the oldest bar must come first";
        if (!fault.empty()) return {{}, Format("%s, line %d: %s", path, number, fault)};
        read.bars.push_back(bar);
    }
    if (read.bars.empty()) read.fault = path + " holds no bars";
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
