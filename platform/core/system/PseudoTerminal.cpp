#include "platform/core/include/PseudoTerminal.h"

#include <cstdlib>
#include <fcntl.h>
#include <termios.h>
#include <unistd.h>

CPseudoTerminal::~CPseudoTerminal() {
    for (const int file : {m_farEnd, m_nearEnd})
        if (file >= 0) close(file);
}

// The near end stays open too, so that the line keeps its settings between two users. A line that is not raw would echo what is sent.
bool CPseudoTerminal::Open() {
    constexpr int kMode = O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC;
    char device[64];
    m_farEnd = posix_openpt(kMode);
    if (m_farEnd < 0 || grantpt(m_farEnd) != 0 || unlockpt(m_farEnd) != 0 || ptsname_r(m_farEnd, device, sizeof device) != 0) return false;
    m_device = device;
    m_nearEnd = open(device, kMode);
    termios line{};
    if (m_nearEnd < 0 || tcgetattr(m_nearEnd, &line) != 0) return false;
    cfmakeraw(&line);
    return tcsetattr(m_nearEnd, TCSANOW, &line) == 0;
}

std::string CPseudoTerminal::Read() {
    char buffer[4096];
    const ssize_t count = read(m_farEnd, buffer, sizeof buffer);
    return {buffer, size_t(std::max<ssize_t>(count, 0))};
}

size_t CPseudoTerminal::Write(std::string_view bytes) { return size_t(std::max<ssize_t>(write(m_farEnd, bytes.data(), bytes.size()), 0)); }
