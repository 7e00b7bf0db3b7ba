"""Alerts are tried and armed again in the list, one after the other: it stays where he works, and the next one is chosen."""
from desk import Desk

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    for target in (901, 902, 903):
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.type(f"{target}\n")
        desk.sees_no("Untriggered Alert*")
    desk.menu("Alerts", "Back up Alerts Now")
    desk.sees("Alerts saved: 3, in */Alerts.dat")
    desk.press("ctrl+shift+a")

    def is_chosen(text):
        desk.until(lambda: [cell.text for cell in desk.find(inside="Alerts*") if "selected" in cell.state and cell.text.startswith(text)],
                   f"{text} as the chosen line")

    for target, beside in ((901, "Last >= 902.00"), (902, "Last >= 903.00"), (903, "Alerts")):
        desk.click(f"Last >= {target}.00*", inside="Alerts*", button=3)
        desk.menu("Trigger")
        desk.sees("*, only a trial, *", inside="Triggered Alert on NYSE:XYZ")
        is_chosen(beside)
        if target != 903:
            desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
            desk.sees_no("Triggered Alert on*")
    for target, beside in ((901, "Last >= 902.00"), (903, "Last >= 902.00"), (902, "Triggered Alerts")):  # the last has one only above
        desk.click(f"Last >= {target}.00*", inside="Alerts*", button=3)
        desk.menu("Rearm")
        is_chosen(beside)
    desk.sees_no("Triggered Alert on*")  # the dialog that was left open, and would tell of one that waits again
    desk.gets_keys("Alerts*")
    desk.press("Delete")  # that was one too many
    for target in (901, 902, 903):
        desk.sees(f"Last >= {target}.00  ", inside="Alerts*")

    # A hand that shakes has chosen the one that it has pressed, also when another comes under it.
    desk.drag(desk.sees("Last >= 901.00*", inside="Alerts*"), desk.sees("Last >= 902.00*", inside="Alerts*"))
    is_chosen("Last >= 901.00")

    # With the mouse on a chart's study the key may be meant for that.
    desk.click("Last >= 903.00*", inside="Alerts*")
    desk.hover("Volume", inside="*:XYZ,5 --*")
    desk.press("Delete")
    desk.answer("Delete this alert[?]*", "Return")
    desk.sees("Last >= 903.00*", inside="Alerts*")

    # What he types as an alert's dialog opens goes where it always does from here.
    desk.click(desk.sees("Last >= 902.00*", inside="Alerts*"), button=3)
    desk.menu("Trigger")
    desk.sees("Triggered Alert on NYSE:XYZ")
    desk.type("MSFT\n")
    desk.sees("*MSFT,5 --*")
    desk.gets_keys("Alerts*")  # where the next arrow and Delete are meant for

    # Behind an alert for a typed symbol he hasn't turned back to the list, where another line is chosen by now.
    desk.click("Last >= 903.00*", inside="Alerts*")
    desk.type("MSFT\n")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:MSFT")
    desk.type("904\n")
    desk.sees("Last >= 904.00*", inside="Alerts*")
    desk.gets_keys("Alerts*")
    desk.press("Delete")
    desk.answer("Delete this alert[?]*", "n")
    desk.sees("Last >= 904.00*", inside="Alerts*")

    # Enter twice behind a symbol is one. Behind an arrow it opens the chosen alert.
    desk.click("Last >= 903.00*", inside="Alerts*")
    desk.type("IBM\n\n10\n")
    desk.sees("*IBM,10 --*")
    desk.sees("Last >= 903.00*", inside="Alerts*")
    desk.gets_keys("Alerts*")
    desk.press("Up", "Return")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")

    # Another alert is set for the line that he has chosen. Who comes from a chart to look means the chart's symbol.
    desk.press("Escape")
    desk.gets_keys("Alerts*")
    for target in (905, 906):
        if target == 905:
            desk.click("Last >= 904.00*", inside="Alerts*")
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on *:MSFT")
        desk.type(f"{target}\n")
        desk.sees(f"Last >= {target}.00*", inside="Alerts*")
        desk.gets_keys("Alerts*")
    desk.press("Delete")  # which may still mean the one that was clicked
    desk.answer("Delete this alert[?]*906.00*", "n")
    desk.click("*IBM,10 --*")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:IBM")
    desk.press("Escape")
    desk.gets_keys("Alerts*")
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    desk.click("IBM", inside="Watch List")
    desk.click("Last >= 904.00*", inside="Alerts*")
    desk.click("IBM", inside="Watch List")
    rows = desk.sees(kind="SysTreeView32", inside="Alerts*")
    below = rows.middle[0], rows.top + rows.height - 20  # the last one, which chooses none
    desk.click(below)
    desk.gets_keys("Alerts*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:IBM")
    desk.press("Escape")
    desk.gets_keys("Alerts*")
    desk.click("Last >= 904.00*", inside="Alerts*")
    desk.click(below)
    desk.press("Delete")
    desk.answer("Delete this alert[?]*904.00*", "n")

    desk.click(desk.find("NYSE:XYZ (*", inside="Alerts*")[-1])  # the first has fired
    desk.press("Delete")
    desk.answer("Delete the 2 alerts on XYZ[?]", "n")

    # The menu of the main window gives that the keys, and Delete still doesn't mean what he has chosen there before.
    teal = (19, 119, 122)  # a new line
    desk.click("*IBM,10 --*")
    chart = desk.sees(kind="EChartView", inside="*IBM,10 --*")
    right = chart.left + chart.width - 150
    desk.menu("Draw", "Line")
    desk.drag((right - 200, chart.top + 100), (right, chart.top + 50))
    desk.until(lambda: desk.count(teal, chart) > 50, "the line")
    desk.press("Escape")
    desk.click((right - 100, chart.top + 75))
    desk.click("Last >= 904.00*", inside="Alerts*")
    desk.menu("Alerts", "Back up Alerts Now")
    desk.gets_keys("Ravolt *")
    desk.press("Delete")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert*")
    assert desk.count(teal, chart) > 20, "Delete has taken the line"

    # Who clicks an alert there has ended the note that he was writing.
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*")
    desk.menu("Draw", "Notes", "Add Note")
    desk.click((chart.left + 100, chart.top + 150))
    desk.type("stop here")
    desk.sees("stop here", kind="Edit")
    desk.click("Last >= 904.00*", inside="Alerts*")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.type("MSFT\n")
    desk.sees("*MSFT,10 --*")

    # A Delete too many doesn't take one that has a comment. Quicker, it would count as a finger that bounces.
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:MSFT")
    desk.type("904.50\tmine\n")
    desk.gets_keys("Ravolt *")
    desk.press("ctrl+shift+a")
    desk.click("Last >= 904.00*", inside="Alerts*")
    desk.hands("key", "Delete", "sleep", 0.3, "key", "Delete")
    desk.answer("Delete this alert[?]*904.50*mine", "n")
    desk.click(below)
    desk.press("Delete")
    desk.answer("Delete this alert[?]*904.50*mine", "n")
    desk.sees("Last >= 904.50*mine", inside="Alerts*")
    desk.sees_no("Last >= 904.00*", inside="Alerts*")
