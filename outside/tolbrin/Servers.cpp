#include "outside/tolbrin/Servers.h"

namespace tolbrin {
namespace {

// The usual port may belong to the program of another suite folder or another user.
bool ConnectToOwnDataManager(CStreamSocket& socket) {
    const int port = PortOfRunning("daskel", "port");
    return port > 0 && DialAddress({kThisComputer, port})(socket);
}

} // namespace

bool IsOwnDataManager(const std::string& server) { return server.empty() || server == kThisComputer || server == "localhost"; }

Dialer DialDataServer(const std::string& server) {
    if (server == kDataServerPattern) return DialMarket(server, MarketPort::Data);
    if (IsOwnDataManager(server)) return ConnectToOwnDataManager;
    return DialAddress(ParseAddress(server, kDataManagerPort));
}

uint64_t Earliest(std::initializer_list<uint64_t> times) {
    uint64_t earliest = 0;
    for (const uint64_t time : times)
        if (time && (!earliest || time < earliest)) earliest = time;
    return earliest;
}

} // namespace tolbrin
