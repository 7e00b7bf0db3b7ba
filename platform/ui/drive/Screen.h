// What can be read on the screen, for whoever drives the program from outside with real keys and mouse.
#pragma once
#include <string>
#include <vector>

namespace drive {
// A line each: depth, kind, number, left, top, width, height, state, text. What lies within a window follows it, one deeper.
// Places are pixels of the screen. What another window of the program covers is left out. A window is "unread" while it takes no answer to
// its question, since nobody can have read that yet.
std::vector<std::string> Screen();
} // namespace drive
