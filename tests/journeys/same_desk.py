"""What he arranged and saved in the evening stands there in the morning."""
from desk import Desk

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.type("IBM,D\n")
    desk.menu("Studies", "RSI")
    desk.sees("RSI*", inside="*IBM,D --*")
    sheet = desk.sees("Watch List")
    desk.click(desk.sees("$INDU", inside="Watch List"))
    desk.press("Down")
    desk.type("AAA\n")
    desk.sees("*AAA,D --*")  # the chart follows the sheet
    desk.menu("File", "New", "Time and Sales")
    desk.sees("*AAA,T --*")
    desk.drag((sheet.left + 200, sheet.top + 12), (sheet.left + 100, sheet.top + 90))
    desk.menu("File", "New", "Option Montage")
    montage = desk.sees("*Vantriq*")
    desk.click((montage.left + montage.width - 54, montage.top + 14))  # minimised
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.press("ctrl+s")  # the list leaves it to the main window
    desk.sees_no("Ravolt *[*]", kind="RavoltMain")
    desk.press("Escape")
    evening = desk.windows()
    desk.end()
    desk.start()
    desk.until(lambda: desk.windows() == evening, f"the same windows: {evening}")
    desk.sees("RSI*", inside="*AAA,D --*")
    desk.sees("AAA", inside="Watch List")
    desk.end()  # nothing has changed that he would be asked to save
