"""On the evening before options end and on their last morning their figures fit their prices, and after the close there are none."""
from desk import Desk

MONTAGE = "*INDU*Vantriq*"


def ending():
    """The delta and the implied volatility of each option near the money that ends in December."""
    texts = desk.find(kind="text", inside=MONTAGE)
    titles = {text.text: text for text in texts}
    columns = [titles[name].middle[0] for name in ("Delta", "Impl. Vol.") if name in titles]
    near = []
    for option in [text for text in texts if text.text.startswith("$INDU DEC26 ")]:
        line = [text for text in texts if text.top == option.top]
        figures = [next((float(text.text) for text in line if abs(text.middle[0] - x) < 30), None) for x in columns]
        if len(figures) == 2:
            near.append(figures)
    return near


def fit_their_prices():
    near = [implied for delta, implied in ending() if delta and 15 < abs(delta) < 85]
    return near and all(implied and 22 < implied < 28 for implied in near)  # the market's is 25 %


with Desk("2026-12-17 20:00", size="1900x1000") as desk:
    desk.until(desk.has_quotes, "quotes")
    desk.click("$INDU", inside="Watch List")
    desk.menu("File", "New", "Option Montage")
    desk.sees(MONTAGE)
    desk.click("Double")
    desk.press("Down", "Return")
    desk.click("Basic")
    desk.press("Down", "Down", "Return")
    desk.until(fit_their_prices, "the volatility of the market on the evening before")
    desk.press("ctrl+s")
    for moment in ("2026-12-18 10:30", "2026-12-18 17:00"):
        desk.end()
        desk.skip_to(moment)
        desk.start()
        desk.until(desk.has_quotes, f"quotes of {moment}")
        if moment.endswith("10:30"):
            desk.until(fit_their_prices, "the volatility of the market on the last morning")
    desk.until(lambda: desk.find("$INDU JAN27 *", inside=MONTAGE) and ending(), "the options after the close")
    assert not any(delta for delta, _ in ending()), f"Options that have ended still move: {ending()}"
