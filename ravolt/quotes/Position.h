// A trader's position in one symbol, what it is worth at the present quote, and the sums of several.
#pragma once
#include "ECommon/EPrice.h"
#include "ravolt/quotes/FieldCatalogue.h"

#include <optional>

// What the user has entered.
struct Position {
    double shares = 0;           // below 0: short
    int32_t basis = 0, stop = 0; // in units of priceType; 0: none
    uint8_t priceType = kPriceUndefined;
    ETime date;
    double commission = 0;
    int32_t multiplier = 1;
    bool useBidAsk = false; // valued at the best bid when long, at the best ask when short

    bool IsHeld() const;
    bool IsOfToday() const;
    void Rebase(uint8_t type); // basis and stop keep their meaning
};

// Whole millionths of the currency, so that a sum never drifts however often its parts move.
__extension__ using Money = __int128;
double ToNearestCent(Money amount);

// What one row adds to a total, or the total itself.
struct Totals {
    Money profit = 0, profitToday = 0, value = 0, cost = 0, risk = 0, commission = 0;
    Money signedCost = 0; // a short position's with the opposite sign
    Money shares = 0;     // in millionths too
    int64_t volume = 0;

    static Totals OfEntry(const Position& position); // shares and commission, which need no quote
    void Add(const Totals& other, int times = 1);
    std::optional<double> Get(FieldId field) const; // a position field or the volume
    bool operator==(const Totals&) const = default;
};

struct PositionFigures {
    Totals amounts;
    double profitPercent = 0, riskPoints = 0, riskPercent = 0;

    // Prices in units of the position's price type. A percentage whose divisor is 0 stays as it is.
    void Compute(const Position& position, int32_t price, std::optional<int32_t> previousClose, bool enteredToday);
    bool operator==(const PositionFigures&) const = default;
};
