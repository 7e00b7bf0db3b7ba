// Who owns a socket of this computer, for the question whose program is at the other end of a connection.
#pragma once
#include <netinet/in.h>
#include <optional>
#include <sys/types.h>

// `own` is the address of the socket in question, `protocol` IPPROTO_TCP or IPPROTO_UDP. None when its program has closed it, or runs
// elsewhere.
std::optional<uid_t> AskSocketUser(const sockaddr_in& own, const sockaddr_in& peer, int protocol = IPPROTO_TCP);
// Slow; for kernels that don't answer the question.
std::optional<uid_t> FindSocketUser(const sockaddr_in& own, const sockaddr_in& peer, int protocol = IPPROTO_TCP);
