// The name of a headline's record. A headline that comes from the data server and from the news server must have the same one.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

constexpr uint32_t StoryNumber(uint16_t day, uint32_t numberInDay) {
    constexpr uint32_t kMostInDay = 1000;
    return day * kMostInDay + numberInDay;
}

inline std::string HeadlineKey(std::string_view service, uint16_t day, uint32_t numberInDay) {
    return std::string(service.substr(0, 2)) + std::to_string(StoryNumber(day, numberInDay));
}
