// The orders around the price: ten rows a side, of which two change each second. Every minute the rows settle around the new price.
#pragma once
#include "market/rules/TradingDay.h"

struct DepthRow {
    bool present = false;
    char side = 'B';
    const char* name = "";
    int64_t price = 0;
    int32_t size = 0;
    int64_t time = 0;
    int level = 0; // from 1
    int orders = 0;
    bool operator==(const DepthRow&) const = default;
};

struct DepthChange {
    char action; // 'A' add, 'U' change, 'D' delete
    DepthRow row;
};

class DepthBook {
public:
    static constexpr int kLevels = 10;

    DepthBook(const Listing& listing, std::string_view book) : m_listing(listing), m_draws(HashText(book) ^ listing.trades(50, 0)) {}

    std::vector<DepthChange> Full(int64_t now);    // every row there is
    std::vector<DepthChange> Advance(int64_t now); // what has changed since the last call

private:
    DepthRow RowAt(int index, int64_t now, int64_t middle) const;
    void Compute(int64_t now, DepthRow (&rows)[2 * kLevels]) const;

    Listing m_listing;
    Draws m_draws;
    DepthRow m_rows[2 * kLevels];
};
