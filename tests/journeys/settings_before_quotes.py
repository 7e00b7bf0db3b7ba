"""Dialogs that are opened before there are quotes show what was stored, since their OK writes it all."""
from desk import Desk


def thickness(desk):
    """Of the first pen of a drawing tool's page, which a right click on the tool's button opens."""
    bar = desk.sees("Draw*", kind="ToolbarWindow32")
    desk.click(bar, button=3)
    desk.gets_keys("Tool Preferences")
    return desk.field("Thickness:", inside="Tool Preferences")


def first_hotkey(desk):
    desk.press("ctrl+h")
    return desk.sees("Ctrl+1 *", inside="Hotkey Workspaces")


with Desk() as desk:
    desk.menu("View", "Drawing Toolbar")
    desk.click(thickness(desk), times=2)
    desk.type("7\n")
    desk.sees_no("Tool Preferences")
    desk.click(first_hotkey(desk))
    desk.click("Use Current")
    desk.sees("Ctrl+1 Welcome*")
    desk.type("\n")
    desk.sees_no("Hotkey Workspaces")
    desk.press("ctrl+s", "alt+F4")
    desk.click("No", inside="Close Data Manager?")
    desk.until(lambda: desk.process.poll() is not None, "the program's end")

    desk.freeze("daskel")
    desk.start()
    assert thickness(desk).text == "7"
    desk.press("Escape")
    assert first_hotkey(desk).text.startswith("Ctrl+1 Welcome")
    assert not desk.find("Ready")
