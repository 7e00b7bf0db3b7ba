#include "platform/core/include/Clock.h"

#include "platform/core/include/Text.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <fcntl.h>
#include <sched.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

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

// A test sets the clock of all programs forward by writing eight bytes there.
using Skipped = std::atomic<int64_t>;        // ms
static_assert(Skipped::is_always_lock_free); // the file is only read here

// The market's time runs from `market` on at `speed`, counted from the real time `real`.
struct Shift {
    double market, real; // ms
    double speed;
    const Skipped* skipped = nullptr;
};

const Skipped* MapSkipped(const char* path) {
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return nullptr;
    struct stat status;
    const bool isWhole = fstat(file, &status) == 0 && status.st_size >= off_t(sizeof(Skipped));
    void* data = isWhole ? mmap(nullptr, sizeof(Skipped), PROT_READ, MAP_SHARED, file, 0) : MAP_FAILED;
    close(file);
    return data == MAP_FAILED ? nullptr : static_cast<const Skipped*>(data);
}

const Shift* ShiftFromEnvironment() {
    const char* text = std::getenv("RAVOLT_CLOCK");
    if (!text || !*text) return nullptr;
    const std::string_view all(text), setting = all.substr(0, all.find('+'));
    const size_t at = std::min(setting.find('@'), setting.size()), by = std::min(setting.find('x', at), setting.size());
    const std::string_view market = setting.substr(0, at);
    const std::string_view real = at < by ? setting.substr(at + 1, by - at - 1) : std::string_view();
    const std::string_view speed = by < setting.size() ? setting.substr(by + 1) : "1";
    const Skipped* skipped = setting.size() < all.size() ? MapSkipped(text + setting.size() + 1) : nullptr;
    if (!IsNumber(market) || !IsNumber(real) || !IsNumber(speed) || (setting.size() < all.size() && !skipped)) {
        std::fprintf(stderr, "RAVOLT_CLOCK is not <market time>@<unix time>[x<speed>][+<file>]: the real time holds\n");
        return nullptr;
    }
    return new Shift{ParseDouble(market) * 1000, ParseDouble(real) * 1000, ParseDouble(speed), skipped};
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
    if (!shift) return real;
    const int64_t skipped = shift->skipped ? shift->skipped->load(std::memory_order_relaxed) : 0;
    return int64_t(shift->market + (double(real) - shift->real) * shift->speed) + skipped;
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
