// The frame's menus for each kind of active window, the context menus, and the keys. Items without a text take the command's caption.
#include "platform/ui/include/Menu.h"
#include "platform/ui/include/WndTypes.h"
#include "ravolt/base/commands.h"

#include <deque>
#include <initializer_list>
#include <vector>

using namespace menu;
using Rows = std::vector<MenuRow>;

static constexpr MenuRow Cmd(UINT id) { return {MenuRow::kItem, id, ""}; }

// clang-format off

static const Rows kFile{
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

static const Rows kView{
    Popup("&View"),
        Cmd(ID_VIEW_EXPRESSION_BAR), Cmd(ID_VIEW_CHART_BAR), Cmd(ID_VIEW_DRAWING_BAR), Cmd(ID_VIEW_STUDIES_BAR), Cmd(ID_VIEW_QUOTES_BAR),
        Cmd(ID_VIEW_BROWSER_BAR), Cmd(ID_VIEW_OPTIONS_BAR), Cmd(ID_VIEW_WAVE_BAR), Sep(),
        Cmd(ID_DOCK_ALL), Sep(),
        Cmd(ID_PREFERENCES), End()};

static const Rows kEnd{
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

static const Rows kLayout{Popup("La&yout"), Cmd(ID_LAYOUT_LOAD), Cmd(ID_LAYOUT_SAVE), Sep(), Cmd(ID_LAYOUT_LOAD_DEFAULT), Cmd(ID_LAYOUT_SET_DEFAULT), End()};
static const Rows kLayoutFiles{Popup("La&yout"), Cmd(ID_LAYOUT_LOAD), Cmd(ID_LAYOUT_SAVE), End()};
static const Rows kExport{Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), End()};
static const Rows kExtendedCursor{Cmd(ID_EXT_CURSOR_SEND), Cmd(ID_EXT_CURSOR_RECEIVE)};
static const Rows kStyle{Popup("Sty&le"), Cmd(ID_STYLE_BAR), Cmd(ID_STYLE_CANDLE), Cmd(ID_STYLE_LINE), Cmd(ID_STYLE_HISTOGRAM), End()};
static const Rows kPriceScale{
    Popup("&Price Scale"),
        Cmd(ID_LOG_SCALE), Cmd(ID_AUTO_SCALE_ALL), Cmd(ID_AUTO_SCALE_PRICE), Cmd(ID_LEADING_ZEROS), Cmd(ID_PRICE_LABEL), Cmd(ID_STUDY_LABELS),
        Cmd(ID_CURSOR_PRICE_LABEL), Cmd(ID_CLICK_PRICE_LABEL), Cmd(ID_REMEMBER_VSCALE), End()};
static const Rows kNewForSymbol{
    Popup("&New"),
        Cmd(ID_SYMBOL_CHART), Cmd(ID_SYMBOL_TIME_AND_SALES), Cmd(ID_SYMBOL_BAR_DATA), Cmd(ID_SYMBOL_SINGLE_QUOTE), Cmd(ID_SYMBOL_DEPTH),
        Cmd(ID_SYMBOL_REGIONALS), Cmd(ID_SYMBOL_OPTION_CHAIN), Cmd(ID_SYMBOL_OPTION_MONTAGE), End()};

static const Rows kStudies{
    Popup("&Studies"),
        Cmd(ID_STUDY_OVERLAY_EXPRESSION), Sep(),
        Cmd(ID_STUDY_ADAPTIVE_AVERAGE), Cmd(ID_STUDY_WAVE), Cmd(ID_STUDY_BOLLINGER), Cmd(ID_STUDY_DONCHIAN), Cmd(ID_STUDY_DATA_DRIVEN_OVERLAY),
        Cmd(ID_STUDY_ENVELOPES), Cmd(ID_STUDY_FLOAT_TURNOVER), Cmd(ID_STUDY_JMA), Cmd(ID_STUDY_KELTNER), Cmd(ID_STUDY_MOVING_AVERAGE),
        Cmd(ID_STUDY_PARABOLIC_SAR), Popup("Pivots"), Cmd(ID_STUDY_DAILY_PIVOT), Cmd(ID_STUDY_WEEKLY_PIVOT), End(), Cmd(ID_STUDY_VOLUME_AT_PRICE),
        Sep(),
        Cmd(ID_STUDY_ACCUMULATION), Cmd(ID_STUDY_CYCLES), Cmd(ID_STUDY_ATR), Cmd(ID_STUDY_CHOPPINESS), Cmd(ID_STUDY_CCI),
        Cmd(ID_STUDY_DATA_DRIVEN_PANE), Cmd(ID_STUDY_ADX), Cmd(ID_STUDY_VEL), Cmd(ID_STUDY_DMX), Cmd(ID_STUDY_MACD), Cmd(ID_STUDY_MOMENTUM),
        Cmd(ID_STUDY_MONEY_FLOW), Cmd(ID_STUDY_OBV), Cmd(ID_STUDY_OPEN_INTEREST), Cmd(ID_STUDY_OPTION_VOLUME), Cmd(ID_STUDY_PPO), Cmd(ID_STUDY_ROC),
        Cmd(ID_STUDY_RSI), Cmd(ID_STUDY_STOCHASTIC), Cmd(ID_STUDY_STOCH_RSI), Cmd(ID_STUDY_VOLUME), Cmd(ID_STUDY_WILLIAMS), Sep(),
        Cmd(ID_STUDIES_EDIT), Cmd(ID_STUDIES_UNHIDE_ALL), Cmd(ID_STUDIES_HIDE_ALL), Sep(),
        Cmd(ID_STUDIES_REMOVE_ALL)}; // closed by those who use it
static const Rows kRemoveLines{Popup("&Remove All Lines"), Cmd(ID_REMOVE_LINES_SYMBOL), Cmd(ID_REMOVE_LINES_ALL), End()};
static const Rows kNotes{Popup("N&otes"), Cmd(ID_TOOL_NOTE), Cmd(ID_NOTES_DISPLAY_ALL), Cmd(ID_NOTES_MINIMIZE_ALL), End()};

static Rows operator+(Rows a, const Rows& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

static const Rows kChart =
    Rows{Popup("&Chart")} + kStyle
    + Rows{Popup("&Format"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_SNAPSHOT_BAR), Cmd(ID_DATA_WINDOW), Cmd(ID_CURSOR_TRACKING),
           Cmd(ID_LOCK_CURSOR), Sep(), Cmd(ID_SPACING_MORE), Cmd(ID_SPACING_LESS), Cmd(ID_WIDTH_MORE), Cmd(ID_WIDTH_LESS), Cmd(ID_SPACING_RESET), End()}
    + kPriceScale + kExtendedCursor
    + Rows{Sep(), Cmd(ID_GO_TO_DATE), Cmd(ID_TIME_SYNC), Cmd(ID_FILTER), Sep(), Cmd(ID_CHART_ADD_ALERT)} + kExport + kLayout + Rows{End()}
    + kStudies + Rows{Sep(), Cmd(ID_STUDY_PREFERENCES), End()}
    + Rows{Popup("&Draw"),
           Cmd(ID_TOOL_POINTER), Cmd(ID_TOOL_LINE), Cmd(ID_TOOL_RAY), Cmd(ID_TOOL_EXTENDED), Cmd(ID_TOOL_RETRACEMENT), Cmd(ID_TOOL_PROJECTION),
           Cmd(ID_TOOL_EXTENSION), Cmd(ID_TOOL_REGRESSION), Cmd(ID_TOOL_FIBONACCI_TIME), Cmd(ID_TOOL_CIRCLES), Cmd(ID_TOOL_FIBONACCI_CYCLES),
           Cmd(ID_TOOL_TIME_CYCLES), Cmd(ID_TOOL_PITCHFORK), Cmd(ID_TOOL_PITCHFORK_SCHIFF), Cmd(ID_TOOL_PITCHFORK_INSIDE), Cmd(ID_TOOL_PITCHFAN), Sep(),
           Cmd(ID_PRICE_MAGNET), Cmd(ID_EDIT_LINES)} + kRemoveLines + kNotes + Rows{Sep(), Cmd(ID_LINE_PREFERENCES), End()};

static Rows Tabular(const char* title) {
    return Rows{Popup(title), Cmd(ID_FILTER), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Item(32865, "Auto &Size"), Sep(),
                Item(32819, "Go to &Date/Time..."), Item(33544, "Scroll to Newest Data"), Item(33548, "Scroll to Oldest Data"), Sep()}
           + kExtendedCursor + kExport + kLayout + Rows{End()};
}

static const Rows kAutoSize{Popup("&Auto Size"), Item(32865, "&Width"), Item(32866, "&Height"), Item(32867, "&Both"), End()};
static const Rows kResearchForSymbol{
    Popup("&Research"), Item(33037, "&SEC Filings"), Item(33039, "&Company Profile"), Item(33040, "&Premium Profile"),
        Item(33042, "Earnings Estimates (&Zacks)"), Item(33043, "&Insider Trading"), End()};
static const Rows kEdit{Popup("&Edit"), Item(32951, "&Title..."), Item(57632, "&Symbol"), Item(33025, "&Position"), Item(33602, "&Comment"), End()};

static const Rows kQuotes =
    Rows{Popup("&Quote Sheet"), Item(33066, "&Add Alert...")} + kNewForSymbol + kResearchForSymbol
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
               Item(ID_GRID, "Display &Grid"), Cmd(ID_LEADING_ZEROS), Item(32959, "&Abbreviations")} + kAutoSize + Rows{Item(33372, "Right-Align Titles"), End()}
    + kEdit
    + Rows{Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Item(1689, "&QuoteFile..."), Item(32816, "&Symbols..."),
               Item(33357, "&Symbols plus Totals && Comments..."), End(),
           Popup("&Import"), Item(1687, "&QuoteFile..."), Item(32817, "&Symbols..."), Item(33358, "&Symbols plus Totals && Comments..."), End()}
    + kLayout + Rows{End()};

static const Rows kBrowser{
    Popup("&Browser"), Item(32854, "&Back"), Item(32853, "&Forward"), Item(32855, "&Refresh"), Sep(),
        Item(32926, "&Home Page"), Item(32927, "Br&oker Page"), Item(33239, "&Preferences..."), Sep(), Item(32844, "<Insert URLs Here>"), End()};
static const Rows kSingleQuote = Rows{Popup("&SingleQuote"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_LEADING_ZEROS),
                                      Item(32959, "&Abbreviations"), Cmd(ID_EXPORT_IMAGE)} + kLayoutFiles + Rows{End()};

static Rows Depth(const char* title) {
    return Rows{Popup(title), Item(32936, "&SingleQuote"), Item(32937, "&Meter"), Item(32939, "&Traditional"), Item(33168, "Sort By Time"), Sep(),
                Popup("Columns"), Item(33143, "I(ndicator)"), Item(32861, "MMID"), Item(33067, "Size"), Item(33141, "Time"), End(),
                Popup("Force Decimals"), Item(33249, "Off"), Item(33250, "2 Digits"), Item(33251, "3 Digits"), Item(33252, "4 Digits"), End(),
                Popup("Staling"), Item(33196, "Enable Staling, This Window"), Item(33259, "Toggle Staleness of MMID Bid or Ask"),
                    Item(33202, "Stale All MMIDs, this Expression"), Item(33258, "Unstale All MMIDs, This Expression"),
                    Item(33199, "Show Staleness Info, This MMID"), Item(33194, "Staleness Preferences..."), End(),
                Item(32942, "&Remove Trackers"), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_EXPORT_IMAGE)} + kLayout + Rows{End()};
}

static const Rows kHotList = Rows{Popup("Hot &List"), Item(32820, "&Hot Lists..."), Item(32945, "&Symbols"), Sep(), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID),
                                  Item(32866, "&Auto Size"), Popup("E&xport"), Item(32816, "&Symbols..."), Cmd(ID_EXPORT_IMAGE), End()} + kLayout + Rows{End()};
static const Rows kOptions =
    Rows{Popup("Option &Montage"), Item(33066, "&Add Alert...")} + kNewForSymbol + kResearchForSymbol
    + Rows{Item(33003, "S&ort Locked"), Item(32936, "&SingleQuote"), Item(33257, "&Display Inactive Options"), Item(32959, "&Abbreviations"),
           Popup("&Columns"), Item(33056, "&Insert"), Item(33055, "&Delete"), Item(33057, "&Clear"), End(),
           Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_LEADING_ZEROS)} + kAutoSize + kEdit
    + Rows{Popup("E&xport"), Cmd(ID_EXPORT_DATA), Cmd(ID_EXPORT_IMAGE), Item(32816, "&Symbols..."), End()} + kLayout
    + Rows{Item(33486, "&Chain Preferences..."), End()};

// Context menus: one popup each
static const Rows kPricePaneMenu =
    Rows{Popup(""), Cmd(ID_CHART_ADD_ALERT)} + kNewForSymbol + Rows{Cmd(ID_GO_TO_DATE), Sep()} + kStyle
    + Rows{Popup("&Format"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_SNAPSHOT_BAR), Cmd(ID_CURSOR_TRACKING), Cmd(ID_DATA_WINDOW), End()}
    + kPriceScale + kExtendedCursor + Rows{Sep()} + kStudies + Rows{End()} + Rows{Popup("L&ines"), Cmd(ID_EDIT_LINES)} + kRemoveLines + Rows{End()} + kNotes
    + Rows{Sep()} + kExport + kLayout + Rows{End()};
static const Rows kStudyPaneMenu{Popup(""), Item(ID_STUDY_PANE_REMOVE, "&Remove Study\tDel"), Sep(), Cmd(ID_STUDY_PANE_PREFERENCES), End()};
static const Rows kVolumePaneMenu{
    Popup(""), Item(ID_STUDY_PANE_REMOVE, "&Remove Volume Study"),
        Popup("Sub-&Studies on Volume"), Cmd(ID_STUDY_OVERLAY_EXPRESSION), Cmd(ID_STUDY_BOLLINGER), Cmd(ID_STUDY_MOVING_AVERAGE), End(), Sep(),
        Item(ID_STUDY_PANE_PREFERENCES, "Volume Study &Preferences..."), End()};
static const Rows kStudyMenu{Popup(""), Cmd(ID_STUDY_HIDE), Sep(), Item(ID_STUDY_REMOVE_SELECTED, "&Remove Study\tDel"), Sep(), Cmd(ID_STUDY_EDIT_SELECTED), End()};
static const Rows kTradingStudyMenu{Popup(""), Cmd(ID_STUDY_HIDE), Sep(), Item(ID_STUDY_REMOVE_SELECTED, "&Remove Study\tDel"), Sep(), Cmd(ID_REPORT_TRADES),
                                    Cmd(ID_STUDY_EDIT_SELECTED), End()};
static const Rows kLineMenu{Popup(""), Cmd(ID_HIT_LINE_REMOVE), Cmd(ID_HIT_LINE_CLONE), Cmd(ID_NOTE_DISPLAY), Cmd(ID_NOTE_MINIMIZE), Sep(),
                            Cmd(ID_HIT_LINE_PREFERENCES), Sep(), Cmd(ID_LINES_OF_SYMBOL), Cmd(ID_LINES_OF_TYPE), Cmd(ID_LINES_OF_SYMBOL_AND_TYPE), End()};
static const Rows kCursorWindowMenu{Popup(""), Popup("&Font"), Item(ID_FONT, "Define Own Font..."), Cmd(ID_USE_WINDOW_FONT), End(),
                                    Item(ID_COLORS, "Colors..."), End()};
static const Rows kFrameMenu = Rows{Popup("")} + Rows(kView.begin() + 1, kView.end()); // what the View menu holds
// clang-format on

namespace {
struct Menus {
    void Add(UINT resource, Rows rows) {
        for (MenuRow& row : rows)
            if (row.kind == MenuRow::kItem && !*row.text) row.text = CommandCaption(row.id);
        m_rows.push_back(std::move(rows));
        MenuTable(resource, m_rows.back());
    }
    void AddBar(UINT resource, const Rows& kind) { Add(resource, kFile + kView + kind + kEnd); }

    Menus() {
        AddBar(128, {});
        AddBar(129, kChart);
        AddBar(130, Tabular("&Time && Sales"));
        AddBar(131, kQuotes);
        AddBar(132, Tabular("&Bar"));
        for (UINT resource : {133, 592, 674}) AddBar(resource, kBrowser);
        AddBar(145, kSingleQuote);
        AddBar(346, Depth("&Market Depth"));
        AddBar(355, kHotList);
        AddBar(545, kOptions);
        AddBar(944, Depth("&Regionals"));

        Add(207, kPricePaneMenu);
        Add(219, kStudyPaneMenu);
        Add(268, kLineMenu);
        Add(577, kFrameMenu);
        Add(593, kCursorWindowMenu);
        Add(598, kStudyMenu);
        Add(601, kVolumePaneMenu);
        Add(677, kTradingStudyMenu);
    }
    std::deque<Rows> m_rows; // the tables refer to them
};
const Menus s_menus;

// clang-format off
constexpr AccelRow kKeys[] = {
    {ID_OPEN_WORKSPACE, 'O', kCtrl}, {ID_SAVE_WORKSPACE, 'S', kCtrl}, {ID_SETUP_HOTKEY_WORKSPACES, 'H', kCtrl}, {ID_SETUP_HOTKEY_WORKSPACES, 'W', kCtrl},
    {32871, '1', kCtrl}, {32872, '2', kCtrl}, {32873, '3', kCtrl}, {32874, '4', kCtrl}, {32875, '5', kCtrl},
    {32876, '6', kCtrl}, {32877, '7', kCtrl}, {32878, '8', kCtrl}, {32879, '9', kCtrl}, {32880, '0', kCtrl},
    {32881, '1', kCtrl | kShift}, {32882, '2', kCtrl | kShift}, {32883, '3', kCtrl | kShift}, {32884, '4', kCtrl | kShift}, {32885, '5', kCtrl | kShift},
    {32886, '6', kCtrl | kShift}, {32887, '7', kCtrl | kShift}, {32888, '8', kCtrl | kShift}, {32889, '9', kCtrl | kShift}, {32890, '0', kCtrl | kShift},
    {ID_FILE_PRINT, 'P', kCtrl}, {ID_COPY_TEXT, 'C', kCtrl}, {ID_ADD_ALERT, 'A', kCtrl}, {ID_BACK_UP_ALERTS, 'B', kCtrl},
    {ID_VIEW_ALERTS, 'A', kCtrl | kShift}, {ID_HIT_PREFERENCES, VK_RETURN, kAlt}, {ID_LIBRARY_COMMAND_F, 'F', kCtrl | kShift},
    {ID_LIBRARY_COMMAND_U, 'U', kCtrl | kShift}, {ID_LIBRARY_COMMAND_R, 'R', kCtrl | kShift}, {ID_NEXT_SERVER, 'N', kCtrl | kAlt},
    {ID_EMIT_TICK, 'T', kCtrl | kShift}};
// clang-format on
const AccelTable s_keys(128, kKeys);
} // namespace
