#include "lunwick/include/ZtConnection.h"

#include "lunwick/ProxyHandshake.h"
#include "platform/core/include/Text.h"

static constexpr DWORD kLookUpMs = 30000;

ZtConnection::ZtConnection() = default;
ZtConnection::~ZtConnection() { Disconnect(); }

void ZtConnection::Connect(const std::string& serverHost, int32_t serverPort, TProxyType proxyType, const std::string& proxyHost,
                           int32_t proxyPort, const std::string& proxyUser, const std::string& proxyPassword) {
    if (m_running)
        Disconnect();
    else
        Stop();                            // an attempt that has failed, or is still under way
    if (m_writeThread.IsRunning()) return; // called by a listener, on the thread that would have to end first
    m_serverHost = serverHost;
    m_serverPort = serverPort;
    m_proxyType = proxyType;
    m_proxyHost = proxyHost;
    m_proxyPort = proxyPort;
    m_proxyUser = proxyUser;
    m_proxyPassword = proxyPassword;
    m_stop.Reset();
    m_connecting = true;
    if (!m_writeThread.Start([this] { return WriteThreadStub(this); })) m_connecting = false;
}

void ZtConnection::Disconnect() {
    m_parser = nullptr;
    Stop();
}

void ZtConnection::Stop() {
    m_stop.Set();
    m_socket.Close(); // ends every wait for the other side
    // It may only now have begun to connect.
    while (!m_writeThread.IsCurrent() && !m_writeThread.Join(50)) m_socket.Close();
    m_readThread.Join();
    m_running = false;
}

bool ZtConnection::IsConnected() const { return m_connecting || m_socket.IsOpen(); }

void ZtConnection::QueueMessage(ICommMessage* message) {
    {
        CSingleLock lock(m_queueLock);
        m_queue.emplace_back(message);
    }
    m_queued.Set();
}

std::unique_ptr<ICommMessage> ZtConnection::NextMessage() {
    CSingleLock lock(m_queueLock);
    if (m_queue.empty()) return nullptr;
    auto message = std::move(m_queue.front());
    m_queue.pop_front();
    return message;
}

void ZtConnection::Tell(ZtConnectionEvent::Type type, int32_t code, const std::string& text) {
    const ZtConnectionEvent event(type, code, text);
    m_listeners.Tell(&IConnectionListener::OnConnectionEvent, &event);
}

bool ZtConnection::Fail(Error code, std::string text) {
    m_lastError = code;
    m_lastErrorText = std::move(text);
    m_socket.Close();
    return false;
}

bool ZtConnection::Connect() {
    constexpr int kTooManyOpen = 10024;
    m_lastErrorText.clear();
    m_viaProxy = !m_proxyHost.empty() && m_proxyType != NoProxy;
    const std::string& host = m_viaProxy ? m_proxyHost : m_serverHost;
    const int32_t port = m_viaProxy ? m_proxyPort : m_serverPort;

    std::string address;
    if (!ResolveHost(host, address, kLookUpMs, &m_stop)) return Fail(HostNotFound, Format("Could not get host IP for '%s'", host));
    if (!m_socket.Connect(address, port)) {
        const int error = GetLastSocketError();
        if (error == kTooManyOpen) return Fail(NoSocket, "Failed to obtain a new socket handle");
        return Fail(NotConnected, Format("Unable to connect to %s:%d: %s", host, port, SocketErrorText(error)).substr(0, 1023));
    }
    if (!HandleProxyConnect())
        return Fail(ProxyRefused,
                    Format("The proxy server %s:%d could not connect to the chat server %s:%d ", host, port, m_serverHost, m_serverPort));
    m_running = true;
    return true;
}

bool ZtConnection::HandleProxyConnect() {
    if (!m_viaProxy) return true;
    const ProxyAnswer answer =
        AskProxy(m_socket, {m_proxyType, m_serverHost, m_serverPort, m_proxyUser, m_proxyPassword, m_answerMs, &m_stop});
    if (!answer.open) Tell(ZtConnectionEvent::ProxyFailed, answer.code, answer.text);
    return answer.open;
}

void ZtConnection::SendQueued() {
    std::vector<char> buffer;
    while (!m_stop.Test()) {
        const auto message = NextMessage();
        if (!message) return;
        const int size = message->GetSize();
        if (size <= 0) continue;
        buffer.resize(size_t(size));
        const int written = std::min(message->Serialize(buffer.data()), size);
        if (written > 0) std::ignore = m_socket.SendAll(buffer.data(), written); // nobody hears of a lost connection
    }
}

int ZtConnection::WriteThread() {
    const bool connected = Connect();
    m_connecting = false;
    if (connected) {
        Tell(ZtConnectionEvent::Connected, 0, "");
        m_readThread.Start([this] { return ReadThreadStub(this); }); // only now, so that nobody gets data before that news
    } else {
        Tell(ZtConnectionEvent::ConnectionFailed, m_lastError, m_lastErrorText);
    }

    CWaitable* const either[] = {&m_stop, &m_queued};
    while (connected && WaitAny(either, INFINITE) == 1) SendQueued();
    while (NextMessage()) {}
    return 0;
}

int ZtConnection::ReadThread() {
    char buffer[4096];
    for (;;) {
        const int got = m_socket.Receive(buffer, sizeof buffer);
        if (got <= 0) break; // nothing will come any more; what is queued may still go out
        if (ICommParser* parser = m_parser; parser && !m_stop.Test()) parser->OnData(buffer, got);
    }
    return 0;
}
