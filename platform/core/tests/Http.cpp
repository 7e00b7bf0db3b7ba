#include "platform/core/include/Http.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Registry.h"
#include "platform/core/include/Sockets.h"

#include <gtest/gtest.h>

namespace {

// Answers one request after the other, each on a connection of its own, with what the test gives, and keeps what it was asked.
class Server {
public:
    explicit Server(std::vector<std::string> answers) : m_answers(std::move(answers)) {
        EXPECT_TRUE(m_listener.Listen(0));
        m_thread.Start([this] { return Serve(), 0; });
    }
    ~Server() {
        m_stop.Set();
        m_thread.Join();
    }
    int Port() const { return m_listener.Port(); }
    std::vector<std::string> Requests() {
        m_thread.Join();
        return m_requests;
    }

private:
    void Serve() {
        for (const std::string& answer : m_answers) {
            CWaitable* const either[] = {&m_listener.Readable(), &m_stop};
            CStreamSocket connection;
            if (WaitAny(either, INFINITE) != 0 || !m_listener.Accept(connection, 0)) return;
            std::string request;
            char buffer[4096];
            while (request.find("\r\n\r\n") == std::string::npos || (request.starts_with("P") && !request.ends_with("=end"))) {
                const int got = connection.Receive(buffer, sizeof buffer);
                if (got <= 0) break;
                request.append(buffer, size_t(got));
            }
            m_requests.push_back(request);
            std::ignore = connection.SendAll(answer.data(), int(answer.size()));
            if (answer.empty()) m_stop.Wait(INFINITE); // silence
        }
    }
    std::vector<std::string> m_answers, m_requests;
    CStreamListener m_listener;
    CEvent m_stop{true};
    CThread m_thread;
};

template <class F> int ErrorOf(F call) {
    try {
        call();
    } catch (const CInternetException& e) {
        EXPECT_STRNE(e.what(), "");
        return e.m_dwError;
    }
    return 0;
}

} // namespace

TEST(Http, SendsWhatItWasGivenAndFollowsNoRedirect) {
    std::string large(5'000'000, 0);
    for (size_t i = 0; i < large.size(); ++i) large[i] = char(i * 13 >> 4);
    Server server({"HTTP/1.1 302 Found\r\nLocation: http://127.0.0.1:1/\r\nContent-Length: 5\r\n\r\nmoved",
                   "HTTP/1.1 200 OK\r\nContent-Length: 5000000\r\n\r\n" + large});
    CInternetSession session("Agent 1");
    std::string steps;
    session.SetStatusCallback([&](int status) { steps += std::to_string(status) + " "; });
    CHttpConnection connection = session.GetHttpConnection("127.0.0.1", server.Port());

    auto file = connection.OpenRequest("GET", "/a b?x=\xE9#part");
    file->AddHeader("X-First: 1\r\nX-Second: 2\r\n\r\n");
    file->AddHeader("x-first: 3", true);
    file->SendRequest();
    EXPECT_EQ(file->QueryStatus(), 302);
    EXPECT_EQ(file->QueryHeader("location"), "http://127.0.0.1:1/");
    EXPECT_EQ(file->ReadAll(), "moved");
    EXPECT_EQ(steps, "60 10 20 11 21 30 31 40 41 100 ");

    file = connection.OpenRequest("POST", "form");
    file->SendRequest("name=end");
    Sleep(20); // more arrives than is kept while nobody reads
    EXPECT_TRUE(file->ReadAll() == large);

    const auto requests = server.Requests();
    EXPECT_TRUE(requests[0].starts_with("GET /a%20b?x=%E9 HTTP/1.1\r\n")) << requests[0];
    EXPECT_NE(requests[0].find("\r\nUser-Agent: Agent 1\r\n"), std::string::npos);
    EXPECT_NE(requests[0].find("\r\nX-Second: 2\r\nx-first: 3\r\n\r\n"), std::string::npos) << requests[0];
    EXPECT_TRUE(requests[1].starts_with("POST /form HTTP/1.1\r\n"));
    EXPECT_TRUE(requests[1].ends_with("\r\nContent-Length: 8\r\n\r\nname=end")) << requests[1];
}

TEST(Http, TellsFailuresByNumber) {
    CStreamListener closed;
    ASSERT_TRUE(closed.Listen(0));
    const int port = closed.Port();
    closed.Close();
    CInternetSession session("Agent");
    session.SetTimeouts(30000, 30000);
    const auto ask = [&](const std::string& host, int at) { session.GetHttpConnection(host, at).OpenRequest("GET", "/")->SendRequest(); };
    EXPECT_EQ(ErrorOf([&] { ask("127.0.0.1", port); }), kInternetCannotConnect);
    EXPECT_EQ(ErrorOf([&] { ask("host/path", port); }), kInternetBadUrl);

    Server server({"HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nhalf", "nonsense\r\n\r\n", ""});
    auto half = session.GetHttpConnection("127.0.0.1", server.Port()).OpenRequest("GET", "/");
    half->SendRequest();
    EXPECT_EQ(half->QueryStatus(), 200);
    EXPECT_EQ(ErrorOf([&] { half->ReadAll(); }), kInternetConnectionReset);
    EXPECT_EQ(ErrorOf([&] { ask("127.0.0.1", server.Port()); }), kInternetBadResponse);
    session.SetTimeouts(30000, 50);
    EXPECT_EQ(ErrorOf([&] { ask("127.0.0.1", server.Port()); }), kInternetTimeout);
}

TEST(Http, EndsAWaitingRequestFromAnotherThread) {
    Server server({""});
    CInternetSession session("Agent");
    auto file = session.GetHttpConnection("127.0.0.1", server.Port()).OpenRequest("GET", "/");
    CThread worker;
    worker.Start([&] { return ErrorOf([&] { file->SendRequest(); }); });
    EXPECT_FALSE(worker.Join(20));
    file->Abort();
    EXPECT_TRUE(worker.Join(5000));
    EXPECT_EQ(worker.Result(), kInternetCancelled);
}

TEST(Http, GoesThroughTheProxyOfTheSettings) {
    Server proxy({"HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok", "HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n"});
    CRegKey settings;
    ASSERT_TRUE(settings.Create(kRegUser, "Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings"));
    EXPECT_EQ(settings.SetDword("ProxyEnable", 1), kRegOk);
    EXPECT_EQ(settings.SetText("ProxyServer", "http://me:a=b@127.0.0.1:" + std::to_string(proxy.Port())), kRegOk);
    CInternetSession session("Agent");
    auto file = session.GetHttpConnection("far.example", 80).OpenRequest("GET", "/list");
    file->SendRequest();
    EXPECT_EQ(file->ReadAll(), "ok");
    EXPECT_EQ(settings.SetText("ProxyServer", "http=127.0.0.1:1;https=127.0.0.1:" + std::to_string(proxy.Port())), kRegOk);
    ErrorOf([&] { session.GetHttpConnection("far.example", 443).OpenRequest("GET", "/", CHttpConnection::Secure)->SendRequest(); });
    const std::vector<std::string> asked = proxy.Requests();
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_TRUE(asked[0].starts_with("GET http://far.example/list HTTP/1.1\r\n")) << asked[0];
    EXPECT_TRUE(asked[1].starts_with("CONNECT far.example:443 ")) << asked[1];
    EXPECT_EQ(settings.SetDword("ProxyEnable", 0), kRegOk);
}

TEST(Urls, AreTakenApart) {
    struct Case {
        const char *text, *service, *server;
        int port;
        const char *object, *extra;
    };
    for (const Case& c :
         {Case{"http://host", "http", "host", 80, "", ""},
          Case{" HTTPS://me:pw@Host.org/a%20b/c?d=%26#e ", "https", "Host.org", 443, "/a%20b/c", "?d=%26#e"},
          Case{"http://host:8080?x", "http", "host", 8080, "", "?x"}, Case{"ftp://host/file", "", "host", 80, "/file", ""}}) {
        UrlParts parts;
        EXPECT_TRUE(ParseUrl(c.text, parts)) << c.text;
        EXPECT_EQ(std::tie(parts.service, parts.server, parts.port, parts.object, parts.extra),
                  std::make_tuple(c.service, c.server, c.port, c.object, c.extra))
            << c.text;
    }
    UrlParts parts;
    EXPECT_TRUE(ParseUrl("http://h/a%20b?c%3D", parts, true));
    EXPECT_EQ(parts.object + parts.extra, "/a b?c=");
    for (const char* text : {"", "host/path", "http://", "http://h:x/", "http://h:70000/", "://h"})
        EXPECT_FALSE(ParseUrl(text, parts)) << text;
}
