// What a new user sees first: a chart, a quote sheet that leads it, and market depth. They are made rather than read from a file, so that
// they fit his screen and his palette.
#pragma once
#include "platform/core/include/Geometry.h"

bool OpenWelcomeWindows(CSize area); // false: they cannot be opened
