"""Pulls that follow each other, or a click, without a pause: of the chart, of a note, and of a sheet's row into another chart."""
from desk import Desk

TEAL = (19, 119, 122)  # a new line


with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    chart = desk.sees(kind="EChartView", inside="*XYZ,5 --*")
    volume = desk.sees("Volume", inside="*XYZ,5 --*")
    dates = lambda: [text.text for text in desk.find(kind="text", inside="*XYZ,5 --*") if text.top > chart.top + chart.height - 40]

    def pull(start, way, times=1, clicks=0):
        """To the right, each time from the same place."""
        words = ["mousemove", *start] + ["mousedown", 1, "sleep", 0.04, "mouseup", 1, "sleep", 0.08] * clicks
        for _ in range(times):
            words += ["mousemove", *start, "mousedown", 1]
            for step in range(1, 5):
                words += ["sleep", 0.02, "mousemove", start[0] + way[0] * step // 4, start[1] + way[1] * step // 4]
            words += ["mouseup", 1, "sleep", 0.05]
        desk.hands(*words)

    # On a line that isn't selected, hand over hand: the chart moves, and the line stays with its bars.
    start, end = (chart.left + 100, chart.top + 400), (chart.left + 500, chart.top + 400)
    desk.menu("Draw", "Line")
    desk.drag(start, end)
    desk.until(lambda: desk.count(TEAL, chart) > 100, "the line")
    desk.press("Escape")
    desk.click((chart.left + 300, chart.top + 480))
    newest, place = dates(), min(desk.spots(TEAL, chart))
    pull((chart.left + 450, chart.top + 400), (100, 0), times=2)
    desk.until(lambda: dates() != newest, "earlier days")
    assert not desk.find("Ravolt*[?]*")
    desk.press("Home")
    desk.until(lambda: dates() == newest, "today")
    desk.until(lambda: min(desk.spots(TEAL, chart)) == place, "the line where it was drawn")

    # Behind a pull that begins in another pane, Delete asks for that; with a line selected, it takes the line.
    below = (chart.left + 300, volume.top + 60)
    pull(below, (60, 0))
    desk.press("Delete")
    desk.answer("Remove the pane Volume[?] Your last click was elsewhere.", "n")
    desk.press("Home")
    desk.until(lambda: dates() == newest, "today")
    desk.click((chart.left + 300, chart.top + 400))
    pull(below, (60, 0))
    desk.press("Delete")
    desk.until(lambda: desk.count(TEAL, chart) == 0, "the chart without the line")
    desk.sees("Volume", inside="*XYZ,5 --*")
    desk.press("Home")

    # A note
    desk.menu("Draw", "Notes", "Add Note")
    desk.click((chart.left + 200, chart.top + 100))
    desk.type("stop here")
    desk.press("Escape", "Escape")
    note = desk.sees("stop here", inside="*XYZ,5 --*")
    pull((note.left + 10, note.middle[1]), (90, 30), clicks=1)
    desk.until(lambda: desk.find("stop here", inside="*XYZ,5 --*")[0].left > note.left + 60, "the note in its new place")

    # From the text of the selected note, hand over hand: the chart moves, and the note with it.
    note = desk.sees("stop here", inside="*XYZ,5 --*")
    newest = dates()
    pull((note.left + note.width - 4, note.middle[1]), (45, 0), times=2)
    desk.until(lambda: desk.find("stop here", inside="*XYZ,5 --*")[0].left > note.left + 60, "the note with its bars")
    assert dates() != newest and not desk.find(kind="Edit", inside="*XYZ,5 --*")
    desk.press("Home")
    desk.until(lambda: dates() == newest, "today")

    # A row
    desk.click(min(desk.find("Sym", inside="*XYZ,5 --*"), key=lambda text: text.left))  # it follows no clicks now
    row = desk.sees("MSFT", inside="Watch List")
    pull(row.middle, (chart.left + 400 - row.middle[0], 200), clicks=1)
    desk.sees("*MSFT,5 --*")
    assert not desk.find(kind="Edit", inside="Watch List")

    # With Ctrl it is laid over the chart, but not when he has let go of that on the way.
    row = desk.sees("IBM", inside="Watch List")
    desk.hands("mousemove", *row.middle, "mousedown", 1, "keydown", "ctrl", "sleep", 0.1, "mousemove", chart.left + 300, row.middle[1] + 150, "sleep", 0.1,
               "keyup", "ctrl", "sleep", 0.1, "mousemove", chart.left + 400, row.middle[1] + 200, "sleep", 0.1, "mouseup", 1)
    desk.sees("*IBM,5 --*")
