#include "platform/core/include/File.h"
#include "platform/core/include/Letters.h"
#include "platform/core/include/Text.h"
#include "quillmod/include/ParsedSymbol.h"
#include "quillmod/playback/BarFile.h"
#include "quillmod/playback/BarHistoryPlaybackBarSet.h"

#include <algorithm>
#include <cmath>

BarHistoryPlaybackBar::BarHistoryPlaybackBar(const IBar& bar)
    : m_interval(bar.GetInterval()), m_low(bar.GetLow()), m_last(bar.GetLast()), m_high(bar.GetHigh()), m_open(bar.GetOpen()),
      m_openInterest(bar.GetOpenInterest()), m_volume(bar.GetFullVolume()), m_startTime(bar.GetStartTime()), m_endTime(bar.GetEndTime()) {}

BarHistoryPlaybackBar::BarHistoryPlaybackBar(EINTERVAL interval, double price1, double last, double price3, double open, uint32_t volume,
                                             int32_t startTime, int32_t endTime)
    : m_interval(interval), m_low(std::min({price1, last, price3, open})), m_last(last), m_high(std::max({price1, last, price3, open})),
      m_open(open), m_volume(volume), m_startTime(startTime), m_endTime(endTime) {}

BarHistoryPlaybackPlugin::BarHistoryPlaybackPlugin(Quillmod* manager, Naming naming)
    : m_manager(dynamic_cast<ManagerServices*>(manager)), m_naming(std::move(naming)) {}
BarHistoryPlaybackPlugin::~BarHistoryPlaybackPlugin() = default;

std::vector<std::string> BarHistoryPlaybackPlugin::loadConfigurationFile(const char* fileName) {
    const auto refuseAll = [this](std::string why) -> std::vector<std::string> {
        m_refused.insert("");
        return {std::move(why)};
    };
    const std::string path = FindPlaybackFile(fileName ? fileName : "");
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return refuseAll(path + " cannot be opened");
    std::vector<std::string> faults;
    int number = 0;
    for (std::string line; file.ReadLine(line);) {
        ++number;
        line = DecodeText(TrimRight(line)); // it ends in a path
        if (line.empty() || line.starts_with('#')) continue;
        std::vector<std::string> slips = AddListed(line, Format("%s, line %d: ", path, number));
        const size_t end = line.find_first_of(";,"); // none: which of its words are the symbol's, nobody can tell
        if (!slips.empty()) m_refused.insert(end == line.npos ? "" : DatedOptionOf(m_naming(Upper(Trim(line.substr(0, end))))));
        std::ranges::move(slips, std::back_inserter(faults));
    }
    if (m_series.empty() && faults.empty()) return refuseAll(path + " names no price file");
    return faults;
}

std::vector<std::string> BarHistoryPlaybackPlugin::AddListed(const std::string& line, const std::string& place) {
    const size_t first = line.find(';'), second = first == line.npos ? first : line.find(';', first + 1);
    if (second == line.npos) return {place + "the line must read symbol;interval;path"};
    const std::string symbol = line.substr(0, first), intervalText = line.substr(first + 1, second - first - 1);
    if (symbol.empty() || symbol != Upper(Trim(symbol)))
        return {place + Format("the symbol \"%.40s\" must stand in capitals, without blanks around it", symbol)};
    const auto interval = IBar::EINTERVAL(ReadWholeNumber(intervalText).value_or(0));
    if (interval <= 0 && !IBarSet::IsDWM(interval) && !IBarSet::IsTick(interval))
        return {place + Format("\"%.40s\" is no interval: minutes, -1 for days, -2 for weeks or -3 for months", intervalText)};
    const std::string path = line.substr(second + 1);
    if (!FileExists(path)) return {place + path + " cannot be opened"};
    const BarFile file = ReadBarFile(path, symbol, interval);
    if (!file.faults.empty() || addSymbol(m_naming(symbol).c_str(), interval, file.bars)) return file.faults;
    return {place + "an earlier line has this symbol and interval"};
}

bool BarHistoryPlaybackPlugin::addSymbol(const char* symbol, IBar::EINTERVAL interval, const char* path) {
    if (!symbol || !path) return false;
    const BarFile file = ReadBarFile(path, symbol, interval);
    return file.faults.empty() && addSymbol(symbol, interval, file.bars);
}

bool BarHistoryPlaybackPlugin::addSymbol(const char* symbol, IBar::EINTERVAL interval, const std::vector<BarHistoryPlaybackBar>& bars) {
    return symbol && m_series.try_emplace({DatedOptionOf(symbol), interval}, std::make_shared<const Series>(bars)).second;
}

bool BarHistoryPlaybackPlugin::HasSymbol(const std::string& symbol) const {
    return std::ranges::any_of(m_series,
                               [name = DatedOptionOf(m_naming(symbol))](const auto& series) { return series.first.first == name; });
}

// Hosts hold prices as 32-bit numbers of units. What they compute may lie ten times as high; four decimals were always there.
int BarHistoryPlaybackPlugin::GetDecimals(const char* symbol, IBar::EINTERVAL interval) const {
    constexpr double kUnits[] = {1, 10, 100, 1000, 10000, 1e5, 1e6, 1e7, 1e8, 1e9}, kLargest = INT32_MAX / 10, kRounding = 1e-5;
    constexpr size_t kAlways = 4;
    const auto series = Find(symbol, interval);
    if (!series) return 0;
    double highest = 0;
    for (const BarHistoryPlaybackBar& bar : *series) highest = std::max(highest, bar.GetHigh());
    size_t most = std::size(kUnits) - 1, decimals = 0;
    while (most > kAlways && highest * kUnits[most] > kLargest) --most;
    for (const BarHistoryPlaybackBar& bar : *series)
        for (const double price : {bar.GetOpen(), bar.GetHigh(), bar.GetLow(), bar.GetLast()})
            while (decimals < most && std::abs(std::remainder(price * kUnits[decimals], 1)) > kRounding) ++decimals;
    return int(decimals);
}

void BarHistoryPlaybackPlugin::WithholdRefused() { m_withholdsRefused = true; }

// An option is the same under each name that tells its contract.
std::shared_ptr<const BarHistoryPlaybackPlugin::Series> BarHistoryPlaybackPlugin::Find(const char* symbol, IBar::EINTERVAL interval) const {
    const std::string name = DatedOptionOf(symbol);
    if (m_withholdsRefused && (m_refused.contains(name) || m_refused.contains(""))) return std::make_shared<const Series>();
    const auto found = m_series.find({name, interval});
    return found == m_series.end() ? nullptr : found->second;
}

int BarHistoryPlaybackPlugin::CanHandleSymbol(const char* symbol, IBar::EINTERVAL interval) { return symbol && Find(symbol, interval); }

IBarSet* BarHistoryPlaybackPlugin::SubscribeBars(const char* symbol, IBar::EINTERVAL interval, IBarListener* listener,
                                                 IBarSubscriptionOptions* options) {
    const auto series = m_manager && symbol ? Find(symbol, interval) : nullptr;
    if (!series) return nullptr;
    auto* const set = new BarHistoryPlaybackBarSet(*m_manager, series, symbol, interval, options);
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
