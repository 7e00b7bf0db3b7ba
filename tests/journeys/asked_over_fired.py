"""An alert that he opens from the maximized list comes over the fired ones, also where they leave no place, and what one of those shows comes in sight.
Behind them it would take keys unseen."""
from desk import AIM, Desk

MARKED = 36, 104, 216

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    for symbol, target in ("XYZ", "1"), ("MSFT", "1"), ("IBM", "1"), ("WIDE", "902"):
        desk.type(f"{symbol}\n")
        desk.sees(f"*{symbol},5 --*")
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered*")
        desk.type(target)
        desk.press("shift+Tab", "Up", "Return")  # at or above
        desk.sees_no("Untriggered*")
    desk.until(lambda: len(desk.find("Triggered Alert on *", kind="Dialog")) == 3, "three that have fired")
    desk.hands("sleep", AIM)
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    alerts = desk.sees("Alerts*", kind="Dialog")
    desk.click((alerts.left + alerts.width - 27, alerts.top - 10))
    desk.until(lambda: desk.sees("Alerts*", kind="Dialog").width > 1500, "the list maximized")
    desk.click("Last >= 902.00*", inside="Alerts*", times=2)
    desk.gets_keys("Untriggered*")
    desk.until(lambda: desk.count(MARKED, desk.field("Target:", inside="Untriggered*")), "its marked target")
    desk.press("Escape")
    desk.click("Show Symbol", inside="Triggered Alert on *:MSFT")
    desk.until(lambda: desk.sees("Alerts*", kind="Dialog").width < 1500, "the list beside the chart")
    desk.sees("*MSFT,5 --*")
    desk.gets_keys("Ravolt *")
