"""A chart that keeps its symbol leaves the typed one to the others: intervals and alerts that follow are meant for it, until he clicks the chart."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    chart = desk.sees("*XYZ,5 --*", kind="AfxFrameOrView42")
    link = min(desk.until(lambda: desk.find("Sym", inside="*XYZ,5 --*"), "its links"), key=lambda text: text.left)

    def symbol():
        return desk.field("Symbol:", "Expression").text

    desk.click(link)  # behind always comes never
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

    # A slip gives way to his own chart's symbol, whatever the others show.
    desk.menu("File", "New", "Bar Chart")
    desk.until(lambda: len(desk.find("Sym", inside="*,7 --*")) > 1, "another chart")
    desk.type("IBM\n")
    other = desk.sees("*:IBM,7 --*", kind="AfxFrameOrView42")
    desk.click(min(desk.find("Sym", inside="*:IBM,7 --*"), key=lambda text: text.left))  # behind when active comes always
    desk.click((other.left - 20, other.middle[1]))
    desk.until(lambda: symbol().endswith("XYZ"), "the first chart's symbol")
    desk.type("ZZ$$9,3\n")
    desk.sees("ZZ$$9*not found.")
    desk.until(lambda: symbol().endswith("XYZ"), "the first chart's symbol again")
    desk.sees("*XYZ,3 --*")
    assert desk.field("Interval:", "Expression").text == "3"
    desk.sees("*:IBM -- *")
    desk.type("(KO + \n")
    desk.sees("A round bracket is missing.")
    desk.sees("*:IBM -- *")

    # One that takes all intervals does so once the symbol is known: what is refused changes nothing.
    desk.click(min(desk.find("Intv", inside="*XYZ,3 --*"), key=lambda text: text.left))
    desk.click((other.left + other.width - 30, other.middle[1]))
    desk.until(lambda: symbol().endswith("IBM"), "the other chart's symbol")
    desk.type("ZZ$$8,30\n")
    desk.answer("ZZ$$8*not found.", "Return", inside="Ravolt")
    desk.sees("*XYZ,3 --*")
    desk.type("HD,15\n")
    desk.sees("*XYZ,15 --*")

    # A mistyped formula stands there again, to be mended.
    desk.type("(HD + GE\n")
    desk.answer("A round bracket is missing.", "Return", inside="Ravolt")
    desk.until(lambda: symbol() == "(HD + GE", "the formula as it was typed")
    desk.press("End")
    desk.type(") / 2\n")
    desk.sees("(*HD + *GE) / 2,15 --*")

    # The depth window stays with the chart's formula, too, and not with the stock before it.
    desk.sees("(*HD + *GE) / 2 has no order book.", kind="text")
    desk.type("ZZ$$7\n")
    desk.answer("ZZ$$7*not found.", "Return", inside="Ravolt")
    desk.sees("(*HD + *GE) / 2 has no order book.", kind="text")
