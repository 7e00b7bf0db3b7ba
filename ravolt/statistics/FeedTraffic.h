// The traffic of one feed over the whole session, summed over its connections.
#pragma once
#include "externals/statlib/session/XoredStatisticPacket.h"

#include <array>
#include <span>

namespace RavoltStatistics {

class FeedTraffic {
public:
    static constexpr size_t kBlockSize = 108;

    void Add(std::span<const uint8_t, kBlockSize> block); // as the data-access library tells it of the present connection
    void Report(const std::string& feedName, statlib::CounterMap& counters, statlib::PropertyMap& properties) const;

private:
    static constexpr const char* kTotals[] = {"bytesReceived", "sequenceErrors", "outOfSync",        "recordsCount",
                                              "goodResponses", "badResponses",   "headlineResponses"};
    struct Figures {
        std::string serverVersion;
        int32_t connectionTime = 0;
        std::array<uint32_t, std::size(kTotals)> totals{};
    };

    Figures m_sum, m_previous;
    int32_t m_reconnects = 0;
};

} // namespace RavoltStatistics
