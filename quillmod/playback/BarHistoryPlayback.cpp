#include "platform/core/include/Calendar.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"
#include "quillmod/manager/TimeHelpers.h"
#include "quillmod/playback/BarHistoryPlaybackBarSet.h"

#include <algorithm>

static int32_t IntervalSeconds(IBar::EINTERVAL interval) {
    switch (interval) {
    case IBar::kDaily: return kSecondsPerDay;
    case IBar::kWeekly: return 7 * kSecondsPerDay;
    case IBar::kMonthly: return 30 * kSecondsPerDay;
    default: return interval > 0 ? interval * 60 : 0;
    }
}

BarHistoryPlaybackBar::BarHistoryPlaybackBar(const IBar& bar)
    : m_interval(bar.GetInterval()), m_low(bar.GetLow()), m_last(bar.GetLast()), m_high(bar.GetHigh()), m_open(bar.GetOpen()),
      m_openInterest(bar.GetOpenInterest()), m_volume(bar.GetVolume()), m_startTime(bar.GetStartTime()), m_endTime(bar.GetEndTime()) {}

BarHistoryPlaybackBar::BarHistoryPlaybackBar(EINTERVAL interval, double price1, double last, double price3, double open, uint32_t volume,
                                             int32_t startTime, int32_t endTime)
    : m_interval(interval), m_low(std::min({price1, last, price3, open})), m_last(last), m_high(std::max({price1, last, price3, open})),
      m_open(open), m_volume(volume), m_startTime(startTime), m_endTime(endTime) {}

BarHistoryPlaybackPlugin::BarHistoryPlaybackPlugin(Quillmod* manager) : m_manager(dynamic_cast<CInternalManager*>(manager)) {}
BarHistoryPlaybackPlugin::~BarHistoryPlaybackPlugin() = default;

void BarHistoryPlaybackPlugin::loadConfigurationFile(const char* fileName) {
    CFile file;
    if (!file.Open(PathJoin(ProgramFolder(), fileName), CFile::modeRead)) return;
    for (std::string line; file.ReadLine(line) && !line.empty();) {
        const size_t first = line.find(';'), second = first == line.npos ? first : line.find(';', first + 1);
        if (second == line.npos) continue;
        const auto interval = IBar::EINTERVAL(ParseInt(std::string_view(line).substr(first + 1)));
        addSymbol(line.substr(0, first).c_str(), interval, line.substr(second + 1).c_str());
    }
}

// A date such as 1/2/05 and a time such as 9:30; years are the latest ones with those digits that are not to come.
static bool ReadStartTime(const std::string& date, const std::string& time, int32_t& out) {
    const std::vector<std::string> days = Split(date, '/', false), hours = Split(time, ':', false);
    if (days.size() != 3 || hours.size() != 2) return false;
    std::tm fields{};
    fields.tm_mon = ParseInt(days[0]) - 1;
    fields.tm_mday = ParseInt(days[1]);
    fields.tm_year = ParseInt(days[2]) - 1900;
    fields.tm_hour = ParseInt(hours[0]);
    fields.tm_min = ParseInt(hours[1]);
    if (const int year = fields.tm_year + 1900; year < 100) {
        const int thisYear = EpochSecondsToYyyymmdd(SaturateTime(Now())) / 10000;
        fields.tm_year = year + (thisYear / 100 - (year > thisYear % 100)) * 100 - 1900;
    }
    out = SaturateTime(MakeUtc(fields));
    return true;
}

bool BarHistoryPlaybackPlugin::addSymbol(const char* symbol, IBar::EINTERVAL interval, const char* path) {
    enum Column { kDate = 1, kTime, kOpen, kHigh, kLow, kLast, kVolume };
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return false;
    Series bars;
    bool hadHeading = false;
    for (std::string line; file.ReadLine(line);) {
        const std::vector<std::string> row = Split(line, ',', false);
        if (!hadHeading && !row.empty() && std::isalpha(uint8_t(row[0][0]))) {
            hadHeading = true;
            continue;
        }
        int32_t start;
        if (row.size() <= kLast || !ReadStartTime(row[kDate], row[kTime], start)) return false;
        BarHistoryPlaybackBar& bar = bars.emplace_back(interval);
        bar.SetStartTime(start);
        bar.SetEndTime(SaturateTime(int64_t(start) + IntervalSeconds(interval)));
        bar.SetOpen(ParseDouble(row[kOpen]));
        bar.SetHigh(ParseDouble(row[kHigh]));
        bar.SetLow(ParseDouble(row[kLow]));
        bar.SetLast(ParseDouble(row[kLast]));
        if (row.size() > kVolume) bar.SetVolume(uint32_t(std::max(ParseInt(row[kVolume]), 0)));
    }
    return addSymbol(symbol, interval, bars);
}

bool BarHistoryPlaybackPlugin::addSymbol(const char* symbol, IBar::EINTERVAL interval, const std::vector<BarHistoryPlaybackBar>& bars) {
    return m_series.try_emplace({symbol, interval}, std::make_shared<const Series>(bars)).second;
}

int BarHistoryPlaybackPlugin::CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) {
    return m_series.contains({symbol, interval});
}

IBarSet* BarHistoryPlaybackPlugin::SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                                 IBarSubscriptionOptions* options) {
    const auto series = m_series.find({symbol, interval});
    if (!m_manager || series == m_series.end()) return nullptr;
    auto* const set = new BarHistoryPlaybackBarSet(*m_manager, series->second, symbol, interval, options);
    set->AddListener(listener);
    m_sets.push_back(set);
    return set;
}

int BarHistoryPlaybackPlugin::UnsubscribeBars(IBarSet* set, IBarListener*) {
    const auto found = std::find(m_sets.begin(), m_sets.end(), set);
    if (found == m_sets.end()) return 0;
    std::unique_ptr<BarHistoryPlaybackBarSet> own(*found);
    m_sets.erase(found);
    own->Close();
    // Not at once: a listener may give its set back inside the set's own call.
    m_manager->AddDeferredCall(std::make_unique<DeleteDeferredCall<BarHistoryPlaybackBarSet>>(std::move(own)));
    return 1;
}
