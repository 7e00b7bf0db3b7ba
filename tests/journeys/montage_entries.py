"""A position, a comment and the total in a montage are there again with their symbol, and in the morning. Other strikes that the price brings
take no position from under the hand that enters it."""
from itertools import pairwise

from desk import Desk

MONTAGE = "*Vantriq*"
HELD = "XYZ NOV26 40 Call"
FRAME = (36, 104, 216)


def has_entries():
    texts = desk.find(kind="text", inside=MONTAGE)
    return any({"roll it", "300"} <= {text.text for text in texts if text.top == held.top} for held in texts if held.text == HELD)


def has_put_below_call():
    """In one look: lines move while the quotes come."""
    titles = sorted(desk.find("XYZ *", kind="text", inside=MONTAGE), key=lambda text: text.top)
    return (HELD, HELD.replace("Call", "Put")) in pairwise(text.text for text in titles)


def choose_field(column, group, field):
    desk.click(column, inside=MONTAGE, button=3)
    desk.menu(group, field)


with Desk() as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.menu("File", "New", "Option Montage")

    # Behind a click on a strike the frame tells which of its options is meant, and the status line which one he has replaced.
    put, strike = (desk.sees(text, inside=MONTAGE) for text in ("XYZ WI", "45.00"))
    desk.click(put)
    desk.click(strike)
    desk.until(lambda: desk.count(FRAME, strike) and desk.count(FRAME, put), "a frame around the strike and its put")
    desk.menu("Option Montage", "Edit", "Symbol")
    desk.type("XYZ WJ\n")
    desk.sees("XYZ WJ has taken the place of *XYZ WI *")

    desk.click("Double")
    desk.press("Down", "Return")
    days, line = desk.sees("Dys Left", inside=MONTAGE), desk.sees(HELD, inside=MONTAGE)
    desk.click((days.middle[0], line.middle[1]), times=2)
    desk.sees("No alert can watch*")
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    choose_field("Open Int", "Instrument", "Comment (*")
    choose_field("Settlement", "Position", "[#]Shares*")
    desk.click(HELD, inside=MONTAGE)
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *XYZ ??")  # the option, not its stock
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.menu("Option Montage", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("300\n")
    desk.gets_keys("Ravolt *")
    desk.menu("Option Montage", "Edit", "Comment")
    desk.type("roll it\n")
    desk.menu("Option Montage", "Insert", "Total")
    desk.sees("Total", inside=MONTAGE)
    desk.until(has_entries, "what he entered")
    for verb in "Delete", "Clear":
        desk.menu("Option Montage", verb, "Column")
        desk.answer(f"{verb} the column *[?]", "n")
        desk.until(has_entries, "all columns")

    # One that follows always goes to a straddle's stock, and stays there for what has no options.
    def go_to(title):
        window = desk.sees(title, kind="AfxFrameOrView42")
        desk.click((window.left + 250, window.top + 14))

    desk.click("Sym", inside=MONTAGE)
    go_to("*:XYZ,5 --*")
    desk.type("IBM KT + IBM WT\n")
    desk.sees("*:IBM -- *Vantriq*")
    desk.type("IBM / XYZ\n")
    desk.sees("*:IBM / *:XYZ,5 --*")
    desk.sees("*:IBM -- *Vantriq*")
    desk.type("XYZ\n")
    desk.sees("*:XYZ -- *Vantriq*")
    desk.type("ZZ$$9\n")
    desk.answer("ZZ$$9*not found.", "Return", inside="Ravolt")
    desk.sees("*:XYZ -- *Vantriq*")  # it stays with its stock, as the chart does
    desk.press("ctrl+Tab")
    desk.until(has_entries, "what he entered, in front again")
    desk.type("ZZ$$9\n")
    desk.sees("ZZ$$9 not found.")
    desk.sees("*:XYZ -- *Vantriq*")
    assert desk.field("Symbol:").text.endswith("XYZ"), "The bar claims a symbol that no window has"
    desk.press("ctrl+a")
    desk.answer("ZZ$$9 not found.", "Return", inside="Ravolt")  # and not an alert on XYZ
    desk.until(has_entries, "what he entered, behind a mistyped symbol")

    desk.click("Sym", inside=MONTAGE)  # behind always comes never
    desk.click(HELD, inside=MONTAGE)
    desk.type("GE\n")
    desk.sees("*:GE,5 --*")
    desk.menu("Option Montage", "Edit")
    desk.until(lambda: "disabled" in desk.sees("Position", kind="item").state, "no position for a stock that stands elsewhere")
    desk.press("Escape", "Escape")
    desk.type("XYZ KI\n")
    desk.menu("Option Montage", "Add Alert...")
    desk.gets_keys("Untriggered Alert on *XYZ KI")  # one of its own options, also where it keeps its symbol
    desk.press("Escape")
    desk.gets_keys("Ravolt *")
    desk.click("Sym", inside=MONTAGE)

    desk.type("XYZ JAN40P\n")
    desk.sees("XYZ JAN40P isn't shown*")  # only the closest months are
    desk.type("IBM\n")
    desk.sees("IBM NOV26*", inside=MONTAGE)
    desk.sees_no("Total", inside=MONTAGE)
    first, *_, tenth = sorted(desk.find("IBM NOV26*", kind="text", inside=MONTAGE), key=lambda text: text.top)[:10]
    desk.click(tenth)
    desk.type("IBM NOV105P\n")
    desk.press("ctrl+s")
    desk.end()
    desk.start()
    desk.until(desk.has_quotes, "quotes")
    desk.sees(first.text, inside=MONTAGE)  # the chosen line needs no scrolling
    desk.sees("IBM NOV26*", inside=MONTAGE)
    desk.until(lambda: desk.field("Symbol:").text.endswith("IBM WA"), "the typed option in the bar")
    desk.until(lambda: desk.count(FRAME, desk.sees("IBM NOV26 105 Put", inside=MONTAGE)), "a blue frame around it")
    desk.click("IBM NOV26*", inside=MONTAGE)
    desk.type("XYZ\n")
    desk.until(has_entries, "what he entered, with its symbol, in the morning")
    desk.until(has_put_below_call, "the put below its call, also where a total has stopped the sort")
    desk.wheel(-30, HELD)
    desk.sees("Total", inside=MONTAGE)
    desk.press("ctrl+F4")
    desk.answer("*Close it?", "Return")  # one too many
    desk.sees("Total", inside=MONTAGE)

with Desk("2012-05-09 09:56") as desk:  # within the hour BUSY goes from 64 over 65, and the strikes near the money with it
    desk.until(desk.has_quotes, "quotes")
    desk.type("BUSY\n")
    desk.menu("File", "New", "Option Montage")
    desk.click("BUSY EM", inside=MONTAGE)
    desk.sees("BUSY EH", inside=MONTAGE)
    desk.menu("Option Montage", "Edit", "Position")
    desk.gets_keys("Position")
    desk.type("77")
    desk.skip_to("2012-05-09 10:55")
    desk.type("\n")
    desk.sees_no("BUSY EH", inside=MONTAGE)
    desk.menu("Option Montage", "Edit", "Position")
    desk.gets_keys("Position")
    desk.sees("77", inside="Position")
