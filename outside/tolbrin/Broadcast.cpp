// The updates of a data server as UDP packets, received on a thread of their own and handed to the caller one by one.
#include "formats/records/FieldIds.h"
#include "formats/records/FlatBlock.h"
#include "outside/tolbrin/Log.h"
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/SocketAddresses.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace tolbrin {
namespace {

constexpr size_t kLargestPacket = 65536, kPacketNumberAt = 6;

class Broadcast {
public:
    Broadcast(PacketHandler packet, BroadcastStatusHandler status) : m_packetHandler(packet), m_statusHandler(status) {}
    ~Broadcast() {
        m_stop.Set();
        if (m_thread.IsRunning()) m_thread.Join();
    }

    bool Start(const std::string& ownAddress, const std::string& server) {
        if (!m_socket.Bind(ownAddress, 0)) return false;
        m_own = ownAddress;
        m_server = server;
        Report(kBroadcastStarted, 0, "Started");
        m_thread.Start([this] {
            CWaitable* const either[] = {&m_stop, &m_socket.Readable()};
            while (WaitAny(either, INFINITE) == 1) Receive();
            return 0;
        });
        return true;
    }
    int Port() const { return m_socket.Port(); }

private:
    void Receive() {
        std::string sender;
        int port;
        const int length = m_socket.ReceiveFrom(m_buffer.data(), int(m_buffer.size()), sender, port);
        if (length <= 0 || sender != m_server) return;
        const bool tagged = size_t(length) >= kPacketNumberAt + 2 && Get16le(m_buffer.data()) == kPacketTag;
        if (!m_serverPort && tagged && MayBeServer(port)) m_serverPort = port; // which keeps other programs of its computer out
        if (!m_serverPort || port != m_serverPort) return;
        if (tagged) CheckNumber(Get16le(&m_buffer[kPacketNumberAt]));
        auto* const packet = new uint8_t[size_t(length)];
        std::copy_n(m_buffer.begin(), length, packet);
        if (!m_packetHandler(packet, length)) FreePacket(packet);
    }

    // On this computer any user can send before the server does.
    bool MayBeServer(int port) const {
        const bool isHere = m_server == m_own || m_server.starts_with("127.");
        return !isHere || IsSenderOfSameUser(m_server, port, m_own, Port());
    }

    // Each connection counts from 1.
    void CheckNumber(uint16_t number) {
        const auto step = int16_t(number - m_number);
        if (number != 1 && step > 1) Report(kBroadcastGap, number, "Packets missed");
        if (number != 1 && step < 1) Report(kBroadcastLate, number, "Packet out of order");
        m_number = number;
    }

    void Report(BroadcastStatus status, uint16_t number, const char* text) const {
        if (m_statusHandler) m_statusHandler(status, number, m_number, text);
    }

    const PacketHandler m_packetHandler;
    const BroadcastStatusHandler m_statusHandler;
    std::string m_own, m_server;
    int m_serverPort = 0;
    std::vector<uint8_t> m_buffer = std::vector<uint8_t>(kLargestPacket);
    uint16_t m_number = 0;
    CUdpSocket m_socket;
    CEvent m_stop{true};
    CThread m_thread;
};

Broadcast* s_broadcast = nullptr; // not ended at exit, when the handlers' objects may be gone

} // namespace

int EnableBroadcast(int socket, char* request, int size, PacketHandler packet, BroadcastInfoHandler info, BroadcastStatusHandler status) {
    DisableBroadcast();
    if (!request || size <= 0 || !packet) return 0;
    std::string own, server;
    int port;
    const bool named = OwnAddress(socket, own, port) && PeerAddress(socket, server, port);
    auto broadcast = std::make_unique<Broadcast>(packet, status);
    if (!named || !broadcast->Start(own, server)) {
        Log(0, "No port for the broadcast: " + SocketErrorText(GetLastSocketError()));
        return 0;
    }
    FormatTo(request, size_t(size), "101,%d,VESKCOMMAND_BROADCAST,%d,%d", fields::Command, fields::BroadcastPort, broadcast->Port());
    const int32_t values[5] = {};
    if (info) info(uint16_t(broadcast->Port()), values, server.c_str());
    s_broadcast = broadcast.release();
    return 1;
}

int FreePacket(uint8_t* packet) {
    delete[] packet;
    return 1;
}

void DisableBroadcast() { delete std::exchange(s_broadcast, nullptr); }

} // namespace tolbrin
