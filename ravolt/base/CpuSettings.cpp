#include "ravolt/base/CpuSettings.h"

#include "ECommon/GUtil.h"
#include "ECommon/StreamData.h"
#include "platform/core/include/Paths.h"
#include "platform/core/include/Services.h"
#include "ravolt/base/Profile.h"

#include <algorithm>

namespace {

constexpr char kFile[] = "CPUSettings6014.dat";
constexpr double kShortest = 1, kLongest = 2000;

} // namespace

int CpuThrottle::DelayMs() const { return interval > 0 ? int(std::clamp(interval * 1000, kShortest, kLongest)) : 0; }

void CpuThrottle::CountAction() {
    constexpr int kSometimes = 10;
    if (beep && this == &Cpu().mouseMotion) GUtil::BeepIfEnabled(1);
    if (++done % kSometimes == 0 && beep && Cpu().panelOpen) MessageBeep(1);
}

CpuSettings& Cpu() {
    static CpuSettings settings;
    return settings;
}

void CpuSettings::Load() {
    StreamData file;
    if (!file.Open(PathJoin(GetUserFolder(), kFile), false)) return;
    const int block = file.OpenBlock();
    if (!block) return;
    for (CpuThrottle* throttle : {&mouseMotion, &chartData, &timeAndSales, &quoteSheet}) {
        throttle->interval = std::max(file.GetDouble(throttle->interval), 0.0);
        throttle->beep = file.GetLong(throttle->beep);
    }
    file.CloseBlock(block);
}

void CpuSettings::Save() const {
    SaveStream(PathJoin(GetUserFolder(), kFile), "The CPU settings", [&](StreamData& file) {
        const int block = file.OpenBlock();
        for (const CpuThrottle* throttle : {&mouseMotion, &chartData, &timeAndSales, &quoteSheet}) {
            file.PutDouble(throttle->interval);
            file.PutLong(throttle->beep);
        }
        file.CloseBlock(block);
    });
}
