// What a program of the suite hears from the one that started it, and tells it back.
#pragma once
#include <string>
#include <vector>

void ReportFirstIdle(); // called by the message loop when it has run empty; the starter may be waiting for that

// By quotes, without a shell.
std::vector<std::string> SplitCommandLine(const std::string& line);
