#include "ravolt/base/menus.h"

namespace menu {

Rows operator+(Rows a, const Rows& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// clang-format off
static Rows FileMenu() {
    return {
        Popup("&File"),
            Popup("&New"),
                Cmd(ID_NEW_CHART), Cmd(ID_NEW_BAR_DATA), Cmd(ID_NEW_TIME_AND_SALES), Sep(),
                Cmd(ID_NEW_QUOTE_SHEET), Cmd(ID_NEW_HOT_LIST), Cmd(ID_NEW_SINGLE_QUOTE), Cmd(ID_NEW_MARKET_DEPTH), Cmd(ID_NEW_REGIONALS),
                Cmd(ID_NEW_OPTION_CHAIN), Cmd(ID_NEW_OPTION_MONTAGE), Sep(),
                Cmd(ID_NEW_BROWSER), Cmd(ID_NEW_HEADLINES), Cmd(ID_NEW_MESSAGE_BOARD), Sep(),
                Cmd(ID_NEW_WORKSPACE), End(),
            Popup("&Research"),
                Cmd(ID_RESEARCH_SEC), Cmd(ID_RESEARCH_COMPANY), Cmd(ID_RESEARCH_PREMIUM), Cmd(ID_RESEARCH_ZACKS), Cmd(ID_RESEARCH_INSIDER), End(),
            Sep(),
            Cmd(ID_OPEN_WORKSPACE), Cmd(ID_SAVE_WORKSPACE), Cmd(ID_SAVE_WORKSPACE_AS), Cmd(ID_SETUP_HOTKEY_WORKSPACES), Cmd(ID_CREATE_DESKTOP_ICON),
            Cmd(ID_EXPORT_WORKSPACE), Sep(),
            Cmd(ID_FILE_PRINT), Cmd(ID_FILE_PRINT_SETUP), Cmd(ID_PRINT_WORKSPACE), Sep(),
            Cmd(ID_FILE_MRU_FIRST), Sep(),
            Cmd(ID_APP_EXIT), End()};
}

Rows ViewMenu() {
    return {
        Popup("&View"),
            Cmd(ID_VIEW_EXPRESSION_BAR), Cmd(ID_VIEW_CHART_BAR), Cmd(ID_VIEW_DRAWING_BAR), Cmd(ID_VIEW_STUDIES_BAR), Cmd(ID_VIEW_QUOTES_BAR),
            Cmd(ID_VIEW_BROWSER_BAR), Cmd(ID_VIEW_OPTIONS_BAR), Cmd(ID_VIEW_WAVE_BAR), Sep(),
            Cmd(ID_DOCK_ALL), Sep(),
            Cmd(ID_PREFERENCES), End()};
}

static Rows LastMenus() {
    return {
        Popup("&Tools"),
            Cmd(ID_DATA_MANAGER), Cmd(ID_CPU_CONTROL_PANEL), Cmd(ID_SHOW_SPLITS), Cmd(ID_ADD_DAILY_BAR), End(),
        Popup("&Alerts"),
            Cmd(ID_ADD_ALERT), Cmd(ID_VIEW_ALERTS), Cmd(ID_FIND_ALERT_LIST), Cmd(ID_BACK_UP_ALERTS), Sep(),
            Cmd(ID_DELETE_TRIGGERED_ALERTS), Cmd(ID_DELETE_PENDING_ALERTS), Cmd(ID_DELETE_ALL_ALERTS), Sep(),
            Cmd(ID_DUMP_ALERTS), Cmd(ID_ALERT_PREFERENCES), End(),
        Popup("&Window"),
            Cmd(ID_WINDOW_CASCADE), Cmd(ID_WINDOW_TILE_HORZ), Cmd(ID_WINDOW_TILE_VERT), End(),
        Popup("&Help"),
            Cmd(ID_HELP), Cmd(ID_HELP_LINKS_PLACEHOLDER), End()};
}

Rows LayoutMenu() {
    return {Popup("La&yout"), Cmd(ID_LAYOUT_LOAD), Cmd(ID_LAYOUT_SAVE), Sep(), Cmd(ID_LAYOUT_LOAD_DEFAULT), Cmd(ID_LAYOUT_SET_DEFAULT), End()};
}

Rows ExportMenu() {
    return {Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), End()};
}

Rows ExtendedCursorItems() {
    return {Cmd(ID_EXT_CURSOR_SEND), Cmd(ID_EXT_CURSOR_RECEIVE)};
}

Rows NewForSymbolMenu() {
    return {
        Popup("&New"),
            Cmd(ID_SYMBOL_CHART), Cmd(ID_SYMBOL_TIME_AND_SALES), Cmd(ID_SYMBOL_BAR_DATA), Cmd(ID_SYMBOL_SINGLE_QUOTE), Cmd(ID_SYMBOL_DEPTH),
            Cmd(ID_SYMBOL_REGIONALS), Cmd(ID_SYMBOL_OPTION_CHAIN), Cmd(ID_SYMBOL_OPTION_MONTAGE), End()};
}

Rows AutoSizeMenu() {
    return {Popup("&Auto Size"), Cmd(ID_AUTO_SIZE_WIDTH), Cmd(ID_AUTO_SIZE_HEIGHT), Cmd(ID_AUTO_SIZE_BOTH), End()};
}

Rows ResearchForSymbolMenu() {
    return {
        Popup("&Research"), Item(33037, "&SEC Filings"), Item(33039, "&Company Profile"), Item(33040, "&Premium Profile"),
            Item(33042, "Earnings Estimates (&Zacks)"), Item(33043, "&Insider Trading"), End()};
}
// clang-format on

WindowMenus::WindowMenus(WindowResource resource, const Rows& own)
    : m_rows(FileMenu() + ViewMenu() + own + LastMenus()), m_table(resource, m_rows) {}

} // namespace menu
