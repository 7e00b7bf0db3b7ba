// The menus of market depth and regionals.
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static Rows Depth(const char* title) {
    return Rows{Popup(title), Item(32936, "&SingleQuote"), Item(32937, "&Meter"), Item(32939, "&Traditional"), Item(33168, "Sort By Time"), Sep(),
                Popup("Columns"), Item(33143, "I(ndicator)"), Item(32861, "MMID"), Item(33067, "Size"), Item(33141, "Time"), End(),
                Popup("Force Decimals"), Item(33249, "Off"), Item(33250, "2 Digits"), Item(33251, "3 Digits"), Item(33252, "4 Digits"), End(),
                Popup("Staling"), Item(33196, "Enable Staling, This Window"), Item(33259, "Toggle Staleness of MMID Bid or Ask"),
                    Item(33202, "Stale All MMIDs, this Expression"), Item(33258, "Unstale All MMIDs, This Expression"),
                    Item(33199, "Show Staleness Info, This MMID"), Item(33194, "Staleness Preferences..."), End(),
                Item(32942, "&Remove Trackers"), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_EXPORT_IMAGE)} + LayoutMenu() + Rows{End()};
}
// clang-format on

static const WindowMenus s_depth(kMarketDepthResource, Depth("&Market Depth"));
static const WindowMenus s_regionals(kRegionalsResource, Depth("&Regionals"));
