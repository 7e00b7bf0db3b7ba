// Hears what other programs ask of this one. A thread takes the requests and puts them into the line of the window's thread; it never
// waits for a handler itself, else programs that ask each other in a ring would hang.
#pragma once
#include "platform/core/bus/BusLink.h"
#include "platform/core/bus/ProgramEntry.h"

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <thread>

class BusServer {
public:
    BusServer();
    ~BusServer();
    BusServer(const BusServer&) = delete;
    BusServer& operator=(const BusServer&) = delete;
    ProgramEntry& Entry() { return m_entry; }

private:
    struct WakeUp { // shared with answers that may come later than the end of the server
        WakeUp();
        ~WakeUp();
        void Call() const;
        const int file;
    };
    using Answer = std::function<void(const ByteWriter&)>;
    void Serve();
    void Accept();
    void Take(const std::shared_ptr<BusLink>& link, std::span<const uint8_t> request);
    static void Handle(BusCall call, ByteReader& in, Answer answer);

    ProgramEntry m_entry;
    int m_listener = -1;
    const std::shared_ptr<const WakeUp> m_wake = std::make_shared<WakeUp>();
    std::map<int, std::shared_ptr<BusLink>> m_links;
    std::atomic<bool> m_ending = false;
    std::thread m_thread;
};
