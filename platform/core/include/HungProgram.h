// For a program of the suite that hangs, and would keep another from starting in its place.
#pragma once
#include "platform/core/include/Types.h"

bool EndHungProgram(HWND window); // at once; false when it answers after all, or can't be ended
