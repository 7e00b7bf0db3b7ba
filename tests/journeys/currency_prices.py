"""The price of a currency has all its decimals wherever it stands: 1.7890 beside 1.7889, on a chart, a tape, an order book, and in its alert."""
import re

from desk import Desk


def has_all_decimals(window):
    prices = [text for text in (thing.text for thing in desk.find(inside=window)) if re.fullmatch(r"\d\.\d+", text)]
    return len(prices) > 5 and all(len(price) == len("1.7890") for price in prices)


with Desk() as desk:
    desk.until(desk.windows, "the first windows")  # they would open over the new workspace
    desk.menu("File", "New", "Workspace")
    desk.menu("File", "New", "Bar Chart")
    desk.type("EUR A0-FX,5\n")
    desk.until(lambda: has_all_decimals("*EUR A0-FX,5 --*"), "a scale with all decimals")
    desk.type("EUR A0-FX,60\n")
    desk.menu("Studies", "MACD")
    desk.until(lambda: desk.find("MACD(*") and has_all_decimals("*EUR A0-FX,60 --*"), "a MACD with all decimals")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on *EUR A0-FX")
    desk.type("1.95\n")
    desk.menu("File", "New", "Time and Sales")
    desk.until(lambda: has_all_decimals("*EUR A0-FX,T --*"), "a tape with all decimals")
    desk.menu("File", "New", "Market Depth")
    desk.until(lambda: has_all_decimals("*EUR A0-FX --*"), "an order book with all decimals")
    desk.press("ctrl+shift+a")
    desk.sees("*1.9500*", inside="Alerts*")
