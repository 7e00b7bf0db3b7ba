"""Beside the alert list and the help he goes on working: the main window's keys work from there, and what a dialog asks gives them back."""
from desk import Desk

with Desk() as desk:
    desk.click("XYZ", inside="Watch List")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.click("IBM", inside="Watch List")  # blocked by the dialog, whose "0" stays marked
    desk.type("250")
    desk.sees("250", inside="Position")
    desk.click("IBM", inside="Watch List", times=2)  # as if that ended the entry: the next number doesn't join it
    desk.type("40")
    desk.sees("40", inside="Position")
    desk.type("0")
    desk.press("Down")  # to the price, and sells no share
    desk.type("45.5\n")
    desk.sees_no("Position", kind="Dialog")
    desk.type("IBM\n")
    desk.click("IBM", inside="Watch List")
    desk.type("XYZ\n")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("50\n")
    desk.answer("*XYZ has a position of 400 shares at 45.50*", "n")
    desk.gets_keys("Position")
    desk.type("0\n")  # in the refused one's place
    desk.answer("*XYZ has a position of 400 shares*", "y")
    desk.sees_no("Position", kind="Dialog")

    # A proposed target stays marked while he looks at the rest of its dialog.
    stock = desk.sees("XYZ", inside="Watch List")
    price = min((text for text in desk.find(inside="Watch List") if text.top == stock.top and text.left > stock.left), key=lambda text: text.left)
    desk.click(price, times=2)
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.click(">> More", times=2)
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    calm = ["mousedown", 1, "sleep", 0.08, "mouseup", 1, "sleep", 0.12]
    desk.hands("mousemove", *desk.point("Browse..."), *calm, *calm)
    desk.gets_keys("Open")
    assert "focus" in desk.sees(kind="QLineEdit", inside="Open").state, "The second click has chosen something in the files' dialog"
    desk.press("Return")
    desk.gets_keys("Untriggered Alert*")
    desk.type("468\n")
    desk.sees_no("Untriggered Alert*")

    # Of two quick clicks on an answer the second doesn't lead to the window behind it.
    desk.menu("Alerts", "Delete Pending Alerts")
    desk.click("No", inside="Ravolt", times=2)
    desk.press("Delete")
    desk.answer("Delete NYSE:XYZ?", "n")

    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.click("<< Less", times=2)  # its dialog shrinks away from under the second click
    desk.type("466")
    desk.sees("466", kind="Edit", inside="Untriggered*")
    desk.click(desk.field("Field:"))
    desk.press("b", "Tab", "Down", "Up", "Tab")  # out of the open list to the next one
    desk.type("467\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    desk.sees("Last >= 468.00*", inside="Alerts*")
    desk.click("Bid * 467.00*", inside="Alerts*")
    desk.press("ctrl+p")
    desk.gets_keys("Print")
    desk.press("Escape")
    desk.gets_keys("Alerts*")
    desk.type("GE\n15\n")  # a symbol and an interval, as everywhere
    desk.sees("*GE,15 --*")
    desk.gets_keys("Alerts*")
    desk.press("Delete")
    desk.answer("Delete this alert[?]*", "y")
    desk.sees_no("Bid * 467.00*")

    # Nor does it give the keys to the alert list that lies there.
    desk.click("Last >= 468.00*", inside="Alerts*")
    desk.click("*GE,15 --*")
    desk.menu("Alerts", "Delete Pending Alerts")
    desk.click("No", inside="Ravolt", times=2)
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:GE")
    desk.press("Escape")

    sheet = desk.sees("Watch List")
    desk.drag((sheet.left + 200, sheet.top + 12), (sheet.left + 100, sheet.top + 90))
    desk.sees("Ravolt *[*]", kind="RavoltMain")
    desk.press("F1")
    desk.gets_keys("Help*")
    desk.press("ctrl+a", "ctrl+s")  # the page's text, and the workspace
    desk.sees_no("Ravolt *[*]", kind="RavoltMain")
    desk.gets_keys("Help*")

    # Asked again from an alert that he is writing, it gives the keys back there.
    desk.click((sheet.left + 200, sheet.top + 12))
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered*")
    desk.press("F1")
    desk.gets_keys("Help - Alerts")
    desk.press("Escape")
    desk.gets_keys("Untriggered*")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.press("F1")
    desk.gets_keys("Help*")

    desk.press("alt+F4")
    desk.gets_keys("Ravolt *")
    desk.press("alt+F4")
    desk.click(">> More", times=2)  # opens it, and leaves it open
    desk.click("<< Less")
    desk.sees(">> More")
