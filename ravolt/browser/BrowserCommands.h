// The commands of the windows that show web pages.
#pragma once
#include "platform/core/include/Types.h"

enum BrowserCommand : UINT {
    ID_BROWSER_URL_FIRST = 17200, // each list has kMostLinks
    ID_MESSAGE_BOARD_URL_FIRST = 17400,
    ID_BROWSER_URLS_PLACEHOLDER = 32844,
    ID_BROWSER_FORWARD = 32853,
    ID_BROWSER_BACK = 32854,
    ID_BROWSER_REFRESH = 32855,
    ID_BROWSER_HOME = 32926,
    ID_BROWSER_BROKER = 32927,
    ID_BROWSER_PREFERENCES = 33239
};
