// Received packets in the module's log, as far as the settings want them.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

class CGlobals;

namespace PacketLog {

// A line for the packet, or "". Live trades get none, since they would push all else out of the log within seconds.
std::string Received(const CGlobals& settings, std::span<const uint8_t> packet);
std::vector<std::string> Damaged(const CGlobals& settings, std::span<const uint8_t> packet); // with its bytes

} // namespace PacketLog
