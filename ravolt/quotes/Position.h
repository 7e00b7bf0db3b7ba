// A trader's position in one symbol, what it is worth at the present quote, and the sums of several.
#pragma once
#include "ECommon/EPrice.h"
#include "ravolt/quotes/FieldCatalogue.h"

#include <map>
#include <optional>

// What the user has entered. Prices are those of one share, with all digits that he has typed; 0 is a price too.
struct Position {
    double shares = 0; // below 0: short
    std::optional<double> basis, stop;
    ETime date; // of the market, without a time
    double commission = 0;
    int32_t multiplier = 1;
    bool useBidAsk = false; // valued at the best bid when long, at the best ask when short
    std::string
        contract;    // behind a name such as "ES 1!", which means the next one later, or an option's, which means another after a split
    ETime countedOn; // the last day whose prices it met: a later split changes shares, basis and stop
    bool isOfOther = false; // the name means another contract since; until it is entered anew, it has no profit or loss

    bool IsHeld() const;
    bool operator==(const Position&) const = default;
};

int UsualMultiplier(const std::string& symbol); // of a contract, as the exchanges write them

// Whole millionths of the currency, so that a sum never drifts however often its parts move.
__extension__ using Money = __int128;
double ToNearestCent(Money amount);

// What one row adds to a total, or the total itself. A row without a price adds nothing but its volume.
struct Totals {
    Money profit = 0, profitToday = 0, value = 0, cost = 0, risk = 0, commission = 0;
    Money valueSize = 0, costSize = 0; // of short positions and of spreads below 0 too above 0
    Money shares = 0;                  // in millionths too
    int64_t volume = 0;
    std::map<uint32_t, int> rowsIn;                  // by the number of the currency; 0 until it is known
    int unfollowedVolumes = 0, unfollowedValues = 0; // how many rows add one that the data server doesn't follow now

    void Add(const Totals& other, int times = 1);
    std::string CurrenciesText() const;             // "$US + $CD"; "" when they are one
    std::optional<double> Get(FieldId field) const; // a position field or the volume; no money over several currencies
    bool IsFollowed(FieldId field) const { return (field == Snap::Volume ? unfollowedVolumes : unfollowedValues) == 0; }
    bool operator==(const Totals&) const = default;
};
bool IsMoneyField(FieldId field); // one that has no sum over several currencies

struct PositionFigures {
    Totals amounts;
    std::optional<double> profitPercent, riskPoints, riskPercent;
    bool knowsToday = false; // its profit of today

    PositionFigures(const Position& position, double price, std::optional<double> previousClose, bool enteredToday);
    bool operator==(const PositionFigures&) const = default;
};
