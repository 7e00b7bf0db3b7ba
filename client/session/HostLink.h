// Everything the library says to its host: work and connection notices, items of the message queue, status and diagnostic texts.
#pragma once
#include "client/include/ArkwellClient.h"
#include "client/transport/CBufPool.h"
#include "platform/core/include/Threads.h"

#include <array>
#include <atomic>
#include <deque>
#include <functional>
#include <memory>

class HostLink {
public:
    void SetWindow(HWND window) { m_window = window; }
    void SetCallback(ArkwellClient::ConnectCallback callback) { m_callback = callback; }
    HWND GetWindow() const { return m_window; }

    void PostWork(int bit);               // 2691; safe for all threads, like everything here
    void SendWork(int bit, LPARAM value); // waits for the host, unless the GUI thread itself waits or closing has begun
    LRESULT SendConnection(int code, LPARAM value);
    bool AskLogon(std::string& user, std::string& password); // true when a callback has filled them in; a window sends its own logon
    void PostConnection(int code, LPARAM value);
    void PostStatus(const std::string& text);                  // 18048 code 4
    void PostItem(UINT message, WPARAM wParam, LPARAM lParam); // 18050 to 18055 on the way each of them takes
    void PostText(UINT message, const std::string& text, uintptr_t value);
    void ReturnText(const char* text) {
        if (m_texts) m_texts->ReturnBuf(text);
    }
    void CreateTexts(int maxInUse) { m_texts = std::make_unique<CBufPool>(maxInUse); }

    void Queue(std::function<void()> work); // for the GUI thread
    void RunQueued();
    bool HasQueued();

    // While the GUI thread waits for a thread of the library.
    class Waiting {
    public:
        explicit Waiting(HostLink& host) : m_host(host) { ++m_host.m_waiting; }
        ~Waiting() { --m_host.m_waiting; }
        Waiting(const Waiting&) = delete;
        Waiting& operator=(const Waiting&) = delete;

    private:
        HostLink& m_host;
    };

private:
    bool MayWait() const; // for the host's answer; else both sides could wait for each other
    std::atomic<HWND> m_window{0};
    std::atomic<ArkwellClient::ConnectCallback> m_callback{nullptr};
    std::atomic<int> m_waiting{0};
    std::unique_ptr<CBufPool> m_texts;
    CCriticalSection m_lock;
    std::deque<std::function<void()>> m_queued;
    std::array<std::string, 64> m_status; // texts of code 4 stay valid that long
    size_t m_nextStatus = 0;
};
