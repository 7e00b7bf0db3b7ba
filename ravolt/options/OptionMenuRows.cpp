// The menu of the option montage.
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static const Rows kOptions =
    Rows{Popup("Option &Montage"), Item(33066, "&Add Alert...")} + NewForSymbolMenu() + ResearchForSymbolMenu()
    + Rows{Item(33003, "S&ort Locked"), Item(32936, "&SingleQuote"), Item(33257, "&Display Inactive Options"), Item(32959, "&Abbreviations"),
           Popup("&Columns"), Item(33056, "&Insert"), Item(33055, "&Delete"), Item(33057, "&Clear"), End(),
           Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_LEADING_ZEROS)} + AutoSizeMenu() + EditCellMenu()
    + Rows{Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Item(32816, "&Symbols..."), End()} + LayoutMenu()
    + Rows{Item(33486, "&Chain Preferences..."), End()};
// clang-format on

static const WindowMenus s_bar(kOptionMontageResource, kOptions);
