#include "brimlet/base/Menus.h"

#include "brimlet/base/commands.h"
#include "platform/ui/include/CommandTable.h"
#include "platform/ui/include/Pictures.h"
#include "platform/ui/include/WndTypes.h"

using namespace menu;

static constexpr CommandRow kCommands[] = {
    {ID_NEW_QUERY, "&New Query...", "Open a list of headlines for a new query\nNew Query"},
    {ID_TEMPLATE_OPEN, "&Open Template...", "Open a saved set of windows"},
    {ID_TEMPLATE_CLOSE, "&Close Template", "Close all windows"},
    {ID_TEMPLATE_SAVE, "&Save Template", "Save the open windows with their queries and places"},
    {ID_TEMPLATE_SAVE_AS, "Save Template &As...", "Save the open windows under another name"},
    {ID_SAVE_HEADLINE, "Save &Headline As...", "Save the story as a web page\nSave Headline As"},
    {ID_PRINT_HEADLINE, "&Print Headline...", "Print the story\nPrint Headline"},
    {ID_FILE_OPEN, "&Open...", "Load this object from a file"},
    {ID_FILE_SAVE_COPY_AS, "Save Copy &As...", "Save this object in a file"},
    {ID_FILE_MRU_FIRST, "Recent File", "Open this file"},
    {ID_APP_EXIT, "E&xit", "End the program"},

    {ID_EDIT_QUERY, "Edit &Query...", "Change the query of this list\nEdit Query"},
    {ID_OPEN_HEADLINE, "&Open", "Show the story in its own window"},
    {ID_MARK_READ, "Mark as &Read", "Mark the selected headlines as read"},
    {ID_MARK_UNREAD, "Mark as &Unread", "Mark the selected headlines as unread"},
    {ID_TOGGLE_FLAGGED, "Toggle F&lagged", "Flag the selected headlines, or take their flags away"},
    {ID_DELETE_HEADLINES, "&Delete Headlines", "Delete the selected headlines from all lists\nDelete Headlines"},
    {ID_SELECT_ALL, "Select &All", "Select all headlines, or the whole story"},
    {ID_FIND, "&Find...", "Find a text in the headlines or in the story\nFind"},
    {ID_FIND_NEXT, "Find &Next", "Find the next headline with that text"},
    {ID_FIND_PREVIOUS, "Find &Previous", "Find the previous headline with that text"},
    {ID_PROPERTIES, "Prop&erties", "Show time, service and symbols of the headline"},

    {ID_VIEW_QUERY_BAR, "&Query Bar", "Show or hide the bar for new queries"},
    {ID_VIEW_FILTER_BAR, "&Filter Bar", "Show or hide the buttons above each list"},
    {ID_VIEW_PANE_HEADER, "Preview Pane &Header", "Show or hide the banner above each story"},
    {ID_VIEW_SINGLE_PREVIEW, "Single &Preview Mode", "Show all stories in one window instead of below their lists"},
    {ID_DISPLAY_ALL, "&All", "Show all headlines\nShow all headlines"},
    {ID_DISPLAY_UNREAD, "&Unread", "Show only unread headlines\nShow only unread headlines"},
    {ID_DISPLAY_READ, "&Read", "Show only headlines that were read\nShow only headlines that were read"},
    {ID_DISPLAY_FLAGGED, "&Flagged", "Show only flagged headlines\nShow only flagged headlines"},
    {ID_SORT_BY_HEADLINE, "&Headline", "Sort by headline: ascending, descending or not at all"},
    {ID_SORT_BY_TIME, "&Time", "Sort by time: ascending, descending or not at all"},
    {ID_SORT_BY_SERVICE, "&Service", "Sort by service: ascending, descending or not at all"},
    {ID_SORT_BY_SYMBOL, "S&ymbol", "Sort by symbol: ascending, descending or not at all"},
    {ID_SORT_BY_FLAG, "&Flag", "Sort by flag: ascending, descending or not at all"},
    {ID_SORT_ASCENDING, "Sort &Ascending", "Sort by this column in ascending order"},
    {ID_SORT_DESCENDING, "Sort &Descending", "Sort by this column in descending order"},
    {ID_COLUMNS, "&Columns...", "Choose the columns and their order"},
    {ID_QUERY_ALERT, "Query &Alert", "Announce the new headlines of this list\nAnnounce new headlines"},
    {ID_SETTINGS, "S&ettings...", "Change the settings of the program"},

    {ID_WINDOW_CASCADE, "&Cascade", "Let the windows overlap"},
    {ID_WINDOW_TILE_HORZ, "Tile &Horizontally", "Put the windows one below the other"},
    {ID_WINDOW_TILE_VERT, "Tile &Vertically", "Put the windows side by side"},

    {ID_HELP_FINDER, "&Help Topics", "Show the help page"},
    {ID_ONLINE_SUPPORT, "Online &Support", "Open the support page in the browser"},
    {ID_APP_ABOUT, "&About Hollet...", "Show the program's version"},
};
static const CommandTable s_commands(kCommands);

// ---- Menus

using Rows = std::vector<MenuRow>;
constexpr UINT kLine = 0;

static Rows Items(std::initializer_list<UINT> commands) {
    Rows rows;
    for (const UINT id : commands) rows.push_back(id == kLine ? Sep() : Item(id, ""));
    return rows;
}

static Rows Joined(std::initializer_list<Rows> parts) {
    Rows rows;
    for (const Rows& part : parts) rows.insert(rows.end(), part.begin(), part.end());
    return rows;
}

static Rows Menu(const char* title, std::initializer_list<Rows> parts) { return Joined({{Popup(title)}, Joined(parts), {End()}}); }

static const Rows s_rowCommands = Items({ID_OPEN_HEADLINE, kLine, ID_MARK_READ, ID_MARK_UNREAD, ID_TOGGLE_FLAGGED, ID_DELETE_HEADLINES});
static const Rows s_storyCommands = Items({ID_SAVE_HEADLINE, ID_PRINT_HEADLINE});

static const Rows s_edit = Menu("&Edit", {Items({ID_EDIT_QUERY, kLine}), s_rowCommands,
                                          Items({kLine, ID_SELECT_ALL, ID_FIND, ID_FIND_NEXT, ID_FIND_PREVIOUS, kLine, ID_PROPERTIES})});

static const Rows s_viewOfList = Joined({
    Menu("&Display", {Items({ID_DISPLAY_ALL, ID_DISPLAY_UNREAD, ID_DISPLAY_READ, ID_DISPLAY_FLAGGED})}),
    Menu("&Sort By", {Items({ID_SORT_BY_HEADLINE, ID_SORT_BY_TIME, ID_SORT_BY_SERVICE, ID_SORT_BY_SYMBOL, ID_SORT_BY_FLAG})}),
    Items({ID_COLUMNS, ID_QUERY_ALERT, kLine, ID_SETTINGS}),
});

static const Rows s_help = Menu("&Help", {Items({ID_HELP_FINDER, ID_ONLINE_SUPPORT, kLine, ID_APP_ABOUT})});

static const Rows s_main = Joined({
    Menu("&File", {Items({ID_NEW_QUERY, kLine, ID_TEMPLATE_OPEN, ID_TEMPLATE_CLOSE, ID_TEMPLATE_SAVE, ID_TEMPLATE_SAVE_AS, kLine}),
                   s_storyCommands, Items({kLine, ID_FILE_MRU_FIRST, kLine, ID_APP_EXIT})}),
    s_edit,
    Menu("&View", {Items({ID_VIEW_QUERY_BAR, ID_VIEW_FILTER_BAR, ID_VIEW_PANE_HEADER, ID_VIEW_SINGLE_PREVIEW, kLine}), s_viewOfList}),
    Menu("&Window", {Items({ID_WINDOW_CASCADE, ID_WINDOW_TILE_HORZ, ID_WINDOW_TILE_VERT})}),
    s_help,
});

static const Rows s_inPlace = Joined({
    Menu("&File", {Items({ID_FILE_OPEN, ID_FILE_SAVE_COPY_AS, kLine}), s_storyCommands}),
    s_edit,
    Menu("&View", {s_viewOfList}),
    s_help,
});

static const Rows s_listContext = Joined({
    Menu("Header", {s_rowCommands, Items({kLine, ID_PROPERTIES})}),
    Menu("Column", {Items({ID_SORT_ASCENDING, ID_SORT_DESCENDING, kLine, ID_COLUMNS})}),
});

static const MenuTable s_menus[] = {{IDR_MAINFRAME, s_main}, {IDR_IN_PLACE, s_inPlace}, {IDR_LIST_CONTEXT, s_listContext}};

// ---- Keys

constexpr WORD VK_F3 = VK_F1 + 2;

static constexpr AccelRow kFrameKeys[] = {
    {ID_PRINT_HEADLINE, 'P', kCtrl}, {ID_SAVE_HEADLINE, 'S', kCtrl}, {ID_SELECT_ALL, 'A', kCtrl},
    {ID_FIND, 'F', kCtrl},           {ID_FIND_NEXT, VK_F3},          {ID_FIND_PREVIOUS, VK_F3, kShift},
};
static constexpr AccelRow kListKeys[] = {{ID_DELETE_HEADLINES, VK_DELETE}, {ID_OPEN_HEADLINE, VK_RETURN}};

static const std::vector<AccelRow> s_inPlaceKeys = [] {
    std::vector<AccelRow> keys(std::begin(kFrameKeys), std::end(kFrameKeys));
    keys.push_back({ID_CANCEL_IN_PLACE, VK_ESCAPE});
    return keys;
}();

static const AccelTable s_keys[] = {{IDR_MAINFRAME, kFrameKeys}, {IDR_IN_PLACE, s_inPlaceKeys}, {IDR_LIST_KEYS, kListKeys}};

// ---- Pictures

void AddCommandPictures(CMenu& menu) {
    constexpr int kSide = 16;
    constexpr std::pair<UINT, const char*> kPictures[] = {
        {ID_NEW_QUERY, "new-query"}, {ID_EDIT_QUERY, "edit-query"},   {ID_SAVE_HEADLINE, "save"}, {ID_PRINT_HEADLINE, "print"},
        {ID_FIND, "find"},           {ID_DELETE_HEADLINES, "delete"}, {ID_MARK_UNREAD, "unread"}, {ID_MARK_READ, "read"},
        {ID_TOGGLE_FLAGGED, "flag"},
    };
    for (const auto& [command, name] : kPictures)
        if (const CBitmap* picture = LoadBitmap(name, kSide)) menu.SetMenuItemBitmap(command, MF_BYCOMMAND, *picture);
}
