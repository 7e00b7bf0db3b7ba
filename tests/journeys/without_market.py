"""A frozen market's prices don't grow old under "Ready" and green lamps, and a killed one is replaced."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.freeze("market")
    desk.learns_of_standstill()
    desk.thaw("market")
    desk.until(desk.has_quotes, "quotes")
    desk.kill("market")
    desk.until(desk.lacks_quotes, "the news that the market has gone")
    desk.until(desk.has_quotes, "another market's quotes")
