#include "platform/core/net/Descriptor.h"
#include "platform/core/net/SocketErrors.h"

#include <arpa/inet.h>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <ifaddrs.h>
#include <linux/filter.h>
#include <net/if.h>
#include <sys/socket.h>

struct CUdpSocket::Impl {
    SocketHandle handle;
    in_pktinfo card{}; // that packets leave from
};

CUdpSocket::CUdpSocket() : m_impl(std::make_unique<Impl>()) {}
CUdpSocket::~CUdpSocket() { Close(); }

// A socket bound to a card's own address hears no broadcasts. So it is bound to all, and the system drops what is meant for others.
static bool HearOnly(int file, in_addr card, in_addr broadcast) {
    const auto accept = [](in_addr address, uint8_t steps) {
        return sock_filter{BPF_JMP | BPF_JEQ | BPF_K, steps, 0, ntohl(address.s_addr)};
    };
    constexpr uint32_t kDestination = uint32_t(SKF_NET_OFF) + 16;
    sock_filter steps[] = {
        {BPF_LD | BPF_W | BPF_ABS, 0, 0, kDestination},
        accept(card, 3),
        accept(broadcast, 2),
        accept({INADDR_BROADCAST}, 1),
        {BPF_RET | BPF_K, 0, 0, 0},
        {BPF_RET | BPF_K, 0, 0, 0xFFFFFFFF},
    };
    const sock_fprog program = {std::size(steps), steps};
    return setsockopt(file, SOL_SOCKET, SO_ATTACH_FILTER, &program, sizeof program) == 0;
}

static bool FindCard(in_addr address, in_addr& broadcast, in_pktinfo& card) {
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return false;
    bool found = false;
    for (const ifaddrs* entry = list; entry && !found; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        const in_addr own = reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr;
        const in_addr mask = reinterpret_cast<const sockaddr_in*>(entry->ifa_netmask)->sin_addr;
        const bool loopback = (entry->ifa_flags & IFF_LOOPBACK) && (own.s_addr & mask.s_addr) == (address.s_addr & mask.s_addr);
        found = own.s_addr == address.s_addr || loopback;
        broadcast.s_addr = own.s_addr | ~mask.s_addr;
        card = {.ipi_ifindex = int(if_nametoindex(entry->ifa_name)), .ipi_spec_dst = address, .ipi_addr = {}};
    }
    freeifaddrs(list);
    return found;
}

bool CUdpSocket::Bind(const std::string& cardAddress, int port) {
    Close();
    sockaddr_in own;
    if (!MakeAddress(cardAddress, port, own)) return false;
    const int file = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (file < 0) return FailWithErrno() > 0;
    m_impl->handle.Set(file);
    m_impl->card = {};
    const int on = 1;
    setsockopt(file, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    if (own.sin_addr.s_addr != INADDR_ANY) {
        in_addr broadcast{};
        errno = EADDRNOTAVAIL;
        if (!FindCard(own.sin_addr, broadcast, m_impl->card) || !HearOnly(file, own.sin_addr, broadcast)) {
            FailWithErrno();
            Close();
            return false;
        }
        own.sin_addr.s_addr = INADDR_ANY;
    }
    if (bind(file, reinterpret_cast<sockaddr*>(&own), sizeof own) == 0) return true;
    FailWithErrno();
    Close();
    return false;
}

int CUdpSocket::SendTo(const void* data, int size, const std::string& address, int port) {
    sockaddr_in target;
    if (!MakeAddress(address, port, target)) return -1;
    if (!m_impl->handle.IsOpen() && !Bind("", 0)) return -1;
    const auto use = m_impl->handle.Use();
    if (!use) return -1;
    iovec part = {const_cast<void*>(data), size_t(size)};
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))] = {};
    msghdr message = {.msg_name = &target,
                      .msg_namelen = sizeof target,
                      .msg_iov = &part,
                      .msg_iovlen = 1,
                      .msg_control = nullptr,
                      .msg_controllen = 0,
                      .msg_flags = 0};
    if (m_impl->card.ipi_ifindex) {
        message.msg_control = control;
        message.msg_controllen = sizeof control;
        cmsghdr* header = CMSG_FIRSTHDR(&message);
        *header = {.cmsg_len = CMSG_LEN(sizeof(in_pktinfo)), .cmsg_level = IPPROTO_IP, .cmsg_type = IP_PKTINFO};
        std::memcpy(CMSG_DATA(header), &m_impl->card, sizeof(in_pktinfo));
    }
    const ssize_t sent = sendmsg(use->file, &message, MSG_NOSIGNAL);
    return sent < 0 ? FailWithErrno() : int(sent);
}

int CUdpSocket::ReceiveFrom(void* buffer, int size, std::string& address, int& port) {
    const auto use = m_impl->handle.Use();
    if (!use) return -1;
    sockaddr_in from{};
    socklen_t length = sizeof from;
    ssize_t got;
    while ((got = recvfrom(use->file, buffer, size_t(size), 0, reinterpret_cast<sockaddr*>(&from), &length)) < 0 && errno == EINTR) {}
    if (!m_impl->handle.IsOpen()) errno = EBADF, got = -1;
    if (got < 0) return FailWithErrno();
    ReadAddress(from, address, port);
    return int(got);
}

CWaitable& CUdpSocket::Readable() { return m_impl->handle.readable; }

int CUdpSocket::Port() const {
    std::string address;
    int port = 0;
    const auto use = m_impl->handle.Use();
    return use && OwnAddress(use->file, address, port) ? port : 0;
}

void CUdpSocket::Close() { m_impl->handle.Close(); }
