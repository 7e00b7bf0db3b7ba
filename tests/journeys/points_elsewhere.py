"""A hand that rests on a marked text or row means that by Delete, though the keys are still where it clicked last: so Delete asks."""
from desk import Desk

SHEET = "Watch List"

with Desk() as desk:
    def choose(text, inside):
        desk.click(text, inside=inside)
        desk.until(lambda: any("focus" in thing.state for thing in desk.find(inside=inside)), f"the keys in {inside}")

    def is_asked(text, inside, question):
        desk.hover(text, inside=inside)
        desk.press("Delete")
        desk.answer(question, "n")

    desk.until(desk.has_quotes, "quotes")
    choose("IBM", SHEET)
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *IBM")
    desk.type("900\n")
    desk.gets_keys("Ravolt *")

    # On the target of an alert that is still to be made.
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *IBM")
    desk.type("901")
    choose("ABC", SHEET)
    is_asked("901", "Untriggered Alert*", "Delete *ABC[?]")
    desk.click("901", inside="Untriggered Alert*")
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*")

    # On an alert, and the other way round on a row.
    desk.press("ctrl+shift+a")
    choose("Last >= 900.00*", "Alerts*")
    choose("WIDE", SHEET)
    is_asked("Last >= 900.00*", "Alerts*", "Delete *WIDE[?]")
    choose("Last >= 900.00*", "Alerts*")
    is_asked("WIDE", SHEET, "Delete this alert[?]*")

    # Where the mouse rests on what was clicked, nothing is asked.
    choose("WIDE", SHEET)
    desk.press("Delete")
    desk.sees_no("WIDE", inside=SHEET)
    choose("Last >= 900.00*", "Alerts*")
    desk.press("Delete")
    desk.sees_no("Last >= 900.00*", inside="Alerts*")
