// The menus of time and sales and of tabular bars.
#include "ravolt/base/menus.h"
#include "ravolt/table/TableCommands.h"

using namespace menu;

// clang-format off
static Rows Tabular(const char* title, const Rows& last = {}) {
    return Rows{Popup(title), Cmd(ID_FILTER), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Item(ID_AUTO_SIZE_WIDTH, "Auto &Size"), Sep(),
                Item(ID_TABLE_GO_TO_DATE, "Go to &Date/Time..."), Item(ID_TABLE_NEWEST, "Scroll to Newest Data"),
                Item(ID_TABLE_OLDEST, "Scroll to Oldest Data"), Sep()}
           + ExtendedCursorItems() + ExportMenu() + LayoutMenu() + last + Rows{End()};
}
// clang-format on

static const WindowMenus s_timeAndSales(kTimeAndSalesResource, Tabular("&Time && Sales"));
static const WindowMenus s_barData(kBarDataResource, Tabular("&Bar"));
static const ContextMenu s_ticksMenu(kTimeAndSalesMenu, Tabular("Time && Sales", {Sep(), Item(ID_FILE_PRINT, "&Print Time and Sales...")}));
static const ContextMenu s_barsMenu(kBarDataMenu, Tabular("Bar", {Sep(), Item(ID_FILE_PRINT, "&Print Bars...")}));
