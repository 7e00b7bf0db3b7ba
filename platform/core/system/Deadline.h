// The end of a wait that may be interrupted and resumed.
#pragma once
#include "platform/core/include/Types.h"

#include <algorithm>
#include <chrono>

class Deadline {
public:
    explicit Deadline(DWORD ms) : m_forever(ms == INFINITE), m_end(Clock::now() + std::chrono::milliseconds(m_forever ? 0 : ms)) {}

    bool Passed() const { return !m_forever && Clock::now() >= m_end; }
    // For poll: rounded up, so that the wait is never too short; -1 without a limit.
    int PollMs() const {
        if (m_forever) return -1;
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(m_end - Clock::now()).count();
        return int(std::clamp<int64_t>(left, 0, INT32_MAX));
    }
    DWORD Left() const { return m_forever ? INFINITE : DWORD(PollMs()); }

private:
    using Clock = std::chrono::steady_clock;
    bool m_forever;
    Clock::time_point m_end;
};
