#include "platform/core/net/Resolver.h"

#include "platform/core/include/Sockets.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netpacket/packet.h>

static std::string Dotted(const sockaddr* address) {
    char text[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(address)->sin_addr, text, sizeof text);
    return text;
}

static std::string LookUp(const std::string& name) {
    const addrinfo hints = {.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
    addrinfo* list = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &hints, &list) != 0) return "";
    const std::string address = Dotted(list->ai_addr);
    freeaddrinfo(list);
    return address;
}

void ResolveLater(const std::string& name, std::function<void(const std::string&)> found) {
    const std::string lower = Lower(name);
    if (IsDottedAddress(name)) return found(name);
    // No name server needs to know the names of this computer itself.
    if (lower == "localhost" || lower.ends_with(".localhost")) return found("127.0.0.1");
    CThread thread;
    if (name.empty() || !thread.Start([name, found] { return found(LookUp(name)), 0; })) return found("");
    thread.Abandon();
}

bool ResolveHost(const std::string& name, std::string& address, DWORD ms, CWaitable* stop) {
    struct Answer {
        CEvent come;
        std::string address;
    };
    const auto answer = std::make_shared<Answer>();
    ResolveLater(name, [answer](const std::string& found) {
        answer->address = found;
        answer->come.Set();
    });
    CWaitable* const either[] = {&answer->come, stop};
    if (WaitAny({either, stop ? 2u : 1u}, ms) != 0 || answer->address.empty()) {
        SetLastSocketError(kHostNotFound);
        return false;
    }
    address = answer->address;
    return true;
}

bool ReverseHost(const std::string& address, std::string& name) {
    sockaddr_in socket = {.sin_family = AF_INET};
    char host[NI_MAXHOST];
    if (inet_pton(AF_INET, address.c_str(), &socket.sin_addr) != 1) return false;
    if (getnameinfo(reinterpret_cast<sockaddr*>(&socket), sizeof socket, host, sizeof host, nullptr, 0, NI_NAMEREQD) != 0) return false;
    name = host;
    return true;
}

bool IsDottedAddress(const std::string& text) {
    in_addr address;
    return inet_pton(AF_INET, text.c_str(), &address) == 1;
}

// The system lists its cards in the order in which they came.
template <class F> static void ForEachCard(int family, F call) {
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return;
    for (const ifaddrs* card = list; card; card = card->ifa_next)
        if (card->ifa_addr && card->ifa_addr->sa_family == family && (card->ifa_flags & IFF_UP) && !(card->ifa_flags & IFF_LOOPBACK))
            call(*card);
    freeifaddrs(list);
}

std::vector<std::string> LocalAddresses() {
    if (!Environment("RAVOLT_NO_CARDS").empty()) return {};
    std::vector<std::string> addresses;
    ForEachCard(AF_INET, [&](const ifaddrs& card) { addresses.push_back(Dotted(card.ifa_addr)); });
    return addresses;
}

std::vector<uint8_t> AdapterAddress() {
    std::vector<uint8_t> address;
    ForEachCard(AF_PACKET, [&](const ifaddrs& card) {
        const auto* link = reinterpret_cast<const sockaddr_ll*>(card.ifa_addr);
        if (address.empty() && link->sll_halen == 6) address.assign(link->sll_addr, link->sll_addr + 6);
    });
    return address;
}
