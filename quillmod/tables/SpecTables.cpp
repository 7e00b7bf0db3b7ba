// Specs.tab and calendars.tab. Their lines are read here, since they know escapes and a last field without an end.
#include "platform/core/include/Clock.h"
#include "platform/core/include/ReplaceAll.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/Logging.h"
#include "quillmod/base/TextSplit.h"
#include "quillmod/tables/SessionManager.h"
#include "quillmod/tables/SymbolDefaults.h"

#include <algorithm>
#include <utility>

using Collection = CSOLSymbolDefaultCollection;

template <size_t count> static void SplitFields(std::string_view line, char delimiter, std::array<std::string_view, count>& fields) {
    fields = {};
    size_t position = 0;
    for (size_t i = 0; i < count && position != line.npos; ++i) {
        const size_t next = i + 1 < count ? line.find(delimiter, position + 1) : line.npos;
        fields[i] = line.substr(position + 1, next == line.npos ? next : next - position - 1);
        position = next;
    }
}

template <class Call> static void ForEachLine(std::string_view text, Call call) {
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        const std::string_view line = text.substr(at, end - at);
        call(line.ends_with('\r') ? line.substr(0, line.size() - 1) : line);
        at = end + 1;
    }
}

std::string Collection::LoadSpecs() {
    static constexpr struct {
        std::string_view keyword;
        size_t required; // a field that is never empty
        void (Collection::*add)(const std::string& line, const SpecFields& fields);
    } kRecords[] = {
        {"SpecClass", 3, &Collection::AddClass},
        {"SpecInstrument", 1, &Collection::AddInstrument},
        {"SpecTimezone", 1, &Collection::AddTimeZone},
        {"SpecExchange", 1, &Collection::AddExchange},
    };
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("Specs.tab", text);
    if (path.empty()) return path;
    auto before = std::exchange(m_specs, std::make_shared<Specs>());
    char delimiter = '|';
    ForEachLine(text, [&](std::string_view written) {
        if (!written.starts_with(delimiter)) return;
        std::string line(written);
        ReplaceAll(line, "\\(", "(");
        ReplaceAll(line, "\\|", "|");
        SpecFields fields;
        SplitFields(line, delimiter, fields);
        if (fields[0] == "ChangeDelimiter" && !fields[1].empty()) delimiter = fields[1][0];
        for (const auto& record : kRecords)
            if (fields[0] == record.keyword && !fields[record.required].empty()) (this->*record.add)(line, fields);
    });
    if (m_specs->classes.empty() && m_specs->instruments.empty()) { // torn, or somebody is just writing it
        TraceMessage("Specs.tab is damaged\n");
        m_specs = std::move(before);
    } else {
        m_replaced.push_back(std::move(before));
    }
    return path;
}

static void FillSpec(SymbolSpec& spec, const std::string& line, std::string_view name, std::string_view description,
                     std::string_view format, std::string_view otherFormat, std::string_view exchange) {
    spec.m_sourceLine = line;
    spec.m_name = name;
    spec.m_description = description;
    spec.m_priceFormatText = format;
    spec.m_exchange = exchange;
    SetPriceFormat(spec.m_priceFormat, format.empty() ? otherFormat : format);
}

void Collection::AddClass(const std::string& line, const SpecFields& fields) {
    SymbolSpecClass spec;
    FillSpec(spec, line, fields[1], fields[2], fields[4], fields[8], fields[5]);
    spec.m_minimumTick = ParseDouble(fields[8]);
    spec.ParseSessionText(fields[10], GetExchangeOffset(fields[5]));
    if (const std::string group = Trim(fields[12]); !group.empty()) ApplySessionGroup(group, spec);
    spec.m_pattern = fields[3];
    static constexpr std::string_view kReplacements[][2] = {{"\\(", "("}, {"\\)", ")"}, {"*+", "+"}, {"+*", "+"}};
    for (const auto& [from, to] : kReplacements) ReplaceAll(spec.m_pattern, from, to);
    spec.m_pattern += '$';
    if (spec.m_expression.Compile(spec.m_pattern)) m_specs->classes.push_back(std::move(spec));
}

void Collection::AddInstrument(const std::string& line, const SpecFields& fields) {
    SymbolSpec spec;
    FillSpec(spec, line, fields[1], fields[2], fields[4], fields[8], fields[5]);
    spec.ParseSessionText(fields[10], GetExchangeOffset(fields[5]));
    m_specs->instruments.insert_or_assign(std::string(fields[1]), std::move(spec));
}

void Collection::AddTimeZone(const std::string& line, const SpecFields& fields) {
    static constexpr std::string_view kSummerTimeZones[] = {"Alaska",   "Mountain", "Central",   "Mexico",     "Eastern",
                                                            "Atlantic", "British",  "W. Europe", "Romance",    "Central Europe",
                                                            "GFT",      "Russian",  "Sydney",    "New Zealand"};
    TimeZoneSpec zone{line, std::string(fields[1]), std::string(fields[2]), ParseOffset(fields[3])};
    if (std::find(std::begin(kSummerTimeZones), std::end(kSummerTimeZones), fields[1]) != std::end(kSummerTimeZones)) {
        zone.m_summerTimeNamed = 1;
        zone.m_offset += GetZoneSummerTimeShift(int32_t(std::min<int64_t>(Now(), INT32_MAX)), fields[1]);
    }
    m_specs->timeZones.insert_or_assign(std::string(fields[1]), std::move(zone));
}

void Collection::AddExchange(const std::string& line, const SpecFields& fields) {
    PutExchange({line, std::string(fields[1]), std::string(fields[2]), std::string(fields[4]), std::string(fields[5]),
                 std::string(fields[6]), true});
}

void Collection::ApplySessionGroup(const std::string& group, SymbolSpec& spec) {
    if (!m_sessionManager) return;
    const int32_t offset = GetExchangeOffset(spec.m_exchange);
    spec.m_sessionCount = 0;
    for (const CSpecSession& session : m_sessionManager->getSessions(group)) {
        if (spec.m_sessionCount == std::ssize(spec.m_sessions)) break;
        spec.m_sessions[spec.m_sessionCount] = session;
        spec.m_sessions[spec.m_sessionCount++].shiftSide(offset);
    }
}

std::string Collection::LoadCalendars() {
    CSingleLock lock(m_section);
    std::string text;
    const std::string path = FindTableFile("calendars.tab", text);
    if (path.empty()) return path;
    std::map<std::string, std::shared_ptr<CSOLSpecCalendar>> read;
    std::string name;
    const auto start = [&] {
        auto& calendar = read[name] = std::make_shared<CSOLSpecCalendar>();
        calendar->m_name = name;
    };
    ForEachLine(text, [&](std::string_view line) {
        if (!line.starts_with('|')) return;
        SpecFields fields;
        SplitFields(line, '|', fields);
        if (fields[0] == "STRING" && fields[1] == "SpecCalendar") {
            name = fields[2];
            start();
        } else if (fields[0] == "DATE") {
            std::vector<std::string> date;
            SplitTokens(fields[2], date, "/");
            if (date.size() != 3) return;
            if (!read.contains(name)) start();
            read[name]->m_dates.push_back({std::string(fields[1]), ParseInt(date[2]), ParseInt(date[0]), ParseInt(date[1])});
        }
    });
    for (auto& [key, calendar] : read) {
        auto& place = m_calendars[key];
        if (place) m_replaced.push_back(std::move(place));
        place = std::move(calendar);
    }
    return path;
}
