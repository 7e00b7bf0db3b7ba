"""Every field of a quote is read in sheets, montages and single quotes, and held against the market."""
import layouts
from desk import Desk
from quotes import FIELDS, compare, option_fields

SYMBOLS = "XYZ", "IBM AT", "ES 1!", "$INDU", "EUR A0-FX"
COLUMNS, WIDTH = 50, 236  # a sheet has no more, and the longest name fits
CELL = 2 * WIDTH  # of a single quote, with a name and a value
SYMBOL = 33  # as layouts number the fields
OTHERS = [field for field in [*range(-106, -102), *range(-46, 256)] if field not in (-42, -41, -20, -19, -1)]  # which nobody can choose


def open_window(kind, layout):
    name, ending = kind
    (desk.home / f"program/Layouts/Default.{ending}").write_bytes(layout)
    desk.menu("File", "New", name)


def texts(title, width):
    """Of the window in front, from left to right: for each height and column."""
    places = {}
    for text in sorted(desk.find(kind="text", inside=title), key=lambda text: text.left):
        places.setdefault((text.top, (text.middle[0] - left) // width), []).append(text.text)
    return places


def compare_columns(kind, write, typed, title, count, *more_fields):
    """In as many windows as it takes to show all of them."""
    def read():
        lines = {}
        for (top, column), (text, *_) in sorted(texts(title, WIDTH).items()):
            lines.setdefault(top, {})[column] = text
        if len(lines) != 1 + count:
            return {}
        titles, *rows = lines.values()
        return {row[0]: {name: row.get(column, "") for column, name in titles.items()} for row in rows}

    seen = set()
    for first in range(len(OTHERS) // (COLUMNS - 1) * (COLUMNS - 1), -1, 1 - COLUMNS):  # the trades before the last need time to come
        open_window(kind, write([SYMBOL, *OTHERS[first:first + COLUMNS - 1]], WIDTH))
        desk.type(typed)
        seen |= compare(desk, read, *more_fields)
    return seen


def compare_cells(symbol):
    def read():
        cells = {name: "".join(value) for name, *value in texts("* -- *", CELL).values()}
        return {symbol: cells} if cells.get("Symbol") == symbol else {}

    desk.type(symbol + "\n")
    return compare(desk, read)


with Desk(size="12000x400") as desk:
    desk.until(desk.windows, "the first windows")  # they would open over the new workspace
    desk.menu("File", "New", "Workspace")
    desk.server("market")
    desk.menu("File", "New", "Quote Sheet")
    frame = desk.sees("Quote", kind="AfxFrameOrView42")
    desk.click((frame.left + 200, frame.top + 14), times=2)  # the next ones fill the desk, too
    left = desk.sees(kind="MDIClient").left
    seen = compare_columns(("Quote Sheet", "qsl"), layouts.sheet, "\n".join(SYMBOLS) + "\n", "Quote", len(SYMBOLS))
    seen |= compare_columns(("Option Montage", "opl"), layouts.montage, "IBM\n", "*IBM -- *", 4, option_fields)
    open_window(("SingleQuote", "sql"), layouts.single_quote([SYMBOL, *OTHERS], CELL))
    for symbol in SYMBOLS:
        seen |= compare_cells(symbol)
    assert seen >= set(FIELDS), f"No window offers {set(FIELDS) - seen}"
