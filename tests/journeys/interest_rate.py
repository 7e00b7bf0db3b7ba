"""The options' interest rate: a symbol whose price is no rate isn't taken, and a number in a greyed field is nobody's business."""
from desk import Desk

PAGE = "Preferences*"

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.menu("Tools", "Preferences...")
    desk.click("Option Montage", inside=PAGE)
    desk.click("Calculated Continuously from Symbol", inside=PAGE)
    desk.click(desk.field("Symbol:", inside=PAGE))
    desk.press("ctrl+a")
    desk.type("IRX")
    desk.sees("* is no rate", inside=PAGE)
    desk.click("OK", inside=PAGE)
    desk.gets_keys("Ravolt")
    desk.sees("* is no rate.")
    desk.press("Return")
    desk.gets_keys(PAGE)

    desk.press("ctrl+a")
    desk.type("$IRX")
    desk.sees_no("* is no rate", inside=PAGE)
    desk.click("User-Specified Yearly Rate, %", inside=PAGE)
    desk.click(desk.field("Yearly Rate, %:", inside=PAGE))
    desk.press("ctrl+a")
    desk.type("67")
    desk.click("OK", inside=PAGE)
    desk.sees("Enter a number between*")
    desk.press("Return")
    desk.gets_keys(PAGE)
    desk.click("Calculated Continuously from Symbol", inside=PAGE)
    desk.click("OK", inside=PAGE)
    desk.sees_no(PAGE)
