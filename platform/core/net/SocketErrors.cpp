#include "platform/core/net/SocketErrors.h"

#include "platform/core/include/Sockets.h"
#include "platform/core/include/Text.h"

#include <cerrno>

struct ErrorRow {
    int system;
    int error;
    const char* text;
};
// The first row with a number counts; further rows translate only.
static constexpr ErrorRow kErrors[] = {
    {EINTR, 10004, "The call was interrupted."},
    {EACCES, 10013, "The address may not be used."},
    {EPERM, 10013, ""},
    {EFAULT, 10014, "The data can't be read."},
    {EINVAL, kSocketInvalid, "An argument is invalid."},
    {EMFILE, 10024, "Too many connections are open."},
    {ENFILE, 10024, ""},
    {EAGAIN, kSocketWouldBlock, "The operation is still under way."},
    {EINPROGRESS, kSocketWouldBlock, ""},
    {EALREADY, 10037, "The connection is already being made."},
    {ENOTSOCK, kSocketNotSocket, "The socket is closed."},
    {EBADF, kSocketNotSocket, ""},
    {EDESTADDRREQ, 10039, "An address is missing."},
    {EMSGSIZE, 10040, "The message is too long."},
    {EOPNOTSUPP, 10045, "The socket can't do that."},
    {EAFNOSUPPORT, 10047, "The kind of address is not supported."},
    {EADDRINUSE, kSocketInUse, "The address is already in use."},
    {EADDRNOTAVAIL, kSocketNoAddress, "The address does not belong to this computer."},
    {ENETDOWN, kSocketNetDown, "The network is down."},
    {ENETUNREACH, kSocketNetUnreachable, "The network can't be reached."},
    {ECONNABORTED, kSocketAborted, "The connection was broken off."},
    {EPIPE, kSocketAborted, ""},
    {ECONNRESET, kSocketReset, "The other side has reset the connection."},
    {ENOBUFS, kSocketNoBuffers, "There is no memory for the connection."},
    {ENOMEM, kSocketNoBuffers, ""},
    {EISCONN, kSocketConnected, "The socket is already connected."},
    {ENOTCONN, kSocketNotConnected, "The socket is not connected."},
    {ESHUTDOWN, kSocketShutdown, "The connection was shut down."},
    {ETIMEDOUT, kSocketTimedOut, "The other side did not answer in time."},
    {ECONNREFUSED, kSocketRefused, "The other side refused the connection."},
    {EHOSTUNREACH, kSocketHostUnreachable, "The other computer can't be reached."},
    {EHOSTDOWN, kSocketHostUnreachable, ""},
    {-1, kSocketNotReady, "The network is not ready."},
    {-1, kHostNotFound, "The computer's name is unknown."},
};

static thread_local constinit int s_lastError = 0;

int GetLastSocketError() { return s_lastError; }
void SetLastSocketError(int error) { s_lastError = error; }

int PlatformSocketError(int systemError) {
    for (const ErrorRow& row : kErrors)
        if (row.system == systemError) return row.error;
    return systemError ? kSocketInvalid : 0;
}

int FailWithErrno() {
    s_lastError = PlatformSocketError(errno);
    return -1;
}

std::string SocketErrorText(int error) {
    for (const ErrorRow& row : kErrors)
        if (row.error == error) return row.text;
    return Format("Network error %d.", error);
}
