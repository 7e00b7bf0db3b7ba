// The menus behind the right button in a chart.
#pragma once
#include "platform/core/include/Types.h"

enum ChartContextMenu : UINT {
    kPricePaneMenu = 207,
    kStudyPaneMenu = 219,
    kLineMenu = 268,
    kCursorWindowMenu = 593,
    kStudyMenu = 598,
    kVolumePaneMenu = 601,
    kTradingStudyMenu = 677
};
