// Factory colours are stored pure, as they were chosen for white paper, and drawn in a shade that leaves the prices the first word. What is
// stored, and every colour that a user has chosen, stays as it is.
#pragma once
#include "platform/core/include/Types.h"

constexpr double kLineContrast = 3, kLabelContrast = 6, kTextContrast = 10; // small letters need more than lines

double ContrastRatio(COLORREF a, COLORREF b);                                          // from 1, none, to 21, black on white
COLORREF ReadableOn(COLORREF ground, COLORREF color, double contrast = kLineContrast); // lighter or darker, as far as that needs it
COLORREF TextOnBlock(COLORREF block);                                                  // of a study's value on its colour: black or white
COLORREF ScreenShade(COLORREF factory, COLORREF ground, double contrast = kLineContrast);
COLORREF AdaptFactoryColor(COLORREF color, COLORREF factory, COLORREF ground); // the automatic colour stays too
