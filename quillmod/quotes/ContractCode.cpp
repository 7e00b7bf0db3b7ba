#include "quillmod/quotes/ContractCode.h"

#include "platform/core/include/Calendar.h"
#include "platform/core/include/Characters.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/base/TimeHelpers.h"

std::string_view ContractCode(std::string_view symbol) {
    const size_t blank = symbol.find(' '), dash = symbol.find('-');
    if (blank == symbol.npos) return {};
    return symbol.substr(blank + 1, dash > blank && dash != symbol.npos ? dash - blank - 1 : symbol.npos);
}

bool IsDateCode(std::string_view code) { return !code.empty() && IsDigit(code.front()) && IsDigit(code.back()); }

static int ThisYear() { return EpochSecondsToYyyymmdd(SaturateTime(Now())) / 10000; }

static int NextYearEndingIn(char digit) {
    const int thisYear = ThisYear(), last = digit - '0';
    return (thisYear / 10 + (last < thisYear % 10)) * 10 + last;
}

// The year's digits at the start, as many as there are up to two; 0 without any.
static int LeadingYear(std::string_view code, size_t& digits) {
    digits = code.empty() || !IsDigit(code[0]) ? 0 : code.size() > 1 && IsDigit(code[1]) ? 2 : 1;
    return digits == 2 ? 2000 + ParseInt(code.substr(0, 2)) : digits == 1 ? NextYearEndingIn(code[0]) : 0;
}

ContractMonth ReadContractMonth(std::string_view code, bool lastsTenYears) {
    ContractMonth contract;
    size_t digits;
    char letter = 0;
    if ((contract.year = LeadingYear(code, digits)) != 0) {
        if (code.size() > digits) letter = code[digits];
    } else if (code.size() >= 2) {
        letter = code[0];
        contract.year = LeadingYear(code.substr(1), digits);
    }
    contract.month = FuturesMonthOf(letter);
    if (!contract.month || !contract.year) return {};
    if (lastsTenYears && contract.year == ThisYear()) contract.year += 10;
    return contract;
}

static std::string DaysUntil(std::string_view code, int32_t offset) {
    size_t digits;
    const int year = LeadingYear(code, digits), month = code.size() > digits ? FuturesMonthOf(code[digits]) : 0;
    const int day = month ? ParseInt(code.substr(digits + 1)) : 0;
    if (day < 1 || day > 31) return "";
    const int64_t days = DateToEpochSeconds(year, month, day) / kSecondsPerDay - (Now() + offset * 60) / kSecondsPerDay;
    return days > 0 ? Format("%lld-Day", days) : "";
}

std::string ContractPeriod(std::string_view code, int32_t offset) {
    if (IsDateCode(code)) return DaysUntil(code, offset);
    if (code.size() < 2) return "";
    const std::string number(code.substr(1));
    switch (code[0]) {
    case 'M': return number + "-Month";
    case 'Y': return number + "-Year";
    case 'A':
    case 'T':
    case 'C': return number == "0" ? "Spot" : number + "-Day";
    default: return "";
    }
}
