// What one open feed has received and its caller has not read yet, and how the caller is told of it.
#pragma once
#include "outside/tolbrin/tolbrin.h"

#include <deque>
#include <vector>

namespace tolbrin {

struct Message {
    int kind = 0, sub = 0;
    std::string text;
    std::vector<uint8_t> data;
};

struct Statistics {
    std::string server;
    int32_t connected = 0; // since when
    uint32_t bytes = 0, lostSequences = 0, outOfSync = 0, records = 0, goodAnswers = 0, badAnswers = 0, headlines = 0;
};

class Mailbox {
public:
    Mailbox(Handle handle, CEvent* event, HWND window, UINT message, Callback callback)
        : m_handle(handle), m_event(event), m_window(window), m_number(message), m_callback(callback) {}

    void Post(Message message);
    void Shut(); // afterwards nobody is told anything
    // `drained`: there is room again after the box was full.
    int Read(int* kind, int* sub, char* text, int* textLength, void* data, uint32_t* size, bool& drained);

    // The caller has read that the feed is connected, and it still is. What is asked before would be asked again on that message.
    bool IsKnownConnected() const;
    bool IsFull() const; // the caller doesn't keep up, so the peer has to wait
    void Count(const std::function<void(Statistics&)>& change);
    Statistics Counted() const;

private:
    void Tell();

    const Handle m_handle;
    CEvent* const m_event;
    const HWND m_window;
    const UINT m_number;
    const Callback m_callback;

    CCriticalSection m_telling; // taken before the other one
    mutable CCriticalSection m_lock;
    std::deque<Message> m_messages;
    size_t m_bytes = 0;
    bool m_shut = false, m_full = false;
    int m_connects = 0; // connections announced and not read yet
    bool m_connected = false, m_known = false;
    Statistics m_statistics;
};

} // namespace tolbrin
