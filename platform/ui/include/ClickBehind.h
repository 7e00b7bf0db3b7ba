// A dialog that opens by itself may catch a click that was on its way to the window below.
#pragma once
#include "platform/core/include/Geometry.h"

class CWnd;

// Called as a button goes down: clicks what this desktop window hides of the program's others, or lets the hand pull it.
void ClickBehind(const CWnd& window, CPoint screen);
