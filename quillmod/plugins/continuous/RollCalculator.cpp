#include "quillmod/plugins/continuous/RollCalculator.h"

#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"
#include "quillmod/tables/SessionTimes.h"

#include <algorithm>
#include <chrono>

namespace {

constexpr int kFirstYear = 1970;
constexpr int kMostCandidates = 24;  // for the front contract
constexpr int kLargestNumber = 1000; // in a rule; a larger one comes from a damaged file

ContractMonth LocalMonth(int64_t time) {
    std::tm date{};
    LocalTime(time, date);
    return {.month = date.tm_mon + 1, .year = date.tm_year + 1900};
}

bool IsPlausible(int number) { return number >= -kLargestNumber && number <= kLargestNumber; }

} // namespace

ZtRollCalculator::ZtRollCalculator(Quillmod* manager, const ContinuousSymbol& symbol, const RootRules& rules, ContractFormat format)
    : m_manager(manager), m_root(symbol.root), m_exchange(symbol.exchange), m_position(symbol.position), m_format(format),
      m_rule(rules.rule), m_backAdjusted(rules.root.backadjusted) {
    for (const char letter : kFuturesMonthLetters)
        if (rules.root.months.find(letter) != std::string::npos) m_cycle.push_back(FuturesMonthOf(letter));
}

// A contract outside the cycle has no neighbours.
ContractMonth ZtRollCalculator::Step(ContractMonth contract, int steps) const {
    const auto found = std::ranges::find(m_cycle, contract.month);
    if (found == m_cycle.end()) return contract;
    const int length = int(m_cycle.size()), place = contract.year * length + int(found - m_cycle.begin()) + steps;
    return {.month = m_cycle[size_t(place % length)], .year = place / length};
}

// One digit always means this year or one of the nine to come, so any other month needs its full year.
std::string ZtRollCalculator::FormatContractSymbol(ContractMonth contract) const {
    const ContractMonth now = LocalMonth(Now());
    const bool past = contract.year < now.year || (contract.year == now.year && contract.month < now.month);
    const std::string year = std::to_string(past || contract.year >= now.year + 10 ? contract.year : contract.year % 10);
    const char letter = kFuturesMonthLetters[size_t(contract.month - 1)];
    const std::string symbol = m_root + ' ' + (m_format == ContractFormat::YearFirst ? year + letter : letter + year);
    return m_exchange.empty() ? symbol : symbol + '-' + m_exchange;
}

std::string ZtRollCalculator::GetNthContract(ContractMonth front) const { return FormatContractSymbol(Step(front, m_position - 1)); }

std::optional<int64_t> ZtRollCalculator::ComputeAnchorDate(ContractMonth contract) const {
    using namespace std::chrono;
    if (m_rule.anchorType == RollRule::Anchor::None || !IsPlausible(m_rule.index) || !IsPlausible(m_rule.monthOffset)) return {};
    const sys_days first = (year{contract.year} / contract.month + months{m_rule.monthOffset}) / 1;
    const int64_t day = first.time_since_epoch().count();
    if (m_rule.anchorType == RollRule::Anchor::MonthDay) return day + m_rule.index - 1;
    const int firstWeekday = int(weekday{first}.c_encoding()) + 1;
    return day + (m_rule.weekday - firstWeekday + kDaysPerWeek) % kDaysPerWeek + kDaysPerWeek * (m_rule.index - 1);
}

std::optional<int64_t> ZtRollCalculator::ApplyRollOffset(ContractMonth contract, int64_t day) const {
    if (m_rule.offsetType == RollRule::Offset::None || !IsPlausible(m_rule.offset)) return {};
    if (m_rule.offsetType == RollRule::Offset::CalendarDays) return day + m_rule.offset;
    const std::string symbol = FormatContractSymbol(contract);
    for (int left = std::abs(m_rule.offset); left > 0;) {
        day += m_rule.offset > 0 ? 1 : -1;
        if (day <= 0 || day >= INT32_MAX / kSecondsPerDay) return {};
        if (IsBusinessDay(m_manager, symbol.c_str(), int32_t(day * kSecondsPerDay))) --left;
    }
    return day;
}

int32_t ZtRollCalculator::GetRollDate(ContractMonth contract) const {
    if (contract.year < kFirstYear) return 0;
    const auto anchor = ComputeAnchorDate(contract);
    const auto day = anchor ? ApplyRollOffset(contract, *anchor) : std::nullopt;
    return day && *day > 0 ? SaturateTime(*day * kSecondsPerDay) : 0;
}

std::optional<ContractMonth> ZtRollCalculator::GetFrontContract(int32_t time) const {
    if (m_cycle.empty()) return {};
    ContractMonth candidate = LocalMonth(time);
    const auto month = std::ranges::lower_bound(m_cycle, candidate.month);
    if (month == m_cycle.end()) ++candidate.year;
    candidate.month = month == m_cycle.end() ? m_cycle.front() : *month;
    for (int i = 0; i < kMostCandidates; ++i, candidate = GetNextContract(candidate))
        if (GetRollDate(candidate) >= time) return candidate;
    return {};
}
