"""Five alerts typed in a row while earlier ones fire: all are there as they were typed, and those that fired are told once the hands rest."""
from desk import Desk

COMMENT = "half of the position goes there, and the rest "  # takes longer to type than the program waits for a pause

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    for number in range(1, 6):
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.type(f"{number}")
        desk.press("shift+Tab", "Up", "Tab", "Tab")  # at or above, so that the next trade fires it
        desk.type(f"{COMMENT}{number}")
        desk.hands("key", "Return", "keydown", "Pause")  # he doesn't let go of the keys, however slow the machine is
        desk.sees_no("Untriggered Alert*")
        desk.hands("keyup", "Pause", *(("key", "ctrl+a") if number < 5 else ()))

    desk.press("ctrl+shift+a")
    desk.sees(f"Last >= 1.00 (10:*{COMMENT}1", inside="Alerts*")  # before its dialog
    for number in range(1, 6):
        desk.sees(f"XYZ *, at or above {number}.00, 10:*", inside="Triggered Alert on NYSE:XYZ")
        desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    for number in range(1, 6):
        desk.sees(f"Last >= {number}.00 *{COMMENT}{number}", inside="Alerts*")
    desk.click("Last >= 3.00 *", inside="Alerts*")
    desk.press("Return")
    desk.sees("XYZ *, at or above 3.00, 10:*", inside="Triggered Alert on NYSE:XYZ")
    desk.click("Show Symbol")
    desk.type("15\n")  # into the chart
    desk.sees("*XYZ,15 --*")
    desk.type("5\n")
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")  # he has seen enough
    desk.sees_no("Triggered Alert on*")

    # The target is typed before the dialog is there.
    desk.click("*XYZ,5 --*")
    for pause in (0, 5, 10, 15, 25):
        desk.hands("key", "--delay", pause, "ctrl+a", "4", "6", "7")
        desk.sees("467", kind="Edit", inside="Untriggered Alert on NYSE:XYZ")
        desk.press("Escape")
        desk.sees_no("Untriggered Alert*")

    # Or while Ctrl is still down.
    for pause, first, point in (0.03, "4", "period"), (0.08, "KP_4", "KP_Decimal"), (0.15, "4", "period"), (0.3, "KP_4", "KP_Decimal"):
        desk.hands("keydown", "ctrl", "key", "a", "sleep", pause, "key", first, "keydown", point, "sleep", 0.03, "keyup", "ctrl", "keyup", point,
                   "key", 6)
        desk.sees("4.6", kind="Edit", inside="Untriggered Alert on NYSE:XYZ")
        desk.press("Escape")
        desk.sees_no("Untriggered Alert*")

    # On a list a number is the target, too, and what is marked in an open one is chosen.
    for tabs, choice, number, field in ((1, (), "107.25", "Last"), (2, (), "150", "Last"), (1, (), ".55", "Last"),
                                        (1, ("alt+Down",), "17.4", "Last"), (2, ("alt+Down", "b", "i", "d"), "52", "Bid")):
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.press(*["shift+Tab"] * tabs, *choice)
        desk.type(number)
        desk.sees(number, kind="Edit", inside="Untriggered Alert on NYSE:XYZ")
        assert desk.field("Field:", inside="Untriggered Alert on NYSE:XYZ").text == field
        desk.press("Escape")
        desk.sees_no("Untriggered Alert*")

    # A slip is told, though the next one is typed already.
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.type("68,1\n")
    desk.sees("Enter a number as the target*")
    desk.type("68.05\n")
    desk.answer("Enter a number as the target*", "Return")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")

    # A menu that was opened by its key takes letters at once.
    desk.click("MSFT", inside="Watch List")
    desk.press("Menu")
    desk.sees(kind="QMenu")
    desk.type("a52")  # for "Add Alert..."
    desk.sees("52", kind="Edit", inside="Untriggered Alert on NYSE:MSFT")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")

    # No price ever comes to the seconds that he types.
    desk.click("Net%", inside="Watch List", button=3)
    desk.menu("Trades", "Time Since Trade*")
    since, line = desk.sees("Time Since Trade", inside="Watch List"), desk.sees("MSFT", inside="Watch List")
    desk.click((since.middle[0], line.middle[1]), times=2)
    desk.answer('No alert can watch "Time Since Trade"*', "Escape")
