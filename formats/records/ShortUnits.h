// Units of the record stream that come without a head: short records ("t", "u") and compact updates ("v", "w").
#pragma once
#include <cstdint>
#include <optional>
#include <span>

constexpr size_t kShortestUnit = 4;

constexpr bool IsShortUnit(uint8_t firstByte) { return firstByte >= 't' && firstByte <= 'w'; }
std::optional<size_t> ShortUnitLength(std::span<const uint8_t> bytes); // none while the bytes that tell it are missing
