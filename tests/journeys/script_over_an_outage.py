"""A script that collects ticks has each trade once, though the market was gone for a while. Its log names a mistyped option."""
from desk import START, Desk


class Script(Desk):
    def start(self):
        (self.home / "program").mkdir(parents=True)
        (self.home / "program/list.txt").write_text("ticks.csv=BUSY,T[100,0:0:20]\n")
        mistyped = self.run(str(self.installation / "bin/ravolt"), "/outt", "list.txt")
        self.until(lambda: "/outt is no option" in (self.place / "log").read_text(), "a word on the option", START)
        mistyped.kill()
        mistyped.wait()
        self.process = self.run(str(self.installation / "bin/ravolt"), "/out", "list.txt")


with Script() as desk:
    ticks = desk.home / "program/ticks.csv"
    desk.until(ticks.exists, "the first ticks", START)
    killed = desk.server("market")
    desk.kill("market")
    desk.until(lambda: desk.server("market") != killed, "another market")
    market = desk.market
    desk.until(lambda: desk.process.poll() is not None, "the end", START)
    assert desk.process.returncode == 0, f"It ended with {desk.process.returncode}"
    rows = [row.split(",") for row in ticks.read_text().splitlines() if ",Trade," in row]
    traded = market.ask("TICKS", "BUSY", 0, 2**31 - 1, "TRADESONLY=T NTICS=500")
    collected = " ".join(f"{row[-2]}*{row[-1]}" for row in rows)
    assert collected and collected in " ".join(f"{int(trade[2]) / 100:.2f}*{trade[3]}" for trade in reversed(traded)), collected
