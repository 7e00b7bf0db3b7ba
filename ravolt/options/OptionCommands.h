// The commands that a montage has beyond those of a sheet. Their texts and menus are in OptionMenuRows.cpp.
#pragma once
#include "ravolt/sheet/SheetCommands.h"

enum OptionCommand : UINT {
    ID_IMPORT_OPTION_FILE = 1688,
    ID_SORT_OPTIONS = 32824,
    ID_SHOW_UNDERLYING = 32936,
    ID_AS_QUOTE_SHEET = 32938,
    ID_INACTIVE_OPTIONS = 33257,
    ID_CHAIN_PREFERENCES = 33486,

    // In no menu
    ID_RECALCULATE = 32843,
    ID_RECALCULATE_NOW = 33254,
    ID_DUMP_OPTION_ERRORS = 33247,
    ID_DUMP_OPTION_CALCS = 33484,
    ID_DUMP_VOLATILITY = 33488,
    ID_DUMP_OPTION_ROWS = 33542,

    // The header's menu
    ID_OPTION_HEADER_CLEAR = 46000,
    ID_OPTION_HEADER_DELETE = 46001,
    ID_OPTION_HEADER_INSERT = 46002,
    ID_OPTION_HEADER_PROPERTIES = 46010,
    ID_OPTION_FIELD_FIRST = 46100,
    ID_OPTION_SERVER_FIELD_FIRST = 46600,
    ID_OPTION_FIELD_LAST = 47100
};

constexpr UINT WM_FETCH_OPTION_SETTINGS = 1303; // to the toolbar
constexpr UINT kOptionRowMenu = 704, kOptionToolBarId = 59642, kExpirationPickerId = 1337;
constexpr FieldMenu kOptionFields{ID_OPTION_FIELD_FIRST, ID_OPTION_SERVER_FIELD_FIRST};
