// Counters of what has come in, for the diagnostics and the program's status symbols. The database counts its records itself.
// Owned by the main window.
#pragma once
#include "daskel/Daskel.h"

#include <cstdint>

class CRecDiag {
public:
    CRecDiag() { g_diag = this; }
    ~CRecDiag() { g_diag = nullptr; }
    CRecDiag(const CRecDiag&) = delete;
    CRecDiag& operator=(const CRecDiag&) = delete;

    void ResetStatistics() { reads = bytes = records = updates = 0; }

    int64_t reads = 0, bytes = 0, records = 0; // of all inputs
    int64_t updates = 0;
    int64_t headlines = 0, newsAlerts = 0; // since the news day began
};
