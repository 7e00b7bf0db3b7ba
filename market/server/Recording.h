// Files that stand in for a feed: feed.dat, the data server's stream of some symbols, and optdb.odb with the options of those that are
// stocks.
#pragma once
#include "market/server/Market.h"

#include <string>
#include <vector>

// The seconds from now on, computed at once. Answers what is wrong, "" when both files stand.
std::string WriteRecording(const Market& market, const std::string& folder, int seconds, const std::vector<std::string>& symbols);
