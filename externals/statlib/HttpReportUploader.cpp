#include "externals/statlib/HttpReportUploader.h"

#include "externals/statlib/JobThread.h"
#include "outside/marketline/Dialer.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Curl.h"
#include "platform/core/include/Text.h"

namespace statlib {
namespace {

constexpr int kUsualPort = 8080, kPortLimit = 65535, kStatusOk = 200;
constexpr size_t kChunk = 8192, kLongestAnswer = 8191;
constexpr DWORD kAskForCancelEvery = 100; // ms
constexpr std::string_view kHttp = "http://", kDigits = "0123456789", kBlanks = " \t";

// The report server's staff searches for these texts as they stand, grave accents included.
constexpr char kInvalidHost[] = "Invalid host address", kInvalidProxy[] = "Invalid proxy address";
constexpr char kUnresolved[] = "Can`t resolve address", kNotConnected[] = "Can`t connect to server";
constexpr char kNotSent[] = "Send data failed", kNotReceived[] = "Receive data failed";
constexpr char kCancelled[] = "User cancel operation", kNoResponse[] = "No response from server";
constexpr char kRefused[] = "Report upload failed", kNotUnderstood[] = "Report upload failed: Can`t recognize server response";

// Takes the run of those characters from the front of the text.
std::string_view TakeRun(std::string_view& text, std::string_view characters) {
    const std::string_view run = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(run.size());
    return run;
}

bool Take(std::string_view& text, char expected) {
    if (!text.starts_with(expected)) return false;
    text.remove_prefix(1);
    return true;
}

// "HTTP/1.1 200 OK", anywhere in the answer.
std::optional<int> FindStatus(std::string_view answer) {
    constexpr std::string_view kProtocol = "HTTP/";
    for (size_t at = answer.find(kProtocol); at != answer.npos; at = answer.find(kProtocol, at + 1)) {
        std::string_view rest = answer.substr(at + kProtocol.size());
        if (TakeRun(rest, kDigits).empty()) continue;
        if (Take(rest, '.') && TakeRun(rest, kDigits).empty()) continue;
        if (TakeRun(rest, kBlanks).empty()) continue;
        const std::string_view status = TakeRun(rest, kDigits);
        if (!status.empty() && !TakeRun(rest, kBlanks).empty()) return ParseInt(status);
    }
    return std::nullopt;
}

bool HasForeignScheme(std::string_view text) { return text.find("://") != text.npos && !text.starts_with(kHttp); }

bool IsUsableUrl(std::string_view url) {
    const bool breaksRequestLine = std::ranges::any_of(url, [](char c) { return uint8_t(c) <= ' '; });
    return !breaksRequestLine && !HasForeignScheme(url);
}

// Answers 0 or the socket's error.
int ConnectSocket(CStreamSocket& socket, const NetworkAddress& address, DWORD ms) {
    const bool connected = address.host == kDataServerPattern ? marketline::DialMarket("", marketline::MarketPort::Line)(socket)
                                                              : socket.Connect(address.host, address.port, ms);
    if (connected) return 0;
    return GetLastSocketError() ? GetLastSocketError() : kSocketRefused;
}

} // namespace

std::optional<NetworkAddress> ParseAddress(std::string_view text) {
    for (const std::string_view lead : {kHttp, std::string_view("http="), std::string_view()}) {
        const size_t at = text.find(lead);
        if (at == text.npos) continue;
        std::string_view rest = text.substr(at + lead.size());
        if (lead.empty()) TakeRun(rest, "/:");
        const std::string_view host = rest.substr(0, rest.find_first_of("/:;"));
        if (host.empty()) continue;
        rest.remove_prefix(host.size());
        const std::string_view digits = Take(rest, ':') ? TakeRun(rest, kDigits) : "";
        const int port = digits.empty() ? kUsualPort : ParseInt(digits);
        if (port >= kPortLimit) break;
        return NetworkAddress{std::string(host), port};
    }
    return std::nullopt;
}

bool HttpReportUploader::Upload(const std::string& url, const std::string& alternativeAddress, bool useProxy) {
    const std::optional<NetworkAddress> target = IsUsableUrl(url) ? ParseAddress(url) : std::nullopt;
    const bool delivered = target ? Connect(*target, alternativeAddress, useProxy) && SendRequest(url, *target) && ReceiveAnswer()
                                  : FailInTransport(kInvalidHost, kSocketInvalid, url);
    if (delivered)
        m_callback.OnSuccess();
    else if (!m_callback.IsCancelled())
        m_callback.OnError(m_error);
    m_callback.OnFinished();
    return delivered;
}

bool HttpReportUploader::Connect(const NetworkAddress& target, const std::string& alternativeAddress, bool useProxy) {
    if (CompareNoCase(target.host, ParseAddress(kBuiltInReportServer)->host) == 0)
        return FailInTransport(kUnresolved, kHostNotFound, target.Text());
    const std::string proxy = useProxy && target.host != kDataServerPattern ? DesktopProxy("http://" + target.Text()) : "";
    // What stands before an "@" is a logon, and errors go into logs.
    const std::string withoutLogon = proxy.substr(proxy.rfind('@') + 1);
    if (HasForeignScheme(proxy)) return FailInTransport(kInvalidProxy, kSocketInvalid, withoutLogon);
    if (const auto address = ParseAddress(withoutLogon)) return Dial(*address, std::nullopt);
    return Dial(target, ParseAddress(alternativeAddress));
}

// On a thread of its own, so that a cancellation is heard meanwhile.
bool HttpReportUploader::Dial(const NetworkAddress& address, const std::optional<NetworkAddress>& alternative) {
    CThread dialing;
    if (!dialing.Start([socket = m_socket, address, ms = m_patience] { return ConnectSocket(*socket, address, ms); }))
        return FailInTransport(kNotConnected, kSocketNoBuffers, address.Text());
    if (!Await(dialing, m_patience)) {
        m_socket->Close();
        JoinOrAbandon(dialing, kAskForCancelEvery);
        return FailInTransport(kNotConnected, kSocketTimedOut, address.Text());
    }
    const int error = dialing.Result();
    if (error == kHostNotFound && alternative) return Dial(*alternative, std::nullopt);
    if (error) return FailInTransport(error == kHostNotFound ? kUnresolved : kNotConnected, error, address.Text());
    m_socket->SetBlocking(false);
    return true;
}

// Only the waits count: the callback takes as long as its user thinks about a question.
bool HttpReportUploader::Await(CWaitable& ready, DWORD ms) {
    for (DWORD waited = 0; waited < ms; waited += kAskForCancelEvery) {
        if (ready.Wait(kAskForCancelEvery)) return true;
        if (m_callback.IsCancelled()) return false;
    }
    return false;
}

bool HttpReportUploader::Send(std::string_view bytes) {
    while (!bytes.empty()) {
        const int sent = m_socket->Send(bytes.data(), int(bytes.size()));
        if (sent >= 0)
            bytes.remove_prefix(size_t(sent));
        else if (GetLastSocketError() != kSocketWouldBlock)
            return FailInTransport(kNotSent, GetLastSocketError());
        else if (!Await(m_socket->Writable(), m_patience))
            return FailInTransport(kNotSent, kSocketTimedOut);
    }
    return true;
}

bool HttpReportUploader::SendRequest(const std::string& url, const NetworkAddress& target) {
    const std::string header = Format("PUT %s HTTP/1.1\r\nHost: %s\r\nContent-Length: %u\r\nContent-Type: application/binary\r\n"
                                      "User-Agent: Frostel/1.00\r\n\r\n",
                                      url, target.Text(), m_body.size());
    const auto tell = [&](size_t sent) { m_callback.OnProgress(uint32_t(header.size() + sent), uint32_t(header.size() + m_body.size())); };
    if (!Send(header)) return false;
    tell(0);
    for (size_t sent = 0; sent < m_body.size();) {
        if (m_callback.IsCancelled()) return Fail(kCancelled);
        const std::string_view chunk = m_body.substr(sent, kChunk);
        if (!Send(chunk)) return false;
        sent += chunk.size();
        tell(sent);
    }
    return true;
}

bool HttpReportUploader::ReceiveAnswer() {
    std::string answer;
    std::optional<uint64_t> begun; // a server that trickles its first line gets the patience once, not for each byte
    while (answer.find('\n') == answer.npos && answer.size() < kLongestAnswer) {
        if ((begun && TickCount64() - *begun > m_patience) || !Await(m_socket->Readable(), m_patience))
            return FailInTransport(kNotReceived, kSocketTimedOut);
        char block[kLongestAnswer];
        const int got = m_socket->Receive(block, int(kLongestAnswer - answer.size()));
        if (got == 0) break;
        if (got < 0 && GetLastSocketError() != kSocketWouldBlock) return FailInTransport(kNotReceived, GetLastSocketError());
        answer.append(block, size_t(std::max(got, 0)));
        if (!begun) begun = TickCount64();
    }
    if (answer.empty()) return Fail(kNoResponse);
    const std::optional<int> status = FindStatus(answer);
    if (!status) return Fail(kNotUnderstood);
    if (*status == kStatusOk) return true;
    return Fail(*status > 0 ? Format("%s\nHttpErr=%d", kRefused, *status) : kRefused);
}

bool HttpReportUploader::Fail(std::string text) {
    m_error = std::move(text);
    return false;
}

bool HttpReportUploader::FailInTransport(const char* message, int error, const std::string& host) {
    return Fail(Format("%s%s\nWinErr=0x%08X", message, host.empty() ? "" : "\nHost=" + host, error));
}

} // namespace statlib
