// The program's state in words, as the status area shows it.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

class CMainWindow;

struct StatusLine {
    std::string name, value;
    bool operator==(const StatusLine&) const = default;
};

struct StatusReport {
    bool dataFlow = false;
    std::string state, input;
    std::vector<StatusLine> figures, feed, service;
    std::string notice;
    bool operator==(const StatusReport&) const = default;
};

StatusReport MakeStatusReport(CMainWindow& shell);
std::string GroupedNumber(int64_t value); // 1,234,567
