"""A look at options in a new workspace, and back within the minute: the windows show what they did, and live prices. Nothing has changed that
he would be asked to save."""
from desk import Desk

CHART = "*BUSY,5 --*"

with Desk() as desk:
    # The first workspace has no file before it is saved, and opens by its name all the same.
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "Open Workspace...")
    desk.type("welcome to ravolt plus 6.0\n")
    desk.sees("Ravolt *'Welcome To Ravolt Plus 6.0'*")

    desk.click("*XYZ,5 --*")
    desk.type("BUSY,5\n")
    desk.menu("Window", "Tile Vertically")
    chart = desk.sees(kind="EChartView", inside=CHART)

    def shown():
        """The windows, and the chart's times."""
        return desk.windows(), [text.text for text in desk.find(kind="text", inside=CHART) if text.top > chart.top + chart.height - 40]

    desk.until(lambda: desk.find(desk.market.last("BUSY"), inside=CHART), "the last price")
    before = shown()
    desk.menu("Draw", "Notes", "Add Note")
    desk.menu("File", "New", "Workspace")
    desk.click("Yes", inside="Save Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "New", "Option Montage")
    desk.sees("Double")  # the montage's toolbar takes room from the windows
    desk.menu("File", "*Welcome*")
    desk.click("No", inside="Save Workspace")
    desk.until(lambda: shown() == before, f"what stood there: {before}")
    desk.until(lambda: desk.find(desk.market.last("BUSY"), inside=CHART), "the last price")
    desk.click((chart.left + 300, chart.top + 200))
    desk.type("BUSY,5\n")  # a symbol again, and no note: the tool has gone with its charts
    desk.sees_no(kind="Edit", inside=CHART)

    # Saved with one more toolbar, the windows take its place when it has gone.
    desk.menu("View", "Quotes Toolbar")
    desk.until(lambda: desk.windows() != before[0], "lower windows")
    desk.press("ctrl+s")
    desk.sees_no("Ravolt *[*]", kind="RavoltMain")
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace, without a question")
    desk.menu("View", "Quotes Toolbar")
    desk.menu("File", "*Welcome*")
    desk.until(lambda: desk.windows() == before[0], f"the windows as before the toolbar: {before[0]}")
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")

    # The stock that was chosen in a hot list has left it since, and is still what its workspace is about.
    desk.menu("File", "New", "Hot List...")
    desk.click("OK", inside="Hot Lists")
    desk.until(lambda: desk.field("Symbol:").text == "KEV", "the first of the list")
    desk.press("ctrl+s")
    desk.gets_keys("Save*")
    desk.type("leaders\n")
    desk.sees("*'Leaders'*")
    leaders = next(desk.home.rglob("leaders.rvw"))
    leaders.write_bytes(leaders.read_bytes().replace(b"KEV", b"IBM"))
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.type("MSFT\n")
    desk.sees("*MSFT,5 --*")
    desk.menu("File", "*leaders.rvw")
    desk.click("No", inside="Save Workspace")
    desk.sees("KEV", inside="US Stocks: *")
    desk.until(lambda: desk.field("Symbol:").text == "IBM", "the chosen stock in the bar")
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")

    # A list would be gone with its sheet; also one that is stored comes back only with its whole workspace.
    desk.menu("File", "New", "Quote Sheet")
    sheet = desk.sees("Quote", kind="AfxFrameOrView42")
    desk.click((sheet.left + 200, sheet.top + 14))
    desk.type("XYZ\nIBM\nMSFT\nABC\nGE\n")
    desk.press("ctrl+F4")
    desk.answer("This quote sheet holds 5 symbols. Close it?", "n")
    desk.click("IBM", inside="Quote*")
    desk.press("ctrl+s")
    desk.gets_keys("Save*")
    desk.type("lists\n")
    desk.sees("*'Lists'*")

    # Delete right behind its opening may be meant for what he had before.
    desk.menu("File", "New", "Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "*lists.rvw")
    desk.sees("IBM", inside="Quote*")
    desk.press("Delete")
    desk.answer("Delete NYSE:IBM?", "n")
    desk.press("ctrl+F4")
    desk.answer("This quote sheet holds 5 symbols. Close it?", "y")
    desk.until(lambda: not desk.windows(), "no sheet")

    # A workspace that is renamed remains one, and the open one goes on under its new name.
    desk.menu("File", "Open Workspace...")
    desk.click("lists.rvw")
    desk.press("F2")
    desk.type("charts\n")
    desk.sees("charts.rvw", kind="cell")
    desk.sees("*'Charts'*")

    # A script that opens one learns whether he wants it.
    desk.press("Escape")
    desk.sees_no("charts.rvw", kind="cell")
    desk.menu("File", "New", "Bar Chart")
    for answer, code in (("Cancel", 1), ("No", 0)):
        script = desk.run(str(desk.installation / "bin/ravolt"), str(next(desk.home.rglob("Welcome*.rvw"))))
        desk.click(answer, inside="Save Workspace")
        desk.until(lambda: script.poll() is not None, "the script's answer")
        assert script.returncode == code, f"{answer}: {script.returncode}"
    desk.sees("*Welcome*", kind="RavoltMain")
