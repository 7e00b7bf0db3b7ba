// Until a day's first trade a quote goes on showing the prices of the day before, and sends them again. They are no news.
#pragma once
#include "ECommon/ETime.h"
#include "client/include/SnapshotIds.h"

#include <optional>

class SnapshotSet;

bool IsFromEarlierDay(const SnapshotSet& quote, int16_t field);
bool IsOfEarlierDay(const SnapshotSet& quote, ETime time);            // by the midnight of its exchange
bool WasKnownAt(const SnapshotSet& quote, int16_t field, ETime time); // false for what outlasts the night

// They change only with the next one. A record that tells them again, as at the close, brings none.
constexpr int16_t kHighsAndLows[] = {Snap::High, Snap::YearHigh, Snap::ContractHigh, Snap::Low, Snap::YearLow, Snap::ContractLow};

// False while the service doesn't know the symbol any more, as after a change of the server. The values are the last ones then.
bool IsFollowed(const SnapshotSet* quote); // null: there are no values

// What the next session's first trade at this price makes of a field, also while the old value is cleared down.
std::optional<double> ValueAfterOpening(const SnapshotSet& quote, int16_t field, double price);
