#include "outside/marketline/Wire.h"

namespace marketline {
namespace {

constexpr int kReadSize = 65536, kReadsInTurn = 8; // so that one busy feed leaves the others their turn

} // namespace

void Wire::Dial(Dialer dialer) {
    Close();
    m_attempt = std::make_shared<Attempt>();
    m_dialing = std::make_unique<CThread>();
    m_dialing->Start([attempt = m_attempt, dialer = std::move(dialer)] {
        attempt->connected = dialer(attempt->socket);
        return 0;
    });
}

void Wire::Close() {
    if (m_dialing)
        m_dialing->Abandon();
    else if (m_attempt)
        m_attempt->socket.Close();
    m_dialing.reset();
    m_attempt.reset();
    m_open = false;
    m_unsent.clear();
}

void Wire::Lose(Event event) {
    Close();
    m_listener(event, {});
}

void Wire::Send(std::span<const uint8_t> bytes) {
    if (!m_open) return;
    m_unsent.insert(m_unsent.end(), bytes.begin(), bytes.end());
    Flush();
}

// An error shows again when the connection is read.
void Wire::Flush() {
    size_t sent = 0;
    while (sent < m_unsent.size()) {
        const int n = m_attempt->socket.Send(m_unsent.data() + sent, int(m_unsent.size() - sent));
        if (n <= 0) break;
        sent += size_t(n);
    }
    m_unsent.erase(m_unsent.begin(), m_unsent.begin() + ptrdiff_t(sent));
}

void Wire::AddWaitables(std::vector<CWaitable*>& list, bool reading) {
    if (m_dialing) list.push_back(m_dialing.get());
    if (!m_open) return;
    if (reading) list.push_back(&m_attempt->socket.Readable());
    if (!m_unsent.empty()) list.push_back(&m_attempt->socket.Writable());
}

void Wire::Serve(bool reading) {
    if (m_dialing) {
        if (m_dialing->IsRunning()) return;
        m_dialing.reset();
        if (!m_attempt->connected) return Lose(Event::Failed);
        m_attempt->socket.SetBlocking(false);
        m_open = true;
        m_listener(Event::Opened, {});
    }
    if (m_open && !m_unsent.empty()) Flush();

    static thread_local std::vector<uint8_t> buffer(kReadSize);
    for (int i = 0; reading && m_open && i < kReadsInTurn; ++i) {
        const auto attempt = m_attempt; // the listener may hang up
        const int n = attempt->socket.Receive(buffer.data(), kReadSize);
        if (n < 0 && GetLastSocketError() == kSocketWouldBlock) return;
        if (n <= 0) return Lose(Event::Lost);
        m_listener(Event::Data, {buffer.data(), size_t(n)});
        if (m_attempt != attempt) return;
    }
}

} // namespace marketline
