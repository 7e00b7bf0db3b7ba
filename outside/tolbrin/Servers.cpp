#include "outside/tolbrin/Servers.h"

namespace tolbrin {
namespace {

constexpr char kThisComputer[] = "127.0.0.1";

// The usual port may belong to the program of another suite folder or another user.
bool ConnectToOwnDataManager(CStreamSocket& socket) {
    const int port = PortOfRunning("daskel", "port");
    return port > 0 && DialAddress({kThisComputer, port})(socket);
}

} // namespace

Dialer DialDataServer(const std::string& server, int usualPort) {
    if (server == kDataServerPattern) return DialMarket(server, MarketPort::Data);
    if (usualPort == kDataManagerPort && (server.empty() || server == kThisComputer)) return ConnectToOwnDataManager;
    return DialAddress(ParseAddress(server, usualPort));
}

} // namespace tolbrin
