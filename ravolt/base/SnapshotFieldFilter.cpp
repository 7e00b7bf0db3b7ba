#include "ravolt/base/SnapshotFieldFilter.h"

#include "ECommon/Globals.h"

bool MySnapshotFieldFilter::IsQuoteFieldAvailable(uint8_t field) const {
    enum { kArkwell = 1, kZentrik = 2, kNever = 4 };
    struct Run { // from here on
        uint8_t first, flags;
    };
    // clang-format off
    static constexpr Run kRuns[] = {
        {0, 3}, {5, 0}, {6, 3}, {38, 1}, {44, 3}, {46, 1}, {49, 3}, {50, 1}, {51, 2}, {52, 0}, {53, 1}, {59, 3}, {62, 0}, {64, 3}, {67, 1}, {68, 3},
        {69, 1}, {74, 3}, {75, 1}, {76, 3}, {78, 1}, {85, 3}, {86, 1}, {88, 3}, {91, 1}, {92, 3}, {94, 1}, {97, 3}, {101, 1}, {110, 3}, {123, 1},
        {124, 3}, {126, 0}, {127, 3}, {130, 1}, {132, 2}, {135, 6}, {137, 2}, {138, 6}, {139, 2}, {140, 0}, {146, 2}, {147, 6}, {150, 3}, {157, 1},
        {159, 0}, {160, 1}, {161, 3}, {164, 6}, {165, 2}, {166, 6}, {167, 7}, {168, 2}, {170, 3}, {172, 6}, {173, 2}, {174, 3}}; // later ones, too
    // clang-format on
    const CGlobals& globals = Globals();
    if (!globals.m_bFilterSnapshotFields || field >= 180) return true;
    int flags = 0;
    for (const Run& run : kRuns) {
        if (run.first > field) break;
        flags = run.flags;
    }
    return (flags & (globals.m_LogonSettings.UseZentrik ? kZentrik : kArkwell)) && !(flags & kNever);
}
