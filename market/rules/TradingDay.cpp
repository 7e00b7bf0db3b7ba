#include "market/rules/TradingDay.h"

#include "platform/core/include/Calendar.h"

static constexpr int kEarly = 4 * kSecondsPerHour, kLate = 20 * kSecondsPerHour;

TradingDay::TradingDay(const Listing& listing, int day)
    : m_listing(listing), m_day(day), m_line(listing.price, day), m_halved(day < listing.price.splitDay), m_busy(listing.IsBusy()) {
    const Exchange& exchange = *listing.exchange;
    m_open = day >= listing.FirstDay() && day <= listing.LastDay() && IsTradingDay(day);
    m_midnight = exchange.TimeAt(day, 0);
    const bool outer = !listing.ValueStep() && !listing.IsOption() && listing.kind != Kind::Spread;
    m_first = outer ? std::min(kEarly, exchange.open) : exchange.open;
    m_last = outer ? std::max(kLate, exchange.close) : exchange.close;
    m_venues = exchange.venues.size();

    const Draws& draws = listing.trades;
    m_crowd = m_line.Unrest() + int64_t(draws(22, uint64_t(m_line.MarketDay())) % 6);
    if (m_line.IsNewsDay()) m_crowd *= 2;
    m_drawFall = draws.Stream(20);
    m_drawTrade = draws.Stream(21);
    m_drawOuter = draws.Stream(24);
    m_drawCorrected = draws.Stream(25);
    m_drawQuote = draws.Stream(30);
    m_drawBid = draws.Stream(31);
    m_drawAsk = draws.Stream(32);
}

int64_t TradingDay::SizeOf(int64_t draw) const { return 100 * (1 + draw * draw * draw * m_crowd / 65536); }

int64_t TradingDay::ClosingPrice() { return TradeAt(Close() - 1, Mix(m_drawTrade + uint64_t(Close() - 1)), 1).price; }

int64_t TradingDay::Peak(int sign, int64_t known) {
    const int stray = sign < 0 && m_listing.corrected ? 2 : 1; // of a trade from the line, in units
    const auto take = [&](const Trade& trade) { known = sign * std::max(sign * known, sign * (trade.price - trade.corrected)); };
    m_line.Search({sign, m_listing.exchange->open, m_listing.exchange->close,
                   [&](int64_t price) { return sign * price + stray > sign * known; },
                   [&](int from, int to) { Trades(m_midnight + from, m_midnight + to, false, take); }});
    return known;
}

int64_t TradingDay::ExpectedVolume() const {
    int64_t sizes = 0, activity = 0;
    for (int draw = 0; draw < kSizeDraws; ++draw) sizes += SizeOf(draw);
    for (const int busy : kActivity) activity += m_busy ? kEverySecond : busy;
    const int64_t trades = (Close() - Open()) * activity / std::ssize(kActivity) / kEverySecond + 2 * kEdgeScale;
    return trades * sizes / kSizeDraws / (m_halved ? 2 : 1);
}

Trade TradingDay::TradeAt(int64_t time, uint64_t r, int scale) {
    const int64_t size = SizeOf(int64_t(r / 256 % kSizeDraws)) * scale;
    const int64_t price = PriceAt(time) + int64_t(r % 3) - 1;
    return {.time = time,
            .price = m_listing.IsOption() ? std::max<int64_t>(price, 1) : price,
            .size = int32_t(m_halved ? size / 2 : size),
            .venue = uint8_t(r / 65536 % m_venues),
            .corrected = m_listing.corrected && Mix(m_drawCorrected + uint64_t(time)) % 500 == 0};
}

Quote TradingDay::MakeQuote(int64_t time) {
    const uint64_t bid = Mix(m_drawBid + uint64_t(time)), ask = Mix(m_drawAsk + uint64_t(time));
    const int64_t price = PriceAt(time);
    return {.time = time,
            .bid = price - 1,
            .ask = price + 1,
            .bidSize = int32_t(100 * (1 + bid % 9)),
            .askSize = int32_t(100 * (1 + ask % 9)),
            .bidVenue = uint8_t(bid / 65536 % m_venues),
            .askVenue = uint8_t(ask / 65536 % m_venues)};
}

std::optional<Quote> TradingDay::QuoteAt(int64_t time) {
    if (!HasQuotes()) return {};
    for (int64_t t = std::min(time, Last() - 1); t >= First(); --t)
        if (IsQuoted(t)) return MakeQuote(t);
    return {};
}

// The exchange that the best quote names has its price and size. Any other lies behind it, on steps of its own, and so moves less often.
Quote TradingDay::RegionalQuote(const Quote& best) const {
    const uint8_t venue = uint8_t(m_listing.venue);
    const int64_t step = 2 + venue;
    const auto sizeAt = [&](uint64_t stream, int64_t price) {
        return int32_t(100 * (1 + Mix(Mix(stream + venue) + uint64_t(price)) % 20));
    };
    Quote own = best;
    if (std::exchange(own.bidVenue, venue) != venue) {
        own.bid = FloorDiv(best.bid - 1, step) * step;
        own.bidSize = sizeAt(m_drawBid, own.bid);
    }
    if (std::exchange(own.askVenue, venue) != venue) {
        own.ask = FloorDiv(best.ask + step, step) * step;
        own.askSize = sizeAt(m_drawAsk, own.ask);
    }
    return own;
}
