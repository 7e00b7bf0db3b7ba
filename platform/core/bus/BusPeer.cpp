#include "platform/core/bus/BusPeer.h"

#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/include/Clock.h"
#include "platform/core/loop/ThreadLine.h"

#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>

constexpr DWORD kLookMs = 1000; // between two looks whether the asked program still lives

std::unique_ptr<BusLink> BusPeer::Connect() const {
    const SocketName name(m_id);
    sockaddr_un address = {};
    address.sun_family = AF_UNIX;
    name.Text().copy(address.sun_path, sizeof address.sun_path - 1);
    const int file = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (file < 0) return nullptr;
    auto link = std::make_unique<BusLink>(file);
    const bool connected = connect(file, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    return connected && BusLink::IsOwnUser(file) ? std::move(link) : nullptr;
}

bool BusPeer::Post(std::span<const uint8_t> request) {
    std::lock_guard guard(m_lock);
    if (!m_posts) m_posts = Connect();
    if (m_posts && m_posts->Write(request) && !m_posts->HasRest()) return true;
    m_posts.reset(); // gone, or it has stopped taking anything
    return false;
}

bool BusPeer::IsSilent(std::span<const uint8_t> request) {
    constexpr uint64_t kHangs = 5000; // ms
    std::lock_guard guard(m_lock);
    if (std::vector<uint8_t> answer; m_question && m_question->Read() && !m_question->Next(answer))
        return TickCount64() - m_askedAt > kHangs;
    m_question = Connect();
    if (m_question && !m_question->Write(request)) m_question.reset();
    m_askedAt = TickCount64();
    return false;
}

bool BusPeer::Ask(std::span<const uint8_t> request, std::vector<uint8_t>& answer, DWORD ms) {
    std::unique_ptr<BusLink> link;
    {
        std::lock_guard guard(m_lock);
        if (!m_free.empty()) {
            link = std::move(m_free.back());
            m_free.pop_back();
        }
    }
    if (!link) link = Connect();
    if (!link || !link->Write(request)) return false;

    ThreadLine& line = ThreadLine::Current();
    const auto until = EndOf(ms);
    bool there = true;
    while (!link->Next(answer)) {
        if (!there || std::chrono::steady_clock::now() >= until) return false; // a late answer must meet nobody
        const bool living = ProgramEntry::IsLiving(m_id);                      // a crashed one may still show its report
        const auto look = living ? std::min(until, EndOf(kLookMs)) : EndOf(0);
        line.WaitForWork(look, link->Descriptor(), short(POLLIN | (link->HasRest() ? POLLOUT : 0)));
        line.ServeSent();
        there = link->WriteRest() && link->Read() && living; // its last answer still counts
    }
    std::lock_guard guard(m_lock);
    if (there) m_free.push_back(std::move(link));
    return true;
}
