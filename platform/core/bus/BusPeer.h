// Another program of the suite, as this one asks it. Each question that waits has a connection of its own; posts share one, which
// keeps their order.
#pragma once
#include "platform/core/bus/BusLink.h"

#include <memory>

class BusPeer {
public:
    BusPeer(std::string id, uint32_t process) : m_id(std::move(id)), m_process(process) {}

    const std::string& Id() const { return m_id; }
    uint32_t Process() const { return m_process; }

    bool Post(std::span<const uint8_t> request); // never waits
    // Serves what is sent to this thread meanwhile; false after `ms` or when the program is gone.
    bool Ask(std::span<const uint8_t> request, std::vector<uint8_t>& answer, DWORD ms = INFINITE);
    // Asks without waiting, and looks for the answer at the next calls: true once it has been due for as long as a window may hang.
    bool IsSilent(std::span<const uint8_t> request);
    std::unique_ptr<BusLink> Connect() const; // a link of the caller's own; null when the program is gone

private:
    const std::string m_id;
    const uint32_t m_process;
    std::mutex m_lock;
    std::vector<std::unique_ptr<BusLink>> m_free;
    std::unique_ptr<BusLink> m_posts, m_question;
    uint64_t m_askedAt = 0; // the open question
};
