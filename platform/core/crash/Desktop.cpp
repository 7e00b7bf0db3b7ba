#include "platform/core/include/Crash.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

static bool LeadsToXServer(int file) {
    constexpr int kFirstPort = 6000, kDisplays = 64;
    union {
        sockaddr any;
        sockaddr_un local;
        sockaddr_in remote; // the port has the same place in both kinds of Internet address
    } peer{};
    socklen_t size = sizeof peer;
    if (getpeername(file, &peer.any, &size) != 0) return false;
    if (peer.any.sa_family == AF_UNIX)
        return std::string_view(peer.local.sun_path, sizeof peer.local.sun_path).find("/.X11-unix/") != std::string_view::npos;
    return ntohs(peer.remote.sin_port) >= kFirstPort && ntohs(peer.remote.sin_port) < kFirstPort + kDisplays;
}

// Only X lets a program keep the mouse and the keyboard. The toolkit would end the process on finding its connection gone, so this is
// left alone while the GUI thread lives.
void LeaveDesktop() {
    constexpr int kEarlyFiles = 256; // the connection is among the first things that a program opens
    if (gettid() != getpid()) return;
    for (int file = 0; file < kEarlyFiles; ++file)
        if (LeadsToXServer(file)) shutdown(file, SHUT_RDWR);
}
