#include "quillmod/plugins/continuous/AdjustmentDiscovery.h"

#include "quillmod/base/Logging.h"
#include "quillmod/base/TimeHelpers.h"

CCCAdjustmentDiscovery::CCCAdjustmentDiscovery(ManagerServices& manager, bool useSettlement, ContractBars::Detail& detail,
                                               IAdjustmentDiscoveryListener& listener)
    : m_listener(listener),
      m_useSettlement(useSettlement), m_older{.request{manager, detail,
                                                       [this](const BarSet& bars, int error) { OnBars(m_older, bars, error); }}},
      m_newer{.request{manager, detail, [this](const BarSet& bars, int error) { OnBars(m_newer, bars, error); }}} {}

void CCCAdjustmentDiscovery::Start(int32_t rollDate, const std::string& olderContract, const std::string& newerContract) {
    m_rollDate = rollDate;
    m_older.done = m_newer.done = false;
    RequestDailyBars(m_older, olderContract);
    RequestDailyBars(m_newer, newerContract);
}

void CCCAdjustmentDiscovery::Cancel() {
    m_older.request.Cancel();
    m_newer.request.Cancel();
}

void CCCAdjustmentDiscovery::RequestDailyBars(Side& side, const std::string& contract) {
    constexpr int kBars = 10, kDaysAfterRoll = 7;
    side.close = side.barTime = 0;
    const int32_t end = SaturateTime(int64_t(m_rollDate) + kDaysAfterRoll * kSecondsPerDay);
    side.request.Ask({.contract = contract, .end = end, .count = kBars, .useSettlement = m_useSettlement});
}

void CCCAdjustmentDiscovery::OnBars(Side& side, const BarSet& bars, int error) {
    if (error) TraceMessage("OnBarError getting the adjustment!\n");
    // The last bar before the roll, else the first one.
    for (size_t i = 0; !error && i < size_t(bars.GetCount()) && (i == 0 || bars.At(i).GetStartTime() < m_rollDate); ++i) {
        side.close = bars.At(i).GetLast();
        side.barTime = bars.At(i).GetStartTime();
    }
    side.done = true;
    if (m_older.done && m_newer.done) Report();
}

void CCCAdjustmentDiscovery::Report() {
    const int32_t date = EpochSecondsToYyyymmdd(m_older.barTime);
    const double difference = m_newer.close - m_older.close;
    TraceMessage("Adjustment between %s and %s on %d/%d/%d: %lf\n", m_newer.request.GetQuestion().contract,
                 m_older.request.GetQuestion().contract, date % 100, date / 100 % 100, date / 10000, difference);
    m_listener.OnAdjustment(m_newer.close > 0 && m_older.close > 0 ? difference : 0);
}
