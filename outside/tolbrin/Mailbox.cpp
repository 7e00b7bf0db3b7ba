#include "outside/tolbrin/Mailbox.h"

#include "platform/core/include/MsgWnd.h"

#include <algorithm>
#include <cstring>

namespace tolbrin {
namespace {

constexpr size_t kMostMessages = 100000, kMostBytes = 128 << 20;

bool IsConnect(const Message& message) { return message.kind == kConnected && message.sub == 0; }

} // namespace

// Close waits for whoever is being told, and can then promise that nothing comes after it. A callback may wait in turn for a thread of the
// caller that asks about the feed, so it is made outside the lock of the values.
void Mailbox::Post(Message message) {
    const CSingleLock telling(m_telling);
    CSingleLock lock(m_lock);
    if (m_shut) return;
    if (message.kind == kConnected || message.kind == kLost || message.kind == kRetrying) {
        m_connected = IsConnect(message);
        m_known = m_connected && m_callback;
        m_connects += m_connected;
    }
    if (m_callback) {
        // A callback is not told the code, by which a refusal differs from a connection.
        const int kind = message.kind == kConnected && message.sub ? int(kLost) : message.kind;
        lock.Unlock();
        m_callback(m_handle, kind, message.text.c_str(), message.data.data(), int(message.data.size()));
        return;
    }
    m_bytes += message.data.size();
    m_messages.push_back(std::move(message));
    m_full = m_full || m_messages.size() >= kMostMessages || m_bytes >= kMostBytes;
    Tell();
}

void Mailbox::Tell() {
    if (m_event)
        m_event->Set();
    else
        PostMessage(m_window, m_number);
}

void Mailbox::Shut() {
    {
        CSingleLock lock(m_lock);
        m_shut = true;
        m_known = m_connected = false;
        m_messages.clear();
    }
    const CSingleLock told(m_telling);
}

int Mailbox::Read(int* kind, int* sub, char* text, int* textLength, void* data, uint32_t* size, bool& drained) {
    CSingleLock lock(m_lock);
    if (m_messages.empty()) return kEmpty;
    const Message& message = m_messages.front();
    const uint32_t room = size ? *size : 0;
    if (size) *size = uint32_t(message.data.size());
    if (message.data.size() > room) return kTooSmall;

    if (kind) *kind = message.kind;
    if (sub) *sub = message.sub;
    const size_t length = std::min<size_t>(message.text.size(), 255);
    if (text) {
        std::memcpy(text, message.text.data(), length);
        text[length] = 0;
    }
    if (textLength) *textLength = int(length);
    if (!message.data.empty() && data) std::memcpy(data, message.data.data(), message.data.size());

    if (IsConnect(message) && --m_connects == 0) m_known = m_connected;
    m_bytes -= message.data.size();
    m_messages.pop_front();
    if (m_full && m_messages.size() < kMostMessages / 2 && m_bytes < kMostBytes / 2) {
        m_full = false;
        drained = true;
    }
    // Callers read a limited number at a time; an event that has been used up must not leave the rest behind.
    if (!m_messages.empty() && m_event) m_event->Set();
    return kOk;
}

bool Mailbox::IsKnownConnected() const {
    CSingleLock lock(m_lock);
    return m_known;
}

bool Mailbox::IsFull() const {
    CSingleLock lock(m_lock);
    return m_full;
}

void Mailbox::Count(const std::function<void(Statistics&)>& change) {
    CSingleLock lock(m_lock);
    change(m_statistics);
}

Statistics Mailbox::Counted() const {
    CSingleLock lock(m_lock);
    return m_statistics;
}

} // namespace tolbrin
