"""Prices from a data server of his own, written after the page of its protocol."""
import pathlib
import re
import subprocess

from desk import SUITE, Desk

desk = Desk()
server = subprocess.Popen(["/usr/bin/python3", "-Bu", pathlib.Path(__file__).parents[2] / "market/example.py"], env=desk.environment,
                          stdout=subprocess.PIPE, text=True)
try:
    port = server.stdout.readline().split()[-1]
    subprocess.run([SUITE / "lib/ravolt/suite", "ini", "set", "daskel.ini", "DASKEL", "InternetServer", "127.0.0.1:" + port], env=desk.environment, check=True)
    with desk:
        desk.until(desk.has_quotes, "quotes")
        desk.menu("File", "New", "SingleQuote")
        desk.type("ZZOWN\n")
        desk.sees("NYSE:ZZOWN -- Own Common Stock")

        def prices():
            return [thing.text for thing in desk.find(inside="NYSE:ZZOWN -- *") if re.fullmatch(r"(9|10)\.\d\d", thing.text)]

        first = desk.until(prices, "a price")
        desk.until(lambda: prices() != first, "the next price")
finally:
    server.kill()
    server.wait()
