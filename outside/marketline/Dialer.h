// How a connection is made: to a named server, through a proxy when one is set, or to the market, which is started when none runs.
#pragma once
#include "platform/core/include/Sockets.h"

#include <functional>
#include <span>

namespace marketline {

// Makes a connection on a thread of its own and may take its time; it owns all that it uses.
using Dialer = std::function<bool(CStreamSocket&)>;
constexpr int kProxyRefuses = 20001; // the socket error that a dialer leaves when the proxy is at fault

constexpr char kThisComputer[] = "127.0.0.1";

struct Address {
    std::string host;
    int port = 0;
};
Address ParseAddress(const std::string& text, int usualPort); // "host" or "host:port"
Dialer DialAddress(Address address);

enum class MarketPort { Line, Data };
// An empty server, the default pattern and this computer without a port mean this suite folder's market.
Dialer DialMarket(const std::string& server, MarketPort port);

// The port that a program of this suite folder has noted in the run folder. 0 once it has ended: a stranger may listen there by now.
int PortOfRunning(const std::string& program, const std::string& key);

bool ReceiveExactly(CStreamSocket& socket, std::span<uint8_t> out, DWORD patience); // for greetings, on the dialling thread

struct Proxy {
    std::string host, user, password;
    int port = 0;
};
void UseProxy(Proxy proxy); // for peers on other computers

} // namespace marketline
