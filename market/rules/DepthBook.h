// The orders behind the quote. Every maker has its own rung on a ladder of prices that begins at the quote's bid or ask: it stays at its
// price while the quote moves, until that falls off one end of the ladder and it starts over at the other. It also quotes anew in turn.
#pragma once
#include "market/rules/TradingDay.h"

struct DepthRow {
    bool present = false;
    char side = 'B';
    std::string name;
    int64_t price = 0;
    int32_t size = 0;
    int64_t time = 0;
    int level = 0; // from 1; in books of single orders the order's number
    int orders = 0;
    bool operator==(const DepthRow&) const = default;
};

struct DepthChange {
    char action; // 'A' add, 'U' change, 'D' delete
    DepthRow row;
};

class DepthBook {
public:
    DepthBook(const Listing& listing, std::string_view book);

    std::vector<DepthChange> Advance(int64_t now);                     // what has changed since the last call; at first every row there is
    std::vector<DepthChange> Follow(const Listing& next, int64_t now); // the same, when another contract has taken over the name
    const Listing& GetListing() const { return m_listing; }

private:
    struct Shape {
        int levels, makersPerLevel;
        int turnSeconds; // after which a maker quotes anew
    };
    static Shape ShapeOf(const Listing& listing, std::string_view book);
    int Makers() const { return m_shape.levels * m_shape.makersPerLevel; }
    std::vector<Quote> RecentQuotes(int64_t now) const;
    DepthRow RowOf(int index, std::span<const Quote> recent) const;

    Listing m_listing;
    std::string m_book;
    Draws m_draws;
    Shape m_shape;
    std::vector<DepthRow> m_rows; // the makers' bids, then their asks
};
