"""The options' interest rate: a symbol whose price is no rate isn't taken, and a number in a greyed field is nobody's business."""
from desk import Desk

PAGE = "Preferences*"


def choose(way):
    button = desk.sees(way, inside=PAGE)
    desk.click((button.left + 10, button.middle[1]))  # it is wider than its text


with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.menu("View", "Preferences...")
    desk.click("Option Montage", inside=PAGE)
    choose("Calculated Continuously from Symbol")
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
    choose("User-Specified Yearly Rate, %")
    desk.click(desk.field("Yearly Rate, %:", inside=PAGE))
    desk.press("ctrl+a")
    desk.type("67")
    desk.click("OK", inside=PAGE)
    desk.answer("Enter a number between*", "Return")
    desk.gets_keys(PAGE)
    choose("Calculated Continuously from Symbol")
    desk.click("OK", inside=PAGE)
    desk.sees_no(PAGE)
