// The clocks of the world's time zones, as the system's data have them.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct ZoneSwitch {
    int64_t since; // UTC, in seconds since 1970
    int minutes;   // from UTC
};
std::vector<ZoneSwitch> ZoneSwitches(std::string_view zone); // "Europe/Berlin", from 1970 to 2072; empty when the system doesn't know it
std::string DesktopZone();
