// The menus of time and sales and of tabular bars.
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static Rows Tabular(const char* title) {
    return Rows{Popup(title), Cmd(ID_FILTER), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Item(32865, "Auto &Size"), Sep(),
                Item(32819, "Go to &Date/Time..."), Item(33544, "Scroll to Newest Data"), Item(33548, "Scroll to Oldest Data"), Sep()}
           + ExtendedCursorItems() + ExportMenu() + LayoutMenu() + Rows{End()};
}
// clang-format on

static const WindowMenus s_timeAndSales(kTimeAndSalesResource, Tabular("&Time && Sales"));
static const WindowMenus s_barData(kBarDataResource, Tabular("&Bar"));
