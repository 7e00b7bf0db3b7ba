// All trades and quotes of one instrument on one day, worked out as they are asked for. What one second brings never depends on
// what was asked before.
#pragma once
#include "market/rules/Listing.h"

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

    int64_t ClosingPrice();         // of a stock's last trade in the session, before any correction
    int64_t ExpectedVolume() const; // of a stock's session; its trades add up to within a few percent of it

    // Rising times, from <= time < to. `all`: Form T trades too.
    template <class Take> void Trades(int64_t from, int64_t to, bool all, Take&& take);
    template <class Take> void Quotes(int64_t from, int64_t to, Take&& take);

private:
    static constexpr int kEdgeScale = 20; // of the sizes of the opening and the closing trade
    static constexpr int kSizeDraws = 64;

    int64_t SizeOf(int64_t draw) const;
    template <class Take> void SessionTrades(int64_t from, int64_t to, Take&& take);
    template <class Take> void OuterTrades(int64_t from, int64_t to, Take&& take);
    Trade TradeAt(int64_t time, uint64_t r, int scale);
    bool Passes(const Trade& trade) const { return m_listing.venue < 0 || trade.venue == m_listing.venue; }

    const Listing& m_listing;
    int m_day;
    PriceDay m_line;
    bool m_open;
    int m_first, m_last;
    int64_t m_midnight;
    int64_t m_crowd = 0; // what the sizes of the day are scaled by
    bool m_halved;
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
        const uint64_t busy = even ? 3 : uint64_t(kActivity[eighth]);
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
    if (!m_open || m_listing.ValueStep()) return;
    for (int64_t t = std::max(from, First()); t < std::min(to, Last()); ++t) {
        if (Mix(m_drawQuote + uint64_t(t)) % 3) continue;
        const uint64_t bid = Mix(m_drawBid + uint64_t(t)), ask = Mix(m_drawAsk + uint64_t(t));
        const int64_t price = PriceAt(t);
        Quote quote{t,
                    price - 1,
                    price + 1,
                    int32_t(100 * (1 + bid % 9)),
                    int32_t(100 * (1 + ask % 9)),
                    uint8_t(bid / 65536 % m_venues),
                    uint8_t(ask / 65536 % m_venues)};
        if (m_listing.venue >= 0) quote.bidVenue = quote.askVenue = uint8_t(m_listing.venue);
        take(quote);
    }
}
