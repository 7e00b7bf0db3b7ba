#include "ravolt/export/RecordTable.h"

#include "ECommon/EPrice.h"
#include "client/include/TRecordSet.h"
#include "platform/core/include/Text.h"
#include "ravolt/base/BarTime.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <vector>

namespace {

enum class Form { Price, Count, Text };
struct Column {
    const char* field;
    Form form;
};
constexpr Column kBarColumns[] = {
    {"Open", Form::Price}, {"High", Form::Price}, {"Low", Form::Price}, {"Close", Form::Price}, {"Volume", Form::Count}};
constexpr Column kTickColumns[] = {{"Price", Form::Price}, {"Size", Form::Count}, {"BASCodes", Form::Text}, {"Exchange", Form::Text}};

// Newest first. A tick counts when it has a time, a bar when it has a trade.
std::vector<int32_t> ExportedRecords(const TRecordSet& set, bool ticks, int32_t most) {
    std::vector<int32_t> records;
    int32_t first = 0, last = 0;
    if (!set.GetRecRange(&first, &last)) return records;
    const int16_t close = set.GetFieldIx("Close");
    for (int64_t at = last; at >= first && int64_t(records.size()) < most; --at) {
        const auto record = int32_t(at);
        uint32_t time = 0;
        double price = 0;
        if (ticks ? set.GetETime(record, TRecordSet::OpenTime, &time) : set.GetRecDouble(record, close, &price)) records.push_back(record);
    }
    return records;
}

// These two write as "%.10g", "%.0f" and "%02d" would; with Format an export takes twice as long.
std::string NumberText(double value, Form form) {
    char text[320]; // the largest double has 309 digits
    const auto written = form == Form::Count ? std::to_chars(text, std::end(text), value, std::chars_format::fixed, 0)
                                             : std::to_chars(text, std::end(text), value, std::chars_format::general, 10);
    return {text, written.ptr};
}

std::string Joined(std::initializer_list<int> numbers, char between) {
    std::string text;
    for (const int number : numbers) {
        if (!text.empty()) text += between;
        if (number < 10) text += '0';
        text += std::to_string(number);
    }
    return text;
}

std::string CellText(const TRecordSet& set, int32_t record, int16_t field, Form form, const ExportOptions& options) {
    if (form == Form::Count || (form == Form::Price && options.decimal)) {
        double value = 0;
        set.GetRecDouble(record, field, &value);
        return NumberText(value, form);
    }
    char buffer[128] = "";
    if (!set.GetRecString(record, field, buffer, sizeof buffer)) return form == Form::Price ? "0" : "";
    std::string text = buffer;
    if (form == Form::Price && !options.leadingZeros) StripLeadingZeros(text = Trim(text));
    return text;
}

} // namespace

int CountExportedRecords(const TRecordSet& set, bool ticks, const ExportOptions& options) {
    return int(ExportedRecords(set, ticks, options.totalBars).size());
}

TableWriter WriteRecordTable(const TRecordSet& set, bool ticks, const ExportOptions& options) {
    const std::span<const Column> columns = ticks ? std::span<const Column>(kTickColumns) : kBarColumns;
    std::vector<int16_t> fields;
    for (const Column& column : columns) fields.push_back(set.GetFieldIx(column.field));
    const int16_t secondsField = set.GetFieldIx("Seconds");
    const bool intraday = ticks || set.GetIntervalDWord() < ETime::kDaily;

    TableWriter table(options.Separator());
    set.EnterRead();
    std::vector<int32_t> records = ExportedRecords(set, ticks, options.totalBars);
    constexpr size_t kLongLine = 80;
    table.Reserve(records.size() * kLongLine);
    if (!options.newestFirst) std::ranges::reverse(records);
    for (const int32_t record : records) {
        const ETime time = ShownTimeOf(set, record);
        int year, month, day, hours, minutes, seconds;
        time.GetYMD(year, month, day);
        time.GetHMS(hours, minutes, seconds);
        if (uint32_t exact = 0; ticks && set.GetRecDWord(record, secondsField, &exact)) seconds = int(exact);

        table.Cell(Joined({month, day, options.fourDigitYears ? year : year % 100}, '/'));
        if (intraday) table.Cell(ticks ? Joined({hours, minutes, seconds}, ':') : Joined({hours, minutes}, ':'));
        for (size_t i = 0; i < columns.size(); ++i) table.Cell(CellText(set, record, fields[i], columns[i].form, options));
        table.EndLine();
    }
    set.LeaveRead();
    return table;
}
