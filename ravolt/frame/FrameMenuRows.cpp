// The frame's menus without a window, and the keys of all commands.
#include "platform/ui/include/WndTypes.h"
#include "ravolt/base/menus.h"
#include "ravolt/frame/FrameCommands.h"

using namespace menu;

static const WindowMenus s_bar(kMainFrameResource, {});
static const ContextMenu s_contextMenu(FrameCommands::kContextMenu, ViewMenu());

static constexpr UINT Hotkey(UINT slot) { return ID_HOTKEY_WORKSPACE_FIRST + slot; }

// clang-format off
constexpr AccelRow kKeys[] = {
    {ID_OPEN_WORKSPACE, 'O', kCtrl}, {ID_SAVE_WORKSPACE, 'S', kCtrl}, {ID_SETUP_HOTKEY_WORKSPACES, 'H', kCtrl}, {ID_SETUP_HOTKEY_WORKSPACES, 'W', kCtrl},
    {Hotkey(0), '1', kCtrl}, {Hotkey(1), '2', kCtrl}, {Hotkey(2), '3', kCtrl}, {Hotkey(3), '4', kCtrl}, {Hotkey(4), '5', kCtrl},
    {Hotkey(5), '6', kCtrl}, {Hotkey(6), '7', kCtrl}, {Hotkey(7), '8', kCtrl}, {Hotkey(8), '9', kCtrl}, {Hotkey(9), '0', kCtrl},
    {Hotkey(10), '1', kCtrl | kShift}, {Hotkey(11), '2', kCtrl | kShift}, {Hotkey(12), '3', kCtrl | kShift}, {Hotkey(13), '4', kCtrl | kShift}, {Hotkey(14), '5', kCtrl | kShift},
    {Hotkey(15), '6', kCtrl | kShift}, {Hotkey(16), '7', kCtrl | kShift}, {Hotkey(17), '8', kCtrl | kShift}, {Hotkey(18), '9', kCtrl | kShift}, {Hotkey(19), '0', kCtrl | kShift},
    {ID_FILE_PRINT, 'P', kCtrl}, {ID_COPY_PICTURE, 'C', kCtrl}, {ID_ADD_ALERT, 'A', kCtrl}, {ID_BACK_UP_ALERTS, 'B', kCtrl},
    {ID_VIEW_ALERTS, 'A', kCtrl | kShift}, {ID_HIT_PREFERENCES, VK_RETURN, kAlt}, {ID_LIBRARY_COMMAND_F, 'F', kCtrl | kShift},
    {ID_LIBRARY_COMMAND_U, 'U', kCtrl | kShift}, {ID_LIBRARY_COMMAND_R, 'R', kCtrl | kShift}, {ID_NEXT_SERVER, 'N', kCtrl | kAlt},
    {ID_EMIT_TICK, 'T', kCtrl | kShift}};
// clang-format on
static const AccelTable s_keys(kMainFrameResource, kKeys);
