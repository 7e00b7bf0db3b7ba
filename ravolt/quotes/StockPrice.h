// What holds for the prices of a stock that the user enters. Futures, spreads and indices may stand at or below 0.
#pragma once
#include "client/include/Categories.h"
#include "client/include/SnapshotSet.h"

constexpr char kStockPriceRule[] = "A stock's price is always above 0.";

inline bool IsStock(const SnapshotSet& quote) {
    uint32_t category;
    return quote.GetDWord(Snap::Category, &category) && IsStock(category);
}
