// How often busy windows redraw, and how often they really did. Kept in the user folder; the control panel changes it live.
#pragma once
#include <cstdint>

struct CpuThrottle {
    double standard;            // seconds
    double interval = standard; // from an event to the action that answers it; 0 at once
    int32_t beep = 0;           // at every tenth action while the panel is open
    int32_t received = 0, done = 0;

    int DelayMs() const; // held to 1 to 2000, or 0
    void CountAction();  // beeps when wanted
};

struct CpuSettings {
    CpuThrottle mouseMotion{0.025}, chartData{0.0}, timeAndSales{0.31}, quoteSheet{0.5};
    bool panelOpen = false;
    void Load();
    void Save() const;
};
CpuSettings& Cpu();
