"""Prices from a data server of his own, written after the page of its protocol. It knows one symbol: those of all others stop."""
import pathlib
import re
import subprocess

from desk import SUITE, Desk

desk = Desk()
server = subprocess.Popen(["/usr/bin/python3", "-Bu", pathlib.Path(__file__).parents[2] / "market/example.py"], env=desk.environment,
                          stdout=subprocess.PIPE, text=True)


def change_server(address):
    subprocess.run([SUITE / "lib/ravolt/suite", "ini", "set", "daskel.ini", "DASKEL", "InternetServer", address], env=desk.environment, check=True)
    before = desk.server("daskel")
    desk.kill("daskel")
    desk.click("Yes", inside="Restart Data Manager?")
    desk.until(lambda: desk.server("daskel") != before, "the next data manager")
    desk.until(desk.has_quotes, "quotes")


try:
    port = server.stdout.readline().split()[-1]
    with desk:
        desk.until(desk.has_quotes, "quotes")
        desk.click("*XYZ,5 --*")
        desk.press("ctrl+a")
        desk.gets_keys("Untriggered Alert on NYSE:XYZ")
        desk.type("901\n")
        desk.press("ctrl+shift+a")
        desk.sees("NYSE:XYZ (*)", inside="Alerts*")

        # His alert can't fire there, and says so.
        change_server("127.0.0.1:" + port)
        desk.sees("NYSE:XYZ (*): no prices from the data server", inside="Alerts*")
        desk.menu("File", "New", "SingleQuote")
        desk.type("ZZOWN\n")
        desk.sees("NYSE:ZZOWN -- Own Common Stock")

        def prices():
            return [thing.text for thing in desk.find(inside="NYSE:ZZOWN -- *") if re.fullmatch(r"(9|10)\.\d\d", thing.text)]

        first = desk.until(prices, "a price")
        desk.until(lambda: prices() != first, "the next price")

        # On the next day he doesn't wait there for ever for a stock of today. It is back with its server.
        desk.menu("File", "Save Workspace")
        desk.end()
        desk.start()
        desk.click("*ZZOWN,5 --*")
        desk.type("XYZ\n")
        desk.sees("XYZ not found.", inside="*ZZOWN,5 --*")
        change_server("*.localhost")
        desk.sees("*XYZ,5 --*")
        desk.press("ctrl+shift+a")
        desk.sees("NYSE:XYZ (*)", inside="Alerts*")
        desk.sees_no("*: no prices from the data server", inside="Alerts*")
finally:
    server.kill()
    server.wait()
