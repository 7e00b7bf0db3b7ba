// Single points where columns and rows cross. A chart's grid has tens of thousands of them, too many for a call each.
#pragma once
#include "platform/ui/include/DC.h"

void DrawPointGrid(CDC& dc, std::span<const int> columns, std::span<const int> rows, COLORREF color);
