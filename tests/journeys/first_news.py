"""The first minutes with the news program: a list, a story, its window, and a headline that he doesn't want."""
from desk import Desk

LIST = "Sample: XYZ, *"

with Desk(program="brimlet") as desk:
    desk.until(lambda: not desk.sees("Sample: All Headlines - *").text.endswith(" 0"), "headlines")
    desk.click(desk.field("Symbol"))
    desk.type("XYZ\n")
    newest, second = [row[5] for row in desk.market.ask("NEWS", "list", "XYZ", "", "", "", 2)]
    desk.click(newest[:30] + "*", inside=LIST)
    desk.sees(newest, kind="WebView", inside=LIST)
    desk.press("Return")
    desk.sees(newest, kind="AfxFrameOrView42")
    desk.press("ctrl+F4")
    desk.sees_no(newest, kind="AfxFrameOrView42")
    desk.click(second[:30] + "*", inside=LIST)
    desk.press("alt+s", "ctrl+a", "Escape")  # all of the box, which he leaves as it is
    desk.press("Delete")
    desk.sees_no(second[:30] + "*", inside=LIST)
    desk.sees(newest[:30] + "*", inside=LIST)
