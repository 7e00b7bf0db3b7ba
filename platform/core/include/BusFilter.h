// Which messages a program takes from the bus. One that carries an address must never come from there: it would point anywhere.
// Of the layer's own messages only those of plain numbers pass; registered messages always do.
#pragma once
#include "platform/core/include/Types.h"

#include <vector>

// For a program that has messages with addresses among its own: from now on only these of its own come from other programs.
void TakeFromBusOnly(std::vector<UINT> ownMessages);
bool IsTakenFromBus(UINT message);
