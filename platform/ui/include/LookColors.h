// Colours of the suite's look that have no number among the system colours. They follow the palette of the desktop.
#pragma once
#include "platform/core/include/Types.h"

enum class LookColor { Card, Line, Good, Bad };
COLORREF GetLookColor(LookColor which);
