// The commands and menus that only time and sales and tabular bars know.
#pragma once
#include "platform/core/include/Types.h"

enum TableCommand : UINT {
    ID_TABLE_SHOW_REQUEST = 563,
    ID_TABLE_GO_TO_DATE = 32819,
    ID_TABLE_PURGE_SYMBOL = 33080,
    ID_TABLE_IMPORT = 33234,
    ID_TABLE_PAIR_FIRST = 33400,
    ID_TABLE_PAIR_SECOND = 33401,
    ID_TABLE_PAIR_OFF = 33404,
    ID_TABLE_NEWEST = 33544,
    ID_TABLE_OLDEST = 33548,

    // The menu of the header
    ID_TABLE_CLEAR_COLUMN = 40000,
    ID_TABLE_DELETE_COLUMN = 40001,
    ID_TABLE_INSERT_COLUMN = 40002,
    ID_TABLE_COLUMN_FIRST = 40005, // and the place in ColumnKinds
    ID_TABLE_COLUMN_LAST = 40100
};

enum TableMenu : UINT { kTimeAndSalesMenu = 275, kBarDataMenu = 276 };
