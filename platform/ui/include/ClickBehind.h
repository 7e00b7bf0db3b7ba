// A dialog that opens by itself may catch a click that was on its way to the window below.
#pragma once
#include "platform/core/include/Geometry.h"

class CWnd;

// Clicks what this desktop window hides of the program's others.
void ClickBehind(const CWnd& window, CPoint screen);
