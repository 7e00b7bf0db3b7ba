// Where the peer of the record protocol is: the data-manager program or a data server; and what all feeds need to wait for one.
#pragma once
#include "outside/marketline/MarketLine.h"

namespace tolbrin {

using namespace marketline;

constexpr int kDataManagerPort = 2189;

// An empty server, "127.0.0.1" and "localhost" mean this suite folder's data-manager program.
bool IsOwnDataManager(const std::string& server);

// The default pattern means the market's data server.
Dialer DialDataServer(const std::string& server);

// Of tick counts at which something is due, where 0 means never.
uint64_t Earliest(std::initializer_list<uint64_t> times);

} // namespace tolbrin
