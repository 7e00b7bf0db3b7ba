// Older programs on other computers read a symbol's number of headlines from its record, so it is written in for each of them.
#pragma once
#include "daskel/records/OutputForms.h"

class CDkSockSv;

// Both take a flat block.
bool NeedsHeadlineCount(Bytes block, const CDkSockSv& client);
void UpdateHeadlineCount(std::span<uint8_t> block, const CDkSockSv& client);
