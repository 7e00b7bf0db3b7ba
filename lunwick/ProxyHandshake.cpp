#include "lunwick/ProxyHandshake.h"

#include "platform/core/include/Base64.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <algorithm>

namespace {

constexpr uint8_t kMissing = 255; // stands for a byte that never came, and fits no answer

// Reads one answer within its time, and not a byte more: what follows is the server's.
class AnswerReader {
public:
    AnswerReader(CStreamSocket& proxy, DWORD ms) : m_proxy(proxy), m_ms(ms), m_start(GetTickCount()) {}

    bool Next(char& byte) {
        const uint32_t passed = GetTickCount() - m_start;
        return passed < m_ms && m_proxy.WaitReadable(m_ms - passed) && m_proxy.Receive(&byte, 1) == 1;
    }
    uint8_t Byte() {
        char byte;
        return Next(byte) ? uint8_t(byte) : kMissing;
    }
    void Skip(int count) {
        for (char ignored; count > 0 && Next(ignored); --count) {}
    }

private:
    CStreamSocket& m_proxy;
    const DWORD m_ms;
    const uint32_t m_start;
};

bool HasControls(const std::string& text) {
    return std::ranges::any_of(text, [](unsigned char c) { return c < ' ' || c == 127; });
}

ProxyAnswer Refused(std::string text = "", int32_t code = 0) { return {false, code, std::move(text)}; }

// They would end the request's line, or its name, early.
ProxyAnswer RefusedForControls() { return Refused("The server or proxy settings contain control characters."); }

// As text ends and with each pair of blanks as one: some proxies put two before the status.
std::string Shown(const std::string& answer) {
    std::string shown;
    for (size_t i = 0; i < answer.size() && answer[i]; ++i) {
        shown += answer[i];
        if (answer.compare(i, 2, "  ") == 0) ++i;
    }
    return shown;
}

ProxyAnswer AskHttp(CStreamSocket& proxy, const ProxyRequest& request) {
    constexpr size_t kMaxAnswer = 8102;
    if (HasControls(request.host + request.user + request.password)) return RefusedForControls();
    std::string text =
        Format("CONNECT %s:%d HTTP/1.1\r\nHost: %s\r\nUser-Agent: Mozilla (Lunwick)\r\n", request.host, request.port, request.host);
    if (!request.user.empty() && !request.password.empty())
        text += "Proxy-authorization: Basic " + Base64Encode(request.user + ":" + request.password) + "\r\n";
    text += "\r\n";
    if (!proxy.SendAll(text.data(), int(text.size()))) return Refused();

    AnswerReader reader(proxy, request.answerMs);
    std::string answer;
    for (char byte; answer.size() < kMaxAnswer && !answer.ends_with("\r\n\r\n") && reader.Next(byte);) answer += byte;

    const std::string head = Shown(answer);
    if (head.find("HTTP/1.1 200") != std::string::npos || head.find("HTTP/1.0 200") != std::string::npos) return {true, 0, ""};
    char explanation[kMaxAnswer]; // as far as it has come along
    if (answer.ends_with("\r\n\r\n") && proxy.WaitReadable(0))
        answer.append(explanation, size_t(std::max(0, proxy.Receive(explanation, int(kMaxAnswer - answer.size())))));
    return Refused(Shown(answer));
}

// In network order, as the requests carry it.
std::string ServerAddress(const ProxyRequest& request) {
    std::string address, bytes;
    if (!ResolveHost(request.host, address, request.answerMs, request.stop)) return "\xFF\xFF\xFF\xFF";
    for (const std::string& part : Split(address, '.')) bytes += char(ParseInt(part));
    return bytes;
}

std::string ServerPort(const ProxyRequest& request) { return {char(request.port >> 8), char(request.port)}; }

ProxyAnswer AskSocks4(CStreamSocket& proxy, const ProxyRequest& request) {
    if (HasControls(request.user)) return RefusedForControls();
    const std::string text = std::string("\4\1") + ServerPort(request) + ServerAddress(request) + request.user + '\0';
    if (!proxy.SendAll(text.data(), int(text.size()))) return Refused();

    AnswerReader reader(proxy, request.answerMs);
    const uint8_t version = reader.Byte();
    if (version != 0) return Refused(Format("The SOCKS 4 proxy server returned an unknown protocol code %d", version), 1);
    const uint8_t status = reader.Byte();
    reader.Skip(6);
    switch (status) {
    case 90: return {true, 0, ""};
    case 91: return Refused("Could not connect to server from the proxy.", status);
    case 92: return Refused("Request rejected because proxy could not connect to identd on the client.", status);
    case 93: return Refused("Request rejected because the client program and identd report different user IDs.", status);
    default: return Refused("Error connecting through proxy server.", status);
    }
}

ProxyAnswer AskSocks5(CStreamSocket& proxy, const ProxyRequest& request) {
    constexpr uint8_t kVersion = 5, kNameAndPassword = 2, kIpV4 = 1;
    const auto notAccepted = [] { return Refused("The proxy username or password specified was not accepted."); };
    const auto counted = [](const std::string& text) { return char(text.size()) + text; };

    if (!proxy.SendAll("\5\2\0\2", 4)) return Refused(); // with or without name and password
    AnswerReader greeting(proxy, request.answerMs);
    if (greeting.Byte() != kVersion) return Refused();
    if (greeting.Byte() == kNameAndPassword) {
        if (request.user.size() > 255 || request.password.size() > 255) return notAccepted(); // they can't even be sent
        const std::string text = '\1' + counted(request.user) + counted(request.password);
        if (!proxy.SendAll(text.data(), int(text.size()))) return Refused();
        AnswerReader reader(proxy, request.answerMs);
        if (reader.Byte() == 1 && reader.Byte() != 0) return notAccepted();
    }

    const std::string text = std::string("\5\1\0\1", 4) + ServerAddress(request) + ServerPort(request);
    if (!proxy.SendAll(text.data(), int(text.size()))) return Refused();
    AnswerReader reader(proxy, request.answerMs);
    if (reader.Byte() != kVersion) return Refused();
    const uint8_t reply = reader.Byte();
    reader.Skip(1);
    const uint8_t addressType = reader.Byte();
    reader.Skip(6);
    if (addressType != kIpV4) return Refused("The SOCKS 5 proxy server has rejected your connection request.");
    return reply == 0 ? ProxyAnswer{true, 0, ""} : Refused();
}

} // namespace

ProxyAnswer AskProxy(CStreamSocket& proxy, const ProxyRequest& request) {
    switch (request.type) {
    case ZtConnection::NoProxy: return {true, 0, ""};
    case ZtConnection::HttpProxy: return AskHttp(proxy, request);
    case ZtConnection::Socks4Proxy: return AskSocks4(proxy, request);
    case ZtConnection::Socks5Proxy: return AskSocks5(proxy, request);
    }
    return Refused();
}
