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

    # The data manager's window has been looked at, and lies behind. What it says of an outage leaves the keys with the charts.
    desk.menu("Tools", "Zentrik Data Manager")
    desk.until(lambda: not [window for window in desk.screen() if "active" in window.state], "the data manager's window with the keys")
    main = desk.sees("Ravolt *", kind="RavoltMain")
    desk.click((main.left + 300, main.top - 10))
    desk.gets_keys("Ravolt *")
    desk.freeze("market")
    desk.until(desk.lacks_quotes, "red lamps")
    desk.thaw("market")
    desk.until(desk.has_quotes, "quotes")
    desk.type("IBM\n")
    desk.sees("*IBM,5 --*")
