// Where the web services are and under which account they are asked. Looked up for each request, so that a change counts at once.
#pragma once
#include <string>
#include <utility>
#include <vector>

struct WebAccount {
    std::string user, password;
};
WebAccount CurrentWebAccount(); // that of the logon, else the stored one; for the GUI thread

std::string HotListServer(); // "https://host", like the next
std::string ContentServer();

using QueryItems = std::vector<std::pair<std::string, std::string>>;
std::string WithQuery(std::string address, const QueryItems& items); // percent-encodes the values

// How long the clients of these services wait, in milliseconds. Tests shorten them.
struct WebIntervals {
    unsigned retry = 5000;        // after a failure
    unsigned fieldRefresh = 2000; // between two looks whether server-defined fields are due
    unsigned industryQueue = 500; // before each request for an industry's symbols
    unsigned sectorRetry = 2000;  // after a failure the sector list is not asked for within this time
    unsigned shareServerStep = 3000;
};
WebIntervals& TheWebIntervals();
