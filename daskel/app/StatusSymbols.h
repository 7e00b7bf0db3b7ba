// The program's own figures, published as indices to which clients subscribe like any other. Part of the main window, whose timer calls.
#pragma once
#include <cstdint>

class CMainWindow;

class StatusSymbols {
public:
    explicit StatusSymbols(const CMainWindow& shell) : m_shell(shell) {}
    void Reset() { m_meters = {}; }

    void PublishSymbolCounts();
    void PublishServerCounters(); // each since the last call
    void PublishLinkCounters();   // every second
    void PublishLinkRates();      // every two seconds

private:
    // A counter of the link, which begins anew with each connection.
    struct Meter {
        uint64_t seen = 0, peak = 0;
        uint64_t Since(uint64_t total);
    };

    struct Meters {
        Meter bytes, snapshots, packed, unpacked, tcp, udp;
    };

    const CMainWindow& m_shell;
    Meters m_meters;
};
