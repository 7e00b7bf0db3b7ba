// Ticks, bars and days of an instrument up to now, in the parts in which feeds hand them out. Every bar is the sum of its trades.
#pragma once
#include "market/rules/TradingDay.h"

struct Tick {
    bool isTrade = false;
    Trade trade;
    Quote quote;
    int64_t volume = 0; // of the main session, this trade included
    int number = 0;     // of the trade in its day, by which it can be named
    int64_t Time() const { return isTrade ? trade.time : quote.time; }
};

struct Bar {
    int64_t start = 0; // a time; for days, weeks and months yyyymmdd
    int64_t open = 0, high = 0, low = 0, last = 0;
    int64_t volume = 0;
    int trades = 0;
    int interest = 0;

    void Add(int64_t price, int64_t size) {
        if (!trades++) open = high = low = price;
        high = std::max(high, price);
        low = std::min(low, price);
        last = price;
        volume += size;
    }
    void Add(const Bar& later);
};

struct HistoryOptions {
    bool formT = false, trades = true, quotes = true;
    int count = 0;        // the newest ones only
    int limit = 1000;     // rows a part
    int64_t openTime = 0; // bars are counted from its time of day
    uint64_t key = 0;     // where the last part ended
    static HistoryOptions Parse(std::string_view words);
};

template <class Row> struct Part {
    std::vector<Row> rows;
    uint64_t key = 0; // not 0: there is more behind it
};

enum class Period { Day, Week, Month };

class History {
public:
    History(const Listing& listing, int64_t now) : m_listing(listing), m_now(now) {}

    Part<Tick> Ticks(int64_t start, int64_t end, const HistoryOptions& options) const;            // newest first, both ends included
    Part<Bar> Bars(int minutes, int64_t start, int64_t end, const HistoryOptions& options) const; // newest first, by their starts
    Part<Bar> Days(Period period, int from, int to, const HistoryOptions& options) const;         // oldest first; days since 1970
    int FirstOf(Period period, int count, int to) const; // the day on which that many days, weeks or months begin that end with `to`
    Bar DayBar(int day) const;                           // the main session; trades 0 when none
    std::optional<Trade> LastTrade(int day) const;       // of that bar, mostly at a small part of its cost
    int ShownDay() const;                                // whose session a quote shows: until today's opens, the one before it

private:
    int FirstDay() const { return m_listing.FirstDay(); }
    int LastDay() const { return std::min(m_listing.exchange->DayAt(m_now), m_listing.LastDay()); }
    // Trades that have happened, with the corrections that have been sent.
    template <class Take> void Trades(TradingDay& day, int64_t from, int64_t to, bool formT, Take&& take) const;

    const Listing& m_listing;
    int64_t m_now;
};
