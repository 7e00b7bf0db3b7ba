"""An alert's dialog waits for whoever types, and when he has stopped for long, it takes nothing from him: he goes on where he was."""
from desk import AIM, Desk

with Desk() as desk:
    def set_alert():
        """The next trade fires it, when the market goes on."""
        desk.click("*,5 --*")
        desk.type("XYZ\n")
        desk.sees("*XYZ,5 --*")
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.type("1")
        desk.press("shift+Tab", "Up")  # at or above
        desk.freeze("market")
        desk.press("Return")
        desk.sees_no("Untriggered Alert*")

    def trade():
        """The market goes on with those of a while: XYZ has one within half a minute."""
        desk.skip(30)
        desk.thaw("market")

    def type_around_alert(begin, rest):
        set_alert()
        begin()
        trade()
        desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
        desk.sees_no("Triggered Alert*")
        desk.type(rest)

    def begin_symbol():
        desk.type("IB")
        desk.sees("IB", kind="Edit")

    def begin_cell():
        desk.click("BUSY", inside="Watch List")
        desk.press("F2")
        desk.type("QQ")
        desk.sees("QQ", kind="Edit")

    def begin_note():
        desk.menu("Draw", "Notes", "Add Note")
        chart = desk.sees(kind="EChartView")
        desk.click((chart.left + 300, chart.top + 200))
        desk.type("half out at 69")
        desk.sees("half out at 69", kind="Edit")

    # Who was in another program comes back with a click, which does what it means.
    set_alert()
    ravolt, desk.process = desk.process, desk.run(str(desk.installation / "bin/brimlet"))
    desk.gets_keys("Hollet")
    desk.process = ravolt
    desk.until(lambda: not [window for window in desk.screen() if "active" in window.state], "another program with the keys")

    def volume(symbol):  # in the sheet's last column, which the other program leaves free
        line = desk.sees(symbol, inside="Watch List")
        return max((text for text in [line, *desk.find(kind="text", inside="Watch List")] if text.top == line.top), key=lambda text: text.left)

    before = volume("XYZ").text
    trade()
    desk.until(lambda: volume("XYZ").text != before, "a trade, which fires the alert")
    desk.click(volume("MSFT"))
    desk.sees("*MSFT,5 --*")
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    desk.sees_no("Triggered Alert*")

    # The dialog blocks nothing: what he types just as it opens arrives, and so does a click beside it.
    set_alert()
    trade()
    fired = "Triggered Alert on NYSE:XYZ"
    desk.sees(fired)
    desk.type("IBM\n")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:IBM")
    desk.press("Escape")
    desk.click(volume("MSFT"))
    desk.press("Delete")
    desk.sees_no("MSFT", inside="Watch List")

    # Nor has it the keys behind a click on what it tells.
    desk.click("Value:", inside=fired)
    desk.type("BUSY\n")
    desk.sees("*BUSY,5 --*")

    # It may stay there: the next one comes, too.
    set_alert()
    trade()
    for left in 2, 1:
        desk.until(lambda: len([window for window in desk.screen() if window.depth == 0 and window.text == fired]) == left, f"{left} dialogs")
        desk.hands("sleep", AIM)
        desk.click(desk.sees("OK", inside=fired))
    desk.sees_no(fired)

    # A click in the sheet gives that the keys, also when it closes the menu of a text in the dialog.
    set_alert()
    desk.click(volume("ABC"))
    trade()
    desk.sees(fired)
    desk.hands("sleep", AIM)
    desk.click(desk.field("Target:", inside=fired), button=3)
    desk.sees(kind="QMenu")
    desk.click(volume("ABC"))
    desk.sees_no(kind="QMenu")
    desk.press("Delete")
    desk.sees_no("ABC", inside="Watch List")
    desk.click("OK", inside=fired)
    desk.sees_no(fired)

    type_around_alert(begin_cell, "Q\n")
    desk.sees("QQQ", inside="Watch List")
    desk.sees_no("BUSY", inside="Watch List")
    type_around_alert(begin_note, ", rest at")
    desk.sees("half out at 69, rest at", kind="Edit")
    desk.menu("Draw", "Pointer")
    type_around_alert(begin_symbol, "M\n")
    desk.sees("*IBM,5 --*")

    # Nor does a dialog that he has opened himself.
    for begun, rest, chart in ("MS", "FT\n", "*MSFT,5 --*"), ("1", "5\n", "*MSFT,15 --*"), ("XYZ,", "5\n", "*XYZ,5 --*"):
        desk.type(begun)
        desk.press("ctrl+o")
        desk.gets_keys("Open")
        desk.press("Escape")
        desk.gets_keys("Ravolt *")
        desk.type(rest)
        desk.sees(chart)

    # A floating expression bar keeps the keys behind a symbol.
    bar = desk.sees("Expression")
    desk.drag((bar.left + 9, bar.top + bar.height // 2), (400, 600))
    desk.type("MSFT\n")
    desk.sees("*MSFT,5 --*")
    set_alert()
    desk.type("IBM\n")
    trade()
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    desk.sees_no("Triggered Alert*")

    # Alt+F4 there means the program. Closed by its cross and opened again, the bar is where it was, and can be moved.
    desk.press("alt+F4")
    desk.answer("Save Workspace", "Escape")
    for height in 500, 400:
        bar = desk.sees("Expression", kind="AfxMiniDockFrame")
        desk.drag((bar.left + 60, bar.top + 11), (500, height))
        bar = desk.until(lambda: [bar for bar in desk.find("Expression", kind="AfxMiniDockFrame") if bar.top + 11 == height], "the bar there")[0]
        desk.click((bar.left + bar.width - 12, bar.top + 11))
        desk.sees_no("Expression", kind="AfxMiniDockFrame")
        desk.menu("View", "Expression Toolbar")
    bar = desk.sees("Expression", kind="AfxMiniDockFrame")
    desk.click((bar.left + 60, bar.top + 10), times=2)
    desk.sees_no("Expression", kind="AfxMiniDockFrame")

    # Two that wait come one after the other, with time to type between them.
    set_alert()
    trade()
    desk.type("IBM\nMSFT\n" * 10 + "XYZ\nZZTOP\n")  # for some seconds, in which the alert is triggered
    desk.click("OK")
    desk.type("15\n")
    desk.sees("*XYZ,15 --*")
    desk.click("OK")
    desk.sees_no("Triggered Alert*")
    desk.sees_no("ZZTOP*not found.")
