"""Delete and what is typed mean the row of a sheet that was touched last, and a question comes where something else was touched since."""
from desk import Desk

SHEET = "Watch List"

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")

    def choose(symbol):
        desk.click(symbol, inside=SHEET)
        desk.sees(f"*:{symbol},5 --*")

    # Over the volume it would remove that from a chart.
    choose("BUSY")
    desk.hover("Volume", inside="*:BUSY,5 --*")
    desk.press("Delete")
    desk.answer("Delete *BUSY[?]", "Return")

    # He may mean a line that he points at there, too.
    chart = desk.sees(kind="EChartView", inside="*:BUSY,5 --*")
    start, end, middle = ((chart.left + x, chart.top + 60) for x in (100, 300, 200))
    desk.click("*:BUSY,5 --*")
    desk.menu("Draw", "Line")
    desk.drag(start, end)
    desk.press("Escape")
    choose("ABC")
    choose("BUSY")
    desk.hover(middle)
    desk.press("Delete")
    desk.answer("Delete *BUSY[?]", "Return")

    # Its own symbol leads the keys to the marked interval.
    desk.type("BUSY\n")
    desk.press("Delete")
    desk.answer("Delete *BUSY[?]", "Return")

    choose("BUSY")
    desk.click("*:BUSY --*")
    sheet = desk.sees(SHEET)
    desk.click((sheet.left + 250, sheet.top + 14))  # its caption
    desk.press("Delete")
    desk.answer("Delete *BUSY[?]", "y")
    desk.sees_no("BUSY", inside=SHEET)
    desk.press("Delete")  # the next one
    desk.sees_no("WIDE", inside=SHEET)

    # The menu that has removed a column lay over the rows.
    choose("ABC")
    desk.click("Net", inside=SHEET, button=3)
    desk.menu("Delete")
    desk.sees_no("Net", inside=SHEET)
    desk.press("Delete")
    desk.answer("Delete *ABC[?]", "Return")

    # The menu bar's commands mean the column of the last click, which nothing shows.
    choose("ABC")
    for verb in "Delete", "Clear":
        desk.menu("Quote Sheet", verb, "Column")
        desk.answer(f"{verb} the column Symbol[?]", "n")
        desk.sees("Symbol", inside=SHEET)

    # Who has changed a column means the row.
    choose("ABC")
    desk.click("Net%", inside=SHEET, button=3)
    desk.menu("Prices", "Open (O)")
    desk.sees("Open", inside=SHEET)
    desk.press("Delete")
    desk.answer("Delete *ABC[?]", "Return")

    # A symbol that no market can have is refused, and the next alert isn't for the stock before.
    desk.press("End", "Down")
    desk.type("^GSPC\n")
    desk.sees("^GSPC not found.")
    desk.press("ctrl+a")
    desk.sees("^GSPC not found.", kind="QLabel")
    desk.answer("^GSPC not found.", "Return")

    # Who only moves the sheet goes on in it.
    choose("XYZ")
    desk.click((sheet.left + 250, sheet.top + 14))
    desk.press("Delete")
    desk.sees_no("XYZ", inside=SHEET)

    # A row that is pulled to where nothing takes it is the chosen one.
    choose("ABC")
    desk.drag(desk.sees("MSFT", inside=SHEET), desk.sees("Ready"))
    desk.until(lambda: desk.field("Symbol:").text.endswith("MSFT"), "the pulled symbol in the bar")
    desk.press("Delete")
    desk.sees_no("MSFT", inside=SHEET)
    desk.sees("ABC", inside=SHEET)

    # One that he has only begun to type is meant, too.
    choose("ABC")
    desk.type("ibm")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("*IBM*", inside="Position")
    desk.press("Escape")
    choose("ABC")
    desk.type("ibm")
    desk.menu("Quote Sheet", "Delete", "Row")
    desk.answer("Delete *ABC[?]", "n")
    desk.press("Escape")
    desk.click("*:ABC,5 --*")
    desk.type("ibm")
    desk.menu("Chart", "Add Alert...")
    desk.gets_keys("Untriggered Alert on *IBM")
    desk.press("Escape")
    choose("ABC")

    # A new line gets what he types, also behind a symbol for the chart.
    desk.type("IBM\n")
    desk.sees("*:IBM,5 --*")
    desk.menu("Quote Sheet", "Insert", "Divider")
    desk.type("Banks\n")
    desk.sees("[#]Banks", inside=SHEET)

    # So it is behind what he clears.
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    desk.menu("Quote Sheet", "Clear", "Sheet")
    desk.answer("Are you sure*", "y")
    desk.type("IBM\n")
    desk.sees("IBM", inside=SHEET)

    # The menu's commands mean the row of the symbol that was typed, and the next key does, too.
    desk.type("XYZ\n")
    desk.sees("XYZ", inside=SHEET)
    choose("IBM")
    desk.type("XYZ\n")
    desk.sees("*:XYZ,5 --*")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("*XYZ*", inside="Position")
    desk.press("Escape")
    desk.sees_no("Use Bid*")
    desk.press("Delete")
    desk.sees_no("XYZ", inside=SHEET)
    desk.sees("IBM", inside=SHEET)

    # So does a new window.
    desk.press("End", "Down")
    desk.type("MSFT\n")
    desk.sees("*:MSFT,5 --*")
    desk.menu("Quote Sheet", "New", "Tabular Bar")
    desk.until(lambda: len(desk.find("*:MSFT,5 --*", kind="AfxFrameOrView42")) > 1, "its table beside the chart")

    # Of a stock that stands twice they mean the row with the position.
    desk.click("Watch List")
    desk.press("End", "Down")
    desk.type("IBM\n")
    desk.press("Up")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("300\t20\n")
    desk.sees_no("Use Bid*")
    desk.press("Home", "Down")
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    desk.type("IBM\n")
    desk.sees("*:IBM,5 --*")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("300", inside="Position")
    desk.type("50\n")  # for GE, maybe
    desk.answer("*IBM has a position of 300 shares at 20.00. Replace it[?]", "Return")
    desk.gets_keys("Position")
    desk.sees("50", inside="Position")
    desk.press("Escape")
    desk.click("Watch List")
    desk.press("End", "Down")
    desk.type("IBM\n")  # another lot
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees_no("300", inside="Position")
    desk.press("Escape")
    desk.click(desk.field("Symbol:"))
    desk.type("IBM\n")  # and not that lot
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("300", inside="Position")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.press("Delete")
    desk.answer("*position in *IBM (300 shares*", "n")

    # One stock with its position after the other.
    desk.click("Watch List")
    desk.press("End", "Down")
    desk.type("KO\n")
    desk.sees("KO", inside="Watch List")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("50\t60\n")
    desk.sees_no("Use Bid*")
    desk.type("PEP\n")
    desk.sees("PEP", inside="Watch List")

    # A symbol that is typed with a menu open chooses nothing there; a letter alone does.
    for symbol in ("DRI", "$INDU"):
        desk.click("PEP", inside="Watch List", button=3)
        desk.sees("Delete*", kind="item")
        desk.type(f"{symbol}\n")
        desk.sees(f"*{symbol},5 --*")
    desk.click("PEP", inside="Watch List", button=3)
    desk.sees("Delete*", kind="item")
    desk.type("D")
    desk.sees("Row", kind="item")
    desk.type("R")
    desk.sees_no("PEP", inside="Watch List")
