// The program's own figures, published as indices to which clients subscribe like any other. Part of the main window, whose timer calls.
#pragma once
#include <cstdint>

class StatusSymbols {
public:
    static void PublishSymbolCounts();
    static void PublishServerCounters(); // each since the last call
    void PublishLinkCounters();          // every second
    void PublishLinkRates();             // every two seconds

private:
    // A counter of the link, which begins anew with each connection.
    struct Meter {
        uint64_t seen = 0, peak = 0;
        uint64_t Since(uint64_t total);
    };

    Meter m_bytes, m_snapshots, m_packed, m_unpacked, m_tcp, m_udp;
};
