#include "lunwick/include/ZtConnection.h"

#include <gtest/gtest.h>

namespace {

// Takes one connection and talks as the test says.
class Peer {
public:
    explicit Peer(std::function<void(CStreamSocket&)> talk) {
        EXPECT_TRUE(m_listener.Listen(0));
        m_thread.Start([this, talk = std::move(talk)] {
            if (m_listener.Accept(m_connection, INFINITE)) talk(m_connection);
            return 0;
        });
    }
    ~Peer() {
        m_listener.Close();
        m_connection.Close();
        m_thread.Join();
    }
    int Port() const { return m_listener.Port(); }

private:
    CStreamListener m_listener;
    CStreamSocket m_connection;
    CThread m_thread;
};

std::string Read(CStreamSocket& socket, size_t size) {
    std::string text;
    for (char byte; text.size() < size && socket.Receive(&byte, 1) == 1;) text += byte;
    return text;
}

void Write(CStreamSocket& socket, const std::string& text) { std::ignore = socket.SendAll(text.data(), int(text.size())); }

struct Message : ICommMessage {
    explicit Message(std::string t) : text(std::move(t)) { ++alive; }
    ~Message() override { --alive; }
    int GetSize() override { return int(text.size()); }
    int Serialize(void* buffer) override { return int(text.copy(static_cast<char*>(buffer), text.size())); }
    std::string text;
    static inline std::atomic<int> alive = 0;
};

// Keeps events and data as one text: "0;" connected, "1,code,text;" and "2,code,text;" failures, data as they are.
struct Heard : IConnectionListener, ICommParser {
    void OnConnectionEvent(const ZtConnectionEvent* event) override {
        Add(std::to_string(event->type) + (event->type ? "," + std::to_string(event->code) + "," + event->text : "") + ";");
    }
    void OnData(const char* data, int size) override { Add({data, size_t(size)}); }
    void Add(const std::string& more) {
        CSingleLock guard(lock);
        text += more;
        changed.Set();
    }
    bool Ends(const std::string& end) {
        for (;;) {
            {
                CSingleLock guard(lock);
                if (text.ends_with(end)) return true;
            }
            if (!changed.Wait(5000)) return false;
        }
    }
    CCriticalSection lock;
    CEvent changed;
    std::string text;
};

constexpr DWORD kShortMs = 100, kPatientMs = 10000; // for a proxy that answers nothing, and for one on a busy machine

class Connection : public ZtConnection {
public:
    explicit Connection(Heard& heard, DWORD answerMs = kPatientMs) {
        m_answerMs = answerMs;
        RegisterListener(&heard);
        SetParser(&heard);
    }
};

const std::string kIdle = "until the other side goes";

} // namespace

TEST(Connections, SendWhatWasQueuedInOrderAndHandOverWhatComes) {
    std::string got;
    Peer server([&](CStreamSocket& socket) {
        Write(socket, "welcome");
        got = Read(socket, 9);
        Write(socket, "bye");
        Read(socket, 1);
    });
    Heard heard;
    Connection connection(heard);
    connection.RegisterListener(&heard);
    connection.QueueMessage(new Message("one"));
    connection.QueueMessage(new Message(""));
    connection.Connect("localhost", server.Port(), ZtConnection::HttpProxy); // without a proxy's name it goes directly
    EXPECT_TRUE(connection.IsConnected());
    connection.QueueMessage(new Message("two"));
    connection.QueueMessage(new Message("end"));
    EXPECT_TRUE(heard.Ends("bye"));
    EXPECT_EQ(got, "onetwoend");
    EXPECT_EQ(std::ranges::count(heard.text, ';'), 2); // registered twice
    connection.Disconnect();
    EXPECT_FALSE(connection.IsConnected());
    EXPECT_EQ(Message::alive, 0);
    connection.QueueMessage(new Message("never sent"));
}

TEST(Connections, CanBeMadeAgainAfterAFailure) {
    CStreamListener closed;
    ASSERT_TRUE(closed.Listen(0));
    const int port = closed.Port();
    closed.Close();
    Heard heard;
    Connection connection(heard);
    connection.Connect("127.0.0.1", port);
    const std::string failure =
        "1,-4,Unable to connect to 127.0.0.1:" + std::to_string(port) + ": " + SocketErrorText(kSocketRefused) + ";";
    EXPECT_TRUE(heard.Ends(failure));
    EXPECT_FALSE(connection.IsConnected());

    connection.Connect("", port);
    EXPECT_TRUE(heard.Ends("1,-3,Could not get host IP for '';"));
    Peer first([](CStreamSocket& socket) { Write(socket, "first"), Read(socket, 1); });
    Peer second([](CStreamSocket& socket) { Read(socket, 1); });
    connection.Connect("127.0.0.1", first.Port());
    EXPECT_TRUE(heard.Ends("first"));
    connection.Connect("127.0.0.1", second.Port()); // ends the first one
    EXPECT_TRUE(heard.Ends("0;"));
    connection.Disconnect(); // its peer waits for that
}

TEST(Connections, EndAtOnceWhateverTheyWaitFor) {
    CEvent asked, begun, done;
    Peer silent([&](CStreamSocket& socket) {
        Read(socket, 1);
        asked.Set();
        Read(socket, 1 << 30);
    });
    Peer deaf([&](CStreamSocket& socket) {
        socket.WaitReadable(INFINITE);
        begun.Set();
        done.Wait(INFINITE);
    });
    Heard heard;
    class Patient : public ZtConnection { // waits for a proxy as long as it takes
    public:
        Patient() { m_answerMs = INFINITE; }
    } asking;
    asking.RegisterListener(&heard);
    asking.Connect("far.example", 80, ZtConnection::HttpProxy, "127.0.0.1", silent.Port());
    EXPECT_TRUE(asked.Wait(kPatientMs));
    CThread other;
    other.Start([&] { return asking.Disconnect(), 0; });
    EXPECT_TRUE(other.Join(5000));

    Connection sending(heard);
    sending.QueueMessage(new Message(std::string(16'000'000, 'x'))); // more than fits while nobody reads
    sending.QueueMessage(new Message("unsent"));
    sending.Connect("127.0.0.1", deaf.Port());
    EXPECT_TRUE(heard.Ends("0;"));
    EXPECT_TRUE(begun.Wait(kPatientMs));
    other.Start([&] { return sending.Disconnect(), 0; });
    EXPECT_TRUE(other.Join(5000));
    done.Set();
    EXPECT_EQ(Message::alive, 0);
}

struct ProxyCase {
    const char* name;
    ZtConnection::TProxyType type;
    std::string user, password;
    std::vector<std::pair<std::string, std::string>> talk; // what must come, and the answer; after kIdle the proxy stays silent
    std::string heard;                                     // before the failed connection's own event; "0;" when it stands
};
static void PrintTo(const ProxyCase& test, std::ostream* out) { *out << test.name; }

class Proxies : public testing::TestWithParam<ProxyCase> {};

static std::string Bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

static const std::string kHttpRequest = "CONNECT 10.1.2.3:7000 HTTP/1.1\r\nHost: 10.1.2.3\r\nUser-Agent: Mozilla (Lunwick)\r\n";
static const std::string kSocks4Request = Bytes({4, 1, 0x1B, 0x58, 10, 1, 2, 3});
static const std::string kSocks5Greeting = Bytes({5, 2, 0, 2});
static const std::string kSocks5Request = Bytes({5, 1, 0, 1, 10, 1, 2, 3, 0x1B, 0x58});
static const std::string kRest(6, 0);

TEST_P(Proxies, OpenTheWayOrTellWhyNot) {
    const ProxyCase& test = GetParam();
    std::vector<std::string> came;
    Peer proxy([&](CStreamSocket& socket) {
        for (const auto& [request, answer] : test.talk) {
            came.push_back(Read(socket, request.size()));
            if (answer == kIdle) return void(Read(socket, 1));
            Write(socket, answer);
        }
        if (test.heard == "0;") Write(socket, "data"), Read(socket, 1);
        socket.Close();
    });
    Heard heard;
    const bool isSilent = std::ranges::any_of(test.talk, [](const auto& exchange) { return exchange.second == kIdle; });
    Connection connection(heard, isSilent ? kShortMs : kPatientMs);
    connection.Connect("10.1.2.3", 7000, test.type, "127.0.0.1", proxy.Port(), test.user, test.password);
    const std::string port = std::to_string(proxy.Port());
    const std::string failed = "1,-5,The proxy server 127.0.0.1:" + port + " could not connect to the chat server 10.1.2.3:7000 ;";
    EXPECT_TRUE(heard.Ends(test.heard == "0;" ? "data" : failed));
    connection.Disconnect();
    EXPECT_EQ(heard.text, test.heard + (test.heard == "0;" ? "data" : failed));
    for (size_t i = 0; i < came.size(); ++i) EXPECT_EQ(came[i], test.talk[i].first);
}

using enum ZtConnection::TProxyType;
// clang-format off
static const ProxyCase kProxyCases[] = {
    {"Http", HttpProxy, "", "unused",
        {{kHttpRequest + "\r\n", "HTTP/1.0  200 Connection established\r\nVia: x\r\n\r\n"}}, "0;"},
    {"HttpWithPassword", HttpProxy, std::string(60, 'n'), "pass",
        {{kHttpRequest + "Proxy-authorization: Basic bm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5ubm5uOnBhc3M=\r\n\r\n",
          "HTTP/1.1 200 OK\r\n\r\n"}}, "0;"},
    {"HttpRefuses", HttpProxy, "", "",
        {{kHttpRequest + "\r\n", "HTTP/1.1 403 No\r\n\r\n<b>  Not you</b>"}}, "2,0,HTTP/1.1 403 No\r\n\r\n<b> Not you</b>;"},
    {"HttpHalf", HttpProxy, "", "", {{kHttpRequest + "\r\n", "HTTP/1."}}, "2,0,HTTP/1.;"},
    {"HttpSilent", HttpProxy, "", "", {{kHttpRequest + "\r\n", kIdle}}, "2,0,;"},
    {"HttpInjected", HttpProxy, "me\r\nX-Header: 1", "pass", {}, "2,0,The server or proxy settings contain control characters.;"},

    {"Socks4", Socks4Proxy, "", "", {{kSocks4Request + Bytes({0}), Bytes({0, 90}) + kRest}}, "0;"},
    {"Socks4WithUser", Socks4Proxy, "me", "", {{kSocks4Request + "me" + Bytes({0}), Bytes({0, 90}) + kRest}}, "0;"},
    {"Socks4Refuses", Socks4Proxy, "", "",
        {{kSocks4Request + Bytes({0}), Bytes({0, 91}) + kRest}}, "2,91,Could not connect to server from the proxy.;"},
    {"Socks4Half", Socks4Proxy, "", "", {{kSocks4Request + Bytes({0}), Bytes({0})}}, "2,255,Error connecting through proxy server.;"},
    {"Socks4Silent", Socks4Proxy, "", "",
        {{kSocks4Request + Bytes({0}), kIdle}}, "2,1,The SOCKS 4 proxy server returned an unknown protocol code 255;"},

    {"Socks5", Socks5Proxy, "me", "pass", {{kSocks5Greeting, Bytes({5, 0})}, {kSocks5Request, Bytes({5, 0, 0, 1}) + kRest}}, "0;"},
    {"Socks5WithPassword", Socks5Proxy, "me", "pass",
        {{kSocks5Greeting, Bytes({5, 2})}, {Bytes({1, 2}) + "me" + Bytes({4}) + "pass", Bytes({1, 0})},
         {kSocks5Request, Bytes({5, 0, 0, 1}) + kRest}}, "0;"},
    {"Socks5WrongPassword", Socks5Proxy, "me", "",
        {{kSocks5Greeting, Bytes({5, 2})}, {Bytes({1, 2}) + "me" + Bytes({0}), Bytes({1, 1})}},
        "2,0,The proxy username or password specified was not accepted.;"},
    {"Socks5NoMethod", Socks5Proxy, "", "", {{kSocks5Greeting, Bytes({5, 255})}, {kSocks5Request, Bytes({5, 2, 0, 1}) + kRest}}, "2,0,;"},
    {"Socks5Half", Socks5Proxy, "", "",
        {{kSocks5Greeting, Bytes({5, 0})}, {kSocks5Request, Bytes({5, 0})}},
        "2,0,The SOCKS 5 proxy server has rejected your connection request.;"},
    {"Socks5Gone", Socks5Proxy, "", "", {{kSocks5Greeting, ""}}, "2,0,;"},

    {"UnknownKind", ZtConnection::TProxyType(7), "", "", {}, "2,0,;"},
};
// clang-format on
INSTANTIATE_TEST_SUITE_P(All, Proxies, testing::ValuesIn(kProxyCases), [](const auto& info) { return std::string(info.param.name); });
