"""A chart is sent to dates that it hasn't loaded yet, and is given symbols with slips in their intervals."""
import datetime
from desk import Desk

BARS = bytes((95, 138, 15)), bytes((74, 58, 212))  # rising and falling: blue, green, red
SNAPSHOT, SCALE = 40, 80  # the quote above the bars and the scale beside them have these colours too


def fills(chart):
    """Whether bars reach through most of the chart's height."""
    left, right = 4 * chart.left, 4 * (chart.left + chart.width - SCALE)
    rows = [y for y, row in enumerate(desk.pixels()[chart.top + SNAPSHOT:chart.top + chart.height]) if any(bar in row[left:right] for bar in BARS)]
    return len(rows) > chart.height * 0.6


def go_to(date):
    desk.menu("Chart", "Go To Date...")
    desk.type(date.strftime("%m%d%Y\n"))


with Desk() as desk:
    desk.until(desk.windows, "the first windows")  # they would open over the new workspace
    desk.menu("File", "New", "Workspace")
    desk.menu("File", "New", "Bar Chart")
    for expression, date, label in (("MSFT,5", datetime.date(2026, 6, 9), "06-09*"), ("MSFT,D", datetime.date(2019, 6, 12), "*2019"),
                                    ("IBM - MSFT,60", datetime.date(2026, 3, 2), "Mar*")):
        desk.type(expression + "\n")
        chart = desk.sees(kind="EChartView", inside=f"*MSFT,{expression.split(',')[1]} --*")
        desk.until(lambda: fills(chart), f"the bars of {expression}")
        desk.press(*["Up"] * 14)  # a scale of his own, for these prices
        desk.until(lambda: not fills(chart), "moved prices")
        go_to(date)
        desk.sees(label, kind="text")
        desk.until(lambda: fills(chart), f"the bars before {date}")
        desk.press("Home")
    desk.type("MSFT,1\n")
    desk.sees("*MSFT,1 --*")
    go_to(datetime.date(1990, 1, 2))  # a slip in the year
    desk.sees("Charts of minutes go back a million bars at most*")
    desk.press("Home")
    desk.type("MSFT,D\n")
    go_to(datetime.date(1950, 1, 3))
    desk.sees("NYSE:MSFT has no prices before *")
    desk.press("Home")

    desk.menu("Chart", "Link Time Scrolling")  # what is typed there stays there, as in a chart by itself
    go_to(datetime.date(2019, 6, 12))
    desk.sees("Jan 2019", kind="text")
    desk.menu("Chart", "Go To Date...")
    desk.click("Left", inside="Go To Date")
    desk.press("Return")
    desk.sees_no(inside="Go To Date")
    go_to(datetime.date(2019, 6, 12))  # at the left again
    desk.sees("Jan 2020", kind="text")
    desk.menu("Chart", "Go To Date...")
    desk.click("Right", inside="Go To Date")
    desk.press("shift+Tab")
    desk.type("06122019\n")
    desk.sees("Jan 2019", kind="text")
    desk.type("IBM,60\n")
    desk.sees("12th", kind="text", inside="*IBM,60 --*")
    desk.type("MSFT,Q\n")
    desk.sees("2015", kind="text", inside="*MSFT,Q --*")
    desk.press("Home")
    desk.sees("2025", kind="text")
    desk.press("ctrl+Left", "ctrl+Left")
    desk.sees("NYSE:MSFT has no prices before *")
    desk.press("Home")
    desk.sees_no("NYSE:MSFT has no prices before *")
    desk.menu("Chart", "Link Time Scrolling")
    desk.press("Home")

    desk.type("2 * MSFT,D\n")  # begins like an interval
    desk.sees("2 [*] *MSFT,D*")
    desk.type("IBM, 1\n")
    desk.sees("*IBM,1 --*")
    desk.type("MSFT,1h\n")
    desk.sees("1h is no interval*")
    desk.sees("*IBM,1 --*")
    desk.type("60\n")
    desk.sees("*MSFT,60 --*")
    desk.type("XYZ,99999\n")
    desk.sees("99999 minutes are more than a day*")
    desk.sees("*MSFT,60 --*")

    # A tape gets there by the keys alone, too.
    desk.menu("File", "New", "Time and Sales")
    desk.menu("Time & Sales", "Go to Date/Time...")
    desk.type("11132026\n")
    desk.sees("11/13/26")
