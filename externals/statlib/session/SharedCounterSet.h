// Named counters that any thread may change. While the set runs they are copied once a second into a mapped file, for tools outside:
//   0  count (32 bits)   4  tick count of the last copy   8 + 256 i  value (64 bits), then the name in UTF-16
#pragma once
#include "platform/core/include/Threads.h"

#include <optional>
#include <vector>

namespace statlib {

constexpr int32_t INVALID_COUNTER_ID = -1;

class SharedCounterSet {
public:
    static SharedCounterSet& Instance(); // never destroyed
    ~SharedCounterSet() { Stop(); }

    int32_t DeclareCounter(const std::string& name); // not while it runs
    std::optional<std::string> GetCounterName(int32_t id) const;
    void SetCounterValue(int32_t id, int64_t value); // an unknown id changes nothing and reads as 0
    void AddCounterValue(int32_t id, int64_t value);
    int64_t GetCounterValue(int32_t id) const;

    void Start(const std::string& programName, uint32_t process); // both from one thread
    void Stop();

private:
    struct Counters {
        std::mutex lock;
        std::vector<std::string> names;
        std::vector<int64_t> values;
        bool started = false;

        bool Has(int32_t id) const { return size_t(id) < values.size(); }
    };
    class Segment;

    const std::shared_ptr<Counters> m_counters = std::make_shared<Counters>(); // both are shared with the sampler
    std::shared_ptr<Segment> m_segment;
    CThread m_sampler;
};

} // namespace statlib
