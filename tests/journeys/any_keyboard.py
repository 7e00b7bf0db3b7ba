"""A German user types prices with the comma of his keypad, and with a point: they are what he meant."""
import subprocess

from desk import Desk


def use_keyboard(name):
    subprocess.run(["setxkbmap", name], env=desk.environment, check=True)


desk = Desk()
desk.environment |= {"LC_ALL": "de_DE.UTF-8"}
with desk:
    desk.click("*XYZ,5 --*")
    use_keyboard("de")
    for keys, alert in (("KP_9 KP_9 KP_Separator KP_5", "Last >= 99.50*"), ("9 8 period 2 5", "Last >= 98.25*")):
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.press(*keys.split(), "Return")
        desk.sees_no("Untriggered Alert*")
        desk.press("ctrl+shift+a")
        desk.sees(alert, inside="Alerts*")
        desk.press("alt+F4")
        desk.sees_no("Alerts*", kind="Dialog")
    use_keyboard("us")
    desk.click("XYZ", inside="Watch List")
    desk.menu("Quote Sheet", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("1.500\n")
    desk.sees("Write the number of shares without a point*")  # he means thousands, where the dialog's own point begins a fraction
    desk.click("OK", inside="Ravolt")
    desk.gets_keys("Position")
    desk.press("Escape")
    desk.sees_no("Position", kind="Dialog")
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.type("1.841,25\n")
    desk.click("OK", inside="Ravolt")  # it tells how to write it
    desk.gets_keys("Untriggered Alert on NYSE:XYZ")
    desk.press("Escape")
    desk.sees_no("Untriggered Alert*")
