// Which messages a program takes from the bus. One that carries an address must never come from there: it would point anywhere.
// Of the layer's own messages only those of plain numbers pass, and of all others, also of registered ones, those that the program names.
#pragma once
#include "platform/core/include/Types.h"

#include <vector>

void TakeFromBus(std::vector<UINT> ownMessages);
bool IsTakenFromBus(UINT message);
