"""The free line below a sheet's rows takes the list that somebody is writing there, and no symbol that is meant for the charts."""
from desk import Desk

SHEET = "Watch List"

with Desk() as desk:
    def has_keys():
        return any("focus" in thing.state for thing in desk.find(inside=SHEET))

    def look_elsewhere():
        desk.press("ctrl+Tab")
        desk.until(lambda: not has_keys(), "another window with the keys")

    def come_back():
        desk.press("ctrl+shift+Tab")
        desk.until(has_keys, "the sheet with the keys")

    def is_row(symbol):
        desk.type(f"{symbol}\n")
        desk.sees(symbol, inside=SHEET)

    def is_for_charts(symbol):
        desk.type(f"{symbol}\n")
        desk.sees(f"*:{symbol},5 --*")
        assert not desk.find(symbol, inside=SHEET), f"{symbol} has become a row"

    # A look at another window doesn't end the list. A symbol that is typed there does, until he chooses the line again.
    desk.until(desk.has_quotes, "quotes")
    desk.click("$INDU", inside=SHEET)
    desk.press("Down")
    is_row("KO")
    look_elsewhere()
    come_back()
    is_row("PEP")
    look_elsewhere()
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    come_back()
    is_for_charts("ORCL")
    desk.click("PEP", inside=SHEET)
    desk.press("Down")
    is_row("DRI")

    # So it is behind a window that he closes.
    desk.menu("File", "New", "Bar Chart")
    desk.type("QCOM,D\n")
    desk.sees("*:QCOM,D --*")
    desk.press("ctrl+F4")
    desk.until(has_keys, "the sheet with the keys")
    is_for_charts("GE")

    # In the morning nobody is writing yesterday's list.
    desk.click("DRI", inside=SHEET)
    desk.press("Down")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.until(desk.has_quotes, "quotes")
    desk.until(has_keys, "the sheet with the keys")
    is_for_charts("ORCL")

    # A slip at a list's end is taken back, and the list goes on. Where a sort has taken it elsewhere, nothing else goes unasked.
    desk.menu("File", "New", "Quote Sheet")
    desk.type("WMT\nKO\nMCDD\n")
    desk.sees("MCDD", kind="text", inside="Quote")
    desk.press("Up", "Delete")
    desk.sees_no("MCDD", kind="text", inside="Quote")
    desk.type("GM\n")
    desk.sees("GM", kind="text", inside="Quote")
    desk.click("Symbol", inside="Quote")
    desk.sees("Quote (Sorted by Symbol Ascending)")
    last = desk.sees("WMT", kind="text", inside="Quote*")
    desk.click((last.left + 5, last.top + last.height + 8))
    desk.type("BAA\n")
    desk.until(lambda: desk.sees("BAA", kind="text", inside="Quote*").top < last.top, "the new stock on top")
    desk.press("Up", "Delete")
    desk.answer("Delete *WMT[?]", "n")
