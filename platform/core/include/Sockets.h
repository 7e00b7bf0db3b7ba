// IPv4 sockets. Errors are the platform's numbers, kept per thread.
#pragma once
#include "platform/core/include/Threads.h"

#include <memory>
#include <string>
#include <vector>

// clang-format off
enum SocketError {
    kSocketWouldBlock = 10035, kSocketInvalid = 10022, kSocketNotSocket = 10038, kSocketInUse = 10048, kSocketNoAddress = 10049,
    kSocketNetDown = 10050, kSocketNetUnreachable = 10051, kSocketAborted = 10053, kSocketReset = 10054, kSocketNoBuffers = 10055,
    kSocketConnected = 10056, kSocketNotConnected = 10057, kSocketShutdown = 10058, kSocketTimedOut = 10060, kSocketRefused = 10061,
    kSocketHostUnreachable = 10065, kSocketNotReady = 10093, kHostNotFound = 11001
};
// clang-format on
int GetLastSocketError();
void SetLastSocketError(int error);
std::string SocketErrorText(int error);

constexpr char kDataServerPattern[] = "*.localhost"; // the default host of every data service

// For the GUI thread: notices come from the message loop only, and none after Close or the end of the object.
class CAsyncSocket {
public:
    enum Event { FD_READ = 1, FD_WRITE = 2, FD_OOB = 4, FD_ACCEPT = 8, FD_CONNECT = 16, FD_CLOSE = 32 };
    enum Type { Stream = 1, Datagram = 2 };

    CAsyncSocket();
    virtual ~CAsyncSocket();
    CAsyncSocket(const CAsyncSocket&) = delete;
    CAsyncSocket& operator=(const CAsyncSocket&) = delete;

    bool Create(int port = 0, int type = Stream, int events = 63, const char* address = nullptr);
    [[nodiscard]] bool Bind(int port, const char* address = nullptr);
    [[nodiscard]] bool Listen(int backlog = 5);
    [[nodiscard]] virtual bool Accept(CAsyncSocket& connection);
    [[nodiscard]] bool Connect(const std::string& host, int port); // false with kSocketWouldBlock while it is under way
    bool Attach(int descriptor, int events = 63);
    int Detach();
    [[nodiscard]] virtual int Send(const void* data, int size); // -1 with an error
    [[nodiscard]] virtual int Receive(void* buffer, int size);  // 0 closed by the peer, -1 with an error
    virtual void Close();

    bool GetPeerName(std::string& address, int& port) const;
    bool GetSockName(std::string& address, int& port) const;
    bool IsPeerOfSameUser() const;                            // of this computer's user who runs this program
    bool SetSockOpt(int option, const void* value, int size); // SO_... of the system; buffer sizes read back as set
    bool GetSockOpt(int option, void* value, int& size) const;
    bool SetNoDelay(); // small blocks go out at once

protected:
    virtual void OnAccept(int) {}
    virtual void OnConnect(int) {}
    virtual void OnReceive(int) {} // once when data are there, again only after a Receive that left some
    virtual void OnSend(int) {}    // after connect and accept, and when there is room again
    virtual void OnClose(int) {}   // once, after the last data were read

private:
    struct Impl;
    std::shared_ptr<Impl> m_impl;
};

// For worker threads. Closing it in one thread ends a waiting call in another.
class CStreamSocket {
public:
    CStreamSocket();
    ~CStreamSocket();
    CStreamSocket(const CStreamSocket&) = delete;
    CStreamSocket& operator=(const CStreamSocket&) = delete;

    [[nodiscard]] bool Connect(const std::string& host, int port, DWORD ms = 30000);
    bool Attach(int descriptor);
    int Detach();
    [[nodiscard]] int Send(const void* data, int size);
    [[nodiscard]] bool SendAll(const void* data, int size);
    [[nodiscard]] int Receive(void* buffer, int size); // 0 closed by the peer, -1 with an error
    bool WaitReadable(DWORD ms);
    CWaitable& Readable();
    CWaitable& Writable();
    void SetBlocking(bool blocking);
    void Shutdown(int how);
    void Close();
    void CloseAbortive();
    bool IsOpen() const;
    bool GetPeerName(std::string& address, int& port) const;
    bool GetSockName(std::string& address, int& port) const;
    bool IsPeerOfSameUser() const; // of this computer's user who runs this program

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// A listener for worker threads and test servers.
class CStreamListener {
public:
    CStreamListener();
    ~CStreamListener();
    CStreamListener(const CStreamListener&) = delete;
    CStreamListener& operator=(const CStreamListener&) = delete;
    [[nodiscard]] bool Listen(int port, const std::string& address = "127.0.0.1"); // port 0: a free one
    int Port() const;
    [[nodiscard]] bool Accept(CStreamSocket& connection, DWORD ms);
    CWaitable& Readable();
    void Close();

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

class CUdpSocket {
public:
    CUdpSocket();
    ~CUdpSocket();
    CUdpSocket(const CUdpSocket&) = delete;
    CUdpSocket& operator=(const CUdpSocket&) = delete;
    [[nodiscard]] bool Bind(const std::string& cardAddress, int port); // also gets broadcasts
    [[nodiscard]] int SendTo(const void* data, int size, const std::string& address, int port);
    [[nodiscard]] int ReceiveFrom(void* buffer, int size, std::string& address, int& port);
    CWaitable& Readable();
    int Port() const;
    void Close();

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

std::vector<std::string> LocalAddresses(); // of the network cards, no loopback, stable order
bool ResolveHost(const std::string& name, std::string& address, DWORD ms = 5000, CWaitable* stop = nullptr); // ends early with `stop`
bool ReverseHost(const std::string& address, std::string& name);
bool IsDottedAddress(const std::string& text);
std::vector<uint8_t> AdapterAddress(); // six bytes, or none
