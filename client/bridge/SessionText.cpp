#include "client/bridge/SessionText.h"

#include "client/refdata/MarketTime.h"
#include "client/refdata/SessionInfo.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IMarketInfo.h"

#include <algorithm>
#include <array>
#include <map>
#include <mutex>
#include <vector>

namespace {

constexpr int kExchangeSide = 0;
constexpr int kMondayToFriday = 62;                   // bit 0 is Sunday
constexpr int64_t kFirstDay = 7305, kLastDay = 24836; // 1990 to 2037, in days since 1970
enum SessionKind { kRegular = 1, kExtended = 2 };

struct Hours {
    int open, close; // minutes from the midnight with which the trading day begins at the exchange; below 0: the evening before
    int kind;
    auto operator<=>(const Hours&) const = default;
};
using Week = std::array<std::vector<Hours>, 7>; // from Sunday on

// Nobody trades in the night, and a chart would show it empty.
void AddExtendedHours(std::vector<Hours>& day) {
    constexpr int kEarliest = 4 * 60, kLatest = 20 * 60;
    if (day.empty()) return;
    const int open = day.front().open, close = day.back().close;
    if (open < 0 || close > kMinutesPerDay) return;
    if (open > kEarliest) day.insert(day.begin(), {kEarliest, open, kExtended});
    if (close < kLatest) day.push_back({close, kLatest, kExtended});
}

Week ReadWeek(IMarketInfo& market, const char* symbol) {
    Week week;
    for (int i = 0; i < market.GetSessionCount(symbol); ++i) {
        int32_t hour = 0, minute = 0, endHour = 0, endMinute = 0, length = 0, days = 0;
        market.GetSessionDetails(symbol, i, hour, minute, endHour, endMinute, length, days, kExchangeSide);
        if (length <= 0) continue;
        int open = hour * 60 + minute, shift = 0;
        if (IsEveningSession(open, length)) {
            open -= kMinutesPerDay;
            shift = days != kMondayToFriday; // tables name the days of the opening, or else none and mean the trading days
        }
        for (int day = 0; day < 7; ++day)
            if (days >> day & 1) week[size_t(day + shift) % 7].push_back({open, open + length, kRegular});
    }
    for (std::vector<Hours>& day : week) {
        std::ranges::sort(day);
        AddExtendedHours(day);
    }
    return week;
}

std::string Clock(int minutes) {
    const int ofDay = minutes < 0 ? std::max(minutes + kMinutesPerDay, 0) : minutes;
    return Format("%s%d:%02d", minutes < 0 ? "-" : "", ofDay / 60, ofDay % 60);
}

std::string Definition(const Week& week, int toEastern) {
    std::map<std::vector<Hours>, int> groups; // to the mask of their days, in which Sunday is 64
    for (size_t day = 0; day < week.size(); ++day)
        if (!week[day].empty()) groups[week[day]] |= 64 >> day;
    std::string text;
    for (const auto& [sessions, mask] : groups) {
        text += Format("{%d", mask);
        for (const Hours& hours : sessions)
            text += Format("[%s,%s,%d]", Clock(hours.open + toEastern), Clock(hours.close + toEastern), hours.kind);
        text += '}';
    }
    return text;
}

std::string Definitions(const Week& week, IMarketInfo& market, const char* exchange) {
    std::string text;
    int last = 0;
    for (int64_t day = kFirstDay; day <= kLastDay; ++day) {
        const int64_t noon = day * kSecondsPerDay + kSecondsPerDay / 2; // clocks are changed in the night
        const ETime date = UtcDateToMarket(noon);
        const int eastern = int32_t((UtcToMarket(noon) - date).GetValue()) / int(ETime::kMinute);
        const int toEastern = eastern - market.GetExchangeOffsetAt(int32_t(noon), exchange);
        if (!text.empty() && toEastern == last) continue;
        int year = 1801, month = 1, dayOfMonth = 1;
        if (!text.empty()) date.GetYMD(year, month, dayOfMonth);
        text += Format("%04d%02d%02d%s\n", year, month, dayOfMonth, Definition(week, toEastern));
        last = toEastern;
    }
    return text;
}

// As in 20121225.
std::vector<int> ReadHolidays(const ICalendar* calendar) {
    std::vector<int> dates(size_t(calendar ? calendar->GetDateCount() : 0));
    for (int index = 0; int& date : dates)
        if (int32_t year, month, day; calendar->GetDate(index++, year, month, day)) date = (year * 100 + month) * 100 + day;
    return dates;
}

} // namespace

std::string_view MakeSessionText(IMarketInfo& market, const char* symbol) {
    const char* exchange = market.GetTimeZoneName(symbol);
    if (!*exchange) return ""; // the tables don't know the symbol, so its hours would be in nobody's time
    const Week week = ReadWeek(market, symbol);
    if (std::ranges::all_of(week, &std::vector<Hours>::empty)) return "";
    // Thousands of symbols share a few hours, and writing all their days takes milliseconds.
    static std::mutex mutex;
    static std::map<std::tuple<std::string, Week, std::vector<int>>, std::string> known;
    const std::lock_guard lock(mutex);
    const std::vector<int> holidays = ReadHolidays(market.GetSymbolCalendar(symbol));
    std::string& text = known[{exchange, week, holidays}];
    if (!text.empty()) return text;
    text = Definitions(week, market, exchange);
    for (const int date : holidays) text += Format("%08d%s\n", date, SessionInfo::kOwnSessionsHoliday);
    return text;
}
