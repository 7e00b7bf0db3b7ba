#include "ECommon/DisplayTime.h"

#include "ECommon/EPrice.h"
#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/ZoneTime.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace {

constexpr int64_t kEpoch = 61726 * int64_t(ETime::kDay); // 1970
constexpr int kMarketStandard = -300;

struct Shift {
    ETime since; // a data time
    int minutes;
};
using Shifts = std::vector<Shift>; // the first one has no beginning

int MinutesAt(const std::vector<ZoneSwitch>& zone, int64_t utc) {
    const auto next = std::ranges::upper_bound(zone, utc, {}, &ZoneSwitch::since);
    return (next == zone.begin() ? next : next - 1)->minutes;
}

const std::vector<ZoneSwitch>& Market() {
    static const std::vector<ZoneSwitch> s_market = ZoneSwitches("America/New_York");
    return s_market;
}
ETime DataTime(int64_t utc) { return uint32_t((utc + MinutesAt(Market(), utc) * 60) / 2 + kEpoch); }

// The difference changes whenever the clocks are set here or there.
Shifts DifferenceTo(const std::vector<ZoneSwitch>& zone) {
    const std::vector<ZoneSwitch>& market = Market();
    if (zone.empty() || market.empty()) return {};
    std::vector<ZoneSwitch> both;
    std::ranges::merge(zone, market, std::back_inserter(both), {}, &ZoneSwitch::since, &ZoneSwitch::since);
    Shifts shifts;
    for (const ZoneSwitch& change : both) {
        const int minutes = MinutesAt(zone, change.since) - MinutesAt(market, change.since);
        if (!shifts.empty() && shifts.back().minutes == minutes) continue;
        shifts.push_back({DataTime(change.since), minutes});
    }
    return shifts;
}

// Other threads write times while the user chooses another zone, so a table stays once it was made.
template <class Key, class Make> const Shifts* Kept(const Key& key, Make make) {
    static std::mutex s_mutex;
    static std::map<Key, std::unique_ptr<const Shifts>> s_tables;
    const std::lock_guard lock(s_mutex);
    std::unique_ptr<const Shifts>& table = s_tables[key];
    if (!table) table = std::make_unique<const Shifts>(make());
    return table.get();
}

const Shifts s_none{{ETime(), 0}};
std::atomic<const Shifts*> s_shown{&s_none};

} // namespace

void SetDisplayTimeZone(int minutesFromUtc) {
    s_shown = Kept(minutesFromUtc, [&] { return Shifts{{ETime(), minutesFromUtc - kMarketStandard}}; });
}

bool SetDisplayTimeZone(const std::string& place) {
    const Shifts* const shifts = Kept(place, [&] { return DifferenceTo(ZoneSwitches(place)); });
    if (shifts->empty()) return false;
    s_shown = shifts;
    return true;
}

int GetTimeZoneShift() { return GetTimeZoneShift(DataTime(Now())); }

int GetTimeZoneShift(ETime time) {
    const Shifts& shifts = *s_shown.load();
    if (shifts.size() == 1) return shifts[0].minutes;
    const auto next = std::ranges::upper_bound(shifts, time, {}, &Shift::since);
    return (next == shifts.begin() ? next : next - 1)->minutes;
}

ETime ToDisplayTime(ETime time) { return time + uint32_t(GetTimeZoneShift(time) * int(ETime::kMinute)); }

bool DisplayTime(int64_t utc, std::tm& fields) {
    const int minutes = MinutesAt(Market(), utc) + GetTimeZoneShift(DataTime(utc));
    return utc >= 0 && UtcTime(utc + minutes * kSecondsPerMinute, fields);
}

ETime FromDisplayTime(ETime shown) {
    const auto back = [shown](ETime near) { return shown - uint32_t(GetTimeZoneShift(near) * int(ETime::kMinute)); };
    const ETime first = back(shown), second = back(first);                    // the first one may lie on the other side of a change
    return ToDisplayTime(second) == shown ? second : std::max(first, second); // an hour that the clocks leave out
}

int64_t DateForPicker(ETime shown) {
    constexpr int kNoon = 12; // no change of summer time moves it to another day
    std::tm fields{};
    shown.GetYMD(fields.tm_year, fields.tm_mon, fields.tm_mday);
    fields.tm_year -= 1900;
    --fields.tm_mon;
    fields.tm_hour = kNoon;
    return MakeLocal(fields);
}
