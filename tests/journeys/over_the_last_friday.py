"""Option Volume in a linked chart looks for its options while one types on behind a click, and for others when some have expired."""
from desk import Desk

SHEET = "[Ww]atch*"

with Desk("2026-12-18 23:30") as desk:  # the last evening of December's options
    def listed():
        return "".join(file.read_text("cp1252") for file in (desk.home / "program/Options").glob("*XYZ.sym"))

    desk.until(desk.has_quotes, "quotes")
    desk.click("NYSE:XYZ,5 -- *")
    desk.menu("Studies", "Option Volume (OV)")
    desk.until(lambda: "DEC26" in listed(), "the list of options")

    desk.click("ABC", inside=SHEET)
    desk.press("Insert")
    desk.type("ES H7C85\n")
    desk.sees("ES H7C85", kind="text", inside=SHEET)
    desk.menu("File", "New", "Option Montage")
    desk.sees("CME:ES H7 -- *")
    desk.press("ctrl+F4")

    desk.click("XYZ", inside=SHEET)
    desk.sees("NYSE:XYZ,5 -- *")
    desk.pass_midnight("2026-12-19")
    desk.skip_to("2026-12-19 04:05")  # until then the old ones are listed
    desk.until(lambda: "JAN27" in (now := listed()) and "DEC26" not in now, "the next day's list")
