"""Who goes to another window means that one, with whatever he does next. So does the alert that he asks for in the middle of a symbol."""
from desk import Desk

with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")

    def go_to(title):
        """By a click on its caption."""
        window = desk.sees(title, kind="AfxFrameOrView42")
        desk.click((window.left + 250, window.top + 14))

    def adds_alert_on(symbol, *typed):
        desk.hands(*typed, "key", "ctrl+a")
        desk.gets_keys(f"Untriggered Alert on *{symbol}")
        desk.press("Escape")
        desk.sees_no("Untriggered Alert*")

    # A sheet means its row again when he clicks that. Its caption only fetches the window.
    desk.click("MSFT", inside="Watch List")
    desk.sees("*MSFT,5 --*")
    go_to("*MSFT,5 --*")
    desk.type("IBM\n")
    desk.sees("*IBM,5 --*")
    go_to("Watch List")
    adds_alert_on("IBM")
    desk.click("MSFT", inside="Watch List")
    adds_alert_on("MSFT")

    # A hurried click on a menu's item isn't for the toolbar below it, nor one on a dialog's cross for the row there.
    desk.click(desk.sees("Alerts", kind="item"))
    desk.click(desk.sees("Add Alert", kind="item"), times=2)
    desk.gets_keys("Untriggered Alert on *MSFT")
    desk.press("Escape")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    row = desk.sees("BUSY", inside="Watch List")
    desk.point("Triggered Alerts", inside="Alerts*")  # the dialog comes to rest
    alerts = desk.sees("Alerts", kind="Dialog")
    title, right = alerts.top - 12, alerts.left + alerts.width - 11
    desk.drag((alerts.left + 60, title), (alerts.left + 60 + row.left + 90 - right, row.middle[1]))
    desk.click((row.left + 90, row.middle[1]), times=2)
    desk.sees_no("Alerts", kind="Dialog")
    adds_alert_on("MSFT")

    desk.type("XYZ\n")  # until he types another one there
    desk.sees("*XYZ,5 --*")
    adds_alert_on("XYZ")
    adds_alert_on("ABC", "type", "--delay", 40, "--args", 1, "ABC")
    desk.sees("*ABC,5 --*")

    # A note goes with the next thing he does.
    desk.type("2000\n")
    desk.sees("2000 minutes are more than a day.*")
    desk.press("ctrl+Tab")
    desk.sees_no("2000 minutes are more than a day.*")

    # A depth window that follows an option montage takes nothing else, but only as long as it is on top.
    go_to("*:ABC --*")
    depth = desk.sees("*:ABC --*")
    link = min(desk.until(lambda: [text for text in desk.find("Sym", inside="*:ABC --*") if text.top < depth.top + 20], "its link"), key=lambda text: text.left)
    for _ in range(2):  # always, never, calls
        desk.click(link)
    go_to("*:ABC --*")
    go_to("Watch List")
    desk.type("IBM\n")
    desk.sees("*IBM,5 --*")
    desk.sees("*:ABC --*")

    # A montage means its option again.
    desk.menu("File", "New", "Option Montage")
    option = desk.sees("IBM K?", inside="*Vantriq*")
    desk.click(option)
    go_to("Watch List")
    desk.until(lambda: not desk.field("Symbol:", "Expression").text.endswith(option.text), "the sheet's symbol in the bar")
    go_to("*Vantriq*")
    desk.until(lambda: desk.field("Symbol:", "Expression").text.endswith(option.text), "the option in the bar")
    go_to("*IBM,5 --*")
    desk.type("MSFT\n")
    desk.sees("*MSFT,5 --*")
    desk.menu("Window", "*Vantriq*") # the chart covers its caption
    adds_alert_on(option.text)
    desk.type("IBM JAN105P\n")
    desk.sees("IBM JAN105P isn't shown*")
    desk.menu("Window", "*,5 --*")
    desk.type("XYZ\n")
    desk.sees("*XYZ,5 --*")
    desk.menu("Window", "*Vantriq*")
    desk.press("F2")
    desk.sees("*" + option.text, kind="Edit", inside="*Vantriq*")
    desk.press("Escape")
    desk.press("ctrl+c", "ctrl+F4")
    last, above = (desk.sees(symbol, inside="Watch List").middle for symbol in ("$INDU", "WIDE"))
    desk.click((last[0], 2 * last[1] - above[1]))
    desk.press("ctrl+v")
    desk.sees(option.text, inside="Watch List")

    # Of a minimized window the others may leave nothing to see.
    sheet = desk.sees("Watch List", kind="AfxFrameOrView42")
    desk.click((sheet.left + sheet.width - 64, sheet.top + 15))
    desk.sees("Watch List is minimized. The menu Window brings it back.")
    desk.menu("Window", "*Watch List")
    desk.until(lambda: desk.windows()["Watch List"] == (sheet.left, sheet.top, sheet.width, sheet.height), "the sheet in its place")

    # A toolbar that floats leaves the keys to the sheet, until one of its buttons opens a chart.
    bar = desk.sees("Ravolt", kind="ToolbarWindow32")
    desk.click((bar.left + 4, bar.middle[1]), times=2)
    bar = desk.until(lambda: desk.find("Ravolt", kind="ToolbarWindow32", inside="Ravolt"), "a floating toolbar")[0]
    desk.click("MSFT", inside="Watch List")
    desk.click((bar.left + 365, bar.middle[1]))  # the grid
    desk.press("Down")
    desk.until(lambda: desk.field("Symbol:", "Expression").text.endswith("ABC"), "the next row in the bar")
    before = len(desk.find(kind="EChartView"))
    desk.click((bar.left + 22, bar.middle[1]), times=3)  # a hurried double click opens one, too
    desk.until(lambda: [chart for chart in desk.find(kind="EChartView") if "focus" in chart.state], "a new chart with the keys")
    desk.press("ctrl+F4")
    desk.until(lambda: len(desk.find(kind="EChartView")) == before, "the charts as before")

    # A hurried hand on the cross of a maximized window closes one.
    desk.menu("File", "New", "Bar Chart")
    desk.menu("File", "New", "Bar Chart")
    desk.until(lambda: len(desk.find(kind="EChartView")) == before + 2, "two more charts")
    newest = desk.find(kind="AfxFrameOrView42", inside="Ravolt *")[-1]
    desk.click((newest.left + 300, newest.top - 14), times=2)
    main = desk.sees("Ravolt *", kind="RavoltMain")
    desk.click((main.left + main.width - 14, desk.sees("Window", kind="item").middle[1]), times=3)
    desk.until(lambda: len(desk.find(kind="EChartView")) == before + 1, "one chart less")
    desk.press("ctrl+F4")
    desk.until(lambda: len(desk.find(kind="EChartView")) == before, "the charts as before")

    # An alert that is answered before its price is there gives the keys back at once.
    desk.freeze("market")
    desk.type("QCOM")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on QCOM")
    desk.type("21\n")
    desk.sees_no("Untriggered Alert*")
    desk.type("40\n")
    desk.thaw("market")
    desk.press("ctrl+shift+a")
    desk.sees("Last <= 21.00 *", inside="Alerts*")
