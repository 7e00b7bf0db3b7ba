#include "client/bridge/SessionText.h"

#include "client/refdata/MarketTime.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/IMarketInfo.h"

#include <map>
#include <vector>

namespace {

constexpr int kDayChange = 17 * 60; // extended hours run from 17:00 of the day before to 17:00
constexpr int kUtcSide = 1;
enum SessionKind { kRegular = 1, kExtended = 2 };

struct Hours {
    int open, length; // minutes, the opening one from midnight; below 0: the day before
};

// The data manager counts the days from Sunday = bit 0, the text from Sunday = bit 6.
int DayMask(int days, int shift) {
    int mask = 0;
    for (int day = 0; day < 7; ++day)
        if (days >> day & 1) mask |= 64 >> (day + shift + 7) % 7;
    return mask;
}

std::string Clock(int minutes) {
    const int day = (minutes % kMinutesPerDay + kMinutesPerDay) % kMinutesPerDay;
    return Format("%s%d:%02d", minutes < 0 ? "-" : "", day / 60, day % 60);
}

std::string SessionGroup(const std::vector<Hours>& sessions) {
    std::string text;
    const auto add = [&](int open, int close, int kind) { text += Format("[%s,%s,%d]", Clock(open), Clock(close), kind); };
    const int first = sessions.front().open, last = sessions.back().open + sessions.back().length;
    const bool within = first > kDayChange - kMinutesPerDay && last < kDayChange;
    if (within) add(kDayChange - kMinutesPerDay, first, kExtended);
    for (const Hours& session : sessions) add(session.open, session.open + session.length, kRegular);
    if (within) add(last, kDayChange, kExtended);
    return text;
}

} // namespace

std::string MakeSessionText(IMarketInfo& market, const char* symbol) {
    const int64_t now = Now();
    const int eastern = int((UtcToMarket(now).GetValue() - (now / 2 + 2666563200)) / ETime::kMinute); // minutes from UTC, now
    std::map<int, std::vector<Hours>, std::greater<>> groups;
    for (int i = 0; i < market.GetSessionCount(symbol); ++i) {
        int32_t hour = 0, minute = 0, endHour = 0, endMinute = 0, length = 0, days = 0;
        market.GetSessionDetails(symbol, i, hour, minute, endHour, endMinute, length, days, kUtcSide);
        if (length <= 0 || !days) continue;
        int open = hour * 60 + minute + eastern, shift = 0;
        // An opening in the evening belongs to the trading day that follows.
        for (; open < kDayChange - kMinutesPerDay; open += kMinutesPerDay) --shift;
        for (; open >= kDayChange; open -= kMinutesPerDay) ++shift;
        groups[DayMask(days, shift)].push_back({open, length});
    }
    if (groups.empty()) return "";
    std::string text = "18010101";
    for (auto& [mask, sessions] : groups) text += Format("{%d%s}", mask, SessionGroup(sessions));
    text += '\n';
    if (const ICalendar* calendar = market.GetSymbolCalendar(symbol))
        for (int i = 0; i < calendar->GetDateCount(); ++i) {
            int32_t year = 0, month = 0, day = 0;
            if (calendar->GetDate(i, year, month, day)) text += Format("%04d%02d%02dH\n", year, month, day);
        }
    return text;
}
