"""When a stock is split, a sheet of options near the money goes on with those near the new price, and the bar with one that it has. A chart whose
prices he has moved shows them all the same."""
from desk import Desk

with Desk("2012-06-03 23:30") as desk:
    desk.until(desk.has_quotes, "quotes")

    def is_listed():
        return desk.find(desk.field("Symbol:").text.split(":")[-1], inside="Quote")

    desk.menu("File", "New", "Bar Chart")
    desk.type("SPL,5\n")
    desk.sees("17[0-9].00", kind="text", inside="NYSE:SPL,5 --*")
    desk.press("Up", "Up")
    desk.click("XYZ", inside="[Ww]atch*")
    desk.menu("Quote Sheet", "Symbols", "Option Chains...")
    desk.gets_keys("Chains")
    desk.type("SPL")
    for limit, strike in ("Strike Min:", "170"), ("Strike Max:", "190"):
        desk.click(desk.field(limit), times=2)
        desk.type(strike)
    desk.type("\n")
    desk.click("SPL JUN12 170 Call", inside="Quote")
    desk.until(is_listed, "the chosen option in the bar")
    desk.pass_midnight("2012-06-04")
    desk.sees("SPL JUN12 95 Call", inside="Quote")
    desk.sees_no("SPL JUN12 70 Call", inside="Quote")
    desk.until(is_listed, "an option that is still listed in the bar")
    desk.menu("Window", "Tile Vertically")
    desk.sees("8[0-9].00", kind="text", inside="NYSE:SPL,5 --*")
