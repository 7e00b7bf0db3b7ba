// A remote server that says what the test wants. It answers logons by itself: the user "trader" with the password "secret".
#pragma once
#include "client/refdata/LogonHash.h"
#include "client/transport/Messages.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Sockets.h"

#include <atomic>
#include <functional>
#include <map>
#include <string>

class ScriptedArkwellServer {
public:
    ScriptedArkwellServer() {
        if (!m_listener.Listen(0)) throw std::runtime_error("The scripted server cannot listen");
        m_thread.Start([this] { return Run(); });
    }
    ~ScriptedArkwellServer() { Stop(); }
    void Stop() { // before anything ends that onMessage uses
        m_stop.Set();
        m_thread.Join();
    }
    int Port() const { return m_listener.Port(); }

    // Set before the client connects
    std::atomic<bool> silent{false};                                       // accepts and never says anything
    std::function<void(std::span<const uint8_t>)> onMessage = [](auto) {}; // on the server's thread

    template <class M> void Send(const M& message) { SendBytes(message.Bytes()); }
    void SendBytes(const std::vector<uint8_t>& body) { SendRaw(Frame(body)); }
    void SendSlowly(const std::vector<uint8_t>& body, const std::function<void()>& pause) { // byte by byte, and nothing between them
        CSingleLock lock(m_lock);
        for (const uint8_t byte : Frame(body)) {
            std::ignore = m_peer.SendAll(&byte, 1); // the client may have hung up
            pause();
        }
    }
    void SendRaw(const std::vector<uint8_t>& bytes) {
        CSingleLock lock(m_lock);
        std::ignore = m_peer.SendAll(bytes.data(), int(bytes.size())); // the client may have hung up
    }
    void Drop() { m_peer.Close(); }
    int Count(uint8_t type) { // that have come, answered or not
        CSingleLock lock(m_lock);
        return m_counts[type];
    }
    std::atomic<int> connections{0};

private:
    static std::vector<uint8_t> Frame(const std::vector<uint8_t>& body) {
        std::vector<uint8_t> frame = {uint8_t(body.size()), uint8_t(body.size() >> 8)};
        frame.insert(frame.end(), body.begin(), body.end());
        return frame;
    }
    int Run() {
        CWaitable* events[] = {&m_stop, &m_listener.Readable()};
        while (WaitAny(events, INFINITE) == 1) {
            if (!m_listener.Accept(m_peer, 100)) continue;
            ++connections;
            while (!m_stop.Test() && ReceiveFrame()) {}
            m_peer.Close();
        }
        return 0;
    }
    bool ReceiveBytes(uint8_t* to, size_t size) {
        for (size_t have = 0; have < size;) {
            CWaitable* events[] = {&m_stop, &m_peer.Readable()};
            if (!m_peer.IsOpen() || WaitAny(events, INFINITE) != 1) return false;
            const int read = m_peer.Receive(to + have, int(size - have));
            if (read <= 0) return false;
            have += size_t(read);
        }
        return true;
    }
    bool ReceiveFrame() {
        uint8_t head[2];
        if (!ReceiveBytes(head, 2)) return false;
        std::vector<uint8_t> body(head[0] | size_t(head[1]) << 8);
        if (!ReceiveBytes(body.data(), body.size())) return false;
        if (body.empty()) return true;
        const bool ignored = silent;
        {
            CSingleLock lock(m_lock);
            ++m_counts[body[0]];
        }
        if (ignored) return true;
        onMessage(body);
        LogonRequest request;
        if (body[0] == ZTMSG_LOGON_ARKWELL && request.Read(body)) {
            LogonAnswer answer;
            const bool known = request.user == "trader";
            answer.result = !known ? -1 : request.password == ComputeLogonHash("trader", "secret") ? 1 : 0;
            answer.value = 7;
            Send(answer);
        }
        if (body[0] == ZTMSG_ECHO && body.size() == 6) SendBytes(body);
        return true;
    }

    CStreamListener m_listener;
    CStreamSocket m_peer;
    CCriticalSection m_lock;
    std::map<uint8_t, int> m_counts;
    CEvent m_stop{true};
    CThread m_thread;
};
