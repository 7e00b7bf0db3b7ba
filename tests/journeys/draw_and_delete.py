"""Keys go where the last click went: a line is drawn on a typed symbol, clicked and deleted; then the chart is scrolled."""
from desk import Desk

TEAL = (19, 119, 122)  # a new line


with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.type("MSFT,D\n")
    chart = desk.sees(kind="EChartView", inside="*MSFT,D --*")
    start, end = (chart.left + 200, chart.top + 400), (chart.left + 600, chart.top + 250)
    middle = (chart.left + 400, chart.top + 325)

    desk.menu("Draw", "Line")
    desk.drag(start, end)
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.press("Escape")  # the tool is put away
    desk.type("IBM\n")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "another symbol's chart, without the line")
    desk.type("MSFT\n")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line, which stays with its symbol")
    desk.click(middle)
    for look in (lambda: desk.click(middle, button=3), lambda: desk.press("Menu")):  # into its menu, which changes nothing
        look()
        desk.sees("*Clone*", kind="item")
        desk.press("Escape")
        desk.sees_no("*Clone*", kind="item")
    desk.press("Delete")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the line")

    desk.menu("Draw", "Line")
    for place in (start, end):  # drawn by clicks it goes, too
        desk.click(place)
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.press("Delete")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the line")
    desk.press("Escape")

    # In the list of lines neither a second Delete nor a double click on the button takes another one.
    for lower in (0, 50, 100):
        desk.menu("Draw", "Line")
        desk.drag((start[0], start[1] + lower), (end[0], end[1] + lower))
    desk.press("Escape")
    desk.menu("Draw", "Edit Lines...")
    desk.click("Line (*", inside="Lines")
    desk.press("Delete", "Delete")
    desk.click("Remove", inside="Lines", times=2)
    desk.press("Return")
    desk.gets_keys("Ravolt *")
    desk.menu("Draw", "Edit Lines...")
    left = desk.find("Line (*", inside="Lines")
    assert len(left) == 1, f"Of three lines two were removed, and these are left: {left}"
    desk.click(left[0])
    desk.press("Delete", "Return")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the lines")

    # A line that went wrong goes as it came, and the pane under it stays.
    for place in (desk.sees("Volume", inside="*MSFT,D --*"), chart):
        bottom = place.top + (120 if place is not chart else 300)
        desk.menu("Draw", "Line")
        desk.drag((chart.left + 200, bottom), (chart.left + 600, bottom - 60))
        desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
        if place is chart:
            desk.click((chart.left + 400, bottom - 30))  # with the tool still in hand
        else:
            desk.menu("Draw", "Pointer")
            desk.hover((chart.left + 400, bottom - 30))
        desk.press("Delete")
        desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the line")
        desk.press("Delete", "Escape", "Delete")
    desk.menu("Draw", "Notes", "Add Note")
    for left, text in ((200, "sold half"), (400, "stop at 44")):
        desk.click((chart.left + left, chart.top + 200))
        begun, rest = text.split(" ", 1)
        desk.type(begun)
        desk.press("ctrl+s")  # by habit
        desk.type(" " + rest)
        desk.sees(text, kind="Edit", inside="*MSFT,D --*")
        if left == 200:
            desk.click((chart.left + 600, chart.top + 300))  # only ends it
            desk.sees_no(kind="Edit", inside="*MSFT,D --*")
    desk.click((chart.left + 300, chart.top - 14))  # a title, which leaves the keys to the note
    desk.type("MSFT\n")
    desk.sees_no(kind="Edit", inside="*MSFT,D --*")
    desk.menu("Draw", "Pointer")
    note = desk.sees("stop at 44", inside="*MSFT,D --*")
    desk.click((note.left + 4, note.top + 5))  # chosen, as behind a pull
    desk.click((note.left + 40, note.top + 5), times=2)
    desk.sees_no("stop at 44", inside="*MSFT,D --*")
    desk.click((note.left + 4, note.top + 5), times=2)
    desk.sees("stop at 44", inside="*MSFT,D --*")
    desk.hover("Volume", inside="*MSFT,D --*")
    desk.type("MSFT\n")
    desk.press("Delete")  # the mouse only rests there

    dates = lambda: [text.text for text in desk.find(kind="text", inside="*MSFT,D --*") if text.top > chart.top + chart.height - 40]
    newest = dates()
    desk.press("Left", "Left")
    desk.until(lambda: dates() != newest, "earlier days")
    desk.press("Home")
    desk.until(lambda: dates() == newest, "today")
    desk.wheel(5, chart)
    desk.until(lambda: dates() != newest, "earlier days")
    desk.sees("Volume", inside="*MSFT,D --*")

    # Who has clicked among the prices may have missed a line there.
    desk.click((chart.left + 200, chart.top + 200))
    desk.hover((chart.left + 400, desk.sees("Volume", inside="*MSFT,D --*").top + 60))
    desk.press("Delete")
    desk.answer("Remove the pane Volume[?] Your last click was elsewhere.", "n")

    # Beside a line in a study's pane he may have meant that.
    bottom = desk.sees("Volume", inside="*MSFT,D --*").top + 120
    desk.menu("Draw", "Line")
    desk.drag((chart.left + 200, bottom), (chart.left + 600, bottom - 60))
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.press("Escape")
    desk.click((chart.left + 400, bottom - 80))
    desk.press("Delete")
    desk.answer("Remove this pane, and the lines and notes in it?", "n")
    desk.menu("Studies", "Remove All Studies")
    desk.answer("Remove all studies, and the lines and notes in their panes?", "n")
    desk.menu("Studies", "Edit Studies*")
    desk.click("Volume", inside="*Studies")
    desk.press("Delete")
    desk.answer("Remove this pane, and the lines and notes in it?", "n")
    desk.press("Escape")
    desk.press("ctrl+F4")
    desk.answer("This chart holds lines or notes. Close it?", "n")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")

    # A line that was clicked, and the mouse in another pane: he says which he means.
    desk.click((chart.left + 400, bottom - 30))
    desk.menu("Studies", "RSI")
    rsi = desk.sees("RSI*", inside="*MSFT,D --*")
    bottom = desk.sees("Volume", inside="*MSFT,D --*").top + 120
    desk.click((chart.left + 400, bottom - 30))
    desk.hover((chart.left + 400, rsi.top + 30))
    desk.press("Delete")
    desk.answer("Remove the pane RSI(14)[?] What you have selected in another one stays.", "y")
    desk.sees_no("RSI*", inside="*MSFT,D --*")
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    bottom = desk.sees("Volume", inside="*MSFT,D --*").top + 120

    # The second Delete of a hasty finger means nothing.
    desk.click((chart.left + 400, bottom - 30))
    desk.press("Delete")
    desk.hover((chart.left + 402, bottom - 31))
    desk.press("Delete")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the line")
    desk.sees("Volume", inside="*MSFT,D --*")
    desk.hover((chart.left + 410, bottom - 30))
    desk.hands("sleep", 0.3, "key", "Delete")  # no bouncing key is as slow
    desk.sees_no("Volume", inside="*MSFT,D --*")

    # Behind a typed symbol it takes the pane to which the mouse has been moved since.
    desk.menu("Studies", "RSI")
    rsi = desk.sees("RSI*", inside="*MSFT,D --*")
    desk.hover((chart.left + 400, rsi.top + 60))
    desk.type("MSFT\n")
    desk.press("Delete")
    desk.hover((chart.left + 420, rsi.top + 50))
    desk.sees("RSI*", inside="*MSFT,D --*")
    desk.press("Delete")
    desk.answer("Remove the pane RSI(14)[?] Your last click was elsewhere.", "y")
    desk.sees_no("RSI*", inside="*MSFT,D --*")

    # It takes the one into whose menu he has only looked.
    desk.menu("Studies", "RSI")
    rsi = desk.sees("RSI*", inside="*MSFT,D --*")
    desk.click((chart.left + 400, rsi.top + 60), button=3)
    desk.sees("Remove*Study", kind="item")
    desk.press("Escape")
    desk.sees_no("Remove*Study", kind="item")
    desk.press("Delete")
    desk.sees_no("RSI*", inside="*MSFT,D --*")

    # As a pane goes, those above it move down. A click that was on its way means the one that stood there.
    for study in ("Momentum", "MACD", "RSI"):
        desk.menu("Studies", study)
    macd, rsi = ((chart.left + 400, desk.point(f"{study}*", inside="*MSFT,D --*")[1] + 32) for study in ("MACD", "RSI"))
    desk.hands("mousemove", *rsi, "click", 1, "sleep", 0.4, "key", "Delete", "sleep", 0.05,
               "mousemove", *macd, "click", 1, "sleep", 0.12, "key", "Delete")
    desk.answer("Remove the pane M*[?] Your last click was elsewhere.", "n")  # on a slow computer the mouse is there before the key
    desk.menu("Studies", "Remove All Studies")
    desk.answer("Remove all studies[?]", "y")

    # From a note into another chart: the click only leads there, for the next symbol.
    desk.menu("File", "New", "Bar Chart")
    desk.menu("Window", "Tile Vertically")
    desk.menu("Draw", "Notes", "Add Note")
    for other, text in zip(desk.find(kind="EChartView"), ("watch", "IBM,D\n")):
        desk.click((other.left + 100, other.top + 90))
        desk.type(text)
    desk.sees("*IBM,D --*")

    # Escape puts the tool away in every window, and so does a row that is chosen, or a symbol that is typed: the next one isn't written
    # on a chart.
    sheet = desk.sees("Watch List")
    for place, symbol in (((sheet.left + 300, sheet.top + 14), "BUSY"), (desk.sees("MSFT", inside="Watch List"), "XYZ")):
        desk.menu("Draw", "Notes", "Add Note")
        desk.click(place)
        if symbol == "BUSY":  # behind the title, which chooses nothing
            desk.press("Escape")
        other = desk.find(kind="EChartView")[0]
        desk.click((other.left + 100, other.top + 190))
        desk.type(f"{symbol},D\n")
        desk.sees(f"*{symbol},D --*")
    desk.menu("Draw", "Notes", "Add Note")
    desk.type("IBM\n")
    desk.sees("*IBM,D --*")
    desk.click((other.left + 100, other.top + 190))
    desk.type("ABC\n")
    desk.sees("*ABC,D --*")
