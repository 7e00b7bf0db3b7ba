"""An option that he held to its end stays over, also when a list replaces the rows: its name means next year's option by then. A sheet with
a whole chain goes on with the next month, without a strike that he has deleted."""
from desk import Desk

SHEET = "[Ww]atch*"
INDEX_OPTION = "$INDU JAN11200C"


def row(symbol):
    """The texts in its line."""
    line = desk.sees(symbol, kind="text", inside=SHEET)
    return [text.text for text in desk.find(kind="text", inside=SHEET) if text.top == line.top]


def has_price(symbol):
    return len(row(symbol)) > 2 and "Expired" not in row(symbol)


def shares_of_meant(desk):
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    shares = next(thing.text for thing in desk.find(inside="Position") if thing.state == "focus")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    return shares


with Desk("2027-01-15 15:00") as desk:  # a Friday
    for symbol in ("XYZ AI", "XYZ AH", INDEX_OPTION):
        desk.click("$INDU", inside=SHEET)
        desk.press("Insert")
        desk.type(f"{symbol}\n")
        desk.until(lambda: has_price(symbol), f"the price of {symbol}")
    desk.click("XYZ AH", inside=SHEET)
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("5\n")
    desk.gets_keys("Ravolt *")
    desk.menu("Quote Sheet", "Export", "Symbols plus Totals*")
    desk.gets_keys(kind="QFileDialog")
    desk.type("watched.sym\n")
    desk.gets_keys("Ravolt *")
    desk.click("XYZ", inside=SHEET)
    desk.menu("Quote Sheet", "Symbols", "Option Chains...")
    desk.type("\n")
    desk.sees("XYZ JAN27 10 Call", inside="Quote")
    for month, notches in ("JAN27", -30), ("FEB27", 30):
        desk.click(f"XYZ {month} 45 Call", inside="Quote")
        desk.press("Delete")
        desk.sees_no(f"XYZ {month} 45 Call", inside="Quote")
        desk.wheel(notches, f"XYZ {month} 40 Call")
    desk.menu("Window", "Tile Vertically")
    desk.press("ctrl+s")
    desk.end()

    desk.skip_to("2027-01-19 10:30")  # a Tuesday
    desk.start()
    desk.sees("XYZ FEB27 10 Call", inside="Quote")
    desk.sees_no("*JAN27*", inside="Quote")
    desk.sees_no("Expired*", inside="Quote")
    desk.wheel(-30, "XYZ FEB27 40 Call")
    desk.sees("XYZ MAR27 40 Call", inside="Quote")
    assert not desk.find("XYZ MAR27 45 Call", inside="Quote"), "A strike that he has deleted came back"
    desk.until(lambda: "Expired" in row(INDEX_OPTION), f"the end of {INDEX_OPTION}")
    for symbol in ("XYZ AI", "XYZ AH"):
        desk.until(lambda: "Expired" in row(symbol), f"the end of {symbol}")
        desk.click(symbol, inside=SHEET)
        desk.press("F2")
        desk.type(f"{symbol}\n")
    desk.until(lambda: has_price("XYZ AI"), "the next option of that name, typed into a row that holds nothing")
    desk.click("XYZ AI", inside=SHEET)
    desk.press("Delete")
    desk.sees_no("XYZ AI", inside=SHEET)
    desk.menu("Quote Sheet", "Import", "Symbols plus Totals*")
    desk.gets_keys(kind="QFileDialog")
    desk.type("watched.sym\n")
    desk.click("Replace*")
    desk.until(lambda: has_price("XYZ AI"), "the list's rows")
    desk.until(lambda: "Expired" in row("XYZ AH"), "the end of the option that he held")
    desk.click("XYZ AI", inside=SHEET)
    desk.press("Insert")
    desk.type("XYZ AH\n")
    ended = desk.sees("Expired", kind="text", inside=SHEET)
    desk.until(lambda: len(desk.find("XYZ AH", kind="text", inside=SHEET)) == 2, "both options of that name")
    living = next(text for text in desk.find("XYZ AH", kind="text", inside=SHEET) if text.top != ended.top)
    for _ in range(2):  # the linked chart shows the one that he clicks
        desk.click(living)
        desk.sees("NYSE:XYZ AH,5 -- XYZ JAN28 *")
        desk.click(ended)
        desk.sees("NYSE:XYZ AH has expired.", inside="(NYSE:XYZ AH,5)")
    desk.type("XYZ AH\n")
    desk.sees("NYSE:XYZ AH,5 -- XYZ JAN28 *")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.sees("NYSE:XYZ AH,5 -- XYZ JAN28 *")
    assert shares_of_meant(desk) != "5", "The name that he has typed means the option that he held"
    desk.click(ended)
    desk.sees("NYSE:XYZ AH has expired.", inside="(NYSE:XYZ AH,5)")
    assert shares_of_meant(desk) == "5", "The clicked option isn't the one that he held"
    desk.press("ctrl+F4")
    desk.click("No", inside="Ravolt")
    desk.sees("XYZ AH", inside=SHEET)

    # A chart that keeps its symbol stays with the one that is over when another window brings a stock or an interval. Pulled there, each of
    # the two is what it is in the sheet.
    desk.click(min(desk.find("Sym", inside="(NYSE:XYZ AH,5)"), key=lambda text: text.left))
    desk.click("Intv", inside="(NYSE:XYZ AH,5)")
    desk.click("MSFT", inside=SHEET)
    depth = desk.sees("NYSE:MSFT -- *")
    desk.type("15\n")
    desk.sees("NYSE:XYZ AH has expired.", inside="(NYSE:XYZ AH,15)")
    chart = desk.sees(kind="EChartView")
    desk.drag(living, chart)
    desk.sees("NYSE:XYZ AH,15 -- XYZ JAN28 *")
    desk.drag(ended, chart)
    desk.sees("NYSE:XYZ AH has expired.", inside="(NYSE:XYZ AH,15)")
    desk.drag(ended, depth)
    desk.sees("NYSE:XYZ AH -- Expired 01/15/2027")
