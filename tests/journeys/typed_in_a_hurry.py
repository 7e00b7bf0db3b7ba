"""Ten symbols typed one after the other without looking, slips and all: the windows end at the last one, with the market's price."""
from desk import Desk

TYPED = "IBM\n msft\n AAAA\bB\n XYZ,5\n BUSY,\b\n IBM,DD\b\n ABC\b\b\b\bWIDE,15\n QQQ,W\n ES 1!,5\n MSFT,1\n".replace("\n ", "\n")

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.type(TYPED)
    desk.sees(kind="EChartView", inside="*MSFT,1 --*")
    depth = "*MSFT --*"
    desk.sees(kind="AfxFrameOrView42", inside=depth)

    def prices_agree():
        trade = desk.market.ask("TICKS", "MSFT", 0, 2**31 - 1, "TRADESONLY=T NTICS=1")[0]
        price = f"{int(trade[2]) / 100:.2f}"
        return all(desk.find(price, inside=window) for window in ("*MSFT,1 --*", depth))

    desk.until(prices_agree, "the market's last price in both windows")

    # One that doesn't exist leaves the chart where it is.
    desk.type("ZZTOP\n")
    desk.sees("ZZTOP*not found.")
    desk.press("Return")
    desk.sees(kind="EChartView", inside="*MSFT,1 --*")
