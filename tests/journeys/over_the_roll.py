"""A contract ends while its windows are open: each goes on to the next one, and an alert doesn't take the new price for a rise."""
from desk import Desk

with Desk("2026-12-18 23:30") as desk:  # the third Friday
    desk.until(desk.has_quotes, "quotes")
    desk.click("*XYZ,5 --*")
    desk.type("ES 1!,5\n")
    desk.sees("CME:ES 1!,5 -- ES DEC 2026")
    desk.press("ctrl+a")
    desk.gets_keys("Untriggered Alert on CME:ES 1!")
    desk.type("85\n")
    desk.sees_no("Untriggered Alert*")
    for kind, title in (("Tabular Bar", "CME:ES 1!,5 -- ES DEC 2026"), ("Time and Sales", "CME:ES 1!,T -- ES DEC 2026*")):
        desk.menu("File", "New", kind)  # with the symbol of the window before
        desk.until(lambda: len(desk.find(title)) > (kind == "Tabular Bar"), f"a window for {kind}")
    desk.menu("Window", "Tile Vertically")

    desk.pass_midnight("2026-12-19")
    desk.until(lambda: not desk.find("*DEC 2026*"), "the next contract in all titles")
    price = lambda units: f"{int(units) / 100:.2f}"
    quote = desk.market.ask("TICKS", "ES H7", 0, 2**31 - 1, "QUOTESONLY=T NTICS=1")[0]
    desk.sees(price(quote[2]), inside="CME:ES 1! -- ES MAR 2027")
    trades = desk.market.ask("TICKS", "ES H7", 0, 2**31 - 1, "TRADESONLY=T NTICS=5")
    for trade in trades:
        desk.sees(price(trade[2]), inside="CME:ES 1!,T -- ES MAR 2027*")
    for bar in desk.market.ask("BARS", "ES H7", 5, 0, 2**31 - 1, "NBARS=5"):
        for value in bar[1:5]:
            desk.sees(price(value), inside="CME:ES 1!,5 -- ES MAR 2027")

    desk.press("ctrl+shift+a")
    desk.sees("Last >= 85.00*", inside="Alerts*")
    desk.sees_no("Triggered Alert on*")
