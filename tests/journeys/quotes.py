"""What the market says of each field of a quote, and whether windows show it."""
import datetime
import math
import re
import statistics
import urllib.request

from desk import NEW_YORK

KINDS = {"A": "Index", "B": "Stock", "G": "Option", "H": "Future"}  # a currency is a future, too


class Quote:
    """What the market says of a symbol, in words for the table below."""

    def __init__(self, market, symbol, line):
        kind, self.name, unit, _, venues, _, self.opened, _ = market.ask("INFO", symbol)[0]
        self.kind, self.line = KINDS[kind], line
        self.symbol, self.unit, self.home = symbol, float(unit), venues.split(",")[0]
        before, today = market.ask("DAYS", symbol, 0, 2, 0)
        self.open, self.high, self.low, self.last, self.volume, self.interest, self.trades = map(int, today[1:])
        self.previous, self.day = int(before[4]), today[0]
        self.newest = market.ask("TICKS", symbol, 0, 2**31 - 1, "TRADESONLY=T NTICS=5")
        quotes = market.ask("TICKS", symbol, 0, 2**31 - 1, "QUOTESONLY=T NTICS=1")
        self.bid, self.ask, self.bid_size, self.ask_size = map(int, quotes[0][2:6]) if quotes else [None] * 4
        self.venues = quotes[0][6:8] if quotes else [None] * 2
        self.net, self.range, self.gap = self.last - self.previous, self.high - self.low, self.open - self.previous
        self.true_range = max(self.high, self.previous) - min(self.low, self.previous)
        self.is_stock, self.is_contract = self.kind == "Stock", self.kind in ("Option", "Future") and self.home != "FX"
        if self.is_stock:
            self.look_up(market)

    def price(self, units, signed=False):
        """None as it is: a cell without a value is empty."""
        if units is None:
            return None
        text = f"{units * self.unit:{'+' if signed and units else ''}.{2 if self.unit == 0.01 else 4}f}"
        return re.sub(r"(\.\d\d\d*?)0+$", r"\1", text)  # the third and fourth decimal are dropped when they are 0

    def clock(self):
        return datetime.datetime.fromtimestamp(int(self.newest[0][1]), NEW_YORK).strftime("%H:%M:%S")

    def known(self, name, scale=1):
        """A figure of the company's page."""
        return self.company[name] * scale if self.is_stock else None

    def look_up(self, market):
        """What the market tells of a stock beside its quote."""
        bars = [list(map(int, bar)) for bar in market.ask("BARS", self.symbol, 1, 0, 2**31 - 1, f"NBARS={24 * 60}") if bar[0] >= self.opened]
        self.average = sum((high + low + last) / 300 * volume for _, _, high, low, last, volume, _ in bars) / sum(bar[5] for bar in bars)
        self.closes = [int(day[4]) / 100 for day in market.ask("DAYS", self.symbol, 0, 201, 0)[:-1]]
        page = urllib.request.urlopen(f"http://127.0.0.1:{market.port}/premium?symbols={self.symbol}").read().decode("cp1252")
        self.company = {}
        for row in re.findall("<tr>(.*?)</tr>", page):
            cells = [number_in(re.sub("<.*?>", "", cell)) for cell in re.findall("<td.*?>(.*?)</td>", row)]
            if cells and cells[2] != "":  # several figures of one name
                self.company[cells[0]] = cells[1:]
            elif cells:
                self.company |= {cells[0]: cells[1], cells[3]: cells[4]}


def number_in(text):
    return float(text.strip("+%").replace(",", "")) if re.fullmatch(r"[+-]?[\d,]+(\.\d+)?%?", text) else text


def about(value, part=0.003):
    """A number that the market doesn't tell itself, but nearly."""
    return None if value is None else near(value, abs(value) * part)


def near(value, distance):
    return value - distance, value + distance


def stock(pattern):
    return lambda q: re.compile(pattern) if q.is_stock else None


NUMBER, DATE, ANYTHING = r"-?\d+\.?\d*[KM]?", r"\d\d/\d\d/\d{4}", re.compile(".*")
FIELDS = {
    "Index": lambda q: q.line, "Symbol": lambda q: q.symbol,
    "Title": lambda q: re.compile(re.sub(" (...) ", r" \1\\d\\d ", q.name)) if q.kind == "Option" else q.name,
    "Exchange": lambda q: q.home, "Delay": lambda q: 0, "Price Type": lambda q: 12 if q.unit == 0.01 else 14,
    "Currency": lambda q: "$US", "InPreMkt": lambda q: "N", "IsOpen": lambda q: "Y", "Cleardown": lambda q: "N",
    "Category": lambda q: q.kind,

    "Open": lambda q: q.price(q.open), "High": lambda q: q.price(q.high), "Low": lambda q: q.price(q.low), "Last": lambda q: q.price(q.last),
    "Last/ExtHrs": lambda q: q.price(q.last), "Yest": lambda q: q.price(q.previous),
    "Settlement": lambda q: q.price(q.previous) if q.is_contract else None,
    "AvgHL": lambda q: q.price((q.high + q.low) // 2), "AvgHLC": lambda q: q.price((q.high + q.low + q.last) // 3),
    "AvgOHLC": lambda q: q.price((q.open + q.high + q.low + q.last) // 4), "AvgOC": lambda q: q.price((q.open + q.last) // 2),
    "Net": lambda q: q.price(q.net, True), "Net%": lambda q: 100 * q.net / q.previous,
    "NetSinceOpen": lambda q: q.price(q.last - q.open, True), "NetSinceOpen%": lambda q: 100 * (q.last - q.open) / q.open,
    "Gap": lambda q: q.price(q.gap, True), "GapPct": lambda q: 100 * q.gap / q.previous,
    "GapUnFld%": lambda q: 100 * (max(q.low - q.previous, 0) if q.gap > 0 else max(q.previous - q.high, 0)) / (abs(q.gap) or 1),
    "Range": lambda q: q.price(q.range), "Range % Yest": lambda q: 100 * q.range / q.open,
    "TrueRange": lambda q: q.price(q.true_range), "TrueRange % Yest": lambda q: 100 * q.true_range / q.previous,
    "% In Range": lambda q: 100 * (q.last - q.low) / q.range,
    "KOD - Key Of Day": lambda q: (q.last - (q.open + q.high + q.low) / 3) * q.unit,
    "TIDX - Tarrow Index": lambda q: 100 * (q.high + q.low - 2 * q.open) / q.open,
    "TKOD - Tarrow Key of Day": lambda q: FIELDS["KOD - Key Of Day"](q) + FIELDS["TIDX - Tarrow Index"](q),

    "Volume": lambda q: q.volume, "Tick Vol": lambda q: q.trades, "Av Trd Siz": lambda q: q.volume / q.trades,
    "Open Int": lambda q: q.interest if q.is_contract else None,
    "Trd Size": lambda q: int(q.newest[0][3]) or None, "Trade Time": lambda q: q.clock(), "Trade Date": lambda q: q.day, "CurrDay": lambda q: q.day,
    "Trd Exg": lambda q: q.newest[0][4][:4], "Time Since Trade": lambda q: re.compile(r"00:\d\d:\d\d"),
    "Bid": lambda q: q.price(q.bid), "Ask": lambda q: q.price(q.ask), "B Bid": lambda q: q.price(q.bid), "B Ask": lambda q: q.price(q.ask),
    "Bid Size": lambda q: q.bid_size, "Ask Size": lambda q: q.ask_size, "BBid Size": lambda q: q.bid_size, "BAsk Size": lambda q: q.ask_size,
    "Bid Exg": lambda q: q.venues[0], "Ask Exg": lambda q: q.venues[1], "BBid Exg": lambda q: q.venues[0], "BAsk Exg": lambda q: q.venues[1],
    "SizeBidxAsk": lambda q: f"{q.bid_size // 100} x {q.ask_size // 100}" if q.bid else None,
    "Bid/Ask Spread": lambda q: q.price(q.ask - q.bid) if q.bid else None,
    # These begin with the first trade or quote that the program hears of.
    **{f"Trade {n}": lambda q, n=n: q.price(int(q.newest[n - 1][2])) if q.is_stock else ANYTHING for n in range(2, 6)},
    **{name: lambda q: ANYTHING for name in ("Tick", "Tick Magnitude", "BBid Tick", "BAsk Tick")},

    "VWAP": lambda q: about(q.average) if q.is_stock else None, "Day Val.": lambda q: about(q.average * q.volume) if q.is_stock else None,
    "1-Year High": lambda q: q.known("52-week high"), "1-Year Low": lambda q: q.known("52-week low"),
    "% In Yearly Range": lambda q: 100 * (q.last / 100 - q.known("52-week low")) / (q.known("52-week high") - q.known("52-week low")) if q.is_stock else None,
    "Avg Vol": lambda q: q.known("Average volume"), "Unusual Volume": lambda q: q.volume / q.known("Average volume") if q.is_stock else None,
    "Beta": lambda q: q.known("Beta"), "Shares Out.": lambda q: q.known("Shares outstanding", 1e-6), "EPS": lambda q: q.known("Earnings"),
    "Market Capitalization": lambda q: q.last * q.known("Shares outstanding", 1e-8) if q.is_stock else None,
    "P/E Ratio": lambda q: q.last / 100 / q.known("Earnings") if q.is_stock else None,
    "Dividend Yield": lambda q: 10000 * q.known("Annual dividend") / q.last if q.is_stock else None,
    "Dividend": lambda q: q.known("Annual dividend"), "Dividend Annual": lambda q: q.known("Annual dividend"),
    "Cash Flow/Share": lambda q: q.known("Cash flow"), "Book Val/Share": lambda q: q.known("Book value"),
    "Return On Equity": lambda q: q.known("Return on equity"), "Return On Assets": lambda q: q.known("Return on assets"),
    "Revenue Growth Rate": lambda q: q.known("Revenue growth"), "E/S Growth Rate": lambda q: q.known("Earnings growth"),
    "LT Debt Equity Ratio (QTR)": lambda q: q.known("Long-term debt to equity"), "Current  Ratio (QTR)": lambda q: q.known("Current ratio"),
    "Financials Date": stock(r"\d\d/\d\d/\d\d"),

    # From the service for research
    "Float": lambda q: q.known("Float"), "Short Interest, Current Month": lambda q: q.known("Short interest"),
    "Institutional Owned %": lambda q: q.known("Held by institutions"), "Insider Owned %": lambda q: q.known("Held by insiders"),
    "Sector": lambda q: q.company["Sector"] if q.is_stock else None, "Industry": lambda q: q.company["Industry"] if q.is_stock else None,
    "Current Ratio, Year End": lambda q: q.known("Current ratio"), "Book Value, MRQ": lambda q: q.known("Book value"),
    "EPS Growth Rate, 1 year": lambda q: q.known("Earnings growth"), "Revenue Growth Rate, 1 year": lambda q: q.known("Revenue growth"),
    **{field: lambda q, span=span, which=which: q.company[span][which] if q.is_stock else None
       for span, fields in {
           "This month": ("Month (Prev) Closing Price", "MTD Dividends Paid", "MTD % Price Return Adj", "MTD % Total Return Adj"),
           "This quarter": ("Quarter (Prev) Closing Price", "QTD Dividends Paid", "QTD % Price Return Adj", "QTD % Total Return Adj"),
           "This year": ("Year Beginning Price Adj", "YTD Cash Dividends Paid", "YTD % Price Return Adj", "YTD % Total Return Adj"),
           "52 weeks": ("12 Month Beginning Price", "12 Month Dividend", "12 Month % Price Return", "12 Month % Total Return"),
       }.items() for which, field in enumerate(fields)},
    **{f"Moving Average, {days} Day": lambda q, days=days: about(sum(q.closes[-days:]) / days) if q.is_stock else None for days in (50, 150, 200)},
    **{name: stock(DATE) for name in ("Dividend, Announced Date", "Dividend, Pay Date", "Dividend, Previous Ex-Date", "Dividend, Record Date")},
    **{name: stock(NUMBER) for name in (
        "Volume, 10 Day Average", "Volume, 25 Day Average", "Volume, 50 Day Average", "Volume, 3 Month Average", "Volume, MTD Average", "LT debt/cap",
        "Price / Book Value", "PE Ratio, 5 Year High", "PE Ratio, 5 Year Low", "P/E Ratio, Historical Relative", "EPS Growth Rate, 3 year",
        "EPS Growth Rate, 5 year", "Dividend Growth Rate, 1 year", "Net Profit Margin %", "Revenue Growth Rate, 3 year", "Sales per Share",
        "Cash per Share", "Short Interest, Previous Month", "Short Interest, Monthly Change", "Short Interest, Monthly % Chg",
        "Short Interest, YTD Change", "Short Interest, YTD % Change", "Short Interest, Ratio")},
}


def option_fields(market, quote):
    """What only a montage tells of an option. The market computes its prices with a volatility of 25 and an interest of 5 percent."""
    swing, interest, normal = 0.25, 0.05, statistics.NormalDist()
    underlying = quote.symbol.split()[0]
    day, strike, side = next(row[2:5] for row in market.ask("CHAIN", "O", underlying) if row[0] == quote.symbol)
    trade = market.ask("TICKS", underlying, 0, 2**31 - 1, "TRADESONLY=T NTICS=1")[0]
    now, price, strike, sign = datetime.datetime.fromtimestamp(int(trade[1]), NEW_YORK), int(trade[2]) / 100, float(strike), 1 if side == "C" else -1
    end = datetime.datetime.strptime(day + "16", "%Y%m%d%H").replace(tzinfo=NEW_YORK)
    years = (end - now) / datetime.timedelta(days=365)
    width, owed = swing * math.sqrt(years), strike * math.exp(-interest * years)
    middle = math.log(price / owed) / width + width / 2
    follows, chance, density = normal.cdf(sign * middle), normal.cdf(sign * (middle - width)), normal.pdf(middle)
    value, intrinsic = sign * (price * follows - owed * chance), max(sign * (price - strike), 0)
    return {
        "Strike": strike, "Type": "Call" if side == "C" else "Put", "ExpMo": end.strftime("%b%y"), "Dys Left": (end.date() - now.date()).days,
        "Intrin.Val.": near(intrinsic, 0.02), "Time Val.": near(quote.last / 100 - intrinsic, 0.02), "Theor. Val.": near(value, 0.1),
        "Bid Edge": near(quote.bid / 100 - value, 0.1), "Ask Edge": near(value - quote.ask / 100, 0.1), "GrksValid": 1,
        "Impl. Vol.": about(100 * swing, 0.3), "Yday IV": about(100 * swing, 0.3), "% Chg.IV": near(0, 30),
        "Delta": about(100 * sign * follows, 0.1), "Gamma": about(100 * density / price / width, 0.1), "PrITM@Exp": about(100 * chance, 0.1),
        "Vega": about(price * density * math.sqrt(years) / 100, 0.1), "Rho": about(sign * owed * years * chance / 100, 0.1),
        "Theta": about(-(price * density * swing / 2 / math.sqrt(years) + sign * interest * owed * chance) / 365, 0.1),
    }


def is_right(shown, wanted):
    """Numbers are as exact as they are shown."""
    if wanted is None or isinstance(wanted, str):
        return shown == (wanted or "")
    if isinstance(wanted, re.Pattern):
        return bool(wanted.fullmatch(shown))
    if not re.fullmatch(r"[+-]?\d*\.?\d+[KM%]?", shown):
        return False
    scale = {"K": 1e3, "M": 1e6}.get(shown[-1], 1)
    number = shown.rstrip("KM%")
    step = scale * 10.0 ** -len(number.partition(".")[2])
    low, high = wanted if isinstance(wanted, tuple) else (wanted, wanted)
    return low - step < float(number) * scale < high + step + 1e-9


def compare(desk, read, more_fields=lambda market, quote: {}):
    """Waits until each cell has been right at one time or another, since trades go on meanwhile. `read` answers a symbol's texts by their
    fields, or nothing while it can't tell. Answers the fields."""
    market, right, wrong = desk.market, set(), {}

    def is_read():
        wrong.clear()
        rows = read()
        for line, (symbol, texts) in enumerate(rows.items(), 1):
            quote = Quote(market, symbol, line)
            wanted = {title: field(quote) for title, field in FIELDS.items()} | more_fields(market, quote)
            for title, shown in texts.items():
                if is_right(shown, wanted.get(title)):
                    right.add((symbol, title))
                elif (symbol, title) not in right:
                    wrong[symbol, title] = shown, wanted.get(title)
        return rows and not wrong

    try:
        desk.until(is_read, "the market's values")
    finally:
        print(*(f"{symbol}, {title}: {shown!r}, and the market says {wanted!r}" for (symbol, title), (shown, wanted) in wrong.items()), sep="\n")
    return {title for _, title in right}
