// Asks the Arkwell servers over UDP and keeps their answer times. Only hosts count that stand in SRServers.ini or were added by hand.
#pragma once
#include "ECommon/ETime.h"
#include "platform/core/include/Sockets.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

struct ServerService {
    static constexpr uint16_t kUnknownPing = 0xFFFF;
    uint32_t address = 0; // IPv4, network order
    ETime recvTime;       // 0: added by hand
    uint16_t port = 0;
    uint16_t kind = 0;            // 2: a data server
    uint16_t ping = kUnknownPing; // ms, smoothed
};

class ServerRegistration {
public:
    using CardFinder = std::function<std::vector<std::string>()>; // the addresses of this computer's cards
    explicit ServerRegistration(const std::string& folder, int port = 56398, CardFinder cards = LocalAddresses); // with SRServers.ini
    ~ServerRegistration();
    ServerRegistration(const ServerRegistration&) = delete;
    ServerRegistration& operator=(const ServerRegistration&) = delete;

    bool Init(); // false without a network card
    void AddRemoteService(const ServerService& service, bool byHand);
    std::vector<ServerService> GetServices(uint16_t kind) const; // 0: all kinds
    bool FindService(ServerService& service) const;              // by address and port
    static void SortByPreference(std::vector<ServerService>& services);

private:
    struct State;
    std::shared_ptr<State> m_state;
};
