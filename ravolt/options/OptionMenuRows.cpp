// The menus of the option montage.
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/menus.h"
#include "ravolt/options/OptionCommands.h"
#include "ravolt/quotes/RowCommands.h"

using namespace menu;

// clang-format off
static constexpr CommandRow kCommands[] = {
    {ID_SORT_OPTIONS, "Sor&t Order...", "Keep the options sorted by a field\nSort Order"},
    {ID_SHOW_UNDERLYING, "&SingleQuote", "Show or hide the quote of the underlying"},
    {ID_AS_QUOTE_SHEET, "&View As Quote Sheet", "View As Quote Sheet\nAs Quote Sheet"},
    {ID_INACTIVE_OPTIONS, "&Display Inactive Options", "Also show options without bid, ask, open interest and volume"},
    {ID_IMPORT_OPTION_FILE, "&Option File...", "Replace the montage by a saved one"},
    {ID_CHAIN_PREFERENCES, "&Chain Preferences...", "Choose the interest rate of the calculations"},
};
static const CommandTable s_commands(kCommands);

// The menu bar and the menu of a line differ only in the comment that they edit.
static Rows MontageMenu(UINT editComment) {
    return Rows{Popup("Option &Montage"), Cmd(ID_ROW_ADD_ALERT)} + NewForSymbolMenu() + ResearchForSymbolMenu() + Rows{Sep(),
        Cmd(ID_SORT_OPTIONS), Cmd(ID_SORT_LOCKED), Sep(),
        Cmd(ID_AS_QUOTE_SHEET), Cmd(ID_SHOW_UNDERLYING), Cmd(ID_INACTIVE_OPTIONS), Sep(),
        Popup("&Insert"), Cmd(ID_INSERT_ROW), Cmd(ID_INSERT_TOTAL), Cmd(ID_INSERT_SUBTOTAL), Cmd(ID_INSERT_COLUMN), End(),
        Popup("De&lete"), Cmd(ID_DELETE_ROW), Cmd(ID_DELETE_COLUMN), End(),
        Popup("Clear"), Cmd(ID_CLEAR_ROW), Cmd(ID_CLEAR_COLUMN), End(),
        Popup("&Format"), Cmd(ID_FONT),
            Popup("&Colors"), Item(ID_COLORS, "Option &Montage..."), Cmd(ID_ROW_COLORS), End(),
            Item(ID_GRID, "Display &Grid"), Cmd(ID_LEADING_ZEROS), Item(ID_ABBREVIATIONS, "&Abbreviations")} + AutoSizeMenu() + Rows{End(),
        Popup("&Edit"), Cmd(ID_EDIT_TITLE), Cmd(ID_EDIT_SYMBOL), Cmd(ID_EDIT_POSITION), Cmd(editComment), End(),
        Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Cmd(ID_EXPORT_SYMBOLS), Item(ID_EXPORT_QUOTE_FILE, "&Option File..."), End(),
        Popup("Im&port"), Cmd(ID_IMPORT_OPTION_FILE), End()} + LayoutMenu() + Rows{Sep(),
        Cmd(ID_CHAIN_PREFERENCES), End()};
}
// clang-format on

static const WindowMenus s_bar(kOptionMontageResource, MontageMenu(ID_EDIT_COMMENT));
static const ContextMenu s_line(kOptionRowMenu, MontageMenu(ID_EDIT_CLICKED_COMMENT));
