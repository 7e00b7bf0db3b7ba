"""Fired alerts' dialogs stand beside his work: they leave him the keys until he clicks into one, hide no question, and go with their alerts."""
from fnmatch import fnmatchcase

from desk import AIM, Desk

SYMBOLS = "XYZ", "MSFT", "IBM", "BUSY"


def fired(symbol):
    return f"Triggered Alert on *:{symbol}"


with Desk() as desk:
    def open_ones():
        """From left to right."""
        places = {symbol: window for symbol in SYMBOLS for window in desk.screen() if window.depth == 0
                  and window.text.startswith("Triggered") and window.text.endswith(f":{symbol}")}
        return sorted(places, key=lambda symbol: places[symbol].left)

    def title_bar(title, text):
        desk.point(text, inside=title)  # it comes to rest
        dialog = next(window for window in desk.screen() if window.depth == 0 and fnmatchcase(window.text, title))
        return dialog.left + 100, dialog.top - 10

    def drag_dialog(title, text, place):
        desk.drag(title_bar(title, text), place)

    desk.click("*XYZ,5 --*")
    for symbol in SYMBOLS:
        desk.type(f"{symbol}\n")
        desk.sees(f"*{symbol},5 --*")
        desk.press("ctrl+a")
        desk.gets_keys(f"Untriggered Alert on *:{symbol}")
        desk.type("1")
        desk.press("shift+Tab", "Up", "Return")  # at or above, so the next trade fires it
        desk.sees_no("Untriggered Alert*")
    first, middle, last = desk.until(lambda: len(open_ones()) == 3 and open_ones(), "three dialogs")
    desk.hands("sleep", AIM)

    # A click into a box gives it the keys, also when he has begun with another dialog. Behind the answer he is where he was.
    def click_target(symbol):
        desk.click(desk.field("Target:", inside=fired(symbol)))

    click_target(first)
    desk.type("70")
    click_target(last)
    desk.press("shift+Tab")  # a number on a list is the target, too
    desk.type("998")
    desk.sees("998", kind="Edit", inside=fired(last))
    assert len(open_ones()) == 3, "there is room for no more"
    desk.press("Return")
    desk.sees_no(fired(last))
    desk.type("XYZ\n")
    desk.sees("*XYZ,5 --*")
    desk.sees("70", kind="Edit", inside=fired(first))

    # It loses them when he turns to the chart, and keeps what he has written.
    desk.click("70", inside=fired(first), times=2)
    desk.type("80")
    chart = desk.sees("*XYZ,5 --*")
    desk.click((chart.left + 200, chart.top + 60))
    desk.hover("OK", inside=fired(middle))
    desk.press("Delete")  # nor does he mean the pane that a dialog hides
    desk.type("15\n")
    desk.sees("Volume", inside="*XYZ,15 --*")
    desk.click("80", inside=fired(first), times=2)
    desk.type("999.5")
    desk.click("Show Symbol", inside=fired(first))
    desk.type("10\n")
    desk.sees("*,10 --*")
    desk.sees("999.5", kind="Edit", inside=fired(first))
    desk.click("Rearm", inside=fired(first))
    desk.sees_no(fired(first))

    # A letter chooses in a list to which he has gone. The fourth has come by now.
    fourth, = desk.until(lambda: set(open_ones()) - {middle}, "the one that had to wait")
    desk.hands("sleep", AIM)
    for direction in "At or Below*", "At or Above*":
        desk.click(desk.field("Direction:", inside=fired(fourth)))
        desk.sees(direction, kind="cell")
        desk.type("a\n")
        desk.sees(direction, kind="ComboBox", inside=fired(fourth))
    # What names no entry is a symbol, and so is what stands in front of a comma, also when it could be an interval.
    for chosen, symbol in ("At or Above*", "ABC"), ("At or Above*", "$INDU"), ("At or Above*", "AA"), ("Last", "T"), ("Last", "DA"), ("Last", "UUP"):
        desk.click(desk.sees(chosen, kind="ComboBox", inside=fired(fourth)))
        desk.type(f"{symbol},5\n")
        desk.sees(f"*{symbol},5 --*")
        desk.sees(chosen, kind="ComboBox", inside=fired(fourth))
    desk.click(desk.sees("Last", kind="ComboBox", inside=fired(fourth)))
    desk.write("äb", "de", "adiaeresis", "b")
    desk.press("Escape")

    # But what he types doesn't belong to a dialog whose text he has clicked.
    desk.click("Value:", inside=fired(fourth))
    desk.type("MSFT,5\n")
    desk.sees("*MSFT,5 --*")

    # What he enters beside one that he has begun with is there at once, and is that one's.
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:MSFT")
    desk.type("90")
    click_target(fourth)
    desk.gets_keys(fired(fourth))
    stock = desk.sees("WIDE", inside="Watch List")
    row = [text for text in desk.find(kind="text", inside="Watch List") if text.top == stock.top]
    desk.click(sorted(row, key=lambda text: text.left)[1], times=3)  # its price, in a hurry
    desk.type("902\n")
    desk.sees_no("Untriggered Alert on *:WIDE")
    desk.click("90", inside="Untriggered Alert*", times=2)
    desk.type("901\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    desk.sees("Last >= 901.00*", inside="Alerts*")
    desk.sees("Last >= 902.00*", inside="Alerts*")
    desk.press("Escape")
    desk.sees_no("Alerts", kind="Dialog")

    # A click on a title gives its dialog the keys, too, but an alert that he asks for there is the main window's.
    desk.click(title_bar(fired(middle), "Value:"))
    desk.gets_keys(fired(middle))
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:WIDE")
    desk.press("Escape")

    # Who has only pulled it aside goes on with what it hid: there D means days.
    desk.click((chart.left + 200, chart.top + 60))
    desk.type("IBM\n")
    desk.sees("*IBM,5 --*")
    drag_dialog(fired(middle), "Value:", (500, 300))
    desk.type("d\n")
    desk.sees("*IBM,D --*")
    desk.type("MS")
    drag_dialog(fired(middle), "Value:", (450, 250))
    desk.type("FT\n")
    desk.sees("*MSFT,D --*")
    desk.menu("Draw", "Line")
    desk.drag((chart.left + 20, chart.top + 100), (chart.left + 90, chart.top + 60))
    drag_dialog(fired(middle), "Value:", (500, 300))
    desk.gets_keys("Ravolt *")
    desk.press("Delete")  # perhaps for the alert
    desk.answer("Remove what you have selected or drawn in the chart[?]", "Return")
    desk.type("WIDE,5\n")

    # They go with their alerts.
    desk.menu("Alerts", "Delete Triggered Alerts")
    desk.answer("Delete all triggered alerts?", "y")
    desk.until(lambda: not open_ones(), "no dialog")

    # Enter in the list opens the one chosen there, beside the alert that he is just entering.
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    drag_dialog("Alerts*", "Last >= 999.50*", (100, 200))
    desk.click("*WIDE,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *:WIDE")
    desk.click("Last >= 999.50*", inside="Alerts*")
    desk.gets_keys("Alerts*")
    desk.press("Return")
    desk.gets_keys(f"Untriggered Alert on *:{first}")
    desk.press("Escape")
    desk.sees_no(f"Untriggered Alert on *:{first}")
    desk.click("Cancel")
    desk.sees_no("Untriggered Alert*")

    # A question that he hides with one comes back.
    desk.click("Last >= 999.50*", inside="Alerts*", button=3)
    desk.menu("Trigger")
    desk.sees(fired(first))
    desk.menu("Alerts", "Delete All Alerts")
    question = desk.sees("Permanently delete all alerts?")
    drag_dialog(fired(first), "Value:", (question.left - 50, question.top - 100))
    desk.click("No")
    desk.sees_no("Permanently delete all alerts?")
    desk.sees(fired(first))

    # A label means its box.
    desk.click("Target:", inside=fired(first))
    desk.type("8")
    desk.sees("8", kind="Edit", inside=fired(first))
    desk.click("Comment:", inside=fired(first))
    desk.type("sell")
    desk.sees("sell", kind="Edit", inside=fired(first))
    desk.click("Comment:", inside=fired(first))
    desk.type(" half")
    desk.sees("sell half", kind="Edit", inside=fired(first))
    desk.press("ctrl+a", "BackSpace")
    desk.click("Target:", inside=fired(first))
    desk.press("ctrl+a", "BackSpace")
    desk.click(desk.field("Value:", inside=fired(first)), times=2)  # marks it, and the next number takes its place
    desk.press("ctrl+a")
    desk.type("9")
    desk.sees("9", kind="Edit", inside=fired(first))
    desk.press("BackSpace")

    # What he has written there stays when he doesn't go to its workspace after all.
    click_target(first)
    desk.type("7")
    comment = desk.field("Comment:", inside=fired(first))
    desk.click((comment.left + comment.width + 6, comment.middle[1]))  # just missed
    desk.type("0")
    desk.sees("70", kind="Edit", inside=fired(first))
    desk.click(">> More", inside=fired(first))
    desk.click("Go There", inside=fired(first))
    desk.answer("Edits to a triggered alert*", "Escape")
    desk.sees("70", kind="Edit", inside=fired(first))

    # Each list has its own letters, however quickly he goes on to the next.
    click_target(first)
    desk.press("shift+Tab", "shift+Tab", "l", "Tab", "a")
    desk.type("7")  # still here
    desk.sees("7", kind="Edit", inside=fired(first))
    desk.sees("Last/ExtHrs", kind="ComboBox", inside=fired(first))
    desk.sees("At or *", kind="ComboBox", inside=fired(first))
    desk.type("0")

    # Behind the help he goes on writing there.
    desk.press("F1")
    desk.gets_keys("Help - Alerts")
    desk.press("Escape")
    desk.gets_keys(fired(first))

    # Nor does Escape throw it away unsaid.
    desk.press("Escape")
    desk.answer("Edits to a triggered alert*", "Escape")
    desk.sees("70", kind="Edit", inside=fired(first))

    # Delete behind a click on its title may still be meant for it, and not for the alert that he has chosen in the list before.
    desk.click("Last >= 901.00*", inside="Alerts*")
    desk.click(title_bar(fired(first), "Value:"))
    desk.gets_keys(fired(first))
    desk.press("Escape")
    desk.sees_no(fired(first))
    desk.gets_keys("Alerts*")
    desk.press("Delete")
    desk.answer("Delete this alert[?]*", "n")
    desk.sees("Last >= 901.00*", inside="Alerts*")

    # A list that fills the screen has no place beside it. The dialog comes over it, and stays there while he goes on in the list.
    alerts = desk.sees("Alerts*", kind="Dialog")
    desk.click((alerts.left + alerts.width - 27, alerts.top - 10))
    desk.until(lambda: desk.sees("Alerts*", kind="Dialog").width > 1500, "the list maximized")
    for target, symbol in ("901", "MSFT"), ("902", "WIDE"):
        desk.click(f"Last >= {target}.00*", inside="Alerts*", button=3)
        desk.menu("Trigger")
        desk.sees(fired(symbol))
        desk.gets_keys("Alerts*")
        if symbol == "WIDE":
            desk.click(f"Last >= {target}.00*", inside="Alerts*")
        desk.click("OK", inside=fired(symbol))
        desk.sees_no(fired(symbol))
