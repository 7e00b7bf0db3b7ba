// The commands of quote sheets. Their texts and menus are in SheetMenuRows.cpp.
#pragma once
#include "ravolt/base/commands.h"
#include "ravolt/quotes/FieldMenu.h"

enum SheetCommand : UINT {
    ID_IMPORT_QUOTE_FILE = 1687,
    ID_EXPORT_QUOTE_FILE = 1689,
    ID_EXPORT_SYMBOLS = 32816,
    ID_IMPORT_SYMBOLS = 32817,
    ID_EXPORT_SYMBOLS_AND_TOTALS = 33357,
    ID_IMPORT_SYMBOLS_AND_TOTALS = 33358,

    ID_EDIT_TITLE = 32951,
    ID_ROW_COLORS = 33023,
    ID_EDIT_POSITION = 33025,
    ID_EDIT_COMMENT = 33602,         // in the first column that shows one
    ID_EDIT_CLICKED_COMMENT = 33603, // in the clicked column
    ID_EDIT_SYMBOL = 57632,
    ID_CLEAR_ROW = 33049,
    ID_DELETE_ROW = 33053,
    ID_CLEAR_SHEET = 33054,
    ID_DELETE_COLUMN = 33055,
    ID_INSERT_COLUMN = 33056,
    ID_CLEAR_COLUMN = 33057,
    ID_DECIMALS_0 = 33367,
    ID_DECIMALS_4 = 33371,
    ID_TITLES_RIGHT = 33372,

    ID_SHOW_SYMBOLS = 32945, // of a hot-list window

    // In no menu, or only with the diagnostic panel
    ID_INTERNAL_STATISTICS = 33439,
    ID_INTERNAL_SETTINGS = 33442,
    ID_REFRESH_SYMBOL = 33470,
    ID_REPORT_ALL = 33474,
    ID_REPORT_SYMBOL = 33504,
    ID_RELEASE_QUOTES = 33543,

    // The header's menu
    ID_HEADER_CLEAR = 43100,
    ID_HEADER_DELETE = 43101,
    ID_HEADER_INSERT = 43102,
    ID_HEADER_SORT = 43103,
    ID_HEADER_FORMAT = 43110,
    ID_HEADER_FIELDS = 43111, // a heading, which nobody handles
    ID_FIELD_FIRST = 43500,
    ID_SERVER_FIELD_FIRST = 44000,
    ID_FIELD_LAST = 45000
};

constexpr UINT kSheetRowMenu = 551, kHotListMenu = 233;
constexpr FieldMenu kSheetFields{ID_FIELD_FIRST, ID_SERVER_FIELD_FIRST};

void AppendFieldsAndLayouts(CMenu& menu, const FieldMenu& commands, int fields, FieldId checked); // the end of a header's menu
