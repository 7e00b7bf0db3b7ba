// Counters of what has come in, for the diagnostics and the program's status symbols. The database counts its records itself.
// Owned by the main window.
#pragma once
#include <cstdint>

class CRecDiag {
public:
    void ResetStatistics() { reads = bytes = records = updates = 0; }
    void ResetNews() { headlines = newsAlerts = 0; }

    int64_t reads = 0, bytes = 0, records = 0; // of all inputs
    int64_t updates = 0;
    int64_t headlines = 0, newsAlerts = 0; // since the news day began
};
