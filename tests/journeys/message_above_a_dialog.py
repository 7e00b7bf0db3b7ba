"""A message gives the keys back to the dialog that asked, whatever else is open: Delete mends the name, and the alert in the list stays."""
from desk import Desk

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.type("999\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("ctrl+shift+a")
    desk.click("Last >= 999.00*")

    desk.click("*XYZ,5 --*")
    desk.menu("File", "Save Workspace As...")
    desk.press("ctrl+a")
    desk.type("/nowhere/mine\n")
    desk.gets_keys("Ravolt")
    desk.click(desk.sees("File &name:", inside="Save As"))  # below the message, and blocked by it
    desk.gets_keys("Ravolt")
    desk.press("Return")
    desk.gets_keys("Save As")
    desk.press("Home", "Delete")
    desk.sees("nowhere/mine", inside="Save As")
    desk.press("Escape")
    desk.sees("Last >= 999.00*", inside="Alerts*")

    # A question that comes by itself has the keys, and then the one below has them again.
    desk.menu("File", "Save Workspace As...")
    desk.press("ctrl+a")
    desk.type("mine\n")
    desk.sees_no("Save As")
    desk.menu("File", "Save Workspace As...")
    desk.press("ctrl+a")
    desk.type("mine\n")
    desk.sees("mine* already exists.*")
    desk.kill("daskel")
    desk.gets_keys("Restart Data Manager?")
    desk.answer("Restart Data Manager?", "Return")
    desk.gets_keys("Ravolt")
    desk.answer("mine* already exists.*", "Escape")
    desk.gets_keys("Save As")
    desk.type("other\n")  # in place of that name
    desk.sees("Ravolt * 'Other'", kind="RavoltMain")
    desk.gets_keys(kind="RavoltMain")

    # One question may follow another. Both the dialog and, after it, the main window have the keys again, and not just by luck.
    for _ in range(3):
        desk.menu("View", "Preferences...")
        desk.click("Alert Delivery", inside="Preferences")
        desk.point("Send email.*", inside="Preferences")  # the page asks something itself as it opens
        box = desk.sees("Send email.*", inside="Preferences")
        desk.click((box.left + 8, box.middle[1]))
        desk.answer("Delivery of alerts by email*", "n")
        desk.answer("Be sure to configure*", "n")
        desk.gets_keys("Preferences")
        desk.press("Escape")
        desk.sees_no("Preferences", kind="Dialog")
        desk.gets_keys(kind="RavoltMain")
    desk.press("Delete")
    desk.sees("Last >= 999.00*", inside="Alerts*")

    # The list has the keys once it is opened, and Alt+F4 means it.
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.press("alt+F4")
    desk.sees_no("Alerts*", kind="Dialog")
