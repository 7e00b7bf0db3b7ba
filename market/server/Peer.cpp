#include "market/server/Peer.h"

#include "platform/core/include/Clock.h"

#include <utility>

Peer::~Peer() {
    if (!m_tls) return;
    m_tls->Shutdown();
    SendRaw(m_tls->TakeOutput());
}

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
    if (got <= 0) return m_open = got < 0 && GetLastSocketError() == kSocketWouldBlock;
    if (!m_tls) {
        m_input.append(buffer, size_t(got));
        return true;
    }
    const bool understood = m_tls->Decrypt({buffer, size_t(got)}, m_input);
    return m_open = SendRaw(m_tls->TakeOutput()) && understood;
}

bool Peer::ReceiveThisSecond() {
    constexpr DWORD kHurriedTurn = 100;
    constexpr int64_t kMostBack = 5000;
    const auto now = NowMs(), ticks = int64_t(TickCount64());
    // The next records would be due only when the clock is there again. Whoever connects anew gets those of its present time.
    if (now < m_now - kMostBack) return m_open = false;
    const bool hurried = now - std::exchange(m_now, now) > 2 * (ticks - std::exchange(m_ticks, ticks)) + 10; // see RAVOLT_CLOCK
    return Receive(hurried ? kHurriedTurn : DWORD(1000 - now % 1000));
}

// A handshake brings bytes, but no input.
bool Peer::Await(DWORD ms) {
    const size_t before = Input().size();
    const uint64_t begun = TickCount64();
    for (uint64_t waited = 0; Input().size() == before; waited = TickCount64() - begun)
        if (waited >= ms || !Receive(DWORD(ms - waited))) return false;
    return true;
}

bool Peer::Send(std::string_view bytes) {
    if (!m_tls) return SendRaw(bytes);
    return m_open = m_tls->Encrypt(bytes) && SendRaw(m_tls->TakeOutput());
}

bool Peer::SendRaw(std::string_view bytes) {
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
