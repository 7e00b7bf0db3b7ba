"""Who answers fired alerts one after the other may click before he has seen the next one: that goes to its dialog or nowhere."""
from desk import AIM, Desk

FIRED = "Triggered Alert on NYSE:XYZ"
HEADLINE = "XYZ *, at or above *"

with Desk() as desk:
    def in_the_middle(text):
        return sorted(desk.find(text, inside=FIRED), key=lambda thing: thing.left)[1]

    def see_dialogs():
        """As many as have room."""
        shown = desk.until(lambda: len(found := desk.find(HEADLINE, inside=FIRED)) == 3 and found, "three dialogs")
        desk.hands("sleep", AIM)
        return {headline.text for headline in shown}

    def click_at_next(shown, place):
        desk.until(lambda: {headline.text for headline in desk.find(HEADLINE, inside=FIRED)} - shown, "the next dialog")
        desk.click(place)

    desk.click("*XYZ,5 --*")
    for target in range(1, 7):
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.type(f"{target}")
        desk.press("shift+Tab", "Up", "Return")  # at or above, so the next trade fires it
        desk.sees_no("Untriggered Alert*")
    sheet = desk.sees("Watch List")
    desk.drag((sheet.left + 250, sheet.top + 12), (sheet.left + 50, sheet.top + 572))  # under the dialogs' buttons

    shown = see_dialogs()
    left, top = in_the_middle("OK").middle
    desk.click((left, top), times=3)  # in a hurry
    click_at_next(shown, (left + 30, top + 8))
    shown = see_dialogs()
    assert desk.find("*XYZ,5 --*"), "the sheet behind the dialog has got the click"

    # Whose hand was on the keys has clicked into the sheet, or has seen the dialog.
    desk.click(in_the_middle(HEADLINE))
    desk.hover((left, top))
    desk.press("Return")
    click_at_next(shown, (left, top))
    desk.until(lambda: not desk.find("*XYZ,5 --*") or len(desk.find(HEADLINE, inside=FIRED)) < 3, "what the click has done")
