// The named numbers and texts of one session, and their scrambled file.
#pragma once
#include "platform/core/include/File.h"

#include <map>
#include <optional>

namespace crashdatabase {
class StatisticPacket;
}

namespace statlib {

using CounterMap = std::map<std::string, int64_t>;
using PropertyMap = std::map<std::string, std::string>;

constexpr char kSessionStatusCounter[] = "Required.sessionStatus";

class XoredStatisticPacket {
public:
    XoredStatisticPacket();
    ~XoredStatisticPacket();

    void BuildPacket(const CounterMap& counters, const PropertyMap& properties); // in place of what it held
    bool SetSessionStatus(int64_t status);                                       // false when it holds none
    CounterMap Counters() const;
    PropertyMap Properties() const;

    [[nodiscard]] bool WriteToFile(CFile& file); // a packet that hasn't changed since the last success isn't written again
    bool LoadFromFile(CFile& file);              // leaves the file unscrambled

private:
    std::unique_ptr<crashdatabase::StatisticPacket> m_message;
    std::optional<std::string> m_lastWritten;
};

} // namespace statlib
