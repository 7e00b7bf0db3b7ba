#include "daskel/records/ChainFilter.h"

#include "daskel/base/Symbols.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"

#include <algorithm>

namespace {

using Criterion = CDkExtwc::Criterion;
using enum CDkExtwc::Subject;
using enum CDkExtwc::Comparison;
constexpr size_t npos = std::string_view::npos;
constexpr std::string_view kUnderWord = "UNDER";

constexpr std::pair<std::string_view, CDkExtwc::Subject> kKeywords[] = {{"VOL", Volume},          {"OI", OpenInterest}, {"STRIKE", Strike},
                                                                        {"STRANGE", Strike},      {"EXCHG", Exchange},  {"SIDE", Side},
                                                                        {kUnderWord, Underlying}, {"SUFX", Suffix}};
constexpr std::pair<std::string_view, CDkExtwc::Comparison> kOperators[] = {{">:", AtLeast}, {"<:", AtMost}, {"<>", NotEqual},
                                                                            {"<", Less},     {">", Greater}, {":", Equal}};

std::optional<Criterion> ReadCriterion(std::string_view filter, std::string_view keyword, CDkExtwc::Subject subject) {
    const size_t operatorAt = filter.find_first_of("<:>", filter.find(keyword));
    const size_t valueAt = filter.find_first_of("0123456789-+ABCDEFGHIJKLMNOPQRSTUVWXYZ*#", operatorAt);
    if (valueAt == npos) return {};
    const std::string_view value = Before(filter.substr(valueAt), ' ');
    const auto written =
        std::ranges::find_if(kOperators, [&](const auto& row) { return filter.substr(operatorAt).starts_with(row.first); });

    Criterion criterion{subject, written->second};
    if (subject == Underlying) {
        criterion = {subject, Equal, GetYearAfterMonth(value), GetMonthFromText(value)};
        if (!criterion.value) return {};
    } else if (subject == Suffix) {
        criterion.text = value;
    } else {
        criterion.value = IsUpper(value[0]) || value[0] == '*' ? value[0] : StringToLong(value);
    }
    return criterion;
}

// The entry for calls, and with a month also that for puts.
std::vector<CDkExtwc> ReadEntries(std::string_view request) {
    const std::string_view filter = GetParenthesizedArgument(request);
    CDkExtwc entry;
    for (const auto& [keyword, subject] : kKeywords)
        if (const auto criterion = ReadCriterion(filter, keyword, subject)) entry.criteria.push_back(*criterion);
    const int month = Contains(filter, kUnderWord) ? 0 : GetMonthFromText(filter);
    if (!month) return {entry};

    if (const int year = GetYearAfterMonth(filter)) entry.criteria.push_back({Year, Equal, year});
    std::vector<CDkExtwc> entries(2, entry);
    entries[0].monthCode = char('A' + month - 1);
    entries[1].monthCode = char(entries[0].monthCode + kMonthsPerYear);
    return entries;
}

bool Compare(double value, const Criterion& criterion) {
    switch (criterion.comparison) {
    case AtLeast: return value >= criterion.value;
    case Greater: return value > criterion.value;
    case AtMost: return value <= criterion.value;
    case Less: return value < criterion.value;
    case Equal: return value == criterion.value;
    default: return false;
    }
}

bool SuffixMeets(std::string_view suffix, const Criterion& criterion) {
    const bool fits = Contains(criterion.text, '*') ? suffix.starts_with(Before(criterion.text, '*')) : suffix == criterion.text;
    return criterion.comparison == (fits ? Equal : NotEqual);
}

bool Meets(const ChainValues& record, const Criterion& criterion) {
    constexpr int32_t kYearInDate = 10000;
    const auto carried = [&](const std::optional<double>& value) { return value ? Compare(*value, criterion) : record.partial; };
    switch (criterion.subject) {
    case Volume: return carried(record.volume);
    case OpenInterest: return carried(record.openInterest);
    case Strike: return carried(record.strike);
    case Year:
        if (!record.expiry) return record.partial;
        return Compare(*record.expiry > kYearInDate ? *record.expiry / kYearInDate : *record.expiry, criterion);
    case Exchange:
        if (!record.exchange || criterion.value == '*') return record.partial || criterion.comparison == Equal;
        return Compare(record.exchange, criterion);
    case Side: return (record.partial && !record.side) || Compare(record.side, criterion);
    case Underlying:
        if (record.partial && record.underlyingMonthCode) return true;
        return record.underlyingYear == criterion.value && MonthOfCode(record.underlyingMonthCode) == criterion.month;
    case Suffix: return (record.partial && !record.suffix.empty()) || SuffixMeets(record.suffix, criterion);
    }
    return false;
}

bool Takes(const CDkExtwc& entry, const ChainValues& record) {
    const bool regional = record.exchange && record.exchange != '*';
    if (regional && std::ranges::find(entry.criteria, Exchange, &Criterion::subject) == entry.criteria.end()) return false;
    return std::ranges::all_of(entry.criteria, [&](const Criterion& criterion) { return Meets(record, criterion); });
}

} // namespace

int MonthOfCode(char code) {
    if (code == '*') return 0;
    if (!IsUpper(code)) return -2;
    return code <= 'L' ? code - 'A' + 1 : code - 'M' + 1;
}

int CContMonths::AddFilter(std::string_view request) {
    const std::vector<CDkExtwc> entries = ReadEntries(request);
    auto& slot = m_slots[size_t(MonthOfCode(entries[0].monthCode))];
    if (!slot) slot.emplace();
    slot->insert(slot->end(), entries.begin(), entries.end());
    return int(entries.size());
}

int CContMonths::RemoveFilter(std::string_view request) {
    int removed = 0;
    for (const CDkExtwc& entry : ReadEntries(request)) {
        auto& slot = m_slots[size_t(MonthOfCode(entry.monthCode))];
        if (!slot) continue;
        const auto at = std::ranges::find(*slot, entry);
        if (at == slot->end()) continue;
        slot->erase(at);
        ++removed;
    }
    return removed;
}

// The filters of several clients stand side by side, so any one that takes the record decides.
int CContMonths::MatchRecord(const ChainValues& values) const {
    const auto match = [&](char monthCode) {
        const auto& slot = m_slots[size_t(MonthOfCode(monthCode))];
        if (!slot) return kNoFilter;
        const auto takes = [&](const CDkExtwc& entry) { return entry.monthCode == monthCode && Takes(entry, values); };
        return std::ranges::any_of(*slot, takes) ? kTaken : kRefused;
    };
    if (match('*') == kTaken) return kTaken;
    if (values.monthCode == '*') return match('*');
    return values.monthCode >= 'A' && values.monthCode <= 'X' ? match(values.monthCode) : kRefused;
}

int CContMonths::GetCount() const {
    size_t count = 0;
    for (const auto& slot : m_slots) count += slot ? slot->size() : 0;
    return int(count);
}
