"""The README's first five minutes, step by step."""
from desk import Desk

BLUE, TEAL = (47, 98, 207), (19, 119, 122)  # a study's line, a drawn one

with Desk() as desk:
    # A symbol.
    desk.click("MSFT", inside="Watch List")
    desk.sees("*MSFT,5 --*")
    desk.sees("*MSFT --*")
    desk.click("*MSFT,5 --*")
    desk.type("XYZ,T\n")
    desk.sees("*XYZ,T* --*")
    desk.type("IBM,D\n")
    chart = desk.sees(kind="EChartView", inside="*IBM,D --*")

    # A study.
    desk.menu("Studies", "RSI")
    desk.sees("RSI(14)")
    desk.menu("Studies", "Bollinger Bands*")
    desk.click("OK", inside="*Bollinger*")
    desk.sees_no("*Bollinger*", kind="Dialog")
    desk.until(lambda: desk.count(BLUE, chart) > 1000, "the bands")
    rsi = [spot for spot in desk.spots(BLUE, chart) if spot[0] < chart.left + 700][-1]
    desk.click(rsi)
    desk.click(rsi, button=3)
    desk.click("Remove Study")
    desk.sees_no("RSI(14)")

    # A line.
    desk.menu("Draw", "Line")
    desk.drag((chart.left + 200, chart.top + 300), (chart.left + 600, chart.top + 200))
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.menu("Draw", "Pointer")

    # A sheet.
    index = desk.sees("$INDU", inside="Watch List")
    desk.click((index.left, index.top + 3 * index.height // 2))
    desk.type("AAA\n")
    desk.until(lambda: desk.find(desk.market.last("AAA"), inside="Watch List"), "its price")
    desk.click("Net%", button=3)
    desk.menu("Bid/Ask", "Bid (B)")
    desk.sees("Bid", inside="Watch List")
    desk.click("AAA", inside="Watch List")
    desk.press("ctrl+c")  # a picture, which other sheets take for its row
    desk.menu("File", "New", "Quote Sheet")
    desk.sees("Quote", kind="AfxFrameOrView42")
    desk.press("ctrl+v")
    desk.sees("AAA", inside="Quote")
    desk.press("ctrl+F4")
    desk.sees_no("Quote", kind="AfxFrameOrView42")

    # An alert, below the price.
    desk.click("*AAA,D --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:AAA")
    desk.choose("Direction:", "At or Above*")
    desk.click(desk.field("Target:"))
    desk.type(f"{float(desk.market.last('AAA')) - 1:.2f}\n")
    desk.click("OK", inside="Triggered Alert on NYSE:AAA")
    desk.sees_no("Triggered Alert*")

    # Keep it, with the line on its symbol's chart.
    desk.click("IBM", inside="Watch List")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.menu("File", "Save Workspace")
    windows = desk.windows()
    desk.end()
    desk.start()
    desk.until(lambda: desk.windows() == windows, f"the same windows: {windows}")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.sees("Bid", inside="Watch List")
