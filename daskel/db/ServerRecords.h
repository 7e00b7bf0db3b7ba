// Typed records of the data server that hold no quote: ends of lists, deliveries for one client, file notices, commands and their answers.
#pragma once
#include <cstdint>
#include <span>

void HandleServerRecord(char letter, std::span<const uint8_t> fieldArea); // an unknown letter changes nothing
