// A connection to a server, made directly or through a proxy. Messages are sent in the order in which they were queued, received bytes
// go to the parser, and listeners hear how connecting went. All three are the caller's, and are called from the connection's threads.
// Nobody is told when it is lost later: who must know looks how long the server has been silent.
#pragma once
#include "lunwick/include/ZtListenerManager.h"
#include "platform/core/include/Sockets.h"

#include <atomic>
#include <deque>
#include <memory>
#include <string>

class ICommMessage {
public:
    virtual ~ICommMessage() = default;
    virtual int GetSize() = 0;               // bytes needed; 0 = nothing to send
    virtual int Serialize(void* buffer) = 0; // bytes written
};

class ICommParser {
public:
    virtual ~ICommParser() = default;
    virtual void OnData(const char* data, int size) = 0; // on the read thread, as it comes
};

struct ZtConnectionEvent {
    enum Type : int32_t { Connected = 0, ConnectionFailed = 1, ProxyFailed = 2 }; // a proxy's failure comes as 2, then 1

    ZtConnectionEvent(Type t, int32_t c, std::string s) : type(t), code(c), text(std::move(s)) {}
    virtual ~ZtConnectionEvent() = default;
    int32_t type;
    int32_t code;
    std::string text;
};

class IConnectionListener {
public:
    virtual ~IConnectionListener() = default;
    virtual void OnConnectionEvent(const ZtConnectionEvent* event) = 0; // on the write thread; the event is valid during the call
};

class ZtConnection {
public:
    enum TProxyType : int32_t { NoProxy = 0, HttpProxy = 1, Socks4Proxy = 2, Socks5Proxy = 3 };
    enum Error : int32_t { NoSocket = -2, HostNotFound = -3, NotConnected = -4, ProxyRefused = -5 };

    ZtConnection();
    virtual ~ZtConnection();
    ZtConnection(const ZtConnection&) = delete;
    ZtConnection& operator=(const ZtConnection&) = delete;

    // Comes back at once; the listeners hear the result. Ends an earlier connection first.
    void Connect(const std::string& serverHost, int32_t serverPort, TProxyType proxyType = NoProxy, const std::string& proxyHost = "",
                 int32_t proxyPort = 0, const std::string& proxyUser = "", const std::string& proxyPassword = "");
    void Disconnect();                        // drops the parser and what is still queued; not from a listener or the parser
    bool IsConnected() const;                 // also while the connection is being made, and after the other side has closed it
    void QueueMessage(ICommMessage* message); // takes it over; what is queued early is sent once the connection stands
    void SetParser(ICommParser* parser) { m_parser = parser; }
    void RegisterListener(IConnectionListener* listener) { m_listeners.Add(listener); }
    void UnregisterListener(IConnectionListener* listener) { m_listeners.Remove(listener); }

protected:
    bool Connect();
    bool HandleProxyConnect();
    int ReadThread();
    int WriteThread();
    static int ReadThreadStub(ZtConnection* connection) { return connection->ReadThread(); }
    static int WriteThreadStub(ZtConnection* connection) { return connection->WriteThread(); }

    DWORD m_answerMs = 30000; // a proxy that is silent for longer doesn't answer any more

private:
    void Tell(ZtConnectionEvent::Type type, int32_t code, const std::string& text);
    bool Fail(Error code, std::string text);
    void Stop();
    std::unique_ptr<ICommMessage> NextMessage();
    void SendQueued();

    ZtListenerManager<IConnectionListener, const ZtConnectionEvent*> m_listeners;
    std::atomic<ICommParser*> m_parser = nullptr;
    CEvent m_queued;
    CEvent m_stop{true};
    CStreamSocket m_socket;
    std::deque<std::unique_ptr<ICommMessage>> m_queue;
    CCriticalSection m_queueLock;

    std::string m_serverHost;
    int32_t m_serverPort = 0;
    TProxyType m_proxyType = NoProxy;
    std::string m_proxyHost;
    int32_t m_proxyPort = 0;
    std::string m_proxyUser, m_proxyPassword;
    bool m_viaProxy = false;

    int32_t m_lastError = 0;
    std::string m_lastErrorText;
    std::atomic<bool> m_connecting = false;
    std::atomic<bool> m_running = false; // connected, and not yet disconnected
    CThread m_readThread, m_writeThread;
};
