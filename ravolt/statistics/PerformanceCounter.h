// One named number of the program's statistics. A global object: constructing it registers it, and the start of the statistics declares it.
#pragma once
#include "externals/statlib/session/SharedCounterSet.h"

namespace RavoltStatistics {

class PerformanceCounter {
public:
    PerformanceCounter(const char* name);
    PerformanceCounter(const PerformanceCounter&) = delete;
    PerformanceCounter& operator=(const PerformanceCounter&) = delete;

    static void DeclareAll(); // in the order of their construction
    void Increment(int64_t value = 1);
    void SetValue(int64_t value);

private:
    void Declare();
    bool IsDeclared() const { return m_id != statlib::INVALID_COUNTER_ID; }

    const std::string_view m_name;
    int32_t m_id = statlib::INVALID_COUNTER_ID;
};

} // namespace RavoltStatistics
