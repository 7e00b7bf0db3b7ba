"""Ten symbols typed one after the other without looking, slips and all: the windows end at the last one, with the market's price."""
from desk import Desk

TYPED = "IBM\n msft\n AAAA\bB\n XYZ,5\n BUSY,\b\n IBM,DD\b\n ABC\b\b\b\bWIDE,15\n QQQ,W\n ES 1!,5\n MSFT,1\n".replace("\n ", "\n")

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.type(TYPED)
    desk.sees(kind="EChartView", inside="*MSFT,1 --*")
    depth = "*MSFT --*"
    desk.sees(kind="AfxFrameOrView42", inside=depth)

    def is_live():
        price = desk.market.last("MSFT")
        return desk.find(price, inside="*MSFT,1 --*") and desk.find(price, inside=depth)

    desk.until(is_live, "the market's last price in both windows")

    # One that doesn't exist leaves the windows where they are, and so does one that he gives up.
    desk.type("ZZTOP\n")
    desk.sees("ZZTOP*not found.")
    desk.press("Return")
    desk.until(is_live, "both windows at MSFT")
    desk.type("IB")
    desk.sees("IB", kind="Edit")
    desk.press("Escape")
    desk.sees_no("IB", kind="Edit")
    desk.type("5\n")
    desk.sees(kind="EChartView", inside="*MSFT,5 --*")
