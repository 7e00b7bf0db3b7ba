// Texts by their numbers: what windows are called, questions, and messages that several places show.
#include "platform/core/include/Services.h"

// clang-format off
static constexpr StringRow kStrings[] = {
    // Windows: title, document name, name of new ones
    {128, "Ravolt"},
    {129, "\nChart\nChart\n\n\n\n"},
    {130, "\nTimeAndSales\nTAS\n\n\n\n"},
    {131, "\nQuote\nQuote\n\n\n\n"},
    {132, "\nBarData\nBAR\n\n\n\n"},
    {133, "\nBrowser\nBRW\n\n\n\n"},
    {145, "\nSingleQuote\nSingleQuote\n\n\n\n"},
    {346, "\nMarket Depth\nMarket Depth\n\n\n\n"},
    {355, "\nHot List\nHotList\n\n\n\n"},
    {545, "\nOption Montage\nOption Montage\n\n\n\n"},
    {944, "\nRegionals\nRegionals\n\n\n\n"},

    // Status bar
    {104, "Exiting Ravolt..."},
    {756, "Mkt Depth"},
    {59140, "0000K"},
    {59141, "00.00sec"},
    {59145, "00:00:00"},
    {59146, "xxxxxxxxxx.xxxxx.xxx"},
    {59147, "00000"},
    {59148, "0000K"},
    {59150, "DM"},
    {59151, "Hist"},
    {59152, "Pwd"},
    {59153, "Dom Tick"},
    {59154, "Intl Tick"},
    {59155, "News"},
    {59168, "0000.00 MB"},

    // Charts
    {159, "Date"},
    {160, "Time"},
    {161, "Price"},
    {169, "Open"},
    {170, "High"},
    {171, "Low"},
    {172, "Close"},
    {257, "%s"}, // the head of a printed page
    {273, "LOG"},
    {368, "%s not found."},
    {621, "Date older than %d is not supported."},
    {750, "Date exceeds today."},

    // Workspaces
    {179, "%sCtrl+%d %s"},
    {276, "Save current workspace?"},
    {277, "Save changes to %s?"},
    {502, "Your printer does not support the features needed to print a Workspace."},

    // Connection
    {150, "Data request took too long."},
    {307, "Symbol not found."},
    {468, "A faster Kelfeed server has been found. Should we switch now?"},
};
// clang-format on
static const StringTable s_table(kStrings);
