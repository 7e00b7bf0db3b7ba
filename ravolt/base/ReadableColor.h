// Factory colours were chosen for white paper. Where one would vanish on the chart's ground it is drawn in another shade of its hue; what
// is stored, and every colour that a user has chosen, stays as it is.
#pragma once
#include "platform/core/include/Types.h"

double ContrastRatio(COLORREF a, COLORREF b);                                  // from 1, none, to 21, black on white
COLORREF ReadableOn(COLORREF ground, COLORREF color);                          // lighter or darker, as far as a contrast of 3 needs it
COLORREF AdaptFactoryColor(COLORREF color, COLORREF factory, COLORREF ground); // the automatic colour stays too
