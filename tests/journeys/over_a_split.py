"""When a stock is split, an option's name means another strike: windows that are open show that one's past, and an alert on the old one ends,
until it is confirmed for the new one. An alert that is set before the open of that morning counts today's shares, though the
quote still tells Friday's price."""
from desk import Desk


def newest_close(window):
    texts = desk.find(kind="text", inside=window)
    below = [text for text in texts for column in texts if column.text in ("Close", "Price")
             and abs(text.middle[0] - column.middle[0]) < 30 and text.top > column.top]
    return min(below, key=lambda text: text.top).text if below else None


with Desk("2012-06-03 23:30") as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.menu("File", "New", "Tabular Bar")
    desk.until(lambda: len(desk.find("*XYZ,5 --*", kind="AfxFrameOrView42")) == 2, "the chart's bars")
    desk.type("SPL_14 JAN180C,D\n")  # keeps its name and its strike
    desk.sees("NYSE:SPL_14 JAN180C,D --*")
    desk.menu("Window", "Tile Vertically")
    desk.click("NYSE:SPL_14 JAN180C,5 --*")
    desk.type("SPL JUN145C,5\n")
    desk.sees("NYSE:SPL FI,5 -- SPL JUN12 145 Call")
    desk.menu("File", "New", "Time and Sales")
    desk.sees("NYSE:SPL FI,T -- SPL JUN12 145 Call*")
    desk.menu("File", "New", "Tabular Bar")
    desk.until(lambda: len(desk.find("NYSE:SPL FI,5 -- *")) == 2, "bars of the chart's interval")
    desk.type("1\n")
    desk.sees("NYSE:SPL FI,1 -- SPL JUN12 145 Call")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:SPL FI")
    desk.type("99\n")
    desk.sees_no("Untriggered Alert*")
    desk.menu("Window", "Tile Vertically")
    before = desk.market.last("SPL FI")
    desk.until(lambda: newest_close("*SPL FI,1 --*") == before, "the last price of the old option")
    desk.pass_midnight("2012-06-04")

    desk.answer("SPL has been split, and SPL FI names another option now.*Your alert on it has ended*", "Return")
    for window in ("NYSE:SPL FI,5 --", "NYSE:SPL FI,1 --", "NYSE:SPL FI --", "NYSE:SPL FI,T --"):  # the chart, the bars, the depth and the tape
        desk.sees(f"{window} SPL JUN12 45 Call*")
    after = desk.market.last("SPL FI")
    assert after != before
    desk.until(lambda: newest_close("*SPL FI,T --*") == after, "the last price of the new option in the tape")
    desk.until(lambda: abs(float(newest_close("*SPL FI,1 --*") or 0) - float(after) / 2) < 0.006, "the same in today's shares in the bars")
    desk.press("ctrl+shift+a")
    desk.click(desk.sees("Last >= 99.00 * Expired 06/03/2012*"), times=2)
    desk.gets_keys("Untriggered Alert on NYSE:SPL FI")
    desk.press("Return")  # the same target, for the option that has the name now
    desk.sees("NYSE:SPL FI (SPL JUN12 45 Call)", inside="Alerts")
    desk.sees("Last >= 99.00  ", inside="Alerts")
    desk.press("Escape")
    after = float(desk.market.last("SPL_14 JAN180C")) / 2
    desk.until(lambda: abs(float(newest_close("*SPL_14 JAN180C,D --*") or 0) - after) < 0.006, "the past of the option that kept its name")

with Desk("2012-06-04 08:00") as desk:
    desk.until(desk.has_quotes, "quotes in the morning")
    desk.click("*XYZ,5 --*")
    desk.type("SPL,5\n")
    desk.sees("NYSE:SPL,5 -- *")
    desk.menu("File", "New", "Option Montage")
    desk.sees("90.00", inside="NYSE:SPL *Vantriq*")  # a strike near the money, of the stock that is to open at 88
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on NYSE:SPL")
    desk.type("86\n")  # Friday's last price was 175.93
    desk.press("ctrl+shift+a")
    desk.sees("Last <= 86.00*")
