// All trades and quotes of one instrument on one day, worked out as they are asked for. What one second brings never depends on
// what was asked before.
#pragma once
#include "market/rules/Listing.h"

#include <utility>

struct Trade {
    int64_t time = 0;
    int64_t price = 0;
    int32_t size = 0;
    uint8_t venue = 0;
    bool formT = false;     // outside the main session
    bool corrected = false; // one unit down a minute after it was made
};

struct Quote {
    int64_t time = 0;
    int64_t bid = 0, ask = 0;
    int32_t bidSize = 0, askSize = 0;
    uint8_t bidVenue = 0, askVenue = 0;
    bool operator==(const Quote&) const = default;
};

class TradingDay {
public:
    TradingDay(const Listing& listing, int day);

    int Day() const { return m_day; }
    bool IsOpen() const { return m_open; }          // trades at all
    int64_t Midnight() const { return m_midnight; } // as UTC time
    int64_t Open() const { return m_midnight + m_listing.exchange->open; }
    int64_t Close() const { return m_midnight + m_listing.exchange->close; }
    int64_t First() const { return m_midnight + m_first; } // with what is traded before and after the session
    int64_t Last() const { return m_midnight + m_last; }
    bool IsInSession(int64_t time) const { return m_open && time >= Open() && time < Close(); }
    int64_t PriceAt(int64_t time) { return PriceOf(m_listing, m_line, m_day, int(time - m_midnight)); }

    int64_t ClosingPrice(); // of a stock's last trade in the session, before any correction
    // The highest (sign 1) or lowest (-1) of a stock's trades in the session, as corrected; `known` when none goes beyond that.
    int64_t Peak(int sign, int64_t known);
    int64_t ExpectedVolume() const; // of a stock's session; its trades add up to within a few percent of it

    // Rising times, from <= time < to. `all`: Form T trades too.
    template <class Take> void Trades(int64_t from, int64_t to, bool all, Take&& take);
    template <class Take> void Quotes(int64_t from, int64_t to, Take&& take);
    std::optional<Quote> QuoteAt(int64_t time); // the day's last one up to that second, of all exchanges together

private:
    static constexpr int kEdgeScale = 20; // of the sizes of the opening and the closing trade
    static constexpr int kSizeDraws = 64;
    static constexpr int kEverySecond = 16; // on the scale of kActivity

    int64_t SizeOf(int64_t draw) const;
    template <class Take> void SessionTrades(int64_t from, int64_t to, Take&& take);
    template <class Take> void OuterTrades(int64_t from, int64_t to, Take&& take);
    Trade TradeAt(int64_t time, uint64_t r, int scale);
    bool HasQuotes() const { return m_open && !m_listing.ValueStep(); }
    bool IsQuoted(int64_t time) const { return m_busy || Mix(m_drawQuote + uint64_t(time)) % 3 == 0; }
    Quote MakeQuote(int64_t time);
    Quote RegionalQuote(const Quote& best) const;
    bool Passes(const Trade& trade) const { return m_listing.venue < 0 || trade.venue == m_listing.venue; }

    const Listing& m_listing;
    int m_day;
    PriceDay m_line;
    bool m_open;
    int m_first, m_last;
    int64_t m_midnight;
    int64_t m_crowd = 0; // what the sizes of the day are scaled by
    bool m_halved, m_busy;
    uint64_t m_venues;
    uint64_t m_drawFall, m_drawTrade, m_drawOuter, m_drawCorrected, m_drawQuote, m_drawBid, m_drawAsk;
};

template <class Take> void TradingDay::Trades(int64_t from, int64_t to, bool all, Take&& take) {
    if (!m_open) return;
    if (all) OuterTrades(std::max(from, First()), std::min(to, Open()), take);
    SessionTrades(std::max(from, Open()), std::min(to, Close()), take);
    if (all) OuterTrades(std::max(from, Close()), std::min(to, Last()), take);
}

template <class Take> void TradingDay::OuterTrades(int64_t from, int64_t to, Take&& take) {
    for (int64_t t = from; t < to; ++t) {
        if (Mix(m_drawOuter + uint64_t(t)) % 50) continue;
        Trade trade = TradeAt(t, Mix(m_drawTrade + uint64_t(t)), 1);
        trade.formT = true;
        if (Passes(trade)) take(trade);
    }
}

template <class Take> void TradingDay::SessionTrades(int64_t from, int64_t to, Take&& take) {
    if (const int64_t step = m_listing.ValueStep()) { // a value every so often, without sizes
        for (int64_t t = from + FloorMod(-from, step); t < to; t += step) take(Trade{.time = t, .price = PriceAt(t)});
        return;
    }
    if (m_listing.IsOption()) {
        for (int64_t t = from; t < to; ++t)
            if (Mix(m_drawFall + uint64_t(t)) % 300 == 0) take(TradeAt(t, Mix(m_drawTrade + uint64_t(t)), 1));
        return;
    }
    const int64_t open = Open(), close = Close(), length = close - open;
    const bool even = m_listing.exchange->IsRoundTheClock();
    uint64_t draws = Mix(m_drawFall + uint64_t(from) / 16) >> 4 * (from & 15);
    for (int64_t t = from; t < to;) {
        const int64_t eighth = 8 * (t - open) / length, end = std::min(to, open + ((eighth + 1) * length + 7) / 8);
        const uint64_t busy = m_busy ? kEverySecond : even ? 3 : uint64_t(kActivity[eighth]);
        for (; t < end; ++t, draws >>= 4) {
            if ((t & 15) == 0) draws = Mix(m_drawFall + uint64_t(t) / 16);
            const bool edge = t == open || t == close - 1;
            if ((draws & 15) >= busy && !edge) continue;
            const Trade trade = TradeAt(t, Mix(m_drawTrade + uint64_t(t)), edge ? kEdgeScale : 1);
            if (Passes(trade)) take(trade);
        }
    }
}

template <class Take> void TradingDay::Quotes(int64_t from, int64_t to, Take&& take) {
    if (!HasQuotes()) return;
    const bool regional = m_listing.venue >= 0;
    Quote standing; // an exchange quotes only when its own prices or sizes change
    if (const std::optional<Quote> before = regional ? QuoteAt(from - 1) : std::nullopt) standing = RegionalQuote(*before);
    for (int64_t t = std::max(from, First()); t < std::min(to, Last()); ++t) {
        if (!IsQuoted(t)) continue;
        const Quote quote = regional ? RegionalQuote(MakeQuote(t)) : MakeQuote(t);
        standing.time = t;
        if (!regional || std::exchange(standing, quote) != quote) take(quote);
    }
}
