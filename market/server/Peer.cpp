#include "market/server/Peer.h"

bool Peer::Receive(DWORD ms) {
    if (!m_open) return false;
    CWaitable* const either[] = {&m_market.end, &m_socket.Readable()};
    const int ready = WaitAny(either, ms);
    if (ready == kWaitTimeout) return true;
    if (ready == 0) return m_open = false;

    m_input.erase(0, m_used);
    m_used = 0;
    char buffer[16384];
    const int got = m_socket.Receive(buffer, sizeof buffer);
    if (got > 0)
        m_input.append(buffer, size_t(got));
    else if (got == 0 || GetLastSocketError() != kSocketWouldBlock)
        m_open = false;
    return m_open;
}

bool Peer::Send(std::string_view bytes) {
    while (m_open && !bytes.empty()) {
        const int sent = m_socket.Send(bytes.data(), int(std::min<size_t>(bytes.size(), 1 << 20)));
        if (sent > 0) {
            bytes.remove_prefix(size_t(sent));
            continue;
        }
        if (sent < 0 && GetLastSocketError() != kSocketWouldBlock) return m_open = false;
        CWaitable* const either[] = {&m_market.end, &m_socket.Writable()};
        if (WaitAny(either, kPatience) != 1) return m_open = false;
    }
    return m_open;
}
