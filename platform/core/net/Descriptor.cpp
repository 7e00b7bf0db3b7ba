#include "platform/core/net/Descriptor.h"

#include "platform/core/net/SocketErrors.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>
#include <utility>

Descriptor::~Descriptor() {
    if (file >= 0) close(file);
}

void SocketHandle::Set(int file) {
    Close();
    if (file < 0) return;
    auto descriptor = std::make_shared<Descriptor>(file);
    std::lock_guard lock(Waiting::Lock());
    m_descriptor = std::move(descriptor);
}

int SocketHandle::Detach() {
    std::lock_guard lock(Waiting::Lock());
    if (!m_descriptor) return -1;
    const int copy = fcntl(m_descriptor->file, F_DUPFD_CLOEXEC, 0);
    m_descriptor = nullptr;
    return copy;
}

void SocketHandle::Close(bool abortive) {
    std::shared_ptr<Descriptor> last; // closed outside the lock
    std::lock_guard lock(Waiting::Lock());
    last = std::exchange(m_descriptor, nullptr);
    if (!last) return;
    if (abortive) {
        const sockaddr nobody = {.sa_family = AF_UNSPEC, .sa_data = {}};
        static_cast<void>(connect(last->file, &nobody, sizeof nobody)); // resets the connection
    }
    shutdown(last->file, SHUT_RDWR);
    for (Side* side : {&readable, &writable, &closed}) Waiting::Wake(side->waiters);
}

std::shared_ptr<Descriptor> SocketHandle::Use() const {
    std::lock_guard lock(Waiting::Lock());
    if (!m_descriptor) SetLastSocketError(kSocketNotSocket);
    return m_descriptor;
}

bool SocketHandle::IsOpen() const {
    std::lock_guard lock(Waiting::Lock());
    return m_descriptor != nullptr;
}

bool SocketHandle::Side::Take(bool polled) { return polled || !handle.m_descriptor; }

int SocketHandle::Side::PollDescriptor() {
    std::lock_guard lock(Waiting::Lock());
    return events && handle.m_descriptor ? handle.m_descriptor->file : -1;
}

bool MakeAddress(const std::string& dotted, int port, sockaddr_in& out) {
    out = {.sin_family = AF_INET, .sin_port = htons(uint16_t(port)), .sin_addr = {INADDR_ANY}, .sin_zero = {}};
    if (port >= 0 && port <= 0xFFFF && (dotted.empty() || inet_pton(AF_INET, dotted.c_str(), &out.sin_addr) == 1)) return true;
    SetLastSocketError(kSocketInvalid);
    return false;
}

void ReadAddress(const sockaddr_in& from, std::string& address, int& port) {
    char text[INET_ADDRSTRLEN];
    address = inet_ntop(AF_INET, &from.sin_addr, text, sizeof text);
    port = ntohs(from.sin_port);
}

static bool AskAddress(decltype(getsockname)* ask, int file, std::string& address, int& port) {
    sockaddr_in found{};
    socklen_t size = sizeof found;
    if (ask(file, reinterpret_cast<sockaddr*>(&found), &size) != 0) return FailWithErrno() > 0;
    ReadAddress(found, address, port);
    return true;
}

bool OwnAddress(int file, std::string& address, int& port) { return AskAddress(getsockname, file, address, port); }
bool PeerAddress(int file, std::string& address, int& port) { return AskAddress(getpeername, file, address, port); }
