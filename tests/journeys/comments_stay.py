"""A comment that somebody has written stays, whatever he does next; only Escape takes it back. A symbol stays behind a command, and the command
goes when he keeps the old one."""
from desk import Desk

with Desk() as desk:
    def cell(symbol):
        """Of the comment, in the row of a symbol."""
        return desk.sees("Comment", kind="text", inside="Watch List").middle[0], desk.sees(symbol, kind="text", inside="Watch List").middle[1]

    def comments():
        return {text.text for text in desk.find(kind="text", inside="Watch List")} & {"sell half at 44.60", "wait", "no", "dip", "thin", "flat", "above 110"}

    desk.click("Net%", inside="Watch List", button=3)
    desk.menu("Instrument", "Comment (Com)")
    def turn_to_an_alert():
        desk.menu("Alerts", "Add Alert")
        desk.gets_keys("Untriggered Alert*")
        desk.press("Escape")
        desk.type("QQQ\n")
        desk.sees("*QQQ,5 --*")

    def leave_a_menu():
        desk.press("alt+t")
        desk.sees("*Data Manager*", kind="item")
        desk.press("Escape")
        desk.type("QQQ\n")
        desk.sees("*QQQ,5 --*")

    def call_off_closing():
        desk.press("ctrl+F4")
        desk.answer("This quote sheet holds comments*", "n")
        desk.type("XYZ\n")
        desk.sees("*XYZ,5 --*")

    def save_by_habit():
        desk.press("ctrl+s")
        desk.type(" 110")
        desk.press("ctrl+s", "Escape")

    for symbol, text, then in [("MSFT", "sell half at 44.60", lambda: desk.click("IBM", inside="Watch List")),
                               ("XYZ", "no", lambda: desk.press("Escape")),
                               ("ABC", "wait", lambda: desk.click("*,5 --*")),
                               ("BUSY", "dip", turn_to_an_alert),
                               ("WIDE", "thin", call_off_closing),
                               ("$INDU", "flat", leave_a_menu),
                               ("IBM", "above", save_by_habit)]:
        desk.click(cell(symbol), times=2)
        desk.sees(kind="Edit", inside="Watch List")
        desk.type(text)
        then()

    # A copied one goes into another row's.
    desk.click(cell("IBM"), times=3)  # in a hurry
    desk.sees("above 110", kind="Edit", inside="Watch List")
    desk.press("ctrl+c", "Escape")
    desk.click(cell("XYZ"))
    desk.press("ctrl+v")
    desk.until(lambda: len(desk.find("above 110", kind="text", inside="Watch List")) == 2, "the comment in both rows")

    # Behind a symbol that he has looked up it is no list of stocks, and that one's own comment isn't written over unasked.
    desk.click(cell("MSFT"), times=2)
    desk.sees("sell half at 44.60", kind="Edit", inside="Watch List")
    desk.press("ctrl+c", "Escape")
    desk.click(cell("XYZ"))
    desk.type("MSFT\n")
    desk.sees("*MSFT,5 --*")
    desk.press("ctrl+v")
    desk.answer("Replace the comment on *XYZ[?]*", "Return")
    for way in lambda: desk.menu("Quote Sheet", "Edit", "Comment"), lambda: desk.press("F2"):
        way()
        desk.answer('*MSFT has the comment "sell half at 44.60". Change it[?]', "Return")
        desk.sees_no(kind="Edit", inside="Watch List")

    # F2 means the clicked cell, unless a stock was typed that the sheet doesn't have.
    desk.click(cell("IBM"))
    desk.type("ORCL\n")
    desk.sees("*ORCL,5 --*")
    desk.press("F2")
    desk.answer("ORCL isn't in this quote sheet.", "Return")
    desk.click(cell("XYZ"))
    desk.sees("*XYZ,5 --*")
    desk.type("ZZX\n")  # a slip, behind which the bar goes back to the row's stock
    desk.until(lambda: desk.field("Symbol:").text.endswith("XYZ"), "the chart's symbol in the bar")
    desk.press("F2")
    desk.answer("ZZX not found.", "Return", inside="Ravolt")
    desk.sees_no(kind="Edit", inside="Watch List")
    desk.click(cell("IBM"))
    desk.press("F2")
    desk.sees("above 110", kind="Edit", inside="Watch List")
    desk.press("Escape")
    desk.click("IBM", inside="Watch List")
    desk.press("F2", "ctrl+a")
    desk.type("KO")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.answer("Take the comments on *IBM over to KO[?]*", "Escape")
    desk.type("XYZ\n")
    desk.sees("*XYZ,5 --*")

    # One stock with all that is entered for it after the other.
    desk.click("$INDU", inside="Watch List")
    desk.press("Down")
    desk.type("GOOG\n")
    desk.sees("GOOG", inside="Watch List")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.press("minus")
    desk.until(lambda: "checked" in desk.sees("Short", kind="Button").state, "a short position")
    desk.press("BackSpace")  # takes the minus back
    desk.until(lambda: "checked" in desk.sees("Long", kind="Button").state, "a long position")
    desk.type("50\t60\n")
    desk.gets_keys("Ravolt *")
    desk.menu("Quote Sheet", "Edit", "Comment")
    desk.sees(kind="Edit", inside="Watch List")
    desk.press("Escape")
    desk.type("PEP")
    desk.press("ctrl+s")
    desk.sees("Ravolt * - 'Welcome To Ravolt Plus 6.0'")
    desk.end()
    desk.start()
    kept = {"sell half at 44.60", "wait", "dip", "thin", "flat", "above 110"}
    desk.until(lambda: comments() == kept, "the comments that were written")
    desk.sees("GOOG", inside="Watch List")
    desk.sees("PEP", inside="Watch List")

    # A total has none, and stays.
    desk.menu("Quote Sheet", "Insert", "Total")
    total, comment = desk.sees("Total", inside="Watch List"), desk.sees("dip", inside="Watch List")
    desk.click((comment.left + 5, total.middle[1]))
    desk.press("F2")
    desk.sees("A total has no comments.", kind="Edit")
    desk.type("as of noon\n")
    desk.sees_no(kind="Edit", inside="Watch List")
    desk.sees("*PEP,5 --*")
    desk.sees("Total", inside="Watch List")

    # The rows wait with their order while he writes down the column by which they are sorted.
    desk.menu("File", "New", "Quote Sheet")
    desk.type("ABC\nBUSY\nIBM\nWIDE\n")
    desk.sees("WIDE", inside="Quote*")
    desk.click("Comment", inside="Quote*")
    desk.sees("Quote (Sorted by Comment Ascending)")
    column = desk.sees("Comment", kind="text", inside="Quote*").middle[0]
    desk.click((column, desk.sees("ABC", inside="Quote*").middle[1]))
    for text in "zeta", "alpha", "mid", "beta":
        desk.press("F2")
        desk.type(text + "\n")
        desk.press("Down")
    for symbol, text in ("ABC", "zeta"), ("BUSY", "alpha"), ("IBM", "mid"), ("WIDE", "beta"):
        row = desk.sees(symbol, inside="Quote*").middle[1]
        desk.until(lambda: any(each.middle[1] == row for each in desk.find(text, inside="Quote*")), f"{text} for {symbol}")

    # Down a list F2 goes on with the comments, also behind a heading that it has opened and a stock that he has added meanwhile.
    desk.menu("File", "New", "Quote Sheet")
    desk.type("AAPL\n#Energy\nXOM\nCVX\n")
    desk.sees("CVX", inside="Quote")
    desk.click("Volume", inside="Quote", button=3)
    desk.menu("Instrument", "Comment (Com)")
    desk.click((desk.sees("Comment", kind="text", inside="Quote").middle[0], desk.sees("AAPL", inside="Quote").middle[1]))
    desk.press("F2")
    desk.type("core\n")
    desk.press("Down", "F2", "Escape", "Down", "F2")
    desk.type("hold\n")
    desk.press("Down", "Down")
    desk.type("SLB\n")
    desk.sees("SLB", inside="Quote")
    desk.press("Up", "F2")
    desk.type("new\n")
    for text in "AAPL", "core", "XOM", "hold", "CVX", "SLB", "new":
        desk.sees(text, inside="Quote")

    # In tables Enter, Tab and the arrows would have led to another cell. Nothing is written over here.
    desk.press("F2")
    desk.type(", half\n")
    desk.sees("new, half", inside="Quote")
    desk.press("Right", "F2")
    desk.sees("F2 changes Comment here*")
    desk.press("F2")
    desk.sees("new, half", kind="Edit", inside="Quote")
    desk.press("Escape")

    # There Home would have led to the row's first cell.
    desk.press("Home", "Delete")
    desk.answer("Delete this row, with *AAPL*", "n")
    desk.click("CVX", inside="Quote")
    desk.press("shift+space", "Delete")
    desk.answer("Delete *XOM*[?]", "n")
    desk.click("SLB", inside="Quote")

    # Who has chosen the symbol in the menu goes on with symbols.
    desk.press("Up")
    desk.menu("Quote Sheet", "Edit", "Symbol")
    desk.type("GE\n")
    desk.sees("GE", inside="Quote")
    desk.press("F2")
    desk.type("KO\n")
    desk.sees("KO", inside="Quote")
    desk.sees_no("GE", inside="Quote")
