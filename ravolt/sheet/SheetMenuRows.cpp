// The menus of quote sheets, single quotes and hot lists.
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static const Rows kQuotes =
    Rows{Popup("&Quote Sheet"), Item(33066, "&Add Alert...")} + NewForSymbolMenu() + ResearchForSymbolMenu()
    + Rows{Cmd(ID_EXT_CURSOR_RECEIVE),
           Popup("S&ymbols"), Item(32820, "&Hot Lists..."), Item(32957, "&Option Chains..."), Item(32960, "&Sector Lists..."),
               Item(33439, "Internal St&atistics"), Item(33442, "Internal S&ettings"), End(), Sep(),
           Item(32823, "&Sort Order..."), Item(33003, "S&ort Locked"), Sep(),
           Popup("&Insert"), Item(33050, "Empty &Row"), Item(33051, "&Total"), Item(33052, "&Subtotal"), Item(33221, "Divider"), Item(33056, "Empty &Column"), End(),
           Popup("&Delete"), Item(33053, "&Row"), Item(33055, "&Column"), End(),
           Popup("&Clear"), Item(33049, "&Row"), Item(33057, "&Column"), Item(33054, "&Sheet"), End(),
           Popup("&Format"), Cmd(ID_FONT), Popup("&Colors"), Item(ID_COLORS, "&Quote Sheet..."), Item(33023, "&Row..."), End(),
               Popup("&Price Display Precision"), Item(33367, "Show as 0-Digit Decimal"), Item(33368, "Show as 1-Digit Decimal"),
                   Item(33369, "Show as 2-Digit Decimal"), Item(33370, "Show as 3-Digit Decimal"), Item(33371, "Show as 4-Digit Decimal"), End(),
               Item(ID_GRID, "Display &Grid"), Cmd(ID_LEADING_ZEROS), Item(32959, "&Abbreviations")} + AutoSizeMenu() + Rows{Item(33372, "Right-Align Titles"), End()}
    + EditCellMenu()
    + Rows{Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Item(1689, "&QuoteFile..."), Item(32816, "&Symbols..."),
               Item(33357, "&Symbols plus Totals && Comments..."), End(),
           Popup("&Import"), Item(1687, "&QuoteFile..."), Item(32817, "&Symbols..."), Item(33358, "&Symbols plus Totals && Comments..."), End()}
    + LayoutMenu() + Rows{End()};

static const Rows kLayoutFiles{Popup("La&yout"), Cmd(ID_LAYOUT_LOAD), Cmd(ID_LAYOUT_SAVE), End()};
static const Rows kSingleQuote = Rows{Popup("&SingleQuote"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_LEADING_ZEROS),
                                      Item(32959, "&Abbreviations"), Cmd(ID_EXPORT_IMAGE)} + kLayoutFiles + Rows{End()};

static const Rows kHotList = Rows{Popup("Hot &List"), Item(32820, "&Hot Lists..."), Item(32945, "&Symbols"), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID),
                                  Item(32866, "&Auto Size"), Popup("E&xport"), Item(32816, "&Symbols..."), Cmd(ID_EXPORT_IMAGE), End()} + LayoutMenu() + Rows{End()};
// clang-format on

static const WindowMenus s_quotes(kQuoteResource, kQuotes);
static const WindowMenus s_singleQuote(kSingleQuoteResource, kSingleQuote);
static const WindowMenus s_hotList(kHotListResource, kHotList);
