#include "platform/core/include/SerialPort.h"

#include "platform/core/include/IniFile.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <termios.h>
#include <unistd.h>

namespace {

constexpr std::pair<int, speed_t> kSpeeds[] = {{2400, B2400},   {4800, B4800},   {9600, B9600},    {19200, B19200},
                                               {38400, B38400}, {57600, B57600}, {115200, B115200}};
constexpr int kFewestBits = 5, kMostBits = 8;
constexpr tcflag_t kSizes[] = {CS5, CS6, CS7, CS8};
constexpr tcflag_t kParities[] = {0, PARENB, PARENB | PARODD, PARENB | PARODD | CMSPAR};

} // namespace

bool CSerialPort::Open(const std::string& name) {
    Close();
    const std::string device = GetPrivateProfileString("ports", name, "", 0, "ports.ini");
    if (device.empty()) return false;
    m_file = open(ToUtf8(device).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (IsOpen() && (!isatty(m_file) || flock(m_file, LOCK_EX | LOCK_NB) != 0)) Close();
    return IsOpen();
}

bool CSerialPort::Setup(int baud, Parity parity, int bits, bool xonOut) {
    const auto speed = std::ranges::find(kSpeeds, baud, &std::pair<int, speed_t>::first);
    termios line{};
    if (speed == std::end(kSpeeds) || bits < kFewestBits || bits > kMostBits || tcgetattr(m_file, &line) != 0) return false;
    cfmakeraw(&line);
    line.c_cflag &= ~tcflag_t(CSIZE | PARENB | PARODD | CMSPAR | CRTSCTS);
    line.c_cflag |= CLOCAL | CREAD | kSizes[bits - kFewestBits] | kParities[parity];
    line.c_iflag |= IXOFF;
    if (xonOut) line.c_iflag |= IXON;
    return cfsetspeed(&line, speed->second) == 0 && tcsetattr(m_file, TCSANOW, &line) == 0;
}

void CSerialPort::Close() {
    if (IsOpen()) close(m_file);
    m_file = -1;
    m_output.clear();
}

int CSerialPort::Read(void* buffer, int size) {
    Flush();
    const ssize_t count = read(m_file, buffer, size_t(size));
    if (count > 0) return int(count);
    return count < 0 && (errno == EAGAIN || errno == EINTR) ? 0 : -1;
}

int CSerialPort::Write(const void* data, int size) {
    if (!IsOpen()) return 0;
    size = std::clamp(size, 0, std::max(0, kOutputQueue - OutputQueued()));
    m_output.append(static_cast<const char*>(data), size_t(size));
    Flush();
    return size;
}

void CSerialPort::SendImmediate(char byte) {
    if (!IsOpen()) return;
    m_output.insert(0, 1, byte);
    Flush();
}

void CSerialPort::Purge(bool input, bool output) {
    if (input) tcflush(m_file, TCIFLUSH);
    if (!output) return;
    tcflush(m_file, TCOFLUSH);
    m_output.clear();
}

void CSerialPort::ActAsIfXon() { tcflow(m_file, TCOON); }

void CSerialPort::Flush() {
    if (m_output.empty()) return;
    const ssize_t count = write(m_file, m_output.data(), m_output.size());
    if (count > 0) m_output.erase(0, size_t(count));
}
