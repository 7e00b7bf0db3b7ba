// The longest turn of the loop, in which keys and painting wait. Call it at the end of each, as in the condition of PumpFor. It counts the
// thread's processor time, which stands still while other programs have the processor.
#pragma once
#include <algorithm>
#include <ctime>
#include <utility>

class LongestTurn {
public:
    void End() {
        const double now = Now();
        m_longest = std::max(m_longest, now - std::exchange(m_begin, now));
    }
    double Ms() const { return m_longest; }

private:
    static double Now() {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    }
    double m_begin = Now(), m_longest = 0;
};
