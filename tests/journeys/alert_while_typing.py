"""An alert's dialog comes between the letters of a symbol: what was typed is still there, and goes on."""
from desk import Desk

with Desk() as desk:
    desk.click("*XYZ,5 --*")
    desk.press("ctrl+a")
    desk.choose("Direction:", "At or Above*")
    desk.click(desk.field("Target:"))
    desk.type("1\nIB")
    desk.click("OK", inside="Triggered Alert on NYSE:XYZ")
    desk.sees_no("Triggered Alert*")
    desk.type("M\n")
    desk.sees("*IBM,5 --*")
