"""Ten symbols typed one after the other without looking, slips and all: the windows end at the last one, with the market's price."""
from desk import Desk

TYPED = "IBM\n msft\n AAAA\bB\n XYZ,5\n BUSY,\b\n IBM,DD\b\n ABC\b\b\b\bWIDE,15\n QQQ,W\n ES 1!,5\n MSFT,1\n".replace("\n ", "\n")

with Desk() as desk:
    desk.type("IBM,15\n")  # before the first window is there
    desk.click("*IBM,15 --*")

    # A list that opened first while the bar floated opens again in its place.
    def open_intervals():
        desk.point("Interval:")  # the bar may still be on its way
        box = desk.field("Interval:")
        desk.click((box.left + box.width - 8, box.middle[1]))
        desk.sees("Weekly", kind="cell")
        desk.press("Escape")

    grip = desk.field("Symbol:")
    desk.drag((6, grip.middle[1]), (400, 400))
    desk.until(lambda: desk.field("Symbol:").top > grip.top + 100, "the floating bar")
    open_intervals()
    floating = desk.field("Symbol:")
    desk.click((floating.left + 100, floating.top - 18), times=2)
    desk.until(lambda: desk.field("Symbol:").top < grip.top + 100, "the bar in its place")
    open_intervals()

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
    desk.sees("ZZTOP*not found.", inside="Ravolt")
    assert desk.field("Symbol:").text.endswith("MSFT"), "The bar claims a symbol that no window has"
    desk.answer("ZZTOP*not found.", "Return", inside="Ravolt")
    desk.until(is_live, "both windows at MSFT")
    desk.press("minus", "minus")
    desk.type("ibm\n")
    desk.sees("--ibm is no symbol.")
    desk.until(is_live, "both windows at MSFT")
    desk.type("ZZTOP\nIBM\n")  # the next one comes before the message, which nobody needs then
    desk.sees(kind="EChartView", inside="*:IBM,1 --*")
    for symbol, pause in (("IBM", 0), ("WIDE", 2)):  # by somebody who hasn't looked up, and by one who has read it
        desk.type("ZZYY\n")
        desk.sees("OK")
        desk.hands("sleep", pause)
        desk.type(symbol + "\n")
        desk.sees(kind="EChartView", inside=f"*:{symbol},1 --*")
        desk.sees_no("OK")
    last = desk.sees("$INDU", inside="Watch List")
    desk.type("ZZYY\n")
    desk.click((last.left + 20, last.middle[1] + last.height + 4))  # the free line below, before the message comes
    desk.sees("OK")
    desk.type("DDD\n")
    desk.sees("DDD", inside="Watch List")
    desk.click("*:DDD,1 --*")
    desk.type("ZZYY\n")
    desk.sees("OK")
    last = desk.sees("DDD", inside="Watch List")
    desk.click((last.left + 20, last.middle[1] + last.height + 4))  # over the message, too, a click means what it meets
    desk.sees_no("OK")
    desk.type("GE\n")
    desk.sees("GE", inside="Watch List")
    desk.click("*:GE,1 --*")
    desk.type("MSFT\n")
    desk.until(is_live, "both windows at MSFT again")
    desk.type("IB")
    desk.sees("IB", kind="Edit")
    desk.press("Escape")
    desk.sees_no("IB", kind="Edit")
    desk.type("IBM\b\b\b\n")  # an emptied box means what is in force
    desk.until(lambda: desk.field("Symbol:").text.endswith("MSFT"), "the symbol in its box")
    desk.menu("Draw")
    desk.sees("Retracement", kind="item")
    desk.press("Escape")
    desk.sees_no("Retracement", kind="item")
    desk.press("alt")  # by mistake
    desk.type("5\n")
    title = desk.sees("*MSFT,5 --*")
    desk.type("MS")  # a click there gives up what he has begun, too
    desk.click((title.left + 400, title.top + 12))  # not on the same place, which might be a double click
    desk.type("MO\t15\n")  # a stock, though it begins like "Monthly"
    desk.sees(kind="EChartView", inside="*:MO,15 --*")
    desk.type("1\t\n")
    desk.sees("*:MO,1 --*")
    desk.menu("Studies", "Float Turnover Channel*")
    desk.sees("Float Turnover Channels")
    desk.press("Return")
    desk.sees("*needs bars of days*")  # which he has in hand already
    desk.type("MO,D\n")
    desk.sees(kind="EChartView", inside="*:MO,D --*")
    desk.type("MO,1\n")
    desk.sees("*:MO,1 --*")
    desk.click("ABC", inside="Watch List")
    for stock in ("KO", "T"):  # no window takes an interval from there
        desk.type(f"{stock}\n")
        desk.sees(f"*:{stock},1 --*")
    desk.click("*:T,1 --*")
    desk.type("IBM\t5\n")
    desk.sees(kind="EChartView", inside="*:IBM,5 --*")

    # The chart follows each symbol that is typed into a tape, not only the first, and the tape's ticks are no interval for charts.
    desk.menu("File", "New", "Time and Sales")
    for symbol in ("WIDE", "MSFT"):
        desk.type(symbol + "\n")
        desk.sees(f"*{symbol},T --*")
        desk.sees(kind="EChartView", inside=f"*{symbol},5 --*")
    assert desk.field("Interval:").text == "5", "Charts that always follow the bar's interval would turn into ticks"
    desk.press("ctrl+F4")
    desk.sees_no("*MSFT,T --*")

    # Each window has its own interval, also under a symbol that begins like one, and with the keys in the interval box.
    desk.menu("File", "New", "Bar Chart")
    desk.until(lambda: len(desk.find(kind="AfxFrameOrView42", text="*MSFT,5 --*")) == 2, "a second chart")
    desk.type("MSFT,W\n")
    desk.sees(kind="EChartView", inside="*MSFT,W --*")
    minutes = desk.sees(kind="EChartView", inside="*MSFT,5 --*")
    desk.click((minutes.left + 50, minutes.top + minutes.height - 100))  # where the second chart doesn't cover it
    desk.type("6758-TSE\n")
    desk.sees(kind="EChartView", inside="*6758-TSE,5 --*")
    weeks = desk.sees(kind="EChartView", inside="*MSFT,W --*")
    desk.click((weeks.left + weeks.width - 100, weeks.middle[1]))
    desk.click(desk.field("Interval:"))
    desk.type("WIDE\n")
    desk.sees(kind="EChartView", inside="*WIDE,W --*")

    # After Enter the arrows mean the window again, and a click into a box means all that stands there.
    weeks = desk.sees(kind="EChartView", inside="*WIDE,W --*")
    dates = lambda: [text.text for text in desk.find(kind="text", inside="*WIDE,W --*") if text.top > weeks.top + weeks.height - 40]
    newest = dates()
    desk.press("Down", *["Left"] * 9)
    desk.until(lambda: dates() not in ([], newest), "earlier weeks")
    desk.click(desk.field("Symbol:"))
    desk.type("IBM\n")
    desk.sees(kind="EChartView", inside="*:IBM,W --*")
    for half, whole in (("W", "D"), ("6", "15")):
        desk.click(desk.field("Interval:"))
        desk.type(half)
        desk.click(desk.field("Interval:"))
        desk.type(whole + "\n")
        desk.sees(kind="EChartView", inside=f"*:IBM,{whole} --*")
    symbols = desk.field("Symbol:")
    arrow = (symbols.left + symbols.width - 8, symbols.middle[1])
    desk.click(arrow)  # who doesn't find it in the list types it
    desk.type("ABC,W\n")
    desk.sees(kind="EChartView", inside="*:ABC,W --*")
    intervals = desk.field("Interval:")
    desk.click((intervals.left + intervals.width - 8, intervals.middle[1]))
    desk.sees("Quarterly", kind="cell")
    desk.type("6\n")  # and not the 60 of the list
    desk.sees(kind="EChartView", inside="*:ABC,6 --*")
    desk.type("30")  # so does he who has just changed the interval
    desk.click(arrow)
    desk.type("WIDE,W\n")
    desk.sees(kind="EChartView", inside="*:WIDE,W --*")
    desk.type("IBM\n")
    desk.sees(kind="EChartView", inside="*:IBM,W --*")
    desk.press("alt+Down")
    desk.click(desk.sees("Monthly", kind="cell"))
    desk.sees(kind="EChartView", inside="*:IBM,M* --*")
    desk.press("alt+Down", "Down", "Return")  # the list begins at what the box says
    desk.sees(kind="EChartView", inside="*:IBM,Q* --*")

    # Whoever pulls over a part of the symbol types another part.
    desk.type("XYZ,5\n")
    desk.sees("*:XYZ,5 --*")
    box = desk.field("Symbol:")
    desk.drag((box.left + 150, box.middle[1]), (box.left + 42, box.middle[1]))
    desk.type("ibm\n")
    desk.sees("NYSE:IBM,5 --*")

    # The middle button pastes what he had marked, in place of the whole symbol.
    desk.click(box, button=2)
    desk.until(lambda: desk.field("Symbol:").text == "XYZ", "the pasted symbol alone in the box")
    desk.type("\n")
    desk.sees("*:XYZ,5 --*")
    desk.type("IBM\n")

    # Slips, and a stock that is called like an interval.
    for text, chart in (("30,\n", "*:IBM,30 --*"), ("M,\bSFT,15\n", "*MSFT,15 --*"), ("W,60\n", "*:W,60 --*")):
        desk.type(text)
        desk.sees(kind="EChartView", inside=chart)

    desk.type("IBM,1h\n")
    desk.sees("1h is no interval.*")
    desk.press("ctrl+a")  # an alert needs none
    desk.gets_keys("Untriggered Alert on *IBM")
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*")

    # Who holds Ctrl+F4 a moment too long means one window.
    before = len(desk.windows())
    desk.hands("keydown", "ctrl", "keydown", "F4", "sleep", 1, "keyup", "F4", "keyup", "ctrl")
    desk.until(lambda: len(desk.windows()) == before - 1, "one window less")

    # Without any window a symbol opens its chart.
    desk.click("Watch List")
    desk.press("ctrl+F4")
    desk.answer("This quote sheet holds 9 symbols. Close it?", "y")
    desk.sees_no("Watch List")
    while desk.windows():
        before = len(desk.windows())
        desk.press("ctrl+F4")
        desk.until(lambda: len(desk.windows()) < before, "one window less")
    for text, chart in (("MSFT,15\n", "*MSFT,15 --*"), ("XYZ\n", "*XYZ,15 --*")):
        desk.type(text)
        desk.sees(kind="EChartView", inside=chart)

    # On the list of overlays, too, the first letter belongs to the symbol.
    desk.menu("Studies", "Overlay Expression*")
    for symbol in ("ABC", "GE", "F"):
        desk.gets_keys("Overlay Expressions")
        desk.type(symbol)
        desk.sees(symbol, kind="Edit", inside="Overlay Expression")
        desk.press("Return")
        desk.sees(f"{symbol} MAVG*", inside="Overlay Expressions")
    desk.gets_keys("Overlay Expressions")
    desk.type("IBM")
    desk.sees("IBM", kind="Edit", inside="Overlay Expression")
    desk.click(desk.field("Short Nickname", inside="Overlay Expression"))  # where its name stands already
    desk.type("mine\n")
    desk.sees("mine MAVG*", inside="Overlay Expressions")
