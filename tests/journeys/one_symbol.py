"""The framed row of a sheet and the expression bar name one symbol: an alert is meant for the same one that Delete takes."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")

    def means(symbol, sheet, asks=False):
        """Both keys, and then the row is gone."""
        desk.until(lambda: desk.field("Symbol:").text.endswith(symbol), f"{symbol} in the bar")
        desk.press("ctrl+a")
        desk.gets_keys(f"Untriggered Alert on *{symbol}")
        desk.press("Escape")
        desk.gets_keys("Ravolt *")
        desk.press("Delete")
        if asks:
            desk.answer(f"Delete *{symbol}[?]", "y")
        desk.sees_no(symbol, inside=sheet)

    # A hasty click ends a little further on in its row. Behind a symbol from the list he types what he does behind one that he has typed.
    row = desk.sees("IBM", inside="Watch List")
    desk.drag((row.left + 10, row.middle[1]), (row.left + 40, row.middle[1]))
    desk.sees("*IBM,5 --*")
    desk.click("*IBM,5 --*")
    desk.type("XYZ\n")
    desk.sees("*XYZ,5 --*")
    box = desk.field("Symbol:")
    desk.click((box.left + box.width - 8, box.middle[1]))
    desk.click(desk.sees("*IBM", kind="cell"))
    desk.type("15\n")
    desk.sees("*IBM,15 --*")
    desk.type("5\n")

    # A list that was imported is what he works with now, whatever he had clicked before.
    desk.click("WIDE", inside="Watch List")
    desk.sees("*WIDE,5 --*")
    (desk.home / "banks.sym").write_text("MSFT\nORCL\nIBM\nQCOM\n")
    desk.menu("File", "New", "Quote Sheet")
    desk.menu("Quote Sheet", "Import", "Symbols...")
    desk.gets_keys(kind="QFileDialog")
    desk.type(f"{desk.home}/banks.sym\n")
    desk.sees("QCOM", inside="banks")
    means("MSFT", "banks")
    means("ORCL", "banks")
    desk.press("End", "Delete")
    desk.answer("Delete *QCOM[?]", "y")  # no other takes the last one's place
    desk.sees_no("QCOM", inside="banks")
    desk.until(lambda: desk.field("Symbol:").text.endswith("IBM"), "the row that is left in the bar")
    desk.press("Up")
    sheet = desk.sees("banks")
    desk.click((sheet.left + sheet.width - 54, sheet.top + 14))  # minimised, until the end

    # In the morning the charts show a symbol that the sheet doesn't have.
    desk.click("Watch List")
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.until(desk.has_quotes, "quotes")
    desk.sees("*:GE,5 --*")
    desk.until(lambda: desk.field("Symbol:").text.endswith("GE"), "the charts' symbol in the bar")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *GE")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.press("Delete")
    desk.answer("Delete *WIDE[?]", "y")  # the row that he had chosen
    means("$INDU", "Watch List")

    # Or the charts have it, since the row was the last that he had turned to, and only a column came after it.
    desk.click("MSFT", inside="Watch List")
    desk.sees("*:MSFT,5 --*")
    desk.click("Net%", inside="Watch List", button=3)
    desk.menu("Insert")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.until(desk.has_quotes, "quotes")
    means("MSFT", "Watch List", asks=True)  # he chose it yesterday
    desk.menu("Window", "*banks")
    desk.until(lambda: desk.field("Symbol:").text.endswith("IBM"), "the restored sheet's symbol in the bar")

    # What he types in a window goes on meaning all when he has closed that or tabbed away from it.
    for leave in ("ctrl+F4", "ctrl+Tab"):
        desk.menu("Window", "*Watch List")
        desk.click("ABC", inside="Watch List")
        desk.menu("File", "New", "Time and Sales")
        desk.type("GE\n")
        desk.sees("*:GE,5 --*")
        desk.press(leave)
        desk.until(lambda: desk.field("Symbol:").text.endswith("GE"), "the typed symbol in the bar")
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on *GE")
        desk.press("Escape")
        desk.gets_keys("Ravolt *")

    # A chart that he closes takes its interval with it.
    desk.menu("File", "New", "Bar Chart")
    desk.type("GE,D\n")
    desk.sees("*:GE,D --*")
    desk.press("ctrl+F4")
    desk.until(lambda: desk.field("Interval:").text == "5", "the interval of the chart that is left")

    # He looks through the hot lists, and down one of them, and still means what the charts show.
    desk.menu("File", "New", "Hot List...")
    desk.click("OK", inside="Hot Lists")
    desk.sees("KEV", inside="US Stocks: Point Gainers*")
    desk.press("F9")
    desk.sees("1", inside="US Stocks: *", kind="text")
    desk.press("Next")
    desk.until(lambda: not desk.field("Symbol:").text.endswith("GE"), "the row at which he looks in the bar")
    desk.press("F8")
    desk.sees("KEV", inside="US Stocks: Point Gainers*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *GE")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.press("ctrl+F4")

    # An option has two names.
    desk.menu("File", "New", "Quote Sheet")
    desk.type("ibm dec105p\n")
    desk.sees("IBM XA", inside="Quote*")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("4\t2\n")
    desk.gets_keys("Ravolt *")
    desk.click("IBM XA", inside="Quote*")
    desk.press("F2")
    desk.type("ibm dec105p\n")  # which asks nothing about the position
    desk.press("ctrl+F4")
    desk.answer("This quote sheet holds positions. Close it[?]", "y")

    # A chain that comes while he is at the next symbol leaves that in the bar.
    desk.click("ABC", inside="Watch List")
    desk.press("alt+f", "n", "p")
    desk.type("GE\n")
    desk.sees("*Call", inside="Quote*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *GE")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.press("ctrl+F4")
    desk.answer("This quote sheet holds * symbols. Close it[?]", "y")

    # The symbol that he has looked up in the evening is what the charts show in the morning, and what he enters then is for that.
    desk.menu("Window", "*Watch List")
    desk.click("ABC", inside="Watch List")
    desk.type("IBM\n")
    desk.sees("*:IBM,5 --*")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.until(desk.has_quotes, "quotes")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("*IBM", inside="Position")
