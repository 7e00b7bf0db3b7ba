#include "platform/core/net/PeerUser.h"

#include "platform/core/include/Text.h"
#include "platform/core/net/Descriptor.h"

#include <fstream>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <sys/socket.h>
#include <unistd.h>

std::optional<uid_t> AskSocketUser(const sockaddr_in& own, const sockaddr_in& peer, int protocol) {
    struct {
        nlmsghdr head;
        inet_diag_req_v2 body;
    } question = {};
    question.head.nlmsg_len = sizeof question;
    question.head.nlmsg_type = SOCK_DIAG_BY_FAMILY;
    question.head.nlmsg_flags = NLM_F_REQUEST;
    question.body.sdiag_family = AF_INET;
    question.body.sdiag_protocol = uint8_t(protocol);
    const bool packets = protocol == IPPROTO_UDP; // whose socket is looked up as the receiver of a packet from `peer`
    const sockaddr_in &source = packets ? peer : own, &destination = packets ? own : peer;
    inet_diag_sockid& id = question.body.id;
    id.idiag_sport = source.sin_port;
    id.idiag_dport = destination.sin_port;
    id.idiag_src[0] = source.sin_addr.s_addr;
    id.idiag_dst[0] = destination.sin_addr.s_addr;
    id.idiag_cookie[0] = id.idiag_cookie[1] = INET_DIAG_NOCOOKIE;

    struct {
        nlmsghdr head;
        inet_diag_msg body;
        char attributes[1024];
    } answer = {};
    const int kernel = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG);
    if (kernel < 0) return std::nullopt;
    const bool answered = send(kernel, &question, sizeof question, 0) == sizeof question
                          && recv(kernel, &answer, sizeof answer, 0) >= ssize_t(NLMSG_LENGTH(sizeof answer.body));
    close(kernel);
    // Without such a connection the answer is an error, or a listener of that port. A closed socket has no file, and no user either.
    const bool found =
        answered && answer.head.nlmsg_type == SOCK_DIAG_BY_FAMILY && (packets || answer.body.id.idiag_dport == peer.sin_port);
    return found && answer.body.idiag_inode ? std::optional<uid_t>(answer.body.idiag_uid) : std::nullopt;
}

std::optional<uid_t> FindSocketUser(const sockaddr_in& own, const sockaddr_in& peer, int protocol) {
    enum Column { kOwn = 1, kPeer, kUser = 7, kInode = 9 };
    const auto name = [](in_addr_t address, in_port_t port) { return Format("%08X:%04X", address, ntohs(port)); };
    const std::string ownName = name(own.sin_addr.s_addr, own.sin_port), peerName = name(peer.sin_addr.s_addr, peer.sin_port);
    const bool packets = protocol == IPPROTO_UDP; // sent without a connection, and from any of the computer's addresses
    std::ifstream table(packets ? "/proc/net/udp" : "/proc/net/tcp");
    for (std::string line; std::getline(table, line);) {
        const std::vector<std::string> columns = Split(line, ' ', false);
        if (columns.size() <= kInode || columns[kInode] == "0") continue;
        const bool isOwn = columns[kOwn] == ownName || (packets && columns[kOwn] == name(INADDR_ANY, own.sin_port));
        const bool isPeer = columns[kPeer] == peerName || (packets && columns[kPeer] == name(INADDR_ANY, 0));
        if (isOwn && isPeer) return uid_t(ParseInt64(columns[kUser]));
    }
    return std::nullopt;
}

static bool IsOfSameUser(const sockaddr_in& peer, const sockaddr_in& own, int protocol) {
    std::optional<uid_t> user = AskSocketUser(peer, own, protocol);
    if (!user && !AskSocketUser(own, peer, protocol)) user = FindSocketUser(peer, own, protocol); // it doesn't even know our own end
    return user == getuid();
}

bool IsSenderOfSameUser(const std::string& sender, int senderPort, const std::string& own, int ownPort) {
    sockaddr_in from, to;
    return MakeAddress(sender, senderPort, from) && MakeAddress(own, ownPort, to) && IsOfSameUser(from, to, IPPROTO_UDP);
}

bool IsPeerOfSameUser(int file) {
    sockaddr_in own = {}, peer = {};
    socklen_t ownSize = sizeof own, peerSize = sizeof peer;
    if (getsockname(file, reinterpret_cast<sockaddr*>(&own), &ownSize) != 0
        || getpeername(file, reinterpret_cast<sockaddr*>(&peer), &peerSize) != 0)
        return false;
    return IsOfSameUser(peer, own, IPPROTO_TCP);
}
