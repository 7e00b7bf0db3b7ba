#include "platform/core/include/MsgWnd.h"
#include "platform/core/net/Descriptor.h"
#include "platform/core/net/Resolver.h"
#include "platform/core/net/SocketErrors.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <cerrno>
#include <fcntl.h>
#include <map>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

// Everything but Send and Receive happens on the GUI thread. Notices hold a reference to this and look whether `owner` still stands:
// a handler may close or delete its socket.
struct CAsyncSocket::Impl : std::enable_shared_from_this<Impl> {
    enum class Role { None, Resolving, Connecting, Connected, Listening, Datagram };
    struct Watch {
        std::unique_ptr<QSocketNotifier, void (*)(QSocketNotifier*)> notifier{nullptr, Drop};
        bool on = false;
        // It may be the one whose notice is being handled.
        static void Drop(QSocketNotifier* notifier) {
            if (!notifier) return;
            notifier->setEnabled(false);
            notifier->deleteLater();
        }
        void Turn(bool wanted) {
            if (notifier && on != wanted) notifier->setEnabled(on = wanted);
        }
    };

    CAsyncSocket* owner = nullptr;
    int file = -1;
    int events = 63;
    Role role = Role::None;
    Watch reads, writes;
    bool noticed = false; // OnReceive or OnAccept was called and nothing taken since
    bool closeTold = false;
    std::map<int, int> bufferSizes; // as asked for: the system tells others

    void Open(int newFile, Role newRole) {
        file = newFile;
        role = newRole;
        const auto watch = [&](Watch& side, QSocketNotifier::Type type, void (Impl::*ready)()) {
            side.notifier.reset(new QSocketNotifier(file, type));
            side.notifier->setEnabled(false);
            side.on = false;
            QObject::connect(side.notifier.get(), &QSocketNotifier::activated, [this, ready] {
                const auto keep = shared_from_this();
                (this->*ready)();
            });
        };
        watch(reads, QSocketNotifier::Read, &Impl::ReadReady);
        watch(writes, QSocketNotifier::Write, &Impl::WriteReady);
        Watched();
    }
    void Watched() {
        reads.Turn(role != Role::None && role != Role::Connecting && role != Role::Resolving);
        writes.Turn(role == Role::Connecting || role == Role::Connected);
    }
    void Close(bool closeFile = true) {
        reads.notifier.reset();
        writes.notifier.reset();
        if (file >= 0 && closeFile) close(file);
        file = -1;
        role = Role::None;
        noticed = closeTold = false;
        bufferSizes.clear();
    }

    // The notices. After each call the socket may be closed, gone or somebody else's.
    void Tell(int event, void (CAsyncSocket::*notice)(int), int error = 0) {
        if (owner && (events & event)) (owner->*notice)(error);
    }
    void ReadReady() {
        if (noticed) return reads.Turn(false); // until the next Receive
        const int told = file;
        int closedWith = -1;
        if (role == Role::Connected) {
            char byte;
            const ssize_t waiting = recv(file, &byte, 1, MSG_PEEK | MSG_DONTWAIT);
            if (waiting < 0 && (errno == EAGAIN || errno == EINTR)) return;
            if (waiting <= 0) closedWith = waiting < 0 ? PlatformSocketError(errno) : 0;
        }
        if (closedWith >= 0) {
            reads.Turn(false);
            writes.Turn(false);
            if (!std::exchange(closeTold, true)) Tell(FD_CLOSE, &CAsyncSocket::OnClose, closedWith);
            return;
        }
        noticed = true;
        if (role == Role::Listening)
            Tell(FD_ACCEPT, &CAsyncSocket::OnAccept);
        else
            Tell(FD_READ, &CAsyncSocket::OnReceive);
        if (file == told && noticed) reads.Turn(false);
    }
    void WriteReady() {
        writes.Turn(false);
        if (role == Role::Connecting) {
            int error = 0;
            socklen_t size = sizeof error;
            getsockopt(file, SOL_SOCKET, SO_ERROR, &error, &size);
            const int told = file;
            role = error ? Role::None : Role::Connected;
            Tell(FD_CONNECT, &CAsyncSocket::OnConnect, PlatformSocketError(error));
            if (file != told || role != Role::Connected) return;
            reads.Turn(true);
        }
        Tell(FD_WRITE, &CAsyncSocket::OnSend);
    }
    // What a call from any thread changes about the notices.
    void Later(void (Impl::*change)()) {
        if (IsGuiThread()) return (this->*change)();
        PostFunction([weak = weak_from_this(), change] {
            if (const auto self = weak.lock()) (self.get()->*change)();
        });
    }
    void Taken() {
        noticed = false;
        reads.Turn(role != Role::None && !closeTold);
    }
    void Full() { writes.Turn(role == Role::Connected && !closeTold); }

    bool StartConnect(const std::string& address, int port) {
        sockaddr_in target;
        if (!MakeAddress(address, port, target)) return false;
        const bool connected = connect(file, reinterpret_cast<sockaddr*>(&target), sizeof target) == 0;
        if (!connected && errno != EINPROGRESS) return FailWithErrno() > 0;
        if (role != Role::Datagram) { // OnConnect comes from the loop also when it was that fast
            role = Role::Connecting;
            Watched();
        }
        if (!connected) SetLastSocketError(kSocketWouldBlock);
        return connected;
    }
};

CAsyncSocket::CAsyncSocket() : m_impl(std::make_shared<Impl>()) { m_impl->owner = this; }

CAsyncSocket::~CAsyncSocket() {
    m_impl->owner = nullptr;
    m_impl->Close();
}

bool CAsyncSocket::Create(int port, int type, int events, const char* address) {
    m_impl->Close();
    const bool datagram = type == Datagram;
    const int file = socket(AF_INET, (datagram ? SOCK_DGRAM : SOCK_STREAM) | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (file < 0) return FailWithErrno() > 0;
    const int on = 1;
    setsockopt(file, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    m_impl->events = events;
    m_impl->Open(file, Impl::Role::None);
    if (datagram) m_impl->role = Impl::Role::Datagram;
    if ((port || address || datagram) && !Bind(port, address)) {
        const int error = GetLastSocketError();
        m_impl->Close();
        SetLastSocketError(error);
        return false;
    }
    m_impl->Watched();
    return true;
}

bool CAsyncSocket::Bind(int port, const char* address) {
    sockaddr_in own;
    if (!MakeAddress(address ? address : "", port, own)) return false;
    return bind(m_impl->file, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0 || FailWithErrno() > 0;
}

bool CAsyncSocket::Listen(int backlog) {
    if (listen(m_impl->file, backlog) != 0) return FailWithErrno() > 0;
    m_impl->role = Impl::Role::Listening;
    m_impl->Watched();
    return true;
}

bool CAsyncSocket::Accept(CAsyncSocket& connection) {
    const int file = accept4(m_impl->file, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK);
    if (file < 0) FailWithErrno();
    m_impl->Later(&Impl::Taken);
    return file >= 0 && connection.Attach(file, m_impl->events);
}

bool CAsyncSocket::Connect(const std::string& host, int port) {
    if (m_impl->file < 0 && !Create()) return false;
    if (IsDottedAddress(host)) return m_impl->StartConnect(host, port);
    m_impl->role = Impl::Role::Resolving;
    ResolveLater(host, [weak = m_impl->weak_from_this(), file = m_impl->file, port](const std::string& address) {
        PostFunction([=] {
            const auto self = weak.lock();
            if (!self || self->file != file || self->role != Impl::Role::Resolving) return; // closed meanwhile
            if (address.empty()) SetLastSocketError(kHostNotFound);
            if (!address.empty() && (self->StartConnect(address, port) || GetLastSocketError() == kSocketWouldBlock)) return;
            self->role = Impl::Role::None;
            self->Tell(FD_CONNECT, &CAsyncSocket::OnConnect, GetLastSocketError());
        });
    });
    SetLastSocketError(kSocketWouldBlock);
    return false;
}

bool CAsyncSocket::Attach(int descriptor, int events) {
    m_impl->Close();
    if (descriptor < 0) return false;
    fcntl(descriptor, F_SETFL, fcntl(descriptor, F_GETFL) | O_NONBLOCK);
    int type = SOCK_STREAM, listening = 0;
    socklen_t size = sizeof type;
    getsockopt(descriptor, SOL_SOCKET, SO_TYPE, &type, &size);
    getsockopt(descriptor, SOL_SOCKET, SO_ACCEPTCONN, &listening, &size);
    m_impl->events = events;
    m_impl->Open(descriptor, type == SOCK_DGRAM ? Impl::Role::Datagram : listening ? Impl::Role::Listening : Impl::Role::Connected);
    return true;
}

int CAsyncSocket::Detach() {
    const int file = m_impl->file;
    m_impl->Close(false);
    return file;
}

int CAsyncSocket::Send(const void* data, int size) {
    const ssize_t sent = send(m_impl->file, data, size_t(size), MSG_NOSIGNAL);
    if (sent < 0) FailWithErrno();
    if (sent < size && (sent >= 0 || GetLastSocketError() == kSocketWouldBlock)) m_impl->Later(&Impl::Full);
    return int(sent);
}

int CAsyncSocket::Receive(void* buffer, int size) {
    const ssize_t got = recv(m_impl->file, buffer, size_t(size), 0);
    if (got < 0) FailWithErrno();
    m_impl->Later(&Impl::Taken);
    return int(got);
}

void CAsyncSocket::Close() { m_impl->Close(); }
bool CAsyncSocket::GetPeerName(std::string& address, int& port) const { return PeerAddress(m_impl->file, address, port); }
bool CAsyncSocket::GetSockName(std::string& address, int& port) const { return OwnAddress(m_impl->file, address, port); }
bool CAsyncSocket::IsPeerOfSameUser() const { return ::IsPeerOfSameUser(m_impl->file); }

bool CAsyncSocket::SetSockOpt(int option, const void* value, int size) {
    if (setsockopt(m_impl->file, SOL_SOCKET, option, value, socklen_t(size)) != 0) return FailWithErrno() > 0;
    if ((option == SO_RCVBUF || option == SO_SNDBUF) && size == sizeof(int)) m_impl->bufferSizes[option] = *static_cast<const int*>(value);
    return true;
}

bool CAsyncSocket::GetSockOpt(int option, void* value, int& size) const {
    socklen_t length = socklen_t(size);
    if (getsockopt(m_impl->file, SOL_SOCKET, option, value, &length) != 0) return FailWithErrno() > 0;
    size = int(length);
    const auto asked = m_impl->bufferSizes.find(option);
    if (asked != m_impl->bufferSizes.end() && size == sizeof(int)) *static_cast<int*>(value) = asked->second;
    return true;
}

bool CAsyncSocket::SetNoDelay() {
    const int on = 1;
    return setsockopt(m_impl->file, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on) == 0 || FailWithErrno() > 0;
}
