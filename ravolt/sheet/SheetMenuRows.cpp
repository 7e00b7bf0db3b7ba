// The menus of quote sheets, single quotes and hot lists.
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/menus.h"
#include "ravolt/quotes/RowCommands.h"
#include "ravolt/sheet/SheetCommands.h"

using namespace menu;

// clang-format off
static constexpr CommandRow kCommands[] = {
    {ID_HOT_LISTS, "&Hot Lists...", "Take the symbols from a hot list\nHot Lists"},
    {ID_OPTION_CHAINS, "O&ption Chains...", "Take the symbols from an option chain\nOption Chains"},
    {ID_SECTOR_LISTS, "&Sector Lists...", "Take the symbols from a sector or an industry\nSector Lists"},
    {ID_SHOW_SYMBOLS, "&Symbols", "Show symbols or titles in the first column"},
    {ID_SORT_ORDER, "&Sort Order...", "Keep the rows sorted by a field\nSort Order"},
    {ID_SORT_LOCKED, "S&ort Locked", "Keep clicks on a column's title from changing the order\nLock Sort"},
    {ID_INSERT_ROW, "Empty &Row", "Insert an empty row above the selected one\nInsert Row"},
    {ID_INSERT_TOTAL, "&Total", "Insert a row with the sums of the whole sheet\nInsert Total"},
    {ID_INSERT_SUBTOTAL, "&Subtotal", "Insert a row with the sums of the rows above it\nInsert Subtotal"},
    {ID_INSERT_DIVIDER, "Divider", "Insert a row with a text, which sorted rows do not pass\nInsert Divider"},
    {ID_INSERT_COLUMN, "Empty &Column", "Insert an empty column before the one that was clicked"},
    {ID_DELETE_ROW, "&Row", "Delete the selected row"},
    {ID_DELETE_COLUMN, "&Column", "Delete the column that was clicked"},
    {ID_CLEAR_ROW, "&Row", "Empty the selected row"},
    {ID_CLEAR_COLUMN, "&Column", "Empty the column that was clicked"},
    {ID_CLEAR_SHEET, "&Sheet", "Delete all rows"},
    {ID_ROW_COLORS, "&Row...", "Give the selected row colors of its own"},
    {ID_TITLES_RIGHT, "Right-Align Titles", "Align the titles of symbols right"},
    {ID_EDIT_TITLE, "&Title...", "Change the title of this window"},
    {ID_EDIT_SYMBOL, "&Symbol", "Change the symbol of the selected row (F2)"},
    {ID_EDIT_POSITION, "&Position", "Enter the position held in the selected symbol"},
    {ID_EDIT_COMMENT, "&Comment", "Change the comment of the selected row"},
    {ID_EDIT_CLICKED_COMMENT, "&Comment", "Change this comment"},
    {ID_EXPORT_QUOTE_FILE, "&QuoteFile...", "Save the sheet with its rows, positions and layout"},
    {ID_IMPORT_QUOTE_FILE, "&QuoteFile...", "Replace the sheet by a saved one"},
    {ID_EXPORT_SYMBOLS, "&Symbols...", "Save the symbols as a list"},
    {ID_IMPORT_SYMBOLS, "&Symbols...", "Add the symbols of a list, or replace the rows by them"},
    {ID_EXPORT_SYMBOLS_AND_TOTALS, "&Symbols plus Totals && Comments...", "Save symbols, comments, totals and dividers as a list"},
    {ID_IMPORT_SYMBOLS_AND_TOTALS, "&Symbols plus Totals && Comments...", "Add such a list, or replace the rows by it"},
    {ID_INTERNAL_STATISTICS, "Internal St&atistics", ""},
    {ID_INTERNAL_SETTINGS, "Internal S&ettings", ""},
};
static const CommandTable s_commands(kCommands);

// The menu bar and the menu of a row differ only in the comment that they edit.
static Rows SheetMenu(UINT editComment) {
    return Rows{Popup("&Quote Sheet"), Cmd(ID_ROW_ADD_ALERT)} + NewForSymbolMenu() + ResearchForSymbolMenu() + Rows{
        Cmd(ID_EXT_CURSOR_RECEIVE),
        Popup("S&ymbols"), Cmd(ID_HOT_LISTS), Cmd(ID_OPTION_CHAINS), Cmd(ID_SECTOR_LISTS), Cmd(ID_INTERNAL_STATISTICS), Cmd(ID_INTERNAL_SETTINGS), End(), Sep(),
        Cmd(ID_SORT_ORDER), Cmd(ID_SORT_LOCKED), Sep(),
        Popup("&Insert"), Cmd(ID_INSERT_ROW), Cmd(ID_INSERT_TOTAL), Cmd(ID_INSERT_SUBTOTAL), Cmd(ID_INSERT_DIVIDER), Cmd(ID_INSERT_COLUMN), End(),
        Popup("&Delete"), Cmd(ID_DELETE_ROW), Cmd(ID_DELETE_COLUMN), End(),
        Popup("&Clear"), Cmd(ID_CLEAR_ROW), Cmd(ID_CLEAR_COLUMN), Cmd(ID_CLEAR_SHEET), End(),
        Popup("&Format"), Cmd(ID_FONT),
            Popup("&Colors"), Item(ID_COLORS, "&Quote Sheet..."), Cmd(ID_ROW_COLORS), End(),
            Popup("&Price Display Precision"), Item(ID_DECIMALS_0, "Show as 0-Digit Decimal"), Item(ID_DECIMALS_0 + 1, "Show as 1-Digit Decimal"),
                Item(ID_DECIMALS_0 + 2, "Show as 2-Digit Decimal"), Item(ID_DECIMALS_0 + 3, "Show as 3-Digit Decimal"),
                Item(ID_DECIMALS_4, "Show as 4-Digit Decimal"), End(),
            Item(ID_GRID, "Display &Grid"), Cmd(ID_LEADING_ZEROS), Item(ID_ABBREVIATIONS, "&Abbreviations")} + AutoSizeMenu() + Rows{
            Cmd(ID_TITLES_RIGHT), End(),
        Popup("&Edit"), Cmd(ID_EDIT_TITLE), Cmd(ID_EDIT_SYMBOL), Cmd(ID_EDIT_POSITION), Cmd(editComment), End(),
        Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Cmd(ID_EXPORT_QUOTE_FILE), Cmd(ID_EXPORT_SYMBOLS), Cmd(ID_EXPORT_SYMBOLS_AND_TOTALS), End(),
        Popup("&Import"), Cmd(ID_IMPORT_QUOTE_FILE), Cmd(ID_IMPORT_SYMBOLS), Cmd(ID_IMPORT_SYMBOLS_AND_TOTALS), End()} + LayoutMenu() + Rows{End()};
}

static const Rows kLayoutFiles{Popup("La&yout"), Cmd(ID_LAYOUT_LOAD), Cmd(ID_LAYOUT_SAVE), End()};
static const Rows kSingleQuote = Rows{Popup("&SingleQuote"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_LEADING_ZEROS),
                                      Item(32959, "&Abbreviations"), Cmd(ID_EXPORT_IMAGE)} + kLayoutFiles + Rows{End()};

static const Rows kHotList = Rows{Popup("Hot &List"), Cmd(ID_HOT_LISTS), Cmd(ID_SHOW_SYMBOLS), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID),
                                  Item(ID_AUTO_SIZE_HEIGHT, "&Auto Size"), Popup("E&xport"), Cmd(ID_EXPORT_SYMBOLS), Cmd(ID_EXPORT_IMAGE), End(), End()};
// clang-format on

static const WindowMenus s_quotes(kQuoteResource, SheetMenu(ID_EDIT_COMMENT));
static const ContextMenu s_row(kSheetRowMenu, SheetMenu(ID_EDIT_CLICKED_COMMENT));
static const WindowMenus s_singleQuote(kSingleQuoteResource, kSingleQuote);
static const WindowMenus s_hotList(kHotListResource, kHotList);
static const ContextMenu s_hotListPopup(kHotListMenu, kHotList);
