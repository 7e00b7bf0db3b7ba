// Looks every two seconds whether a visible window of the process has stopped taking messages.
#pragma once
#include "platform/core/include/Threads.h"

#include <atomic>

namespace frostel {

struct FailedCheck;

class FreezeMonitor {
public:
    int32_t MonitoringThread(CEvent& stop, const std::function<void(const FailedCheck&)>& takeSnapshot);
    int64_t HangsCount() const { return m_hangsCount; }

    // While the monitor itself keeps the program waiting, that is no hang.
    class HoldUp {
    public:
        explicit HoldUp(FreezeMonitor& monitor) : m_monitor(monitor) { ++m_monitor.m_holdUpsBegun; }
        ~HoldUp() { ++m_monitor.m_holdUpsEnded; }
        HoldUp(const HoldUp&) = delete;
        HoldUp& operator=(const HoldUp&) = delete;

    private:
        FreezeMonitor& m_monitor;
    };
    void HoldUpForGood() { ++m_holdUpsBegun; } // safe in a crashed thread

private:
    std::atomic<int64_t> m_hangsCount = 0;
    std::atomic<uint32_t> m_holdUpsBegun = 0, m_holdUpsEnded = 0;
};

} // namespace frostel
