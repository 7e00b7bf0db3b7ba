"""What is held in several currencies has no sum, and what a Frankfurt trader enters in the afternoon he has bought in Tokyo's last session."""
from desk import Desk

SHEET = "Quote"


def hold(symbol, shares, date):
    desk.click(symbol, inside=SHEET)
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    day = [desk.field(label, inside="Position").text for label in ("Entry Date *", "/")]
    assert day == date, f"{symbol}: {day}"
    desk.type(f"{shares}\n")
    desk.gets_keys("Ravolt *")


with Desk("2026-11-18 10:10") as desk:  # ten minutes past midnight in Tokyo
    desk.until(desk.has_quotes, "quotes")
    desk.menu("File", "New", "Quote Sheet")
    desk.type("XYZ\nEURGBP-FX\n9984-TSE\n")
    hold("XYZ", 100, ["11", "18"])
    desk.sees("Your position in *XYZ is entered. To see it, * insert the column #Shares.")  # which has none yet
    desk.click("Volume", inside=SHEET, button=3)
    desk.menu("Position", "Value*")
    for symbol in ("XYZ", "EURGBP-FX", "9984-TSE"):
        hold(symbol, 100, ["11", "18"])
    desk.menu("Quote Sheet", "Insert", "Total")
    desk.sees("$US + GBP + JPY", inside=SHEET)
    desk.click("XYZ", inside=SHEET)
    desk.menu("Quote Sheet", "Insert", "Total")
    desk.sees("The sheet has its Total here already.")
    value = (desk.sees("Value", inside=SHEET).middle[0], desk.sees("XYZ", inside=SHEET).middle[1])
    desk.click(value, button=3)
    desk.menu("Add Alert*")
    desk.answer('No alert can watch "Value"*', "Escape")  # and not one on the price at that figure
    desk.gets_keys("Ravolt *")

    # The wheel still turns as the dialog opens below it.
    desk.click("XYZ", inside=SHEET)
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.wheel(-3, desk.sees("100", inside="Position"))
    desk.press("Return")
    desk.gets_keys("Ravolt *")

    # A box that he has emptied sells nothing, and a date may be typed with its slashes.
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("100", inside="Position")
    desk.press("BackSpace", "Return")
    desk.answer("Enter the number of shares. *", "Return")
    desk.gets_keys("Position")
    desk.type("50\t40\t11/13/2026\n")
    desk.gets_keys("Ravolt *")
    hold("XYZ", 50, ["11", "13"])
    for date, day in ("12.11.2026", "12"), ("2026/11/10", "10"):  # or as he writes it at home, or in Tokyo
        desk.click("XYZ", inside=SHEET)
        desk.menu("Quote Sheet", "Edit", "Position")
        desk.gets_keys("Position")
        desk.type(f"50\t40\t{date}\n")
        desk.gets_keys("Ravolt *")
        hold("XYZ", 50, ["11", day])

    # A hurried double click on the shares has a third click. It isn't for the price that has come up there, nor for the titles of a sheet.
    desk.click("XYZ", inside=SHEET)
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    price = desk.field("Price:", inside="Position").middle
    desk.press("Escape")
    sheet = desk.sees(SHEET, kind="AfxFrameOrView42")
    desk.click((sheet.left + 250, sheet.top + 12), times=3)
    desk.until(lambda: desk.windows()[SHEET][2] > 1500, "the sheet alone")
    title, first = desk.sees("Symbol", kind="text", inside=SHEET).middle
    desk.click((price[0], first), button=3)
    desk.menu("Position", "[#]Shares*")
    desk.click((title, price[1]))
    desk.type("IBM\n")
    hold("IBM", 400, ["11", "18"])
    desk.click(price, times=3)
    desk.gets_keys("Position")
    desk.type("500\n")
    desk.gets_keys("Ravolt *")
    desk.sees("500", kind="text", inside=SHEET)
