"""A frozen market's prices don't grow old under "Ready" and green lamps, and a killed one is replaced."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.freeze("market")
    desk.learns_of_standstill()
    desk.press("ctrl+a")  # the target behind it would be typed into the expression bar
    desk.answer("The data service is away.*", "Return")
    desk.thaw("market")
    desk.until(desk.has_quotes, "quotes")
    killed = desk.server("market")
    desk.kill("market")
    desk.until(lambda: desk.server("market") != killed, "another market")
    desk.until(lambda: desk.has_quotes() and desk.find(desk.market.last("XYZ"), inside="Watch List"), "its quotes")
