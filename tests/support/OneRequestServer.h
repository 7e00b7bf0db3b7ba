// A web server on this computer for one request. It answers with the given pieces and then stays silent, or closes.
#pragma once
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

class OneRequestServer {
public:
    enum Ending { kCloses, kStaysOpen };
    explicit OneRequestServer(std::vector<std::string> pieces, Ending ending = kCloses) {
        if (!m_listener.Listen(0)) return;
        m_thread.Start([=, this] {
            CWaitable* const either[] = {&m_end, &m_listener.Readable()};
            if (WaitAny(either, INFINITE) != 1 || !m_listener.Accept(m_socket, 0)) return 0;
            ReadRequest();
            received.Set();
            for (const std::string& piece : pieces)
                if (!m_socket.SendAll(piece.data(), int(piece.size()))) break;
            if (ending == kCloses) m_socket.Close();
            return 0;
        });
    }
    ~OneRequestServer() {
        m_end.Set();
        m_socket.Close();
    }

    std::string Address() const { return Format("127.0.0.1:%d", m_listener.Port()); }

    CEvent received{true};
    std::string head, body; // once `received` is set

private:
    void ReadRequest() {
        std::string input;
        char block[65536];
        CWaitable* const either[] = {&m_end, &m_socket.Readable()}; // a server that ends right now has closed the socket already
        for (int got; WaitAny(either, INFINITE) == 1 && (got = m_socket.Receive(block, sizeof block)) > 0;) {
            input.append(block, size_t(got));
            const size_t end = input.find("\r\n\r\n");
            if (end == input.npos) continue;
            head = input.substr(0, end + 4);
            const size_t length = head.find("Content-Length:");
            if (length == head.npos || input.size() - head.size() >= size_t(ParseInt(head.substr(length + 15)))) break;
        }
        body = input.substr(head.size());
    }

    CStreamListener m_listener;
    CStreamSocket m_socket;
    CEvent m_end{true};
    CThread m_thread;
};
