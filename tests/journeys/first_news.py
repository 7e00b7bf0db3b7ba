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
    banner = desk.sees("*Symbols:*", inside=LIST)
    desk.click((banner.left + 80, banner.top + 38))  # a look at the list of its service leaves the keys on the rows
    desk.sees("Sample: * (*), *")
    desk.press("ctrl+F4")
    desk.sees_no("Sample: * (*), *")

    # Behind Custom Search he types what it is to search for.
    desk.menu("File", "New Query...")
    desk.gets_keys("New Query*")
    desk.click("All Headlines", inside="New Query*")
    desk.click("Custom Search", inside="New Query*")
    desk.choose("Service", "Sample News (SN)", inside="New Query*")
    desk.type("GE\n")
    desk.sees("Sample: GE, *")
    desk.press("ctrl+F4")
    desk.sees_no("Sample: GE, *")

    # One Find searches the list, and then the story that is in front.
    desk.press("ctrl+f")
    desk.gets_keys("Find")
    desk.type("no such word\n")
    desk.answer("Finished Searching the document.", "Return")
    desk.click(newest[:30] + "*", inside=LIST)
    desk.press("Return")
    desk.sees(newest, kind="AfxFrameOrView42")
    desk.click("Find Next", inside="Find")
    desk.answer("Cannot find \"no such word\".", "Return")
    desk.gets_keys("Find")
    desk.press("Escape")
    desk.sees_no("Find", kind="Dialog")
    desk.press("ctrl+F4")
    desk.sees_no(newest, kind="AfxFrameOrView42")
    desk.press("alt+s", "Return", "Down")  # asked once more, and the keys are on its rows
    desk.sees(second, kind="WebView", inside=LIST)
    desk.press("alt+s", "ctrl+a", "Escape")  # all of the box, which he leaves as it is
    desk.press("Delete")
    desk.sees_no(second[:30] + "*", inside=LIST)
    desk.sees(newest[:30] + "*", inside=LIST)

    # Among unread headlines one that is read stays until another is chosen.
    desk.menu("View", "Display", "Unread")
    desk.sees("Sample: XYZ*, only unread*")
    read, other = [row[5] for row in desk.market.ask("NEWS", "list", "XYZ", "", "", "", 5)[3:]]
    desk.click(read[:30] + "*", inside=LIST, button=3)
    desk.sees("Toggle Flagged", kind="item")
    desk.hands("sleep", 3)  # he reads on before he chooses, and it counts as read by now
    desk.menu("Toggle Flagged")
    desk.click(other[:30] + "*", inside=LIST)
    desk.sees_no(read, kind="cell", inside=LIST)
    desk.menu("View", "Display", "Unread")
    desk.menu("View", "Display", "Flagged")
    desk.sees(read, kind="cell", inside=LIST)

    # A new query's list has the keys, and not the one below.
    desk.menu("View", "Display", "All")
    newest, second = [row[5] for row in desk.market.ask("NEWS", "list", "IBM", "", "", "", 2)]
    desk.menu("File", "New Query...")
    desk.gets_keys("New Query*")
    desk.type("IBM\n")
    desk.sees(newest[:30] + "*", kind="cell", inside="Sample: IBM*")
    desk.press("Down")
    desk.sees(newest, kind="WebView", inside="Sample: IBM*")
    desk.hands("keydown", "Delete", "sleep", 1, "keyup", "Delete")  # held, it takes only this one
    desk.sees(second, kind="WebView", inside="Sample: IBM*")

    # The next symbol, typed right behind a look at a story, asks for its news.
    desk.click(desk.sees(second, kind="WebView", inside="Sample: IBM*"))
    desk.type("MSFT\n")
    desk.sees("Sample: MSFT*")

    # Letters behind a choice begin the next symbol, and choose nothing else.
    desk.choose("Service", "Market Wire (MW)")
    desk.type("ABC\n")
    desk.sees("Sample: ABC, Market Wire (MW)*")
    box = desk.field("Symbol")
    desk.click((box.left + box.width - 8, box.middle[1]))
    desk.click(desk.sees("MSFT", kind="cell"))
    desk.type("GE\n")
    desk.sees("Sample: GE, Market Wire (MW)*")
    desk.click((box.left + box.width - 8, box.middle[1]))
    desk.sees("MSFT", kind="cell")
    desk.type("SPL")  # it isn't in the list
    desk.press("Escape", "Return")
    desk.sees("Sample: SPL, Market Wire (MW)*")
    desk.press("alt+d", "alt+Down", "Down", "Tab")  # out of the open list
    desk.until(lambda: desk.field("Days Back").text == "30", "the marked number")
    desk.click(desk.field("Service"))  # he only looks
    desk.sees("All Sources", kind="cell")
    desk.press("Escape")
    desk.type("XYZ\n")
    desk.sees("Sample: XYZ, Market Wire (MW)*")
    titles = {"DDD": "Sample: DDD, Market Wire (MW)*", "plant": "Sample: DDD, Market Wire (MW)*, plant*"}
    for dialog, button, (text, title) in zip(("Select Symbols", "Select Keywords"), desk.find("..."), titles.items()):
        desk.click(button)
        desk.gets_keys(dialog)
        desk.press("Escape")
        desk.gets_keys("Hollet")
        desk.type(text + "\n")
        desk.sees(title)

    # A click that sorts a maximized list pulls none of its columns: they fit its usual place.
    def rows():
        return desk.find(kind="SysListView32", inside=title)[0]

    frame, usual = desk.sees(title), rows().width
    desk.click((frame.left + 90, frame.top + 12), times=2)
    desk.until(lambda: rows().width > usual, "the list maximized")
    desk.click((rows().left + rows().width - 100, rows().top + 12))
    desk.sees("*by symbol")
    main = desk.sees("Hollet*", kind="AfxFrameOrView42")
    desk.click((main.left + main.width - 51, main.top + 15))
    desk.until(lambda: rows().width == usual, "the list at its place")
    desk.until(lambda: all(cell.left + cell.width <= rows().left + usual for cell in desk.find(kind="cell", inside=title)), "all columns in the list")

    # A template that he has named is among the recent files.
    desk.menu("File", "Save Template As...")
    desk.press("ctrl+a")
    desk.type(f"{desk.place}/mine\n")
    desk.sees_no("Save Copy As")
    desk.menu("File")
    desk.sees("*mine.hqt", kind="item")
