// One connection as its own thread sees it: what has come and not been used, and writing that gives up on a peer that reads no more.
#pragma once
#include "market/server/Market.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Tls.h"

#include <optional>
#include <string>
#include <string_view>

class Peer {
public:
    Peer(CStreamSocket& socket, Market& market) : m_socket(socket), m_market(market) { socket.SetBlocking(false); }
    ~Peer();
    void Secure(const CTlsIdentity& identity) { m_tls.emplace(identity); } // before anything else; input and output stay plain

    // Waits at most that long for more bytes; false when the connection is over.
    bool Receive(DWORD ms);
    bool ReceiveThisSecond(); // the same until the suite's clock shows the next one, which may bring records; over when it was set back
    bool Await(DWORD ms);     // as Receive, but false also when the input has not grown
    std::string_view Input() const { return std::string_view(m_input).substr(m_used); }
    void Use(size_t bytes) { m_used += bytes; }

    bool Send(std::string_view bytes);
    void Close() { m_open = false; }
    bool IsOpen() const { return m_open; }

private:
    static constexpr DWORD kPatience = 10000; // ms in which a peer must take something

    bool SendRaw(std::string_view bytes);

    CStreamSocket& m_socket;
    Market& m_market;
    std::optional<CTlsChannel> m_tls;
    std::string m_input;
    size_t m_used = 0;
    bool m_open = true;
    int64_t m_now = 0, m_ticks = 0; // at the last turn
};
