// The processor time of the calling thread. Unlike the clock on the wall, it stands still while other programs have the processor.
#pragma once
#include <algorithm>
#include <ctime>
#include <utility>

inline double ThreadMs() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// The longest turn of the loop, in which keys and painting wait. Tell it of each one's end, as in the condition of PumpFor.
class LongestTurn {
public:
    void End() {
        const double now = ThreadMs();
        m_longest = std::max(m_longest, now - std::exchange(m_begin, now));
    }
    double Ms() const { return m_longest; }

private:
    double m_begin = ThreadMs(), m_longest = 0;
};
