// Where a feed's peer is: the data-manager program, a data server, or the market, which is started when none runs.
#pragma once
#include "platform/core/include/Sockets.h"

#include <functional>

namespace tolbrin {

// Makes a connection on a thread of its own and may take its time; it owns all that it uses.
using Dialer = std::function<bool(CStreamSocket&)>;

constexpr int kDataManagerPort = 2189;

enum class MarketPort { Line, Data };
// An empty server and the default pattern mean the market.
Dialer DialMarket(const std::string& server, MarketPort port);
// An empty server means the data-manager program, the default pattern the market's data server.
Dialer DialDataServer(const std::string& server);

struct Proxy {
    std::string host, user, password;
    int port = 0;
};
void UseProxy(Proxy proxy); // for peers on other computers

} // namespace tolbrin
