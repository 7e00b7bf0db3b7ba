// What the user has copied last, in whatever program. Texts between the suite's own programs go over the bus.
#pragma once
#include <string>

constexpr unsigned kCtrlV = 22; // as WM_CHAR brings it
std::string GetCopiedText();
