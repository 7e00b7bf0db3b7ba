// The messages that the program's windows send each other. The client library's own are in client/include/ArkwellClient.h, the queue's
// wake-up in ECommon/MyMessageQueue.h.
#pragma once
#include "platform/core/include/Types.h"

enum RavoltMessage : UINT {
    // To the main frame
    WM_CONNECT_ARKWELL = 1034,
    WM_CONNECT_ZENTRIK = 1035,
    WM_SHOW_EXPRESSION_FROM_CLIPBOARD = 1226, // from a second start in the same folder
    WM_REQUEST_ATTENTION = 1230,              // an alert has come
    WM_OPEN_WORKSPACE_FROM_CLIPBOARD = 1231,
    WM_ATTENTION_ENDED = 1233,
    WM_QUERY_PROGRAM_FOLDER = 1236, // answers a global atom
    WM_SHOW_EMAIL_OPTIONS = 1243,
    WM_AUTOSTALE_INTRODUCTION = 1244,
    WM_REFRESH_DEPTH_WINDOWS = 1246,
    WM_SHOW_DELIVERY_OPTIONS = 1247,
    WM_REQUEST_EXPRESSION = 1249, // wParam: a heap ExpressionRequest
    WM_SERVER_LOGOFF = 1251,      // lParam: the reason
    WM_RELAYOUT_CHARTS = 1254,
    WM_OPEN_START_WORKSPACE = 1256,
    WM_UPDATE_TITLE = 1261,
    WM_DATA_FEED_TOO_OLD = 1265,
    WM_REFRESH_ALL_WINDOWS = 1267,
    WM_SHOW_OPTIONS_SHEET = 1271, // wParam: an OptionsPage
    WM_PLACE_DASKEL_WINDOW = 1285,
    WM_CHECK_DASKEL = 1286,
    WM_ZENTRIK_PERMISSIONS = 1287,
    WM_TOOLBAR_SYMBOL = 1291, // wParam: a heap std::string
    WM_CHECK_PROGRAM_READY = 1293,
    WM_CHECK_ALERT_SETTINGS = 1304,
    WM_PREFERENCES_CHANGED = 1401, // wParam: bits of PreferenceEffect

    // To the view of a child window
    WM_VIEW_NOTICE = 1224,         // wParam: a ViewNotice
    WM_CURSOR_TIME = 1232,         // times of the record after the cursor's, and of the cursor's
    WM_QUOTE_PANE_CHANGED = 1234,  // the title or the layout of its single-quote pane
    WM_VIEW_COMMAND = 1238,        // wParam: a command for every view, lParam: its argument
    WM_QUOTE_PANE_FONT = 1240,     // that pane has another height
    WM_SET_EXPRESSION_TEXT = 1268, // lParam: a heap std::string
    WM_FORGET_MENU_PANE = 1269,
    WM_REFRESH_PANES = 1270,
    WM_RESCALE_PANES = 1272,
    WM_TOGGLE_MAXIMIZED = 1273,
    WM_REFRESH_PRICE_PANE = 1274,
    WM_INVALIDATE_PRICE_PANE = 1276,
    WM_EXTENDED_CURSOR_TIME = 1278, // as WM_CURSOR_TIME
    WM_PAIR_REQUEST = 1281,
    WM_RETRY_EXPRESSION = 1282,
    WM_SYNC_TIME = 1305,
    WM_GO_TO_DATE = 1306,          // date, position
    WM_CAPTION_BUTTON = 1324,      // to the child frame with wParam 0, back to its view with wParam 1; lParam: the button
    WM_CHILDWINDOW_COMMAND = 1325, // wParam: a ChildWindowCommand
    WM_INITIALIZE_VIEW = 1326,     // lParam: a workspace is being read
    WM_EDIT_TOGGLED_STUDY = 1327,  // wParam: the button of a toolbar that got a right click

    // Between a window and itself, or a control and its dialog
    WM_CONTROL_MINUS = 1253,
    WM_DRAW_REFRESHED = 1400, // a grid draws the cells that were marked in this turn
    WM_SYMBOL_ENTERED = 1402  // from the expression bar to the window in which it was typed, and which gets the keys back
};

// Asked of the views of all kinds, as are the next. Within the program their functions in base/QView.h say the same.
enum ViewNotice : WPARAM {
    kSetCaption = 0, // lParam: const char*
    kGetCaption = 2, // lParam: std::string*
    kTitleFormatChanged = 5
};

// Not 0 when the view has handled it.
enum ChildWindowCommand : WPARAM {
    kReportKind = 101,
    kChangeExpression = 102, // lParam: const char*, as in the next but three
    kLoadState = 103,        // lParam: StreamData*, as in the next and kSkipState
    kSaveState = 104,
    kFollowCall = 105, // the option view has selected a call, or a put
    kFollowPut = 106,
    kSkipState = 109,
    kRefreshView = 110,
    kOptionSettingsChanged = 111,
    kInterestSymbolChanged = 112
};

// Commands that travel only as WM_VIEW_COMMAND.
enum ViewCommand : WPARAM {
    kCursorWindowToCorner = 33020,
    kRescaleAutoScaled = 33136,
    kScrollToNewest = 33191,
    kRescaleViews = 33197,
    kRefreshAfterShow = 33198,
    kLoadDefaultLayout = 32839,
    kScrollPriceSteps = 33327,
    kScrollPricePages = 33359,
    kScrollRecords = 33334,
    kScrollPages = 33340
};

// Registered numbers, the same in every program.
extern const UINT WM_RAVOLT_EXPR_SEND;      // lParam: a global atom with the expression
extern const UINT WM_RAVOLT_WORKSPACE_SEND; // the same with the path
