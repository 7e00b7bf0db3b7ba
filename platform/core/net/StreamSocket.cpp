#include "platform/core/net/Descriptor.h"
#include "platform/core/net/SocketErrors.h"
#include "platform/core/system/Deadline.h"

#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

struct CStreamSocket::Impl {
    SocketHandle handle;
    std::atomic<bool> blocking = true;
};

static void SetFileBlocking(int file, bool blocking) {
    const int flags = fcntl(file, F_GETFL);
    fcntl(file, F_SETFL, blocking ? flags & ~O_NONBLOCK : flags | O_NONBLOCK);
}

CStreamSocket::CStreamSocket() : m_impl(std::make_unique<Impl>()) {}
CStreamSocket::~CStreamSocket() { Close(); }

bool CStreamSocket::Connect(const std::string& host, int port, DWORD ms) {
    const Deadline deadline(ms);
    Close();
    const int file = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (file < 0) return FailWithErrno() > 0;
    m_impl->handle.Set(file); // from here on another thread may end each wait by closing
    const auto use = m_impl->handle.Use();
    std::string address;
    sockaddr_in target;
    if (!use || !ResolveHost(host, address, ms, &m_impl->handle.closed) || !MakeAddress(address, port, target)) {
        Close();
        return false;
    }

    int error = connect(file, reinterpret_cast<sockaddr*>(&target), sizeof target) == 0 ? 0 : errno;
    if (error == EINPROGRESS) {
        error = ETIMEDOUT;
        if (m_impl->handle.writable.Wait(deadline.Left())) {
            socklen_t size = sizeof error;
            getsockopt(file, SOL_SOCKET, SO_ERROR, &error, &size);
        }
    }
    if (!IsOpen()) error = EBADF;
    if (error) {
        Close();
        errno = error;
        return FailWithErrno() > 0;
    }
    const int on = 1;
    setsockopt(file, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    SetFileBlocking(file, m_impl->blocking);
    return true;
}

bool CStreamSocket::Attach(int descriptor) {
    m_impl->handle.Set(descriptor);
    if (descriptor >= 0) SetFileBlocking(descriptor, m_impl->blocking);
    return descriptor >= 0;
}

int CStreamSocket::Detach() { return m_impl->handle.Detach(); }

int CStreamSocket::Send(const void* data, int size) {
    const auto use = m_impl->handle.Use();
    if (!use) return -1;
    ssize_t sent;
    while ((sent = send(use->file, data, size_t(size), MSG_NOSIGNAL)) < 0 && errno == EINTR) {}
    return sent < 0 ? FailWithErrno() : int(sent);
}

bool CStreamSocket::SendAll(const void* data, int size) {
    for (auto* at = static_cast<const char*>(data); size > 0;) {
        const int sent = Send(at, size);
        if (sent < 0 && (GetLastSocketError() != kSocketWouldBlock || !Writable().Wait(INFINITE))) return false;
        at += std::max(sent, 0);
        size -= std::max(sent, 0);
    }
    return true;
}

int CStreamSocket::Receive(void* buffer, int size) {
    const auto use = m_impl->handle.Use();
    if (!use) return -1;
    ssize_t got;
    while ((got = recv(use->file, buffer, size_t(size), 0)) < 0 && errno == EINTR) {}
    if (got < 0) return FailWithErrno();
    if (got == 0 && !IsOpen()) { // ended by Close and not by the peer
        SetLastSocketError(kSocketNotSocket);
        return -1;
    }
    return int(got);
}

bool CStreamSocket::WaitReadable(DWORD ms) { return Readable().Wait(ms); }
CWaitable& CStreamSocket::Readable() { return m_impl->handle.readable; }
CWaitable& CStreamSocket::Writable() { return m_impl->handle.writable; }

void CStreamSocket::SetBlocking(bool blocking) {
    m_impl->blocking = blocking;
    if (const auto use = m_impl->handle.Use()) SetFileBlocking(use->file, blocking);
}

void CStreamSocket::Shutdown(int how) {
    if (const auto use = m_impl->handle.Use()) shutdown(use->file, how);
}

void CStreamSocket::Close() { m_impl->handle.Close(); }
void CStreamSocket::CloseAbortive() { m_impl->handle.Close(true); }
bool CStreamSocket::IsOpen() const { return m_impl->handle.IsOpen(); }

bool CStreamSocket::GetPeerName(std::string& address, int& port) const {
    const auto use = m_impl->handle.Use();
    return use && PeerAddress(use->file, address, port);
}

bool CStreamSocket::GetSockName(std::string& address, int& port) const {
    const auto use = m_impl->handle.Use();
    return use && OwnAddress(use->file, address, port);
}

bool CStreamSocket::IsPeerOfSameUser() const {
    const auto use = m_impl->handle.Use();
    return use && ::IsPeerOfSameUser(use->file);
}

struct CStreamListener::Impl {
    SocketHandle handle;
};

CStreamListener::CStreamListener() : m_impl(std::make_unique<Impl>()) {}
CStreamListener::~CStreamListener() { Close(); }

bool CStreamListener::Listen(int port, const std::string& address) {
    sockaddr_in own;
    if (!MakeAddress(address, port, own)) return false;
    Descriptor listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
    const int on = 1;
    setsockopt(listener.file, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    if (bind(listener.file, reinterpret_cast<sockaddr*>(&own), sizeof own) != 0 || listen(listener.file, SOMAXCONN) != 0)
        return FailWithErrno() > 0;
    m_impl->handle.Set(fcntl(listener.file, F_DUPFD_CLOEXEC, 0));
    return m_impl->handle.IsOpen();
}

int CStreamListener::Port() const {
    std::string address;
    int port = 0;
    const auto use = m_impl->handle.Use();
    return use && OwnAddress(use->file, address, port) ? port : 0;
}

bool CStreamListener::Accept(CStreamSocket& connection, DWORD ms) {
    const Deadline deadline(ms);
    do {
        const auto use = m_impl->handle.Use();
        if (!use) return false;
        const int file = accept4(use->file, nullptr, nullptr, SOCK_CLOEXEC);
        if (file >= 0) {
            const int on = 1;
            setsockopt(file, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
            return connection.Attach(file);
        }
        FailWithErrno();
        const bool goneAgain = errno == ECONNABORTED || errno == EPROTO || errno == EINTR;
        if (errno != EAGAIN && !goneAgain) return false;
    } while (Readable().Wait(deadline.Left()));
    SetLastSocketError(kSocketTimedOut);
    return false;
}

CWaitable& CStreamListener::Readable() { return m_impl->handle.readable; }
void CStreamListener::Close() { m_impl->handle.Close(); }
