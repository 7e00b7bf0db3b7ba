"""An alert's dialog comes between the letters of a symbol: what was typed is still there, and goes on."""
from desk import Desk

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.click(desk.field("Field:"))
    desk.type("Volume\n")
    desk.click(desk.field("Target:"))
    volume = int(desk.market.ask("TICKS", "XYZ", 0, 2**31 - 1, "TRADESONLY=T NTICS=1")[0][5])
    desk.freeze("market")  # the next trade, which fires it, waits for the first letters
    desk.type(f"{volume + 1}\n")
    desk.sees_no("*Alert on*", kind="Dialog")
    desk.type("IB")
    desk.sees("IB", kind="Edit")
    desk.thaw("market")
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    desk.sees_no("Triggered Alert*")
    desk.type("M\n")
    desk.sees("*IBM,5 --*")
