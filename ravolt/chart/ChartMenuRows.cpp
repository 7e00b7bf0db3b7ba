// The chart's part of the menu bar, and its context menus.
#include "ravolt/chart/ChartMenuRows.h"
#include "ravolt/base/menus.h"
#include "ravolt/drawing/Tools.h"
#include "ravolt/studies/StudyCommands.h"

using namespace menu;

// clang-format off
static const Rows kStyle{Popup("Sty&le"), Cmd(ID_STYLE_BAR), Cmd(ID_STYLE_CANDLE), Cmd(ID_STYLE_LINE), Cmd(ID_STYLE_HISTOGRAM), End()};
static const Rows kPriceScale{
    Popup("&Price Scale"),
        Cmd(ID_LOG_SCALE), Cmd(ID_AUTO_SCALE_ALL), Cmd(ID_AUTO_SCALE_PRICE), Cmd(ID_LEADING_ZEROS), Cmd(ID_PRICE_LABEL), Cmd(ID_STUDY_LABELS),
        Cmd(ID_CURSOR_PRICE_LABEL), Cmd(ID_CLICK_PRICE_LABEL), Cmd(ID_REMEMBER_VSCALE), End()};

static const Rows kStudies = Rows{Popup("&Studies")} + StudyMenuItems() + Rows{Sep(),
        Cmd(ID_STUDIES_EDIT), Cmd(ID_STUDIES_UNHIDE_ALL), Cmd(ID_STUDIES_HIDE_ALL), Sep(),
        Cmd(ID_STUDIES_REMOVE_ALL)}; // closed by those who use it

static const Rows kRemoveLines{Popup("&Remove All Lines"), Cmd(ID_REMOVE_LINES_SYMBOL), Cmd(ID_REMOVE_LINES_ALL), End()};
static const Rows kNotes{Popup("N&otes"), Cmd(ID_TOOL_NOTE), Cmd(ID_NOTES_DISPLAY_ALL), Cmd(ID_NOTES_MINIMIZE_ALL), End()};
static const Rows kChart =
    Rows{Popup("&Chart")} + kStyle
    + Rows{Popup("&Format"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_SNAPSHOT_BAR), Cmd(ID_DATA_WINDOW), Cmd(ID_CURSOR_TRACKING),
           Cmd(ID_LOCK_CURSOR), Sep(), Cmd(ID_SPACING_MORE), Cmd(ID_SPACING_LESS), Cmd(ID_WIDTH_MORE), Cmd(ID_WIDTH_LESS), Cmd(ID_SPACING_RESET), End()}
    + kPriceScale + ExtendedCursorItems()
    + Rows{Sep(), Cmd(ID_GO_TO_DATE), Cmd(ID_TIME_SYNC), Cmd(ID_FILTER), Sep(), Cmd(ID_CHART_ADD_ALERT),
           Popup("&Web Pages"), Item(ID_CHART_URLS_PLACEHOLDER, "<Insert URLs Here>"), End()} + ExportMenu() + LayoutMenu() + Rows{End()}
    + kStudies + Rows{Sep(), Cmd(ID_STUDY_PREFERENCES), End()}
    + Rows{Popup("&Draw"), Cmd(ID_TOOL_POINTER)} + ToolMenuItems()
    + Rows{Sep(), Cmd(ID_PRICE_MAGNET), Cmd(ID_EDIT_LINES)} + kRemoveLines + kNotes + Rows{Sep(), Cmd(ID_LINE_PREFERENCES), End()};

static const Rows kPricePaneRows =
    Rows{Popup(""), Cmd(ID_CHART_ADD_ALERT)} + NewForSymbolMenu() + Rows{Cmd(ID_GO_TO_DATE), Sep()} + kStyle
    + Rows{Popup("&Format"), Cmd(ID_FONT), Cmd(ID_COLORS), Cmd(ID_GRID), Cmd(ID_SNAPSHOT_BAR), Cmd(ID_CURSOR_TRACKING), Cmd(ID_DATA_WINDOW), End()}
    + kPriceScale + ExtendedCursorItems() + Rows{Sep()} + kStudies + Rows{End()} + Rows{Popup("L&ines"), Cmd(ID_EDIT_LINES)} + kRemoveLines + Rows{End()} + kNotes
    + Rows{Sep()} + ExportMenu() + LayoutMenu() + Rows{End()};

static const Rows kStudyPaneRows{Popup(""), Item(ID_STUDY_PANE_REMOVE, "&Remove Study\tDel"), Sep(), Cmd(ID_STUDY_PANE_PREFERENCES), End()};
static const Rows kLineRows{Popup(""), Cmd(ID_HIT_LINE_REMOVE), Cmd(ID_HIT_LINE_CLONE), Cmd(ID_NOTE_DISPLAY), Cmd(ID_NOTE_MINIMIZE), Sep(),
                            Cmd(ID_HIT_LINE_PREFERENCES), Sep(), Cmd(ID_LINES_OF_SYMBOL), Cmd(ID_LINES_OF_TYPE), Cmd(ID_LINES_OF_SYMBOL_AND_TYPE), End()};

static const Rows kCursorWindowRows{Popup(""), Popup("&Font"), Item(ID_FONT, "Define Own Font..."), Cmd(ID_USE_WINDOW_FONT), End(),
                                    Item(ID_COLORS, "Colors..."), End()};

static const Rows kStudyRows{Popup(""), Cmd(ID_STUDY_HIDE), Sep(), Item(ID_STUDY_REMOVE_SELECTED, "&Remove Study\tDel"), Sep(), Cmd(ID_STUDY_EDIT_SELECTED), End()};
static const Rows kVolumePaneRows{
    Popup(""), Item(ID_STUDY_PANE_REMOVE, "&Remove Volume Study"),
        Popup("Sub-&Studies on Volume"), Cmd(ID_STUDY_OVERLAY_EXPRESSION), Cmd(ID_STUDY_BOLLINGER), Cmd(ID_STUDY_MOVING_AVERAGE), End(), Sep(),
        Item(ID_STUDY_PANE_PREFERENCES, "Volume Study &Preferences..."), End()};

static const Rows kTradingStudyRows{Popup(""), Cmd(ID_STUDY_HIDE), Sep(), Item(ID_STUDY_REMOVE_SELECTED, "&Remove Study\tDel"), Sep(), Cmd(ID_REPORT_TRADES),
                                    Cmd(ID_STUDY_EDIT_SELECTED), End()};
// clang-format on

static const WindowMenus s_bar(kChartResource, kChart);
static const ContextMenu s_pricePaneMenu(kPricePaneMenu, kPricePaneRows);
static const ContextMenu s_studyPaneMenu(kStudyPaneMenu, kStudyPaneRows);
static const ContextMenu s_lineMenu(kLineMenu, kLineRows);
static const ContextMenu s_cursorWindowMenu(kCursorWindowMenu, kCursorWindowRows);
static const ContextMenu s_studyMenu(kStudyMenu, kStudyRows);
static const ContextMenu s_volumePaneMenu(kVolumePaneMenu, kVolumePaneRows);
static const ContextMenu s_tradingStudyMenu(kTradingStudyMenu, kTradingStudyRows);
