"""When a stock is split, a sheet of options near the money goes on with those near the new price."""
import time

from desk import LOOK, Desk

with Desk("2012-06-03 22:30", speed=30) as desk:  # three minutes before the Sunday is over
    desk.until(desk.has_quotes, "quotes")
    desk.click("XYZ", inside="[Ww]atch*")
    desk.menu("Quote Sheet", "Symbols", "Option Chains...")
    desk.gets_keys("Chains")
    desk.type("SPL")
    for limit, strike in ("Strike Min:", "170"), ("Strike Max:", "190"):
        desk.click(desk.field(limit), times=2)
        desk.type(strike)
    desk.type("\n")
    desk.sees("SPL JUN12 170 Call", inside="Quote")
    while desk.status()[0] > 12 * 3600:
        time.sleep(LOOK)
    desk.sees("SPL JUN12 95 Call", inside="Quote")
    desk.sees_no("SPL JUN12 70 Call", inside="Quote")
