#include "platform/core/bus/BusLink.h"

#include <cerrno>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

constexpr size_t kLongestFrame = 16 << 20;

BusLink::~BusLink() { close(m_socket); }

bool BusLink::IsOwnUser(int socket) {
    ucred peer = {};
    socklen_t size = sizeof peer;
    return getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

bool BusLink::Flush() {
    size_t sent = 0;
    while (sent < m_out.size()) {
        const ssize_t n = send(m_socket, m_out.data() + sent, m_out.size() - sent, MSG_DONTWAIT | MSG_NOSIGNAL);
        if (n > 0)
            sent += size_t(n);
        else if (errno == EAGAIN)
            break;
        else if (errno != EINTR)
            return false;
    }
    m_out.erase(m_out.begin(), m_out.begin() + sent);
    return m_out.size() <= 2 * kLongestFrame;
}

bool BusLink::Write(std::span<const uint8_t> frame) {
    if (frame.size() > kLongestFrame) return false;
    std::lock_guard guard(m_lock);
    uint8_t length[4];
    Put32le(length, uint32_t(frame.size()));
    m_out.insert(m_out.end(), length, length + 4);
    m_out.insert(m_out.end(), frame.begin(), frame.end());
    return Flush();
}

bool BusLink::WriteRest() {
    std::lock_guard guard(m_lock);
    return Flush();
}

bool BusLink::HasRest() {
    std::lock_guard guard(m_lock);
    return !m_out.empty();
}

size_t BusLink::NextLength() const { return m_in.size() - m_taken < 4 ? 0 : Get32le(m_in.data() + m_taken); }

bool BusLink::Read() {
    uint8_t bytes[65536];
    ssize_t n;
    while ((n = recv(m_socket, bytes, sizeof bytes, MSG_DONTWAIT)) < 0 && errno == EINTR) {}
    if (n > 0) m_in.insert(m_in.end(), bytes, bytes + n);
    return (n > 0 || (n < 0 && errno == EAGAIN)) && NextLength() <= kLongestFrame;
}

bool BusLink::Next(std::vector<uint8_t>& frame) {
    if (m_in.size() - m_taken < 4 + NextLength()) {
        m_in.erase(m_in.begin(), m_in.begin() + std::exchange(m_taken, 0));
        return false;
    }
    const size_t end = m_taken + 4 + NextLength();
    frame.assign(m_in.begin() + m_taken + 4, m_in.begin() + end);
    m_taken = end;
    return true;
}
