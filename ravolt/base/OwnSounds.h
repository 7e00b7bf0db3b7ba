// The program's own sounds. They are computed, and put into the sounds folder when they are missing there.
#pragma once
#include <cstdint>
#include <span>
#include <string>

std::string HornSoundPath(); // of alerts
void CreateOwnSounds();

[[nodiscard]] bool WriteWaveFile(const std::string& path, std::span<const uint8_t> samples); // one channel, 8 bits, 22,050 a second
