"""Delete takes the chosen symbol, wherever the sheet has sorted it to since."""
from desk import Desk

with Desk(speed=60) as desk:  # so that prices pass each other within seconds
    def symbols():
        texts = desk.find(kind="text", inside="Watch List*")
        left = min(text.left for text in texts)
        return [text.text for text in sorted(texts, key=lambda text: text.top) if text.left == left]

    def choose(line):
        """One that has just come to its line would be asked for. It may change places now, too, so the bar tells which one he has got."""
        def rests():
            symbol = symbols()[line]
            desk.hands("sleep", 1.3)
            return symbols()[line] == symbol and symbol

        desk.click(desk.sees(desk.until(rests, "a row at rest"), inside="Watch List*"))
        return desk.until(lambda: {desk.field("Symbol:").text}.intersection(symbols()), "the symbol of the row that was clicked").pop()

    def delete(symbol):
        """On a busy computer a row may come to its line just before the click, and then it is asked for."""
        def is_asked():
            return desk.find(f"Delete *{symbol}[?]")

        desk.press("Delete")
        if desk.until(lambda: symbol not in symbols() or is_asked(), f"a sheet without {symbol}, or a question") is not True:
            desk.answer(f"Delete *{symbol}[?]", "y")
        desk.until(lambda: symbol not in symbols(), f"a sheet without {symbol}")

    desk.click("Net%", inside="Watch List*")
    desk.sees("Watch List (Sorted by Net% Ascending)")
    chosen = choose(3)
    before = symbols()
    place = before.index(chosen)
    desk.until(lambda: symbols()[place:place + 1] not in ([], [chosen]), f"another symbol in the place of {chosen}")
    desk.click("Net%", inside="Watch List*")  # and the pointer rests there
    desk.sees("Watch List (Sorted by Net% Descending)")
    desk.press("Menu")
    desk.sees("Add Alert*", kind="item")  # the row's menu, and no other's
    desk.press("Escape")
    desk.sees_no("Add Alert*", kind="item")
    delete(chosen)
    assert sorted(symbols() + [chosen]) == sorted(before), f"{chosen} was chosen in {before}, and these are left: {symbols()}"

    # A menu is that of the row on which its button went down.
    chosen = choose(2)
    row = desk.sees(chosen, inside="Watch List*")
    desk.hands("mousemove", *row.middle, "mousedown", 3)
    another = lambda: chosen not in [text.text for text in desk.find(inside="Watch List*") if text.top == row.top]
    desk.until(another, "another row there", patience=90)  # in some hours of this market no price passes another one for long
    desk.hands("mouseup", 3)
    desk.menu("Add Alert...")
    desk.gets_keys(f"Untriggered*{chosen}*")
    desk.press("Escape")
    desk.gets_keys("Ravolt*")

    # Keys are an open menu's. A click beside it closes it and chooses the row.
    kept = choose(3)
    desk.menu("Window")
    desk.sees("Cascade", kind="item")
    desk.press("Delete")
    desk.click(symbols()[0], inside="Watch List*")
    chosen = desk.until(lambda: {desk.field("Symbol:").text}.intersection(symbols()) - {kept}, "the symbol of the row beside the menu").pop()
    delete(chosen)
    assert kept in symbols()

    # Also behind a symbol for the chart, and what no window takes doesn't stay in the bar.
    chosen = choose(1)
    desk.type("IBM\n")
    desk.sees("*:IBM,5 --*")
    desk.type("60\n")
    desk.sees("No window follows the interval now.*")
    desk.until(lambda: desk.field("Interval:").text == "5", "the chart's interval in its box")
    desk.press("Delete")
    desk.answer(f"Delete *{chosen}[?]", "Return")  # he may mean the one that he has typed
    assert chosen in symbols()
    desk.press("Delete")
    desk.answer(f"Delete *{chosen}[?]", "y")
    desk.until(lambda: chosen not in symbols(), f"a sheet without {chosen}")
    assert desk.field("Interval:").text == "5"
    left = len(symbols())
    desk.press("Delete")  # the next one is what the bar names now
    desk.until(lambda: len(symbols()) == left - 1, "a sheet without the next one")

    # An unknown one is told in the status line, and the first arrow gives the keys to the rows.
    desk.type("GE\n")  # which is in no row
    desk.sees("*:GE,5 --*")
    desk.type("ZZTOP\n")
    desk.sees("ZZTOP*not found.")
    desk.until(lambda: desk.field("Symbol:").text.endswith("GE"), "the chart's symbol in its box")
    desk.press("ctrl+a")
    desk.answer("ZZTOP*not found.", "Return")  # the alert wasn't meant for GE
    desk.press("Home", "Return")
    reached = desk.until(lambda: {desk.field("Symbol:").text}.intersection(symbols()), "the symbol of the row that was reached").pop()
    desk.sees(f"*:{reached},5 --*")
    desk.type("GE\n")
    desk.sees_no("ZZTOP*not found.")
    desk.type("IBM\n\tMSFT\n")  # the letters begin on the button behind the boxes
    desk.sees("*:MSFT,5 --*")

    chosen = choose(2)
    desk.menu("Quote Sheet", "Format", "Auto Size", "Height")
    desk.press("Delete")
    desk.answer(f"Delete *{chosen}[?]", "y")  # he has touched a menu since
    desk.until(lambda: chosen not in symbols(), f"a sheet without {chosen}, which it was fitted for")

    chosen = choose(1)
    title = desk.sees("Net%", inside="Watch List*")
    edge = title.left + title.width, title.top + title.height // 2
    desk.drag(edge, (edge[0] + 9, edge[1]))
    desk.drag((edge[0] + 9, edge[1]), (edge[0] + 9, edge[1]))  # the hand hasn't gone yet
    delete(chosen)  # it may ask, and the column that was widened stays

    # A minimised window that he goes to takes the keys from the sheet. Only a symbol is meant for the bar, as everywhere.
    chart = desk.sees("*,5 --*")
    desk.click((chart.left + chart.width - 61, chart.top + 14))
    minimized = desk.until(lambda: [chart for chart in desk.find("*,5 --*") if chart.height < 50], "a minimised chart")[0]
    title = (minimized.left + 50, minimized.middle[1])
    chosen = choose(0)
    desk.click(title)
    desk.press("Delete")
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    assert chosen in symbols(), f"{chosen} has gone, though he had left the sheet"
    desk.click(title, times=2)
    desk.until(lambda: [view for view in desk.find(kind="EChartView") if "focus" in view.state], "the chart with the keys")

    # Of two that he deletes in a hurry each is the one that he has clicked, though the rows below have moved up in between.
    desk.menu("File", "New", "Quote Sheet")
    desk.type("AAA\nBBB\nCCC\nDDD\n")
    places = [map(str, desk.point(symbol, inside="Quote")) for symbol in ("AAA", "CCC")]
    desk.hands("sleep", 1.3)
    for place in places:
        desk.hands("mousemove", *place, "click", "1", "sleep", "0.3", "key", "Delete", "sleep", "0.15")
    desk.sees_no("CCC", inside="Quote")
    desk.sees("BBB", inside="Quote")
    desk.sees("DDD", inside="Quote")

    # So it is behind a row that he has inserted.
    first, last = (map(str, desk.point(symbol, inside="Quote")) for symbol in ("BBB", "DDD"))
    desk.hands("mousemove", *first, "click", "1")
    desk.sees("*:BBB,5 --*")  # a program that is still busy would hear of the key when the hand is there
    desk.hands("key", "Insert", "sleep", "0.1", "mousemove", *last, "sleep", "0.2", "click", "1")
    desk.until(lambda: desk.field("Symbol:").text.endswith("DDD"), "the stock that he has clicked")

    # The new line is the one that he goes to next.
    desk.hands("mousemove", *desk.point("BBB", inside="Quote"), "click", 1, "sleep", 0.8, "key", "Insert", "mousemove_relative", 9, 0, "sleep", 0.3, "click", 1)
    desk.type("ZED\n")
    desk.sees("ZED", inside="Quote")

    # Who opens a stock as in other programs, and then looks at its charts, types the next one for them.
    desk.click("BBB", inside="Quote", times=2)
    desk.sees(kind="Edit", inside="Quote")
    desk.sees_no(kind="Edit", inside="Quote")
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    desk.sees("BBB", inside="Quote")
