// What the servers allow the user to see: two bits for each exchange or service, the first code in a word's highest bits.
#pragma once
#include <cstdint>
#include <span>
#include <string>

enum class PermissionLevel { None, Delayed, Realtime, Premium };

PermissionLevel GetPermissionLevel(std::span<const uint32_t> words, int code);
std::string FormatPermissionsReport(std::span<const uint32_t> words, char separator); // without words it says that it can't tell
