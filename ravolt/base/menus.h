// What the menus of all windows are made of. A folder registers its own in a file of its own:
//
//   static const WindowMenus s_bar(kChartResource, Rows{Popup("&Chart"), Cmd(ID_FONT)} + LayoutMenu() + Rows{End()});
#pragma once
#include "platform/ui/include/Menu.h"
#include "ravolt/base/WindowKinds.h"
#include "ravolt/base/commands.h"

namespace menu {

using Rows = std::vector<MenuRow>;
Rows operator+(Rows a, const Rows& b);

constexpr MenuRow Cmd(UINT id) { return Item(id, ""); } // with the caption of its CommandRow

// Functions, as the tables that use them are filled in no known order while the program is loaded.
Rows ViewMenu();
Rows LayoutMenu();
Rows ExportMenu();
Rows ExtendedCursorItems();
Rows NewForSymbolMenu();
Rows AutoSizeMenu();
Rows ResearchForSymbolMenu();

class ContextMenu { // one popup
public:
    ContextMenu(UINT resource, Rows rows) : m_rows(std::move(rows)), m_table(resource, m_rows) {}

private:
    Rows m_rows;
    MenuTable m_table;
};

class WindowMenus { // the frame's bar while such a window is active: its own popups between those that are always there
public:
    WindowMenus(WindowResource resource, const Rows& own);

private:
    Rows m_rows;
    MenuTable m_table;
};

} // namespace menu
