#include "market/server/DataSession.h"

#include "formats/records/FieldIds.h"
#include "market/server/ServiceRecords.h"
#include "market/server/WebRequest.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr uint8_t kHeartbeat = 5, kHeartbeatFactor = 3; // seconds; how many of them a client waits
constexpr DWORD kGreetingTime = 10000;
constexpr size_t kMostGathered = 1000;
constexpr size_t kLongestText = 180; // a data-manager program sends longer requests than it takes
constexpr uint16_t kBuild = 200;

} // namespace

DataSession::DataSession(Peer& peer, Market& market)
    : m_peer(peer), m_market(market), m_service(market, Now(), [this](std::vector<uint8_t> block) { Gather(std::move(block)); }),
      m_stream(market.coding) {}

void DataSession::Run() {
    if (!ExchangeHeaders()) return;
    do {
        if (!SendUpdates() || !TakeRequests()) return;
        // A client gives up on a server from which it hears nothing for too long.
        if (!m_stream.Waiting() && TickCount64() - m_lastSent > kHeartbeat * 500u) m_service.SendStatus();
        Flush();
    } while (m_peer.ReceiveThisSecond());
}

bool DataSession::ExchangeHeaders() {
    ConnectionHeader header;
    int size;
    for (;;) {
        const std::string_view input = m_peer.Input();
        if (ServeWebRequest(m_peer, m_market)) return false;
        size = header.Read({reinterpret_cast<const uint8_t*>(input.data()), input.size()});
        if (size > 0) break;
        const size_t before = input.size();
        if (size < 0 || !m_peer.Receive(kGreetingTime) || m_peer.Input().size() == before) return false;
    }
    m_peer.Use(size_t(size));
    header.status = IsAccount(header.user, header.password) ? kAccepted : kWrongUser;
    header.program = m_market.broadcast ? "Sample market VUVE" : "Sample market"; // by that word clients know of the broadcast
    header.protocol = "*v02";
    header.time = uint32_t(Now());
    header.build = kBuild;
    header.heartbeat = kHeartbeat;
    header.heartbeatFactor = kHeartbeatFactor;
    header.password.clear();
    const std::vector<uint8_t> answer = header.Write();
    m_lastSent = TickCount64();
    return m_peer.Send({reinterpret_cast<const char*>(answer.data()), answer.size()}) && header.status == kAccepted;
}

bool DataSession::TakeRequests() {
    for (;;) {
        const std::string_view input = m_peer.Input();
        if (input.size() < kRecordHeadSize) return true;
        RecordHead head;
        if (!ReadRecordHead({reinterpret_cast<const uint8_t*>(input.data()), input.size()}, head)) return false;
        if (head.length < kRecordHeadSize || head.length > kRecordHeadSize + kLongestText) return false;
        if (input.size() < head.length) return true;
        std::string text(input.substr(kRecordHeadSize, head.length - kRecordHeadSize));
        text.resize(std::min(text.size(), text.find('\0')));
        m_peer.Use(head.length);
        if (m_market.broadcast && text.starts_with("101,")) StartBroadcast(text);
        m_service.Answer(head.flags, std::move(text));
    }
}

void DataSession::StartBroadcast(const std::string& request) {
    const std::vector<std::string> words = Split(request, ',');
    for (size_t i = 1; i + 1 < words.size(); i += 2) {
        const int port = ParseInt(words[i + 1]);
        if (ParseInt(words[i]) != fields::BroadcastPort || port <= 0 || port > UINT16_MAX) continue;
        if (m_broadcastPort || m_broadcast.Bind("127.0.0.1", 0)) m_broadcastPort = port;
    }
}

bool DataSession::SendUpdates() {
    const int64_t now = Now();
    if (m_service.HasSlept(now)) return false; // a client that connects anew knows that it has missed trades, and fetches them
    m_broadcasting = m_broadcastPort != 0;
    m_service.Advance(now);
    m_broadcasting = false;
    return true;
}

void DataSession::Gather(std::vector<uint8_t> flatBlock) {
    BlockCoder& coder = m_broadcasting ? m_packets : m_stream;
    coder.Add(std::move(flatBlock));
    if (coder.Waiting() >= kMostGathered) Flush();
}

void DataSession::Flush() {
    for (const auto& packet : m_packets.TakeUnits(Now()))
        if (m_broadcast.SendTo(packet.data(), int(packet.size()), "127.0.0.1", m_broadcastPort) < 0) break; // packets may be lost
    if (!m_stream.Waiting()) return;
    m_peer.Send(m_stream.TakeBytes(Now()));
    m_lastSent = TickCount64();
}
