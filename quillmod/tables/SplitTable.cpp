#include "quillmod/tables/SplitTable.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Text.h"

#include <algorithm>

// 23:59:59 UTC of that day; -1 for no date, or one that 32 bits of seconds don't reach.
static int64_t EndOfDay(std::string_view date) {
    if (date.size() != 8) return -1;
    std::tm fields{};
    fields.tm_year = ParseInt(date.substr(0, 4)) - 1900;
    fields.tm_mon = ParseInt(date.substr(4, 2)) - 1;
    fields.tm_mday = ParseInt(date.substr(6, 2));
    fields.tm_hour = 23;
    fields.tm_min = fields.tm_sec = 59;
    const int64_t time = MakeUtc(fields);
    return time >= 0 && time <= INT32_MAX ? time : -1;
}

// "STK:SPL,1/2"
static void ReadSplit(std::string_view line, int32_t time, SplitMap& splits) {
    const size_t comma = line.find(','), colon = line.find(':'), slash = line.find('/', comma);
    if (colon >= comma || slash == line.npos) return;
    const std::string_view symbol = line.substr(colon + 1, comma - colon - 1);
    const SplitEntry split{time, ParseInt(line.substr(comma + 1)), ParseInt(line.substr(slash + 1))};
    if (!symbol.empty() && split.numerator > 0 && split.denominator > 0) splits[std::string(symbol)].push_back(split);
}

bool ReadSplitTable(const std::string& path, SplitMap& splits) {
    std::string text;
    if (!ReadWholeFile(path, text)) return false;
    splits.clear();
    int64_t time = -1;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        std::string_view line = std::string_view(text).substr(at, end - at);
        at = end + 1;
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty()) return true;
        if (time >= 0 && line.find(',') != line.npos) {
            ReadSplit(line, int32_t(time), splits);
        } else {
            time = EndOfDay(line);
            if (time < 0) return false;
        }
    }
    return true;
}

// What a price of that time is multiplied with: all splits that came at or after it.
static long double FactorAt(const std::vector<SplitEntry>& splits, int32_t time) {
    long double numerator = 1, denominator = 1;
    const auto first =
        std::lower_bound(splits.begin(), splits.end(), time, [](const SplitEntry& split, int32_t t) { return split.time < t; });
    for (auto split = first; split != splits.end(); ++split) {
        numerator *= split->numerator;
        denominator *= split->denominator;
    }
    return numerator / denominator;
}

double InternalSymbolSplitContainer::AdjustValue(double value, int32_t time) const {
    AdjustValues(&value, 1, time);
    return value;
}
void InternalSymbolSplitContainer::AdjustValues(double* values, int count, int32_t time) const {
    const long double factor = FactorAt(m_splits, time);
    for (int i = 0; i < count; ++i) values[i] = double(values[i] * factor);
}
double InternalSymbolSplitContainer::UnadjustValue(double value, int32_t time) const {
    UnadjustValues(&value, 1, time);
    return value;
}
void InternalSymbolSplitContainer::UnadjustValues(double* values, int count, int32_t time) const {
    const long double factor = FactorAt(m_splits, time);
    for (int i = 0; i < count; ++i) values[i] = double(values[i] / factor);
}

bool InternalSymbolSplitContainer::GetSplit(int index, int32_t& time, int32_t& numerator, int32_t& denominator) const {
    if (unsigned(index) >= m_splits.size()) return false;
    const SplitEntry& split = m_splits[size_t(index)];
    time = split.time;
    numerator = split.numerator;
    denominator = split.denominator;
    return true;
}
