"""Rows move by what he has just done himself, and a click that was on its way means the one that stood there."""
from desk import Desk

SHEET = "Watch List"
CLICK = "sleep", 0.3, "click", 1, "sleep", 0.35

with Desk() as desk:
    # The entry on the last line makes room for the next.
    desk.click("$INDU", inside=SHEET)
    desk.press("Down")
    desk.type("AAA\nBBB\nCCC\nDDD\nEEE\nFFF\nGGG\nHHH")
    desk.hands("mousemove", *desk.point("AAA", inside=SHEET), "key", "Return", "sleep", 0.1, "mousemove_relative", 12, 2, *CLICK, "key", "Delete")
    desk.sees_no("AAA", inside=SHEET)
    desk.sees("BBB", inside=SHEET)

    # A wide column brings a scroll bar, and hides no row above for a free line below.
    desk.press("End", "Down")
    first = min((text for text in desk.find(kind="text", inside=SHEET) if text.text in ("IBM", "MSFT", "ABC")), key=lambda text: text.top)
    desk.click("Net", inside=SHEET, button=3)
    desk.menu("Instrument", "Comment (Com)")
    desk.sees("Comment", kind="text", inside=SHEET)
    assert desk.sees(first.text, inside=SHEET).top == first.top

    # A new alert pushes the others down in the open list.
    for symbol, target in (("DDD", 150), ("IBM", 160)):
        desk.type(f"{symbol}\n")
        desk.sees(f"*:{symbol},5 --*")
        desk.press("ctrl+a")
        desk.gets_keys(f"Untriggered Alert on *{symbol}")
        desk.type(f"{target}\n")
        desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    place = desk.point("Last >= 160.00*", inside="Alerts*")
    desk.click("*:IBM,5 --*")
    desk.type("AAA\n")
    desk.sees("*:AAA,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *AAA")
    desk.type("200")
    desk.hands("key", "Return", "sleep", 0.1, "mousemove", *place, *CLICK, "key", "Delete")
    desk.sees_no("Last >= 160.00*", inside="Alerts*")
    desk.sees("Last >= 150.00*", inside="Alerts*")
