// What the layer itself asks of the registered menus.
#pragma once
#include "platform/core/include/Types.h"

#include <vector>

std::vector<UINT> MenuResources(); // ascending
