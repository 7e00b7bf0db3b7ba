#include "client/transport/EClientRemote.h"

#include "client/transport/Messages.h"
#include "externals/frostel/include/Frostel/FrostelClient.h"

#include <algorithm>

namespace {
constexpr size_t kHead = 2;
constexpr uint32_t kLongestBody = 64998;
} // namespace

bool EClientRemote::Connect(const std::string& host, int port) {
    const size_t colon = host.find(':');
    if (colon != std::string::npos) port = atoi(host.c_str() + colon + 1);
    if (!m_socket.Connect(host.substr(0, colon), port)) {
        const int error = GetLastSocketError();
        E_LOG("Connect to %s:%d failed with %d", host, port, error);
        SetLastSocketError(error);
        return false;
    }
    m_socket.SetBlocking(false);
    m_inputSize = 0;
    m_input.assign(kHead, 0);
    return true;
}

void EClientRemote::Disconnect() {
    CSingleLock lock(m_writeLock);
    m_socket.Close();
    m_queue.clear();
    m_frontSent = m_urgent = 0;
}

void EClientRemote::Shutdown() { m_socket.Close(); }

uint8_t* EClientRemote::OpenWritePkt(uint32_t size) {
    m_writeLock.Lock();
    if (!m_socket.IsOpen()) {
        m_writeLock.Unlock();
        return nullptr;
    }
    m_frame.assign(kHead + size, 0);
    return m_frame.data() + kHead;
}

bool EClientRemote::CloseWritePkt(bool priority, uint32_t actualSize) {
    uint32_t size = uint32_t(m_frame.size() - kHead);
    if (actualSize && actualSize < size) size = actualSize;
    size = std::min(size, kLongestBody);
    m_frame.resize(kHead + size);
    m_frame[0] = uint8_t(size);
    m_frame[1] = uint8_t(size >> 8);
    if (size && !E_ASSERT(!IsZentrikMessage(m_frame[kHead]))) m_frame[kHead] = ZTMSG_ECHO; // the servers would drop the connection
    if (const size_t place = std::max<size_t>(m_urgent, m_frontSent > 0); priority) {      // a frame that is partly out stays in front
        m_queue.insert(m_queue.begin() + ptrdiff_t(place), std::move(m_frame));
        m_urgent = place + 1;
    } else {
        m_queue.push_back(std::move(m_frame));
    }
    const bool alive = SendQueued();
    if (!m_queue.empty()) m_queuedEvent.Set();
    m_writeLock.Unlock();
    return alive;
}

bool EClientRemote::SendQueued() {
    while (!m_queue.empty()) {
        const std::vector<uint8_t>& frame = m_queue.front();
        const int sent = m_socket.Send(frame.data() + m_frontSent, int(frame.size() - m_frontSent));
        if (sent < 0) return GetLastSocketError() == kSocketWouldBlock;
        m_sent += uint32_t(sent);
        m_frontSent += size_t(sent);
        if (m_frontSent < frame.size()) continue;
        m_queue.pop_front();
        m_frontSent = 0;
        if (m_urgent) --m_urgent;
    }
    return true;
}

void EClientRemote::OnDataSent() {
    CSingleLock lock(m_writeLock);
    SendQueued();
}

bool EClientRemote::IsSending() const {
    CSingleLock lock(m_writeLock);
    return !m_queue.empty();
}

CWaitable* EClientRemote::GetWriteEvent() {
    if (IsSending()) return &m_socket.Writable();
    return &m_queuedEvent;
}

bool EClientRemote::GetReadPkt(uint8_t* destination, uint32_t& size) {
    const uint8_t* body = OpenReadPkt(size);
    if (!body) return false;
    std::copy_n(body, size, destination);
    return true;
}

// Keeps what has come of a frame; the rest comes with the next wake-up.
uint8_t* EClientRemote::OpenReadPkt(uint32_t& size) {
    size = 0;
    for (;;) {
        const int read = m_socket.Receive(m_input.data() + m_inputSize, int(m_input.size() - m_inputSize));
        if (read == 0) { // closed by the peer, which is no error
            SetLastSocketError(0);
            return nullptr;
        }
        if (read < 0) return GetLastSocketError() == kSocketWouldBlock ? m_input.data() : nullptr;
        m_inputSize += size_t(read);
        if (m_inputSize < m_input.size()) continue;
        const size_t body = m_input[0] | size_t(m_input[1]) << 8;
        if (m_inputSize == kHead && body) {
            m_input.resize(kHead + body);
            continue;
        }
        m_received += uint32_t(m_inputSize);
        m_inputSize = 0;
        m_body.assign(m_input.begin() + kHead, m_input.end());
        m_body.push_back(0); // an empty body has an address too
        m_input.assign(kHead, 0);
        size = uint32_t(body);
        return m_body.data();
    }
}
