"""What stays open over a night tells yesterday's times with their dates: a fired alert's dialog, the alert list, an order book, regionals."""
from desk import Desk

FIRED = "Triggered Alert on NYSE:XYZ"
BOOK = "NYSE:XYZ -- XYZ Common Stock"
REGIONALS = BOOK + " - Regionals"

with Desk("2026-12-31 23:30") as desk:  # before a holiday, so that the morning brings no new quotes
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.menu("File", "New", "Regionals")
    desk.sees("??:??:??", inside=REGIONALS)
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.type("1")
    desk.press("shift+Tab", "Up", "Return")  # at or above
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    desk.click("Last >= 1.00*", inside="Alerts*", button=3)
    desk.menu("Trigger")
    desk.sees("*, at or above 1.00, ??:??:??", inside=FIRED)

    def dialogs():
        return [str(window) for window in desk.screen() if window.depth == 0 and window.kind == "Dialog"]

    desk.point("OK", inside=FIRED)  # the dialog comes to rest
    before = dialogs()
    desk.pass_midnight("2027-01-01")
    desk.sees("*, at or above 1.00, 12/31", inside=FIRED)
    desk.sees("12/31/2026 *", inside=FIRED)
    desk.sees("Last >= 1.00 (12/31/2026 *", inside="Alerts*")
    assert dialogs() == before, f"They have moved, grown or taken the keys: {before}, {dialogs()}"
    desk.skip_to("2027-01-01 07:55")
    for dated, time in (False, "19:59:??"), (True, "12/31 19:59"):  # half a day later they get their dates
        for window in BOOK, REGIONALS:
            desk.sees(time, inside=window)
        if not dated:
            desk.skip_to("2027-01-01 08:05")
