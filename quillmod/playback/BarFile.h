// A text file of bars, oldest first: a heading if it likes, then rows of "symbol,month/day/year,hour:minute,open,high,low,last,volume".
// Lines that begin with "#" are comments.
#pragma once
#include "quillmod/include/Playback.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct BarFile {
    std::vector<BarHistoryPlaybackBar> bars;
    std::vector<std::string> faults; // each with path and line; a single one refuses the whole file
};

BarFile ReadBarFile(const std::string& path, const std::string& symbol, IBar::EINTERVAL interval);
std::optional<int> ReadWholeNumber(std::string_view text); // nothing but blanks may stand around it
std::string FindPlaybackFile(const std::string& name);     // beside the program, else as it is named
