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

    def maximize_list():
        alerts = desk.sees("Alerts*", kind="Dialog")
        desk.click((alerts.left + alerts.width - 27, alerts.top - 10))
        desk.until(lambda: desk.sees("Alerts*", kind="Dialog").width > 1500, "the list maximized")

    maximize_list()
    desk.click("Last >= 902.00*", inside="Alerts*", times=2)
    desk.gets_keys("Untriggered*")
    desk.until(lambda: desk.count(MARKED, desk.field("Target:", inside="Untriggered*")), "its marked target")
    desk.press("Escape")
    for symbol, button in ("MSFT", "Show Symbol"), ("IBM", "Go There"):
        if button == "Go There":
            maximize_list()
            desk.click(">> More", inside=f"Triggered Alert on *:{symbol}")
        desk.click(button, inside=f"Triggered Alert on *:{symbol}")
        desk.until(lambda: desk.sees("Alerts*", kind="Dialog").width < 1500, "the list beside the chart")
        desk.sees(f"*{symbol},5 --*")
        desk.gets_keys("Ravolt *")
