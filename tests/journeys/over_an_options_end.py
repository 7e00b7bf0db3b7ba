"""The windows of an option and its alerts say that it has expired, left open over its end and after the next start: by then its name means
next year's. Who types it anew gets that one, and nothing of the old one."""
from desk import Desk


def say_so():
    for interval in (5, 0, 1):  # the chart, the tape and the tabular bars
        desk.sees("NYSE:XYZ XI has expired.", inside=f"(NYSE:XYZ XI,{interval})")
    desk.until(lambda: len(desk.find("NYSE:XYZ XI -- Expired 12/18/2026")) == 2, "the end of single quote and depth in their titles")
    desk.sees("NYSE:XYZ XI has expired.", inside="NYSE:XYZ XI -- Expired*")  # the depth
    desk.sees("XYZ XI has expired.", inside="NYSE:XYZ,5 -- *")  # a line over the stock's chart
    assert not desk.find("*XYZ DEC*Put"), "A window shows next year's option"
    desk.press("ctrl+a")  # no alert on that one either
    desk.answer("XYZ XI has expired.", "Return", inside="Ravolt")


with Desk("2026-12-18 23:30") as desk:  # its last Friday
    desk.until(desk.has_quotes, "quotes")
    desk.menu("File", "New", "Bar Chart")
    desk.until(lambda: len(desk.find("NYSE:XYZ,5 -- *")) == 2, "a chart that isn't linked")
    desk.menu("Studies", "Overlay Expression")
    desk.click("Add...", inside="Overlay Expressions")
    desk.gets_keys("Overlay Expression")
    desk.type("XYZ XI")
    desk.click("OK", inside="Overlay Expression")
    desk.click("OK", inside="Overlay Expressions")
    desk.sees_no("Overlay Expressions")
    desk.menu("Window", "Tile Vertically")
    desk.click(max(desk.find("NYSE:XYZ,5 -- *"), key=lambda chart: chart.top))  # the linked one
    desk.type("XYZ XI,5\n")
    desk.sees("NYSE:XYZ XI,5 -- XYZ DEC26 45 Put")
    desk.sees("NYSE:XYZ XI -- XYZ DEC26 45 Put")  # the depth follows
    desk.menu("File", "New", "SingleQuote")
    desk.until(lambda: len(desk.find("NYSE:XYZ XI -- *")) == 2, "the single quote")
    desk.click("NYSE:XYZ XI,5 -- *")
    desk.menu("File", "New", "Time and Sales")
    desk.sees("NYSE:XYZ XI,T -- XYZ DEC26 45 Put*")
    desk.menu("File", "New", "Tabular Bar")
    desk.until(lambda: len(desk.find("NYSE:XYZ XI,5 -- *")) == 2, "bars of the chart's interval")
    desk.type("1\n")
    desk.sees("NYSE:XYZ XI,1 -- XYZ DEC26 45 Put")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ XI")
    desk.type("3\n")
    desk.sees_no("Untriggered Alert*")
    desk.menu("Window", "Tile Vertically")
    desk.pass_midnight("2026-12-19")
    say_so()
    desk.press("ctrl+s")
    desk.press("ctrl+shift+a")
    desk.sees("NYSE:XYZ XI (XYZ DEC26 45 Put)", inside="Alerts*")
    desk.press("Escape")
    desk.sees_no("Alerts", kind="Dialog")

    desk.click("(NYSE:XYZ XI,1)")
    desk.type("XYZ XI\n")
    desk.sees("NYSE:XYZ XI,1 -- XYZ DEC27 45 Put")
    desk.sees("No bars of NYSE:XYZ XI to show.", inside="NYSE:XYZ XI,1 -- *")  # nobody has traded it yet
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ XI")
    desk.type("7\n")
    desk.sees_no("Untriggered Alert*")
    desk.press("alt+F4")
    desk.click("No", inside="Save Workspace")
    desk.click("Yes", inside="Close Data Manager?")
    desk.until(lambda: desk.process.poll() is not None, "the program's end")
    desk.skip_to("2026-12-21 10:30")
    desk.start()
    say_so()
    desk.press("ctrl+shift+a")
    desk.sees("NYSE:XYZ XI (XYZ DEC27 45 Put)", inside="Alerts*")
    desk.sees("NYSE:XYZ XI", inside="Alerts*")  # the ended one has a line of its own
    desk.click(desk.sees("Last <= 3.00 * Expired 12/18/2026*", inside="Alerts*"), times=2)
    desk.gets_keys("Untriggered Alert on NYSE:XYZ XI")
    desk.type("4\n")  # a new target would wait for ever
    desk.answer("XYZ XI has expired.", "Return", inside="Ravolt")
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*", kind="Dialog")
    desk.click("NYSE:XYZ XI -- Expired*")
    desk.menu("File", "New", "SingleQuote")  # means the same one
    desk.until(lambda: len(desk.find("NYSE:XYZ XI -- Expired 12/18/2026")) == 3, "a third window of the option that has ended")
