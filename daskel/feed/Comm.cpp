#include "daskel/feed/Comm.h"

#include "daskel/base/Texts.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kPorts = 16, kUsualBaud = 9600, kMostDataBits = 8, kLastDataBitsCode = 4;
constexpr int kBauds[] = {2400, 4800, 9600, 19200, 38400, 57600, 115200};

} // namespace

void CCommSetup::ParsePort(std::string_view text) {
    const std::string upper = Upper(text);
    port = Contains(upper, "FILE") ? kFilePort : 0;
    // From the highest down, since "COM12" also holds "COM1".
    for (int number = kPorts; number > 0; --number) {
        if (!Contains(upper, Format("COM%d", number))) continue;
        port = number - 1;
        return;
    }
}

std::string CCommSetup::FormatPort() const {
    if (port == kFilePort) return "FILE";
    return Format("COM%d", port >= 0 && port < kPorts ? port + 1 : 1);
}

void CCommSetup::ParseBaud(std::string_view text) {
    const auto named = std::ranges::find_if(kBauds, [&](int each) { return Contains(text, std::to_string(each)); });
    baud = named == std::end(kBauds) ? kUsualBaud : *named;
}

bool CComm::OpenPort(CCommSetup& setup) {
    if (setup.parity < 0 || setup.parity > CSerialPort::MarkParity) setup.parity = 0;
    if (setup.dataBits < 0 || setup.dataBits > kLastDataBitsCode) setup.dataBits = 0;
    m_open = (m_port.IsOpen() || m_port.Open(setup.FormatPort()))
             && m_port.Setup(setup.baud, CSerialPort::Parity(setup.parity), kMostDataBits - setup.dataBits, setup.flowControl);
    if (!m_open) m_port.Close();
    setup.openedPort = m_open ? setup.port : CCommSetup::kNoPort;
    return m_open;
}

void CComm::ClosePort(bool release) {
    if (release) m_port.Close();
    m_open = false;
}

int CComm::WriteChar(char byte) { return Write({&byte, 1}); }

int CComm::WriteLine(std::string_view text) { return Write(text.empty() ? "\r" : std::string(text) + "\r\n"); }

int CComm::GetOutputRoom() const { return CSerialPort::kOutputQueue - m_port.OutputQueued(); }

int CComm::Write(std::string_view bytes) {
    return m_open && std::ssize(bytes) < GetOutputRoom() ? m_port.Write(bytes.data(), int(bytes.size())) : 0;
}
