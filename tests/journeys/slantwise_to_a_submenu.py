"""A submenu stays while the hand goes to one of its items over others that have submenus, too, and gives way when it stops there."""
from desk import Desk


def go(desk, start, end, seconds):
    """No hand jumps, and the quickest way to an item isn't along the menu's."""
    steps = int(seconds * 120)
    way = [("mousemove", *(a + (b - a) * step // steps for a, b in zip(start, end)), "sleep", 0.007) for step in range(1, steps + 1)]
    desk.hands(*(word for step in way for word in step))


with Desk() as desk:
    desk.click("ABC", inside="Watch List")

    def open_insert():
        desk.click(desk.sees("Quote Sheet", kind="item"))
        insert = desk.sees("Insert", kind="item")
        place = insert.left + 60, insert.top + insert.height - 6
        desk.hands("mousemove", place[0], place[1] - 3, "sleep", 0.05, "mousemove", *place)
        desk.sees("Subtotal", kind="item")
        return place

    for item, seconds in ("Total", 0.6), ("Subtotal", 1.5):
        place = open_insert()
        go(desk, place, desk.sees(item, kind="item").middle, seconds)
        desk.hands("click", 1)
        desk.sees(item, kind="text", inside="Watch List")
    desk.sees("ABC", inside="Watch List")

    # Straight down, or with a rest on the way, he means the next one.
    for aside in (0, 50):
        place = open_insert()
        go(desk, place, (place[0] + aside, place[1] + 20), 0.3)
        desk.sees("Row", kind="item")
        desk.sees_no("Subtotal", kind="item")
        desk.press("Escape", "Escape", "Escape")

    # The menu itself takes a click also while the next submenu has only just come up.
    place = open_insert()
    order = desk.sees("Sort Order...", kind="item").middle
    desk.hands("mousemove", place[0], place[1] + 20, "sleep", 0.3, "mousemove", *order, "sleep", 0.05, "click", 1)
    desk.gets_keys("Sort Quotes")
