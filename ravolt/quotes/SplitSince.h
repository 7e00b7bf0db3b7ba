// What a stock's splits since an earlier day do to what the user has entered under a name.
#pragma once
#include "ECommon/ETime.h"
#include "ravolt/quotes/FieldCatalogue.h"

#include <optional>
#include <string>

class SnapshotSet;

struct SplitSince {
    SplitSince(const std::string& symbol, ETime before, ETime day);
    static bool IsOption(const std::string& symbol);

    double shares = 1;    // for one of that day's; 1 without a split
    std::string optionOf; // The stock, when the name means another option since. The strikes are others after a split.
};

std::optional<ETime> ShownDay(const SnapshotSet& set); // that of the prices in the quote: on a Saturday still Friday

bool HasNoTrades(const SnapshotSet& set); // in the session that it shows, as far as the feed tells

// On the morning of a split the quote still tells the price of an old share, beside today's bid, ask and early trades. From the open on it
// tells that of a new one, even of what has not been traded yet.
std::optional<ETime> DayOfShares(const std::string& symbol, const SnapshotSet& set, FieldId field = Snap::Last);
std::optional<double> PriceInSharesOf(ETime day, const std::string& symbol, const SnapshotSet& set, FieldId field);
bool FollowsSplits(FieldId field);                                                                  // prices, their means and differences
double InNewShares(double value, const std::string& symbol, const SnapshotSet& set, FieldId field); // as today's alerts count
std::optional<double> ValueInNewShares(const std::string& symbol, const SnapshotSet& set, FieldId field);
