// The menus of the alert list.
#include "platform/ui/include/CommandTable.h"
#include "ravolt/alerts/AlarmCommands.h"
#include "ravolt/base/menus.h"

using namespace menu;

// clang-format off
static constexpr CommandRow kCommands[] = {
    {ID_ALERT_DISPLAY, "Display", "Show this alert in its dialog"},
    {ID_ALERT_DELETE, "Delete", "Delete this alert, or all of this symbol"},
    {ID_ALERT_TRIGGER, "Trigger", "Let this alert fire now"},
    {ID_ALERT_REARM, "Rearm", "Let this alert wait for its target again"},
};
// clang-format on
static const CommandTable s_commands(kCommands);

static Rows WithLook(Rows own) {
    if (!own.empty()) own.push_back(Sep());
    return Rows{Popup("")} + own + Rows{Item(ID_ALERT_FONT, "Font..."), Item(ID_ALERT_COLORS, "Colors..."), End()};
}

static const ContextMenu s_pending(kPendingAlertMenu, WithLook({Cmd(ID_ALERT_DISPLAY), Cmd(ID_ALERT_DELETE), Cmd(ID_ALERT_TRIGGER)}));
static const ContextMenu s_triggered(kTriggeredAlertMenu, WithLook({Cmd(ID_ALERT_DISPLAY), Cmd(ID_ALERT_DELETE), Cmd(ID_ALERT_REARM)}));
static const ContextMenu s_symbol(kAlertSymbolMenu, WithLook({Cmd(ID_ALERT_DELETE)}));
static const ContextMenu s_list(kAlertListMenu, WithLook({}));
