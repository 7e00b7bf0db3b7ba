"""A look into a new workspace, and back within the minute: the windows show what they did, and live prices."""
from desk import Desk

CHART = "*BUSY,5 --*"

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.type("BUSY,5\n")
    chart = desk.sees(kind="EChartView", inside=CHART)

    def shown():
        """The windows, and the chart's times."""
        return desk.windows(), [text.text for text in desk.find(kind="text", inside=CHART) if text.top > chart.top + chart.height - 40]

    desk.until(lambda: desk.find(desk.market.last("BUSY"), inside=CHART), "the last price")
    before = shown()
    desk.menu("File", "New", "Workspace")
    desk.click("Yes", inside="Save Workspace")
    desk.until(lambda: not desk.windows(), "an empty workspace")
    desk.menu("File", "*Welcome*")
    desk.until(lambda: shown() == before, f"what stood there: {before}")
    desk.until(lambda: desk.find(desk.market.last("BUSY"), inside=CHART), "the last price")
