#include "externals/frostel/monitor/FreezeMonitor.h"

#include "externals/frostel/include/Frostel/BuildTime.h"
#include "externals/frostel/monitor/CrashMonitor.h"
#include "platform/core/include/MsgWnd.h"

namespace frostel {

static bool FindHungWindow() { return std::ranges::any_of(OwnTopLevelWindows(), IsHungWindow); }

int32_t FreezeMonitor::MonitoringThread(CEvent& stop, const std::function<void(const FailedCheck&)>& takeSnapshot) {
    constexpr DWORD kInterval = 2000;
    for (;;) {
        // A window needs a moment to take its next message, so only a whole interval without a hold-up counts.
        const uint32_t endedBefore = m_holdUpsEnded;
        if (stop.Wait(kInterval)) return 0;
        if (!FindHungWindow() || m_holdUpsBegun != endedBefore) continue;
        ++m_hangsCount;
        takeSnapshot({".\\FreezeMonitor.cpp", BuildTime(), __LINE__, __func__, "!\"Performance or deadlock assertion\""});
    }
}

} // namespace frostel
