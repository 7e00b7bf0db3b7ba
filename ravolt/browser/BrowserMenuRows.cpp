// The menus of the browser, the headlines and the message board.
#include "platform/ui/include/CommandTable.h"
#include "ravolt/base/menus.h"
#include "ravolt/browser/BrowserCommands.h"

using namespace menu;

static constexpr CommandRow kCommands[] = {
    {ID_BROWSER_BACK, "&Back", "Go back to the page before\nBack"},
    {ID_BROWSER_FORWARD, "&Forward", "Go forward to the next page\nForward"},
    {ID_BROWSER_REFRESH, "&Refresh", "Load this page again\nRefresh"},
    {ID_BROWSER_HOME, "&Home Page", "Go to your home page\nHome Page"},
    {ID_BROWSER_BROKER, "Br&oker Page", "Go to your broker's page\nBroker Page"},
    {ID_BROWSER_PREFERENCES, "&Preferences...", "Choose your home page and your broker's page"},
    {ID_BROWSER_URLS_PLACEHOLDER, "<Insert URLs Here>", ""},
};
static const CommandTable s_commands(kCommands);

// clang-format off
static const WindowMenus s_browser(kBrowserResource, Rows{
    Popup("&Browser"),
        Cmd(ID_BROWSER_BACK), Cmd(ID_BROWSER_FORWARD), Sep(),
        Cmd(ID_BROWSER_HOME), Cmd(ID_BROWSER_BROKER), Cmd(ID_NEW_HEADLINES), Sep(),
        Cmd(ID_BROWSER_REFRESH), Cmd(ID_BROWSER_PREFERENCES), Sep(),
        Cmd(ID_BROWSER_URLS_PLACEHOLDER), End()});

static const WindowMenus s_headlines(kHeadlinesResource, Rows{
    Popup("&StreamingHeadlines"),
        Cmd(ID_BROWSER_BACK), Cmd(ID_BROWSER_FORWARD), Cmd(ID_BROWSER_REFRESH), Cmd(ID_BROWSER_PREFERENCES), Sep(),
        Cmd(ID_BROWSER_URLS_PLACEHOLDER), End()});

static const WindowMenus s_messageBoard(kMessageBoardResource, Rows{Popup("&Boards"), Cmd(ID_BROWSER_URLS_PLACEHOLDER), End()});
// clang-format on
