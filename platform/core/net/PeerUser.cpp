#include "platform/core/net/PeerUser.h"

#include "platform/core/include/SocketAddresses.h"
#include "platform/core/include/Text.h"

#include <fstream>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <sys/socket.h>
#include <unistd.h>

std::optional<uid_t> AskSocketUser(const sockaddr_in& own, const sockaddr_in& peer) {
    struct {
        nlmsghdr head;
        inet_diag_req_v2 body;
    } question = {};
    question.head.nlmsg_len = sizeof question;
    question.head.nlmsg_type = SOCK_DIAG_BY_FAMILY;
    question.head.nlmsg_flags = NLM_F_REQUEST;
    question.body.sdiag_family = AF_INET;
    question.body.sdiag_protocol = IPPROTO_TCP;
    inet_diag_sockid& id = question.body.id;
    id.idiag_sport = own.sin_port;
    id.idiag_dport = peer.sin_port;
    id.idiag_src[0] = own.sin_addr.s_addr;
    id.idiag_dst[0] = peer.sin_addr.s_addr;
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
    const bool found = answered && answer.head.nlmsg_type == SOCK_DIAG_BY_FAMILY && answer.body.id.idiag_dport == peer.sin_port;
    return found && answer.body.idiag_inode ? std::optional<uid_t>(answer.body.idiag_uid) : std::nullopt;
}

std::optional<uid_t> FindSocketUser(const sockaddr_in& own, const sockaddr_in& peer) {
    enum Column { kUser = 7, kInode = 9 };
    const auto name = [](const sockaddr_in& end) { return Format("%08X:%04X", end.sin_addr.s_addr, ntohs(end.sin_port)); };
    const std::string ends = name(own) + ' ' + name(peer);
    std::ifstream table("/proc/net/tcp");
    for (std::string line; std::getline(table, line);) {
        if (line.find(ends) == line.npos) continue;
        const std::vector<std::string> columns = Split(line, ' ', false);
        if (columns.size() > kInode && columns[kInode] != "0") return uid_t(ParseInt64(columns[kUser]));
    }
    return std::nullopt;
}

bool IsPeerOfSameUser(int file) {
    sockaddr_in own = {}, peer = {};
    socklen_t ownSize = sizeof own, peerSize = sizeof peer;
    if (getsockname(file, reinterpret_cast<sockaddr*>(&own), &ownSize) != 0
        || getpeername(file, reinterpret_cast<sockaddr*>(&peer), &peerSize) != 0)
        return false;
    std::optional<uid_t> user = AskSocketUser(peer, own);
    if (!user && !AskSocketUser(own, peer)) user = FindSocketUser(peer, own); // it doesn't even know our own end
    return user == getuid();
}
