// A web server on this computer that answers from a table of pages and remembers what it was asked.
#pragma once
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

#include <list>
#include <map>
#include <mutex>
#include <thread>

class TestWebServer {
public:
    TestWebServer() {
        if (!m_listener.Listen(0)) return;
        m_acceptor = std::jthread([this] {
            CWaitable* const either[] = {&m_end, &m_listener.Readable()};
            while (WaitAny(either, INFINITE) == 1) {
                Client& client = m_clients.emplace_back();
                if (m_listener.Accept(client.socket, 0)) client.thread = std::jthread([this, &client] { Serve(client.socket); });
            }
        });
    }
    ~TestWebServer() {
        m_end.Set();
        if (m_acceptor.joinable()) m_acceptor.join();
        for (Client& client : m_clients) client.socket.Close();
    }

    std::string Address(const std::string& path = "") const { return Format("http://127.0.0.1:%d%s", m_listener.Port(), path); }

    // `head`: the status and the header lines. A path that has no page gets 404 without a body.
    void Put(const std::string& path, const std::string& body, const std::string& head = "200 OK\r\nContent-Type: text/html") {
        const std::lock_guard lock(m_mutex);
        m_answers[path] = Format("HTTP/1.1 %s\r\nContent-Length: %d\r\nConnection: close\r\n\r\n%s", head, body.size(), body);
    }
    std::string Request(const std::string& path) const { // the newest one's head, or empty
        const std::lock_guard lock(m_mutex);
        return m_requests.contains(path) ? m_requests.at(path) : "";
    }

private:
    struct Client {
        CStreamSocket socket;
        std::jthread thread;
    };

    void Serve(CStreamSocket& socket) {
        std::string head;
        char block[4096];
        while (head.find("\r\n\r\n") == head.npos) {
            const int got = socket.Receive(block, sizeof block);
            if (got <= 0) return;
            head.append(block, size_t(got));
        }
        const size_t start = head.find('/');
        const std::string path = head.substr(start, head.find_first_of("? ", start) - start);
        std::string answer = "HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\nConnection: close\r\n\r\n";
        {
            const std::lock_guard lock(m_mutex);
            m_requests[path] = head;
            if (m_answers.contains(path)) answer = m_answers.at(path);
        }
        std::ignore = socket.SendAll(answer.data(), int(answer.size()));
    }

    mutable std::mutex m_mutex;
    std::map<std::string, std::string> m_answers, m_requests;
    CStreamListener m_listener;
    CEvent m_end{true};
    std::list<Client> m_clients;
    std::jthread m_acceptor;
};
