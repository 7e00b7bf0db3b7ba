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
    desk.type("900\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    desk.click("Last >= 900.00*", inside="Alerts*", button=3)
    desk.menu("Trigger")
    desk.sees("*, only a trial, *", inside=FIRED)

    desk.pass_midnight("2027-01-01")
    desk.until(lambda: desk.find("*, only a trial, 12/31/2026 *", inside=FIRED), "the date in the dialog")
    desk.sees("Last >= 900.00 (only a trial, 12/31/2026 *", inside="Alerts*")
    desk.skip_to("2027-01-01 07:55")
    for dated, time in (False, "19:59:??"), (True, "12/31 19:59"):  # half a day later they get their dates
        for window in BOOK, REGIONALS:
            desk.sees(time, inside=window)
        if not dated:
            desk.skip_to("2027-01-01 08:05")
