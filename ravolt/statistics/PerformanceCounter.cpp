#include "ravolt/statistics/PerformanceCounter.h"

#include "externals/frostel/include/Frostel/FrostelClient.h"

namespace RavoltStatistics {

static bool s_allDeclared = false; // windows also live in programs that keep no statistics, and that is no fault

static std::vector<PerformanceCounter*>& Registered() {
    static std::vector<PerformanceCounter*> counters;
    return counters;
}

PerformanceCounter::PerformanceCounter(const char* name) : m_name(name) { Registered().push_back(this); }

void PerformanceCounter::DeclareAll() {
    if (std::exchange(s_allDeclared, true)) return;
    for (PerformanceCounter* counter : Registered()) counter->Declare();
}

void PerformanceCounter::Declare() {
    E_ASSERT(IsDeclared() == false);
    E_ASSERT(m_name.length() > 0);
    m_id = statlib::SharedCounterSet::Instance().DeclareCounter(std::string(m_name));
    E_ASSERT(m_id != statlib::INVALID_COUNTER_ID);
}

void PerformanceCounter::Increment(int64_t value) {
    if (s_allDeclared && E_ASSERT(IsDeclared())) statlib::SharedCounterSet::Instance().AddCounterValue(m_id, value);
}

void PerformanceCounter::SetValue(int64_t value) {
    if (s_allDeclared && E_ASSERT(IsDeclared())) statlib::SharedCounterSet::Instance().SetCounterValue(m_id, value);
}

} // namespace RavoltStatistics
