// Moves over a chart, which gathers them and acts a little later.
#pragma once
#include "platform/core/include/MsgWnd.h"
#include "platform/ui/include/TestDriver.h"
#include "ravolt/base/CpuSettings.h"

#include <gtest/gtest.h>

inline void MoveMouse(CWnd& chart, CPoint to) {
    const int32_t before = Cpu().mouseMotion.done;
    drive::Mouse(chart, "move", to);
    EXPECT_TRUE(PumpFor(20000, [&] { return Cpu().mouseMotion.done > before; }));
}
