// The menus of market depth and regionals.
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/menus.h"
#include "ravolt/depth/DepthCommands.h"

using namespace menu;

// clang-format off
static constexpr CommandRow kCommands[] = {
    {ID_DEPTH_METER, "&Meter", "Show the sizes of the price levels as a bar"},
    {ID_DEPTH_TRADITIONAL, "&Traditional", "Show bids and asks side by side instead of as one list"},
    {ID_DEPTH_SORT_BY_TIME, "Sort By Time", "Within a price, put the earliest quote first instead of the largest"},
    {ID_DEPTH_INDICATOR_COLUMN, "I(ndicator)", "Show or hide the column of the quotes' conditions"},
    {ID_DEPTH_MAKER_COLUMN, "MMID", "Show or hide the column of the market makers"},
    {ID_DEPTH_SIZE_COLUMN, "Size", "Show or hide the column of the sizes"},
    {ID_DEPTH_TIME_COLUMN, "Time", "Show or hide the column of the times"},
    {ID_DEPTH_DECIMALS_OFF, "Off", "Write prices as the exchange does"},
    {ID_DEPTH_2_DECIMALS, "2 Digits", "Write prices with two decimals"},
    {ID_DEPTH_3_DECIMALS, "3 Digits", "Write prices with three decimals"},
    {ID_DEPTH_4_DECIMALS, "4 Digits", "Write prices with four decimals"},
    {ID_ADD_TRACKER, "&Add Tracker", "Give this market maker colors of its own"},
    {ID_EDIT_TRACKER, "&Edit Tracker", "Change or remove the colors of this market maker"},
    {ID_REMOVE_TRACKERS, "&Remove Trackers", "Take away the colors of all market makers"},
    {ID_IDENTIFY_MAKER, "&Identify Market Maker", "Show who is behind this id"},
    {ID_SHOW_STALING, "Enable Staling, This Window", "Mark stale quotes in this window"},
    {ID_TOGGLE_STALENESS, "Toggle Staleness of MMID Bid or Ask", "Mark the quote that was clicked last as stale, or take the mark away"},
    {ID_STALE_ALL, "Stale All MMIDs, this Expression", "Mark every quote as stale until its maker quotes again"},
    {ID_UNSTALE_ALL, "Unstale All MMIDs, This Expression", "Take away all stale marks of this symbol"},
    {ID_STALENESS_INFO, "Show Staleness Info, This MMID", "Tell why the quote that was clicked last is stale"},
    {ID_STALING_PREFERENCES, "Staleness Preferences...", "Switch staling on or off for all windows"},
};

static Rows DepthItems() {
    return Rows{Item(ID_DEPTH_QUOTE, "&SingleQuote"), Cmd(ID_DEPTH_METER), Cmd(ID_DEPTH_TRADITIONAL), Cmd(ID_DEPTH_SORT_BY_TIME), Sep(),
                Popup("Columns"), Cmd(ID_DEPTH_INDICATOR_COLUMN), Cmd(ID_DEPTH_MAKER_COLUMN), Cmd(ID_DEPTH_SIZE_COLUMN), Cmd(ID_DEPTH_TIME_COLUMN), End(),
                Popup("Force Decimals"), Cmd(ID_DEPTH_DECIMALS_OFF), Cmd(ID_DEPTH_2_DECIMALS), Cmd(ID_DEPTH_3_DECIMALS), Cmd(ID_DEPTH_4_DECIMALS), End(),
                Popup("Staling"), Cmd(ID_SHOW_STALING), Cmd(ID_TOGGLE_STALENESS), Cmd(ID_STALE_ALL), Cmd(ID_UNSTALE_ALL), Cmd(ID_STALENESS_INFO),
                    Cmd(ID_STALING_PREFERENCES), End(),
                Cmd(ID_REMOVE_TRACKERS), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_EXPORT_IMAGE)} + LayoutMenu() + Rows{End()};
}
// clang-format on

static const CommandTable s_commands(kCommands);
static const WindowMenus s_depth(kMarketDepthResource, Rows{Popup("&Market Depth")} + DepthItems());
static const WindowMenus s_regionals(kRegionalsResource, Rows{Popup("&Regionals")} + DepthItems());
static const ContextMenu s_context(kDepthContextMenu,
                                   Rows{Popup("Market Depth"), Cmd(ID_ADD_TRACKER), Cmd(ID_EDIT_TRACKER), Cmd(ID_IDENTIFY_MAKER), Sep()}
                                       + DepthItems());
