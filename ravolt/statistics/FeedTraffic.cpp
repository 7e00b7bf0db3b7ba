#include "ravolt/statistics/FeedTraffic.h"

#include "platform/core/include/Bytes.h"

namespace RavoltStatistics {

void FeedTraffic::Add(std::span<const uint8_t, kBlockSize> block) {
    constexpr size_t kVersionSize = 64;
    ByteReader in(block);
    Figures now;
    now.serverVersion = in.Text(kVersionSize);
    now.connectionTime = in.I32();
    for (uint32_t& total : now.totals) total = in.U32();

    if (m_sum.connectionTime == 0) {
        m_sum = now;
    } else {
        const bool sameConnection = now.connectionTime == m_previous.connectionTime;
        if (!sameConnection && now.connectionTime != 0) ++m_reconnects;
        for (size_t i = 0; i < now.totals.size(); ++i) {
            const uint32_t counted = sameConnection ? std::min(m_previous.totals[i], now.totals[i]) : 0;
            m_sum.totals[i] += now.totals[i] - counted;
        }
    }
    m_previous = now;
}

void FeedTraffic::Report(const std::string& feedName, statlib::CounterMap& counters, statlib::PropertyMap& properties) const {
    const std::string prefix = "TOLBRIN." + feedName + ".";
    for (size_t i = 0; i < std::size(kTotals); ++i) counters[prefix + kTotals[i]] = m_sum.totals[i];
    counters[prefix + "connectionTime"] = m_sum.connectionTime;
    counters[prefix + "reconnects"] = m_reconnects;
    properties[prefix + "serverVersion"] = m_sum.serverVersion;
}

} // namespace RavoltStatistics
