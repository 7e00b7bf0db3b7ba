"""Keys behind what has just closed or opened: a bounce does nothing there, and Delete takes no stock that was meant for an alert."""
import os
import signal

from desk import Desk

with Desk() as desk:
    # An open list takes both strokes of a finger that bounces.
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.click(desk.field("Direction:", inside="Untriggered Alert*"))
    desk.sees("At or Below*", kind="cell")
    desk.press("Escape", "Escape")
    desk.sees_no("At or Below*", kind="cell")
    desk.type("901\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    for key, before, after in (("Escape", 901, 901), ("Return", 901, 902)):
        desk.click(f"Last >= {before}.00*", inside="Alerts*", times=2)
        desk.gets_keys("Untriggered Alert*")
        desk.type("902")
        desk.press(key, key)
        desk.sees(f"Last >= {after}.00*", inside="Alerts*")
        desk.gets_keys("Alerts*")

    # He has gone back from the list, which still lies in front with its alert.
    desk.click("MSFT", inside="Watch List*")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.hands("key", "End", "sleep", 0.6, "key", "alt+Tab")
    desk.gets_keys("Ravolt *")
    desk.press("Delete")
    desk.answer("Delete *MSFT[?]", "n")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.press("Escape")
    desk.sees_no("Alerts", kind="Dialog")

    # The list has gone, and the next keys may still be meant for it.
    desk.click("MSFT", inside="Watch List*")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.hands("key", "Up", "sleep", 0.6, "key", "Down", "sleep", 0.6, "key", "Down", "key", "Delete")
    desk.answer("Delete *ABC[?]", "y")
    desk.sees_no("ABC", inside="Watch List*")
    desk.press("Down", "Delete")  # one question is enough
    desk.sees_no("WIDE", inside="Watch List*")

    # The first letter opens the menu "Delete", where the second one isn't meant for "Row".
    desk.press("Up", "Menu")
    desk.sees(kind="QMenu")
    desk.press("d", "d")
    desk.sees("Row", kind="item")
    desk.sees("BUSY", inside="Watch List*")

    # Enter behind Show Symbol doesn't take that symbol away again.
    desk.click("*XYZ*", inside="Watch List*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *XYZ")
    desk.type("1")
    desk.press("shift+Tab", "Up", "Return")
    desk.sees("Triggered Alert on *XYZ")
    desk.click("BUSY", inside="Watch List*")
    desk.sees("*BUSY,5 --*")
    desk.click("Show Symbol", inside="Triggered Alert on *XYZ")
    desk.sees("*XYZ,5 --*")
    desk.press("Return", "ctrl+a")
    desk.gets_keys("Untriggered Alert on *XYZ")
    desk.press("Escape")

    # While the program is busy, what is typed behind Enter doesn't change what the dialog has taken.
    desk.click("BUSY", inside="Watch List*")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("700")
    desk.sees("700", inside="Position")
    os.kill(desk.process.pid, signal.SIGSTOP)
    desk.hands("key", "Return", "key", 1, "key", 5, "key", "Return")
    os.kill(desk.process.pid, signal.SIGCONT)
    desk.sees_no("Use Bid*")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("700", inside="Position")
    desk.press("Escape")
    desk.sees_no("Use Bid*")

    # What comes behind a menu's letter is for the dialog that this opens.
    for opens_in_time in True, False:
        desk.click("MSFT", inside="Watch List*")
        if opens_in_time:
            desk.press("Menu")
            desk.sees(kind="QMenu")
        os.kill(desk.process.pid, signal.SIGSTOP)
        if not opens_in_time:
            desk.press("Menu")
        desk.type("a52")  # for "Add Alert..."
        os.kill(desk.process.pid, signal.SIGCONT)
        desk.sees("52", kind="Edit", inside="Untriggered Alert on *MSFT")
        desk.press("Escape")
        desk.gets_keys("Ravolt *")

    # An open menu's commands have their keys, and the dialogs that they open the next ones.
    for command, keys, dialog in (("ctrl+a", "52", "Untriggered Alert on *MSFT"), ("ctrl+o", "qz", "Open")):
        desk.click("MSFT", inside="Watch List*")
        desk.menu("Alerts")
        desk.sees("Add Alert*", kind="item")
        os.kill(desk.process.pid, signal.SIGSTOP)
        desk.hands("key", command, "key", keys[0], "key", keys[1])
        os.kill(desk.process.pid, signal.SIGCONT)
        desk.sees(keys, inside=dialog)
        desk.press("Escape")
        desk.gets_keys("Ravolt *")

    # A number, too, may begin before Alt or Ctrl is up.
    desk.click("MSFT", inside="Watch List*")
    desk.hands("keydown", "alt", "key", "--delay", 60, "q", "e", "p", "sleep", 0.5, "key", 1, "keyup", "alt", "key", 5, "key", 0, "key", 0)
    desk.sees("1500", inside="Position")
    desk.hands("keydown", "ctrl", "key", "a", "key", 4, "keyup", "ctrl", "key", 6)
    desk.sees("46", inside="Position")
    desk.hands("key", "BackSpace", "BackSpace", "keydown", "ctrl", "key", 1, "key", 5, "keyup", "ctrl", "key", 0)
    desk.sees("150", inside="Position")
    desk.press("Escape")
    desk.sees_no("Use Bid*")

    # Nor is a symbol's first letter lost behind a command, also in the bar.
    desk.click("*,5 --*")
    desk.type("IBM\n")
    desk.sees("*:IBM,5 --*")
    desk.hands("keydown", "ctrl", "key", "s", "key", "g", "keyup", "ctrl", "key", "e", "key", "Return")
    desk.sees("*:GE,5 --*")

    # Ctrl+F4 closes one window, also by a finger that bounces.
    before = len(desk.windows())
    desk.click("*,5 --*")
    desk.hands("keydown", "ctrl", "key", "F4", "sleep", 0.03, "key", "F4", "keyup", "ctrl")
    desk.type("IBM")
    desk.sees("IBM", kind="Edit")
    assert len(desk.windows()) == before - 1, "Two windows have closed"
