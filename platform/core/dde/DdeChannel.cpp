#include "platform/core/dde/DdeChannel.h"

#include "platform/core/bus/ProgramEntry.h"
#include "platform/core/include/Text.h"

#include <QSocketNotifier>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

constexpr int kBacklog = 64;

class ServiceAddress {
public:
    explicit ServiceAddress(const std::string& service) : m_name("dde-" + UrlEncode(Lower(service))) {
        m_address.sun_family = AF_UNIX;
        m_name.Text().copy(m_address.sun_path, sizeof m_address.sun_path - 1);
    }
    bool Connect(int file) const { return connect(file, reinterpret_cast<const sockaddr*>(&m_address), sizeof m_address) == 0; }
    bool Bind(int file) const { return bind(file, reinterpret_cast<const sockaddr*>(&m_address), sizeof m_address) == 0; }
    void Remove() const { unlink(m_address.sun_path); }

private:
    const SocketName m_name;
    sockaddr_un m_address = {};
};

int NewSocket() { return socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0); }

DdeError s_error = kDdeOk;

} // namespace

DescriptorWatch::DescriptorWatch(int file, For what, std::function<void()> ready)
    : m_notifier(new QSocketNotifier(file, what == For::Reading ? QSocketNotifier::Read : QSocketNotifier::Write)) {
    QObject::connect(m_notifier, &QSocketNotifier::activated, std::move(ready));
}

DescriptorWatch::~DescriptorWatch() {
    Turn(false);
    m_notifier->deleteLater();
}

void DescriptorWatch::Turn(bool on) { m_notifier->setEnabled(on); }

DdeChannel::DdeChannel(int socket, std::function<void(const DdeFrame&)> take, std::function<void()> ended)
    : m_link(socket), m_reads(socket, DescriptorWatch::For::Reading, [this] { Read(); }),
      m_writes(socket, DescriptorWatch::For::Writing, [this] { m_writes.Turn(m_link.WriteRest() && m_link.HasRest()); }),
      m_take(std::move(take)), m_ended(std::move(ended)) {
    m_writes.Turn(false);
}

void DdeChannel::Write(const DdeFrame& frame) {
    if (m_closed) return;
    ByteWriter out;
    out.U8(frame.kind);
    out.U32(frame.number);
    out.TextZ(frame.name);
    out.Write(frame.data.data(), frame.data.size());
    if (m_link.Write(out.Bytes()))
        m_writes.Turn(m_link.HasRest());
    else
        shutdown(m_link.Descriptor(), SHUT_RDWR); // the reading side now finds the end
}

void DdeChannel::Close() {
    m_closed = true;
    m_reads.Turn(false);
    m_writes.Turn(false);
    shutdown(m_link.Descriptor(), SHUT_RDWR);
}

void DdeChannel::Read() {
    const auto keep = shared_from_this();
    bool good = m_link.Read();
    std::vector<uint8_t> bytes;
    while (!m_closed && m_link.Next(bytes)) {
        ByteReader in(bytes);
        DdeFrame frame{DdeFrame::Kind(in.U8()), in.U32(), in.TextZ()};
        if (in.bad) {
            good = false;
            break;
        }
        const auto data = in.Take(in.Left());
        frame.data.assign(data.begin(), data.end());
        m_take(frame);
    }
    if (good || m_closed) return;
    Close();
    m_ended();
}

int ConnectToDdeService(const std::string& service) {
    const int file = NewSocket();
    if (file < 0 || (ServiceAddress(service).Connect(file) && BusLink::IsOwnUser(file))) return file;
    close(file);
    return -1;
}

int ListenAsDdeService(const std::string& service) {
    if (const int other = ConnectToDdeService(service); other >= 0) {
        close(other);
        return -1;
    }
    const ServiceAddress address(service);
    address.Remove(); // what a killed server has left
    const int file = NewSocket();
    if (file < 0 || (address.Bind(file) && listen(file, kBacklog) == 0)) return file;
    close(file);
    return -1;
}

void RemoveDdeService(const std::string& service) { ServiceAddress(service).Remove(); }

void SetDdeError(DdeError error) { s_error = error; }
UINT DdeGetLastError() { return std::exchange(s_error, kDdeOk); }
