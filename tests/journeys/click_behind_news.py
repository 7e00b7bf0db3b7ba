"""In Streaming Headlines a click right behind a new headline opens the one that stood there, and Alt+Left leads back."""
from desk import Desk

LIST = "Headlines [[]DJ:100]"

with Desk(speed=20) as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.menu("File", "New", "Streaming Headlines")
    desk.sees("Headlines*", kind="WebView")
    desk.type("DJ:100\n")
    desk.sees(LIST)
    page = desk.sees("Headlines", kind="WebView")
    first = page.left + 260, page.top + 115

    def looks():
        return [row[4 * page.left:4 * (page.left + 500)] for row in desk.pixels()[first[1] - 8:first[1] + 8]]

    def opens_what_stood_there():
        desk.hands("mousemove", *first, "sleep", 0.6)
        before = looks()
        desk.until(lambda: looks() != before, "a new headline")
        desk.hands("click", 1)
        old = desk.market.ask("NEWS", "list", "", "", "", "", 2)[1][5]
        desk.sees_no(LIST)
        opened = desk.find(old + " [[]DJ:100]")
        desk.press("alt+Left")
        desk.sees(LIST)
        return opened

    # On a busy machine a click can come so late that it means the new one.
    assert any(opens_what_stood_there() for _ in range(5)), "Each click has opened the new headline"

    # What he has marked to copy stays marked, and goes down with its lines.
    def marked():
        return [y for _, y in desk.spots((51, 143, 255), page)]

    desk.drag((page.left + 200, page.top + 100), (page.left + 400, page.top + 170))
    desk.until(marked, "marked headlines")
    desk.until(lambda: max(marked(), default=0) > page.top + 190, "the marked headlines below a new one")
