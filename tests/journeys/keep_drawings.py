"""Lines on two symbols outlast a template, another interval, and the night; so does a copy that still hangs on the mouse."""
import copy

from desk import Desk

TEAL = (19, 119, 122)  # a new line


def sees_line(what, place=None):
    desk.until(lambda: desk.count(TEAL, place or chart) > 20, f"the line {what}")


with Desk() as desk:
    desk.click("*XYZ,5 --*")
    chart = desk.sees(kind="EChartView", inside="*XYZ,5 --*")
    for symbol, rise in (("XYZ", 100), ("MSFT", -100)):
        desk.type(f"{symbol},D\n")
        desk.sees(f"*{symbol},D --*")
        desk.menu("Draw", "Line")
        desk.drag((chart.left + 200, chart.top + 300), (chart.left + 600, chart.top + 300 - rise))
        sees_line(f"on {symbol}")
        desk.menu("Draw", "Pointer")

    desk.menu("Chart", "Layout", "Set Default")
    desk.menu("Chart", "Style", "Candle")
    desk.menu("Studies", "RSI")
    desk.sees("RSI*", inside="*MSFT,D --*")
    question = "Replace the look and the studies of this chart with those of the default layout?"
    desk.menu("Chart", "Layout", "Load Default")
    desk.answer(question, "n")
    desk.sees("RSI*", inside="*MSFT,D --*")
    desk.menu("Chart", "Layout", "Load Default")
    desk.answer(question, "y")
    desk.sees_no("RSI*", inside="*MSFT,D --*")
    sees_line("with the template")
    desk.type("XYZ,W\n")
    sees_line("of the other symbol, on weeks")
    desk.type("XYZ,D\n")
    desk.sees("*XYZ,D --*")
    desk.click((chart.left + 400, chart.top + 250), button=3)
    desk.menu("*Clone*")
    desk.hover((chart.left + 400, chart.top + 450))
    lower = copy.copy(chart)
    lower.top, lower.height = chart.top + 350, 200
    sees_line("that is a copy", lower)
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    for symbol in ("XYZ", "MSFT"):
        desk.click("*,? --*")
        desk.type(f"{symbol},D\n")
        desk.sees(f"*{symbol},D --*")
        sees_line(f"of {symbol} in the morning", lower if symbol == "XYZ" else chart)
