"""Preferences that he confirms before the data service is there hold, and the windows come as ever."""
from desk import Desk

with Desk() as desk:
    desk.freeze("market")
    desk.menu("View", "Preferences...")
    desk.click("Time Zone")
    desk.click("(GMT-05:00)*", inside="Preferences")
    desk.click(desk.sees("(GMT-04:00) Atlantic*", kind="cell"))
    desk.click("OK", inside="Preferences")
    desk.sees_no("Preferences", kind="Dialog")
    desk.thaw("market")
    desk.until(lambda: desk.find(desk.market.last("XYZ"), inside="*XYZ,5 --*"), "the market's last price")
    desk.sees("11:3?:??*")  # the clock below
