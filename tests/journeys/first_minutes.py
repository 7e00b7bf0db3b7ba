"""The README's first five minutes, word for word."""
from fnmatch import fnmatchcase

from desk import PATIENCE, Desk

BLUE, TEAL = (47, 98, 207), (19, 119, 122)  # a study's line, a drawn one
LINKED = (46, 160, 90)  # the lamp of a window that follows
FIRED = "Triggered Alert on NYSE:AAA"

with Desk(speed=10) as desk:  # the price soon reaches the alert
    def follows():
        lamp = desk.sees("Sym", inside="*IBM,D --*")
        lamp.left -= 13
        return desk.count(LINKED, lamp) > 0

    # 1. A symbol. The window keeps its own while its Sym isn't green.
    desk.click("MSFT", inside="Watch List")
    desk.sees("*MSFT,5 --*")
    desk.sees("*MSFT --*")
    desk.click("*MSFT,5 --*")
    for typed in "XYZ,5", "XYZ,T", "IBM,D":
        desk.type(typed + "\n")
        desk.sees(f"*:{typed}* --*")
    assert follows(), "Its Sym isn't green"
    desk.click("Sym", inside="*IBM,D --*")
    desk.until(lambda: not follows(), "another kind of link")
    desk.click("MSFT", inside="Watch List")
    desk.sees("*MSFT --*")
    desk.click("Sym", inside="*IBM,D --*", times=4)  # through the other kinds, and back to the green one
    desk.until(follows, "the green Sym")
    desk.click("XYZ", inside="Watch List")
    desk.sees("*XYZ,D --*")

    # 2. A study.
    desk.click("*XYZ,D --*")
    chart = desk.sees(kind="EChartView")
    desk.menu("Studies", "RSI")
    desk.sees("RSI(14)")
    desk.menu("Studies", "Bollinger Bands*")
    desk.click("OK", inside="*Bollinger*")
    desk.sees_no("*Bollinger*", kind="Dialog")
    desk.until(lambda: desk.count(BLUE, chart) > 1000, "the bands")
    rsi = [spot for spot in desk.spots(BLUE, chart) if spot[0] < chart.left + 700][-1]
    desk.click(rsi)
    desk.click(rsi, button=3)
    desk.menu("Preferences...")
    desk.press("Escape")
    desk.click(rsi, button=3)
    desk.click("Remove Study")
    desk.sees_no("RSI(14)")

    # 3. A line, which the window shows with its symbol.
    desk.menu("Draw", "Line")
    desk.drag((chart.left + 200, chart.top + 300), (chart.left + 600, chart.top + 200))
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.menu("Draw", "Pointer")
    desk.click("MSFT", inside="Watch List")
    desk.until(lambda: not desk.count(TEAL, chart), "a chart without the line")

    # 4. A sheet.
    index = desk.sees("$INDU", inside="Watch List")
    desk.click((index.left, index.top + 3 * index.height // 2))
    desk.type("AAA\n")
    desk.until(lambda: desk.find(desk.market.last("AAA"), inside="Watch List"), "its price")
    desk.click("Net%", button=3)
    desk.menu("Bid/Ask", "Bid (B)")
    desk.sees("Bid", inside="Watch List")
    desk.menu("File", "New", "Quote Sheet")
    desk.sees("Quote", kind="AfxFrameOrView42")
    desk.press("ctrl+F4")
    desk.sees_no("Quote", kind="AfxFrameOrView42")

    # 5. An alert, which comes with a trade above the price. One below it waits for a fall.
    for distance, direction in (-5, "At or Below*"), (0.02, "At or Above*"):
        desk.click("*AAA,D --*")
        desk.freeze("market")  # nobody trades while he types
        symbol = desk.sees("AAA", inside="Watch List")
        row = [text for text in desk.find(kind="text", inside="Watch List") if text.top == symbol.top and text.left > symbol.left]
        last = min(row, key=lambda text: text.left)
        target = f"{float(last.text) + distance:.2f}"
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:AAA")
        desk.type(target)
        desk.until(lambda: fnmatchcase(desk.field("Direction:").text, direction), f"the direction {direction}")
        desk.click("OK", inside="Untriggered Alert*")
        desk.sees_no("Untriggered Alert*")
        desk.thaw("market")
    desk.until(lambda: desk.find(FIRED), "the alert", 3 * PATIENCE)
    assert desk.field("Target:", inside=FIRED).text == target, "The other alert has come"
    desk.click("OK", inside=FIRED)
    desk.sees_no(FIRED)

    # 6. Keep it, with the line on its symbol's chart.
    desk.click("XYZ", inside="Watch List")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.menu("File", "Save Workspace")
    windows = desk.windows()
    desk.end()
    desk.start()
    desk.until(lambda: desk.windows() == windows, f"the same windows: {windows}")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.sees("Bid", inside="Watch List")

    # The settings, and the help on the window that he is in.
    desk.menu("View", "Preferences...")
    desk.press("F1")
    desk.gets_keys("Help - Preferences")
    desk.click(desk.sees("Help - Preferences", kind="Dialog"))
    desk.gets_keys("Help - Preferences")  # not behind them, where the click would have met their page
    desk.press("Escape")
    desk.gets_keys("Preferences")
    desk.press("Escape")
    desk.press("F1")
    desk.gets_keys("Help - Quote sheet")
