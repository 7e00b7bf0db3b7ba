// The menu of the browser, the headlines and the message board.
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static const Rows kBrowser{
    Popup("&Browser"), Item(32854, "&Back"), Item(32853, "&Forward"), Item(32855, "&Refresh"), Sep(),
        Item(32926, "&Home Page"), Item(32927, "Br&oker Page"), Item(33239, "&Preferences..."), Sep(), Item(32844, "<Insert URLs Here>"), End()};
// clang-format on

static const WindowMenus s_browser(kBrowserResource, kBrowser);
static const WindowMenus s_headlines(kHeadlinesResource, kBrowser);
static const WindowMenus s_messageBoard(kMessageBoardResource, kBrowser);
