"""Alerts typed one after the other while the quotes are late: each is there, on its own symbol. One that won't do comes back by itself."""
from desk import Desk

TARGETS = {"BA": "901", "GD": "902", "CAT": "0", "TXT": "903"}

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.freeze("market")
    for symbol, target in TARGETS.items():
        desk.type(f"{symbol}\n")
        desk.press("ctrl+a")
        desk.gets_keys(f"Untriggered Alert on *{symbol}")
        desk.type(f"{target}\n")
        desk.sees_no("Untriggered Alert*")
    desk.press("alt+F4")
    desk.sees("*Untriggered Alert on TXT*isn't stored yet.*")
    desk.press("Escape")
    desk.thaw("market")

    desk.sees("A stock's price is always above 0.", inside="Untriggered Alert on CAT")
    desk.type("IBM\n")  # where he was
    desk.sees("*IBM,5 --*")
    desk.click("0", inside="Untriggered Alert on CAT")
    desk.gets_keys("Untriggered Alert on CAT")
    desk.type("904\n")
    desk.sees_no("Untriggered Alert*")

    desk.press("ctrl+shift+a")
    for target in range(901, 905):
        desk.sees(f"Last >= {target}.00*", inside="Alerts*")
    for symbol in TARGETS:
        desk.sees(f"*{symbol} (*", inside="Alerts*")
