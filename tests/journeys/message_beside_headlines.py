"""New headlines pop up while a message stands over the file dialog: behind the answer that has the keys again, and the name is mended."""
from desk import Desk

SPEED = 10  # for a headline every few seconds

with Desk(speed=SPEED) as desk:
    ravolt, desk.program = desk.process, "brimlet"
    desk.start()
    news = desk.process
    desk.sees("Sample: All Headlines - *")
    desk.press("alt+v", "a")
    desk.press("alt+Tab")

    desk.process = ravolt
    desk.gets_keys(kind="RavoltMain")
    desk.menu("File", "Save Workspace As...")
    desk.press("ctrl+a")
    desk.type("/nowhere/mine\n")
    desk.gets_keys("Ravolt")
    desk.process = news
    desk.sees("Hollet Alerts")
    desk.process = ravolt
    desk.press("Return")
    desk.gets_keys("Save As")
    for process, title in ((news, "Hollet"), (ravolt, "Save As")):  # one press is enough, although the dialog blocks a window
        desk.press("alt+Tab")
        desk.process = process
        desk.gets_keys(title)
    desk.press("ctrl+a")
    desk.type("mine\n")
    desk.sees("Ravolt * - 'Mine'")

    # A headline that he presses opens, though a newer one pushes it down before he lets go.
    desk.process = news

    def wait_for_headline():
        title = desk.sees("Sample: All Headlines - *").text
        desk.sees_no(title)

    wait_for_headline()
    pressed = desk.market.ask("NEWS", "list", "", "", "", "", 1)[0][5]
    desk.freeze("market")  # no other comes before he has seen it
    popup = desk.sees("Hollet Alerts")
    desk.hands("mousemove", popup.left + 180, popup.top + 18, "sleep", 0.8, "mousedown", 1)
    desk.thaw("market")
    wait_for_headline()
    desk.hands("mouseup", 1)
    desk.sees(pressed, kind="WebView")

    # He clicks one while a dialog is open. Behind that the keys are on the list that has come to the front, and not on the one below it.
    desk.click(desk.field("Symbol"))
    desk.type("XYZ\n")
    mine = desk.market.ask("NEWS", "list", "XYZ", "", "", "", 1)[0][5]
    desk.click(mine[:30] + "*", inside="Sample: XYZ*")
    desk.sees(mine, kind="WebView", inside="Sample: XYZ*")
    desk.menu("View", "Settings...")
    popup = desk.sees("Hollet Alerts")
    desk.hands("mousemove", popup.left + 180, popup.top + 18, "sleep", 0.6, "click", 1)
    desk.until(lambda: desk.find("Sample: *")[-1].text.startswith("Sample: All"), "its list in front")
    desk.press("Escape")
    desk.until(lambda: "focus" in desk.find(kind="SysListView32", inside="Sample: All*")[0].state, "the keys on its list")

    # From Hollet he closes a dialog of Ravolt beside it. Ravolt has the keys then, and comes to the front.
    desk.press("alt+Tab")
    desk.process = ravolt
    desk.gets_keys("Ravolt*")
    desk.press("ctrl+shift+a")
    desk.gets_keys("Alerts*")
    desk.point("Triggered Alerts", inside="Alerts*")  # it comes to rest
    alerts = desk.sees("Alerts*", kind="Dialog")
    desk.drag((alerts.left + 100, alerts.top - 10), (1300, 300))
    desk.hands("keydown", "alt", "key", "Tab", "sleep", 0.2, "key", "Tab", "keyup", "alt")
    desk.process = news
    desk.gets_keys("Hollet")
    desk.click((1500, 300))
    desk.process = ravolt
    desk.gets_keys("Alerts*")
    desk.press("Escape")
    desk.gets_keys("Ravolt*")
    desk.click((600, 400), button=3)
    desk.sees(kind="QMenu")
    desk.press("Escape")
    desk.click("IBM", inside="Watch List")

    # Who clicks the pop-up means it by his next keys. When it goes, he is where he was.
    desk.process = news
    popup = desk.sees("Hollet Alerts")
    desk.drag((popup.left + 100, popup.top - 10), (700, 260))
    popup = desk.until(lambda: [each for each in desk.find("Hollet Alerts") if each.left < 800], "the pop-up in the middle")[0]
    for place, key in ((popup.left + 100, popup.top - 10), "alt+F4"), ((popup.left + 200, popup.top + popup.height - 12), "Escape"):
        desk.sees("Hollet Alerts")
        desk.hands("sleep", 0.6)  # once it has been seen
        desk.click(place)
        desk.gets_keys("Hollet Alerts")
        desk.freeze("market")  # or the next headline would bring it back at once
        if key == "Escape":  # it stays meanwhile, also when no further headline comes
            desk.hover((100, 600))
            desk.process = ravolt
            late = desk.status()[0] + 12 * SPEED
            desk.until(lambda: desk.status()[0] > late, "the moment after which it else has gone")
            desk.process = news
            desk.gets_keys("Hollet Alerts")
        desk.press("Delete", key)
        desk.sees_no("Hollet Alerts")
        desk.thaw("market")
        desk.process = ravolt
        desk.gets_keys("Ravolt*")
        desk.press("Delete")  # it may still be meant for the pop-up
        desk.answer("Delete NYSE:IBM?", "n")
        desk.process = news

    # In the middle it makes way for a question of the other program, which else would be answered unseen.
    desk.sees("Hollet Alerts")
    desk.process = ravolt
    desk.press("alt+F4")
    desk.click("Cancel", inside="Save Workspace")
    desk.sees_no("Save Workspace")

    # It makes way for Hollet's own question, too. Who then goes on in Ravolt has that in front, and the pop-up is back.
    desk.process = news
    desk.press("alt+Tab")
    desk.gets_keys("Hollet")
    desk.press("Home")
    popup = desk.sees("Hollet Alerts")
    desk.hands("sleep", 0.6)
    desk.click((popup.left + 100, popup.top - 10))
    desk.gets_keys("Hollet Alerts")
    desk.press("Escape")
    desk.gets_keys("Hollet")
    desk.press("Delete")  # it may still be meant for the pop-up
    desk.answer("Delete this headline*", "n")
    desk.sees("Hollet Alerts")
    desk.press("ctrl+a", "Delete")
    desk.sees("Delete * headlines*")
    desk.sees_no("Hollet Alerts")
    desk.click((100, 600))
    desk.sees("Hollet Alerts")
    desk.process = ravolt
    desk.click("Help", inside="Ravolt *")
    desk.sees("About...", kind="item")
