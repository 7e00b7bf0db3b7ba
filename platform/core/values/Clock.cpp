#include "platform/core/include/Clock.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <sched.h>

namespace {

int64_t ReadClock(clockid_t clock) {
    timespec now;
    clock_gettime(clock, &now);
    return int64_t(now.tv_sec) * 1000 + now.tv_nsec / 1000000;
}

int64_t Start() {
    static const int64_t start = ReadClock(CLOCK_MONOTONIC);
    return start;
}
[[maybe_unused]] const int64_t s_loaded = Start(); // the first question may come late

// The market's time runs from `market` on at `speed`, counted from the real time `real`.
struct Shift {
    double market, real; // ms
    double speed;
};

const Shift* ShiftFromEnvironment() {
    const char* text = std::getenv("RAVOLT_CLOCK");
    if (!text || !*text) return nullptr;
    const std::string_view setting(text);
    const size_t at = std::min(setting.find('@'), setting.size()), by = std::min(setting.find('x', at), setting.size());
    const std::string_view market = setting.substr(0, at);
    const std::string_view real = at < by ? setting.substr(at + 1, by - at - 1) : std::string_view();
    const std::string_view speed = by < setting.size() ? setting.substr(by + 1) : "1";
    if (!IsNumber(market) || !IsNumber(real) || !IsNumber(speed)) {
        std::fprintf(stderr, "RAVOLT_CLOCK is not <market time>@<unix time>[x<speed>]: the real time holds\n");
        return nullptr;
    }
    return new Shift{ParseDouble(market) * 1000, ParseDouble(real) * 1000, ParseDouble(speed)};
}

// Asked for with every quote, so readers take no lock.
std::atomic<const Shift*>& CurrentShift() {
    static std::atomic<const Shift*> shift{ShiftFromEnvironment()};
    return shift;
}

} // namespace

uint32_t ClockMs() { return std::max(uint32_t(TickCount64() - uint64_t(Start())), 1u); }
uint64_t TickCount64() { return uint64_t(ReadClock(CLOCK_MONOTONIC)); }
uint32_t GetTickCount() { return uint32_t(TickCount64()); }

int64_t NowMs() {
    const int64_t real = ReadClock(CLOCK_REALTIME);
    const Shift* shift = CurrentShift();
    return shift ? int64_t(shift->market + (double(real) - shift->real) * shift->speed) : real;
}

int64_t Now() {
    const int64_t ms = NowMs();
    return ms / 1000 - (ms % 1000 < 0);
}

void SetTestClock(int64_t marketTime, double speed) {
    static auto& shifts = *new std::deque<Shift>; // other threads may still read an old one
    CurrentShift() = &shifts.emplace_back(Shift{double(marketTime) * 1000, double(ReadClock(CLOCK_REALTIME)), speed});
}
void ClearTestClock() { CurrentShift() = nullptr; }

void Sleep(DWORD ms) {
    if (!ms) {
        sched_yield();
        return;
    }
    timespec left{time_t(ms / 1000), long(ms % 1000) * 1000000};
    do {
        while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) {}
    } while (ms == INFINITE);
}
