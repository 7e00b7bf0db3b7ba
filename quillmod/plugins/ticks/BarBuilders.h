// The five ways to fold ticks into bars. Forward, ticks come oldest first and bars grow at the back; backward, newest first and at the
// front. A builder keeps the two directions apart.
#pragma once
#include "quillmod/plugins/ticks/SessionWindow.h"
#include "quillmod/plugins/ticks/TickBasedBar.h"

#include <memory>

enum class Direction { Forward, Backward };

class ITickBasedBarBuilder {
public:
    virtual ~ITickBasedBarBuilder() = default;
    // A tick that is split over many bars stops when there are `maxBars` in all.
    virtual void AddTick(const BarTick& tick, Direction direction, int maxBars, TickBasedBars& bars) = 0;
    virtual void Reset(Direction direction) = 0; // its next tick opens a bar
    virtual bool IsForwardOnly() const { return false; }
};

// Null for an interval that is not tick-based. Seconds are counted from the start of each session.
std::unique_ptr<ITickBasedBarBuilder> CreateTickBasedBarBuilder(IBar::EINTERVAL interval, double value, const SessionWindow& session);
