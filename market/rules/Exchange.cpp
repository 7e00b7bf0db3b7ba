#include "market/rules/Exchange.h"

#include "market/rules/Draws.h"
#include "platform/core/include/Calendar.h"

#include <chrono>

static constexpr Venue kNewYork[] = {{'N', "NYSE"}, {'Q', "NASD"}, {'P', "PSE"}, {'B', "BOS"}};
static constexpr Venue kNasdaq[] = {{'Q', "NASD"}, {'N', "NYSE"}, {'P', "PSE"}, {'B', "BOS"}};
static constexpr Venue kToronto[] = {{'T', "TSX"}}, kVenture[] = {{'V', "CDNX"}}, kLondon[] = {{'L', "LSE"}}, kParis[] = {{'F', "EUN2"}},
                       kFrankfurt[] = {{'G', "FSE"}}, kTokyo[] = {{'J', "TSE"}}, kChicago[] = {{'M', "CME"}}, kForex[] = {{'X', "FX"}},
                       kIndices[] = {{'I', "INDEX"}};

static constexpr int At(int hours, int minutes) { return (hours * 60 + minutes) * 60; }

// clang-format off
static constexpr Exchange kExchanges[] = {
    // ending  name    zone         offset  summer           open       close
    {"",       "NYSE", "Eastern",     -300, Summer::America, At(9, 30), At(16, 0),  kNewYork},
    {"TC",     "TSX",  "Eastern",     -300, Summer::America, At(9, 30), At(16, 0),  kToronto},
    {"VC",     "CDNX", "Eastern",     -300, Summer::America, At(9, 30), At(16, 0),  kVenture},
    {"LSE",    "LSE",  "British",        0, Summer::Europe,  At(8, 0),  At(16, 30), kLondon},
    {"EUN",    "EUN2", "Romance",       60, Summer::Europe,  At(9, 0),  At(17, 30), kParis},
    {"FSE",    "FSE",  "W. Europe",     60, Summer::Europe,  At(9, 0),  At(17, 30), kFrankfurt},
    {"TSE",    "TSE",  "Tokyo",        540, Summer::None,    At(9, 0),  At(15, 0),  kTokyo},
    {"CME",    "CME",  "Central",     -360, Summer::America, At(8, 30), At(15, 0),  kChicago},
};
// clang-format on
// Its days begin at 22:00 UTC, so Sunday evening belongs to Monday.
static constexpr Exchange kForexExchange = {"FX", "FX", "Forex", 120, Summer::None, 0, kSecondsPerDay, kForex};
static constexpr Exchange kFuturesExchange = {"", "CME", "Eastern", -300, Summer::America, At(9, 30), At(16, 0), kChicago};
static constexpr Exchange kNasdaqExchange = {"", "NASD", "Eastern", -300, Summer::America, At(9, 30), At(16, 0), kNasdaq};
static constexpr Exchange kIndexExchange = {"", "INDEX", "Eastern", -300, Summer::America, At(9, 30), At(16, 0), kIndices};
// From 17:00 in Chicago to 16:00 of the next day. Its clock is seven hours ahead of the town's, so that a session lies within one day.
static constexpr Exchange kNightExchange = {"", "CME", "Central", 60, Summer::America, 0, At(23, 0), kChicago};

std::span<const Exchange> Exchanges() { return kExchanges; }
const Exchange& ForexExchange() { return kForexExchange; }
const Exchange& FuturesExchange() { return kFuturesExchange; }
const Exchange& IndexExchange() { return kIndexExchange; }
const Exchange& NasdaqExchange() { return kNasdaqExchange; }
const Exchange& NightExchange() { return kNightExchange; }

const Exchange& ExchangeWithEnding(std::string_view ending) {
    for (const Exchange& exchange : kExchanges)
        if (exchange.ending == ending) return exchange;
    return kExchanges[0];
}

// Today's rules hold for every year, as in the zone tables that the suite's programs read: what they cut to a session must lie in it.
int Exchange::OffsetOn(int day) const {
    int minutes = standard;
    if (summer != Summer::None) {
        const int year = DateOfDay(day).year;
        const bool america = summer == Summer::America;
        const int begin = america ? NthWeekday(year, 3, 6, 2) : NthWeekday(year, 3, 6, 5);
        const int end = america ? NthWeekday(year, 11, 6, 1) : NthWeekday(year, 10, 6, 5);
        if (day >= begin && day < end) minutes += 60;
    }
    return minutes * 60;
}

int Exchange::DayAt(int64_t time) const {
    const int day = int(FloorDiv(time + standard * 60, kSecondsPerDay));
    return int(FloorDiv(time + OffsetOn(day), kSecondsPerDay));
}

using namespace std::chrono;

Date DateOfDay(int day) {
    const year_month_day date{sys_days{days{day}}};
    return {int(date.year()), int(unsigned(date.month())), int(unsigned(date.day()))};
}

int DayOfDate(int year, int month, int date) {
    const int months = year * 12 + month - 1;
    const auto first = std::chrono::year{int(FloorDiv(months, 12))} / std::chrono::month{unsigned(FloorMod(months, 12) + 1)} / 1;
    return int(sys_days{first}.time_since_epoch().count()) + date - 1;
}

int DayOfNumber(int number) {
    const year_month_day date{year{number / 10000}, month{unsigned(number / 100 % 100)}, std::chrono::day{unsigned(number % 100)}};
    return number > 0 && date.ok() ? int(sys_days{date}.time_since_epoch().count()) : 0;
}

int NumberOfDay(int day) {
    const Date date = DateOfDay(day);
    return date.year * 10000 + date.month * 100 + date.day;
}

int NthWeekday(int year, int month, int weekday, int n) {
    const int first = DayOfDate(year, month, 1);
    const int found = first + (weekday - WeekdayOf(first) + 7) % 7 + (n - 1) * 7;
    return found >= DayOfDate(year, month + 1, 1) ? found - 7 : found;
}

bool IsTradingDay(int day) {
    if (WeekdayOf(day) > 4) return false;
    const Date date = DateOfDay(day);
    return !(date.month == 1 && date.day == 1) && !(date.month == 12 && date.day == 25);
}

int TradingDayBefore(int day) {
    do --day;
    while (!IsTradingDay(day) && day > kFirstDay);
    return day;
}
