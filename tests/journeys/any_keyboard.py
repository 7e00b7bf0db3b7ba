"""Decimal commas, French and Russian keyboards and the clocks of Sydney: numbers, commands, workspaces and times are what the user meant."""
import subprocess

from desk import Desk


def use_keyboard(name):
    subprocess.run(["setxkbmap", name], env=desk.environment, check=True)


desk = Desk("2026-07-15 10:30")
desk.environment |= {"LC_ALL": "de_DE.UTF-8"}
with desk:
    desk.click("*XYZ,5 --*")
    use_keyboard("de")
    for keys, alert in (("KP_9 KP_9 KP_Separator KP_5", "Last >= 99.50*"), ("9 8 period 2 5", "Last >= 98.25*")):
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.press(*keys.split(), "Return")
        desk.sees_no("Untriggered Alert*")
        desk.press("ctrl+shift+a")
        desk.sees(alert, inside="Alerts*")
        desk.press("alt+F4")
        desk.sees_no("Alerts*", kind="Dialog")
    use_keyboard("us")
    desk.click("XYZ", inside="Watch List")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    for thousands in ("1.500", "10,000"):  # where the dialog's own point, and his comma, begin a fraction
        desk.type(thousands + "\n")
        desk.answer("Write the number of shares without a point or comma*", "Return")
        desk.gets_keys("Position")
    desk.type("1500\t1.130\n")  # the price begins on the buttons between them
    desk.answer("Write the price without a point*", "Return")
    desk.gets_keys("Position")
    desk.click(desk.field("Commission:", inside="Position"), times=2)
    desk.type("1.250\n")
    desk.answer("Write the number without a point*", "Return")
    desk.gets_keys("Position")
    desk.type("1,25")
    desk.click(desk.field("Multiplier:", inside="Position"), times=2)
    desk.type("2,5\n")
    desk.answer("Enter an integer. *", "Return")  # it has no fraction, and isn't 25 either
    desk.gets_keys("Position")
    desk.press("Escape")
    desk.sees_no("Position", kind="Dialog")
    desk.click("*XYZ,5 --*")
    desk.menu("Chart", "Go To Date...")
    for typed in ("13/01/2026", "31.02.2026"):
        desk.type(typed + "\n")
        desk.answer(typed + " is no date. *", "Return")
        desk.gets_keys("Go To Date")
        desk.sees(typed, inside="Go To Date")
    desk.type("13.07.2026\n")
    desk.sees_no("Go To Date", kind="Dialog")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.type("1.841,25\n")
    desk.click("OK", inside="Ravolt")  # it tells how to write it
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*")

    for entered in ("MSFT", "XYZ"):  # the keys are elsewhere behind an Enter
        use_keyboard("tr")
        desk.press("Iabovedot", "B", "M", "Return")
        desk.sees("*IBM,5 --*")
        use_keyboard("us")
        desk.type(entered + "\n")
        desk.sees(f"*{entered},5 --*")
    desk.press("ctrl+s")

    use_keyboard("ru,us")
    desk.press("alt+Cyrillic_es")  # the key of "Chart"
    desk.sees("Go To Date...", kind="item")
    desk.press("Cyrillic_a")  # "Format"
    desk.sees("Font...", kind="item")
    desk.press("Escape", "Escape", "Escape")
    desk.sees_no("Go To Date...", kind="item")
    desk.press("ctrl+h")
    desk.click("Ctrl+1 *", inside="Hotkey Workspaces")
    desk.press("alt+Cyrillic_ghe")  # "Use Current"
    desk.sees("Ctrl+1 Welcome*")
    use_keyboard("us")
    desk.click("OK", inside="Hotkey Workspaces")
    desk.sees_no("Hotkey Workspaces")
    windows = desk.windows()
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    use_keyboard("fr")
    desk.press("ctrl+ampersand")
    desk.until(lambda: desk.windows().keys() == windows.keys(), "the workspace of the first key")
    use_keyboard("us")

    desk.menu("View", "Preferences...")
    desk.click("Time Zone", inside="Preferences")
    desk.click("(GMT-05:00) *", inside="Preferences")
    desk.sees("(GMT-04:00) *", kind="cell")
    desk.type("(GMT+10:00) C\n")  # the list is long, and goes to what is typed
    desk.sees("*Sydney", kind="ComboBox")
    desk.click("OK", inside="Preferences")
    desk.sees("00:3?:?? (GMT+10:00)")

    desk.click("*XYZ,5 --*")
    desk.menu("Chart", "Go To Date...")
    desk.sees("07/16/2026", inside="Go To Date")  # as on the clock that he sees, not on the computer's
    desk.press("Return")
    desk.sees_no("Go To Date", kind="Dialog")
    desk.type("XYZ,15\n")
    desk.click("All Sessions")
    desk.sees("15/06:00", kind="text")  # there the evening of the 14th is the next morning
