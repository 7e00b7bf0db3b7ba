"""A frozen data manager's prices don't grow old under "Ready" and green lamps. When it was killed and isn't wanted back, that is told."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.freeze("daskel")
    desk.learns_of_standstill()
    desk.thaw("daskel")
    desk.until(desk.has_quotes, "quotes")
    desk.kill("daskel")
    desk.click("No", inside="Restart Data Manager?")
    desk.sees("The data manager is closed. *")
    desk.until(desk.lacks_quotes, "red lamps")
    desk.menu("Tools", "Zentrik Data Manager")
    desk.until(desk.has_quotes, "quotes")

    # Wanted back from within a dialog, it leaves the keys there.
    desk.menu("File", "Open Workspace...")
    desk.kill("daskel")
    desk.click("Yes", inside="Restart Data Manager?")
    desk.until(desk.has_quotes, "quotes")
    desk.gets_keys("Open*")

    # Escape isn't a No.
    desk.kill("daskel")
    desk.sees("Restart Data Manager?")
    desk.until(desk.lacks_quotes, "red lamps")
    desk.press("Escape")
    desk.until(desk.has_quotes, "quotes")
