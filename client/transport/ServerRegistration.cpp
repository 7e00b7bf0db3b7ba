#include "client/transport/ServerRegistration.h"

#include "client/include/DNS.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <deque>

namespace {

enum PacketKind : uint8_t { kPing = 1, kAdded = 2, kRemoved = 3 };
constexpr size_t kRegistrationSize = 20, kLongestPacket = 65535;
constexpr DWORD kRoundMs = 60000, kSilenceMs = 120000;
constexpr size_t kKeptPings = 256;
constexpr size_t kMostServices = 1000; // one host can announce itself with every port
constexpr uint32_t kNewer = 30;        // units of ETime
constexpr int kCloseMs = 10;           // pings nearer than this count as equal
constexpr uint16_t kLongestPing = 65534;
constexpr uint16_t kHiddenPort = 26100, kOperatorPort = 25100;

using Octets = std::array<uint8_t, 4>;
Octets Split4(uint32_t address) {
    Octets octets;
    std::memcpy(octets.data(), &address, 4);
    return octets;
}
size_t NetworkLength(uint32_t address) { // by the class of the address
    const uint8_t first = Split4(address)[0];
    return first < 128 ? 1 : first < 192 ? 2 : 3;
}
bool SameNetwork(uint32_t a, uint32_t b) {
    const Octets x = Split4(a), y = Split4(b);
    return std::equal(x.begin(), x.begin() + ptrdiff_t(NetworkLength(a)), y.begin());
}
uint32_t Broadcast(uint32_t address) {
    Octets octets = Split4(address);
    std::fill(octets.begin() + ptrdiff_t(NetworkLength(address)), octets.end(), uint8_t(255));
    std::memcpy(&address, octets.data(), 4);
    return address;
}

void Smooth(uint16_t& ping, uint16_t news) {
    if (news == ServerService::kUnknownPing) return;
    ping = ping == ServerService::kUnknownPing ? news : uint16_t(ping + (int(news) - int(ping)) / 5);
}

bool IsBefore(const ServerService& a, const ServerService& b) {
    const auto newer = [](const ServerService& x, const ServerService& y) {
        return int64_t(x.recvTime.GetValue()) - y.recvTime.GetValue() >= kNewer;
    };
    if (newer(b, a)) return false;
    if (newer(a, b)) return true;
    if (a.ping + kCloseMs < b.ping) return true;
    if (b.ping + kCloseMs < a.ping) return false;
    if (a.kind != b.kind) return a.kind < b.kind;
    return a.address > b.address;
}

} // namespace

// One thread serves the sockets of all cards.
struct ServerRegistration::State {
    struct Card {
        uint32_t address;
        CUdpSocket socket;
        bool isOpen = false;
        uint32_t lastHeard = ClockMs();
    };
    std::string serverFile;
    int port;
    CardFinder findCards;
    const uint32_t instance = GetTickCount();
    CCriticalSection lock; // for the services and what follows
    std::vector<ServerService> services;
    std::vector<uint32_t> named;                     // hosts of the server file, and those added by hand
    std::deque<std::pair<uint32_t, uint32_t>> pings; // address and clock; broadcasts have the broadcast address
    ETime lastRound;
    std::vector<std::unique_ptr<Card>> cards;
    CEvent stop{true};
    CThread thread;

    // Another program on this computer may have the port; pings tell the servers which one it became.
    void Open(Card& card) {
        const std::string address = FormatIpAddress(card.address);
        CSingleLock guard(lock);
        for (int own = port; own > 0; --own) {
            card.isOpen = card.socket.Bind(address, own);
            if (card.isOpen) break;
            const int error = GetLastSocketError();
            E_LOG("ThreadRecv:bind failed %d on %s:%d\n", error, address, own);
            if (error != kSocketInUse) return;
        }
        E_LOG("SRRecv on %s start\n", address);
        E_LOG("SRSend on %s start\n", address);
    }
    // A card that has been silent for long may have got another address meanwhile, or have come up only now.
    void ReopenSilentCards() {
        const std::vector<std::string> addresses = findCards();
        for (size_t i = 0; i < std::min(cards.size(), addresses.size()); ++i) {
            Card& card = *cards[i];
            const uint32_t address = ParseIpAddress(addresses[i]);
            if (ClockMs() - card.lastHeard <= kSilenceMs || (card.isOpen && card.address == address)) continue;
            card.address = address;
            Open(card);
            PingNetwork(card);
        }
    }

    void Ping(Card& card, uint32_t address) {
        CSingleLock guard(lock); // the host's thread pings too
        if (!card.isOpen) return;
        ByteWriter out;
        const uint32_t clock = ClockMs();
        out.U8(kPing);
        out.U32(instance);
        out.U32(clock);
        out.U16(uint16_t(card.socket.Port()));
        const std::vector<uint8_t> bytes = out.Release();
        pings.emplace_back(address, clock);
        if (pings.size() > kKeptPings) pings.pop_front();
        if (card.socket.SendTo(bytes.data(), int(bytes.size()), FormatIpAddress(address), port) != int(bytes.size()))
            E_LOG("sendto failed %d\n", GetLastSocketError());
    }
    void PingNetwork(Card& card) {
        Ping(card, UINT32_MAX);
        Ping(card, Broadcast(card.address));
    }
    void PingEverywhere(uint32_t address) {
        for (const auto& card : cards) Ping(*card, address);
    }

    void Name(uint32_t address) {
        {
            CSingleLock guard(lock);
            if (std::ranges::count(named, address) == 0) named.push_back(address);
        }
        PingEverywhere(address);
    }

    // Any host of the network can send packets, and the account goes by itself to whom they name. So only those count that the user has
    // named.
    bool IsTrusted(const Card& card, uint32_t sender, uint32_t announced, uint32_t id, uint32_t clock) {
        CSingleLock guard(lock);
        if (std::ranges::count(named, sender) == 0) return false;
        if (!clock) return sender == announced;
        return id == instance && std::ranges::any_of(pings, [&](const auto& ping) {
                   return ping.second == clock && (ping.first == sender || SameNetwork(card.address, sender));
               });
    }
    void Receive(Card& card) {
        std::vector<uint8_t> buffer(kLongestPacket);
        std::string from;
        int fromPort = 0;
        const int size = card.socket.ReceiveFrom(buffer.data(), int(buffer.size()), from, fromPort);
        card.lastHeard = ClockMs();
        if (size < 0) E_LOG("SR recvFrom error %d\n", GetLastSocketError());
        if (size < int(kRegistrationSize)) return; // pings among them: this library serves nothing
        ByteReader in(std::span<const uint8_t>(buffer.data(), size_t(size)));
        const uint8_t kind = in.U8();
        const uint32_t id = in.U32(), clock = in.U32();
        if (kind != kAdded && kind != kRemoved) return;
        ServerService service;
        service.address = in.U32();
        service.port = in.U16();
        service.kind = in.U16();
        const uint16_t ownPing = in.U16();
        service.recvTime = GetLocalETime();
        if (clock) service.ping = uint16_t(ClockMs() - clock + (ownPing == ServerService::kUnknownPing ? 0 : ownPing));
        if (!IsTrusted(card, ParseIpAddress(from), service.address, id, clock)) {
            E_LOG("Ignored a server that %s names: %s:%d", from, FormatIpAddress(service.address), service.port);
            return;
        }
        CSingleLock guard(lock);
        if (kind == kAdded)
            Update(service);
        else
            std::erase_if(services, [&](const ServerService& s) { return s.address == service.address && s.port == service.port; });
    }
    void Update(const ServerService& service) { // news from the network
        for (ServerService& known : services) {
            if (known.address != service.address) continue;
            Smooth(known.ping, service.ping);
            if (service.recvTime == ETime())
                E_LOG("ss.etRecvTime == 0!\n");
            else
                known.recvTime = service.recvTime;
            if (!known.kind) known.kind = service.kind;
        }
        if (ServerService* known = Find(service.address, service.port)) {
            Smooth(known->ping, service.ping);
            known->kind = service.kind;
        } else {
            Insert(service);
        }
    }
    ServerService* Find(uint32_t address, uint16_t servicePort) {
        const auto found =
            std::find_if(services.begin(), services.end(), [&](const auto& s) { return s.address == address && s.port == servicePort; });
        return found == services.end() ? nullptr : &*found;
    }
    void Insert(const ServerService& service) {
        if (services.size() == kMostServices) return;
        const auto order = [](const ServerService& a, const ServerService& b) {
            return std::pair(a.address, a.port) < std::pair(b.address, b.port);
        };
        services.insert(std::upper_bound(services.begin(), services.end(), service, order), service);
    }

    // Servers that have not answered since the last round fall behind.
    std::vector<uint32_t> StartRound() {
        CSingleLock guard(lock);
        std::vector<uint32_t> addresses;
        for (ServerService& service : services) {
            if (service.ping != ServerService::kUnknownPing && service.recvTime < lastRound) {
                E_LOG("%s: dropped packet: last recv %s\n", FormatIpAddress(service.address), service.recvTime.Format());
                service.ping = uint16_t(std::min<int>(service.ping * 3, kLongestPing));
            }
            if (std::find(addresses.begin(), addresses.end(), service.address) == addresses.end()) addresses.push_back(service.address);
        }
        lastRound = GetLocalETime();
        return addresses;
    }
    void ReadServerFile() {
        std::string text;
        if (!ReadWholeFile(serverFile, text)) return;
        text.resize(text.rfind('\n') == std::string::npos ? 0 : text.rfind('\n')); // a line without its end may be cut
        for (const std::string& line : Split(text, '\n')) {
            std::string host = Trim(line), dotted;
            if (host.empty() || !ResolveHost(host, dotted, 5000, &stop)) continue;
            Name(ParseIpAddress(dotted));
        }
    }
    int Run() {
        for (const auto& card : cards) PingNetwork(*card);
        ReadServerFile();
        uint32_t round = ClockMs();
        for (;;) {
            std::vector<CWaitable*> events = {&stop};
            std::vector<Card*> open;
            for (const auto& card : cards)
                if (card->isOpen) {
                    open.push_back(card.get());
                    events.push_back(&card->socket.Readable());
                }
            const int ready = WaitAny(events, kRoundMs);
            if (ready == 0) return 0;
            if (ready != kWaitTimeout) Receive(*open[size_t(ready) - 1]);
            if (ClockMs() - round < kRoundMs) continue;
            round = ClockMs();
            ReopenSilentCards();
            for (const uint32_t address : StartRound()) PingEverywhere(address);
        }
    }
};

ServerRegistration::ServerRegistration(const std::string& folder, int port, CardFinder cards) : m_state(std::make_shared<State>()) {
    m_state->serverFile = folder + "SRServers.ini";
    m_state->port = port;
    m_state->findCards = std::move(cards);
}

ServerRegistration::~ServerRegistration() {
    m_state->stop.Set();
    m_state->thread.Join();
}

bool ServerRegistration::Init() {
    constexpr size_t kMostCards = 62; // that many objects one thread can wait for
    if (!m_state->cards.empty()) {
        E_LOG("ServerRegistration already started\n");
        return true;
    }
    for (const std::string& address : m_state->findCards()) {
        if (m_state->cards.size() == kMostCards) break;
        State::Card& card = *m_state->cards.emplace_back(std::make_unique<State::Card>());
        card.address = ParseIpAddress(address);
        m_state->Open(card);
    }
    if (m_state->cards.empty()) return false;
    return m_state->thread.Start([state = m_state.get()] { return state->Run(); });
}

void ServerRegistration::AddRemoteService(const ServerService& service, bool byHand) {
    if (byHand) m_state->Name(service.address);
    CSingleLock guard(m_state->lock);
    if (!byHand)
        m_state->Update(service);
    else if (!m_state->Find(service.address, service.port))
        m_state->Insert(service);
}

std::vector<ServerService> ServerRegistration::GetServices(uint16_t kind) const {
    // The operator's own networks also see its test servers: "192.0.2,198.51.100".
    const std::string local = FormatIpAddress(GetLocalHostIp());
    bool inside = false;
    for (const std::string& network : Split(GetPrivateProfileString("Deployment", "Networks25100", "", 0, "ArkwellClient.ini"), ','))
        inside |= !Trim(network).empty() && local.starts_with(Trim(network) + ".");
    CSingleLock guard(m_state->lock);
    std::vector<ServerService> found;
    for (const ServerService& service : m_state->services)
        if ((!kind || service.kind == kind) && service.port != kHiddenPort && (service.port != kOperatorPort || inside))
            found.push_back(service);
    return found;
}

bool ServerRegistration::FindService(ServerService& service) const {
    CSingleLock guard(m_state->lock);
    const ServerService* found = m_state->Find(service.address, service.port);
    if (!found) return false;
    service.ping = found->ping;
    service.recvTime = found->recvTime;
    return true;
}

// The preference is no order: a may go before b, b before c and c before a. Inserting one by one still ends.
void ServerRegistration::SortByPreference(std::vector<ServerService>& services) {
    for (size_t i = 1; i < services.size(); ++i)
        for (size_t k = i; k > 0 && IsBefore(services[k], services[k - 1]); --k) std::swap(services[k], services[k - 1]);
}
