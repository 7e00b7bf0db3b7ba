"""A chart that keeps its symbol leaves the typed one to the others: intervals and alerts that follow are meant for it, until he clicks the chart."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    chart = desk.sees("*XYZ,5 --*", kind="AfxFrameOrView42")
    link = min(desk.find("Sym", inside="*XYZ,5 --*"), key=lambda text: text.left)

    def symbol():
        return desk.field("Symbol:", "Expression").text

    for _ in range(2):  # always, when active, never
        desk.click(link)
    desk.type("HD,3\n")
    desk.sees("*:HD -- *")  # the depth window follows
    desk.sees("*XYZ,3 --*")
    for target in "900", "901":
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on HD")
        desk.type(f"{target}\n")
        desk.gets_keys("Ravolt *")
    desk.type("7\n")
    desk.sees("*XYZ,7 --*")
    assert symbol() == "HD", symbol()
    desk.sees("*:HD -- *")

    desk.click((chart.middle[0], chart.top + 200))
    desk.until(lambda: symbol().endswith("XYZ"), "the chart's own symbol")
