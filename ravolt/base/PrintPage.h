// The printed page of a market view.
#pragma once
#include "platform/ui/include/Printing.h"

#include <functional>
#include <string>

// A line with the title and the time; below it, in a frame, what the window shows, as large as fits without a change of its proportions.
// The note gets a line of its own at the top right.
void PrintPage(CDC& dc, const std::string& title, CSize window, const std::function<void(CDC&)>& draw, const std::string& pageNote = "");
