#include "daskel/delivery/LogonPauses.h"

#include "platform/core/include/Clock.h"

#include <algorithm>

namespace {

constexpr uint64_t kFirstPause = 250, kLongestPause = 8000; // ms; a client that waits for longer is closed as a silent one
constexpr uint64_t kRemembered = 10 * 60000;

// A program of this computer may come from any address of the loopback network. Behind a blank stands what a client says of itself.
std::string SenderOf(const std::string& address) { return address.starts_with("127.") ? "127." : address.substr(0, address.find(' ')); }

} // namespace

void LogonPauses::AddWrongLogon(const std::string& address) {
    const uint64_t now = TickCount64();
    std::erase_if(m_senders, [now](const auto& entry) { return now > entry.second.waitsUntil + kRemembered; });
    Sender& sender = m_senders[SenderOf(address)];
    sender.waitsUntil = now + std::min(kFirstPause << std::min(sender.wrongLogons++, 10), kLongestPause);
}

bool LogonPauses::Holds(const std::string& address) const {
    const auto sender = m_senders.find(SenderOf(address));
    return sender != m_senders.end() && TickCount64() < sender->second.waitsUntil;
}
