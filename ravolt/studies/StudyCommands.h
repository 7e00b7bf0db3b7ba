// One row for each type of study. The rows drive the chart's commands, the Studies menus, the files of defaults and their sheet.
#pragma once
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/menus.h"

struct StudyRow {
    enum Where { kMenuPane, kPricePane, kOwnPane }; // the first: the pane whose menu is open, which may be that of the volume
    enum Offer : unsigned { kInMenu = 1, kOnTicks = 2, kInPivotMenu = 4 };

    int type;
    Where where;
    unsigned offer;
    int placeInDefaults, placeInSheet;  // 0: none
    CommandRow command;                 // 0: only layouts bring it
    UINT toggle = 0;                    // of the studies toolbar
    const char* defaultsFile = nullptr; // when it has one of its own
    uint32_t longestInterval = UINT32_MAX;
};

std::span<const StudyRow> StudyRows();
const StudyRow& StudyRowOf(int type);
menu::Rows StudyMenuItems(); // the overlays and the pane studies
