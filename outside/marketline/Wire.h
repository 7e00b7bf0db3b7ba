// One TCP connection as a library's thread serves it: made in the background, written without waiting, read as bytes come.
#pragma once
#include "outside/marketline/Dialer.h"

#include <span>

namespace marketline {

class Wire {
public:
    enum class Event { Opened, Failed, Data, Lost };
    using Listener = std::function<void(Event, std::span<const uint8_t>)>; // may close or dial again

    explicit Wire(Listener listener) : m_listener(std::move(listener)) {}
    ~Wire() { Close(); }
    Wire(const Wire&) = delete;
    Wire& operator=(const Wire&) = delete;

    void Dial(Dialer dialer);
    void Close();
    void Break() { Lose(Event::Lost); }        // a peer that can't be trusted any more counts as gone
    void Send(std::span<const uint8_t> bytes); // what can't go out yet is kept
    bool IsOpen() const { return m_open; }

    // With `reading` off the peer has to wait.
    void AddWaitables(std::vector<CWaitable*>& list, bool reading);
    void Serve(bool reading);

private:
    // The dialing thread keeps it alive when nobody waits for the result any more.
    struct Attempt {
        CStreamSocket socket;
        bool connected = false;
    };
    void Flush();
    void Lose(Event event);

    Listener m_listener;
    std::shared_ptr<Attempt> m_attempt;
    std::unique_ptr<CThread> m_dialing;
    bool m_open = false;
    std::vector<uint8_t> m_unsent;
};

} // namespace marketline
