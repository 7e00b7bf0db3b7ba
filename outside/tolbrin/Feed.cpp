#include "outside/tolbrin/Feed.h"

#include "outside/tolbrin/Log.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Services.h"
#include "platform/core/include/Text.h"

#include <algorithm>
#include <utility>

namespace tolbrin {
namespace {

constexpr int kRetryTime = 1000, kRetryAfterRefusal = 10000;
constexpr uint64_t kQuietMs = 3000, kSignPatienceMs = 12000;
constexpr char kProbe[] = "PING";

} // namespace

ConnectionHeader ClientHeader(const FeedOptions& options) {
    return {.program = options.program,
            .time = uint32_t(Now()),
            .user = options.user,
            .password = options.password,
            .machine = Format("%08X", VolumeSerial())};
}

Disturbances Disturbances::Read() {
    const auto number = [](const char* key) { return GetPrivateProfileInt("test", key, 0, "tolbrin.ini"); };
    Disturbances d;
    d.delay = number("delay");
    d.part = number("part");
    d.drop = number("drop");
    const std::string fail = GetPrivateProfileString("test", "fail", "", 0, "tolbrin.ini"); // XYZ,-17
    const size_t comma = fail.rfind(',');
    if (comma != fail.npos) {
        d.fail = fail.substr(0, comma);
        d.status = ParseInt(fail.substr(comma + 1));
    }
    return d;
}

Feed::Feed(FeedOptions options, std::shared_ptr<Mailbox> mailbox)
    : m_options(std::move(options)), m_mailbox(std::move(mailbox)),
      m_wire([this](Wire::Event event, std::span<const uint8_t> bytes) { OnWire(event, bytes); }) {}

void Feed::Dial() {
    m_retryTime = 0;
    m_wire.Dial(MakeDialer());
}

void Feed::TryLater(int ms) { m_retryTime = TickCount64() + uint64_t(ms); }

void Feed::OnWire(Wire::Event event, std::span<const uint8_t> bytes) {
    switch (event) {
    case Wire::Event::Opened: return OnOpened();
    case Wire::Event::Data:
        m_inDoubt = false;
        m_mailbox->Count([&](Statistics& s) { s.bytes += uint32_t(bytes.size()); });
        return OnData(bytes);
    case Wire::Event::Failed: Log(1, "No connection to " + m_options.server); return TryLater(kRetryTime);
    case Wire::Event::Lost: return Hangup();
    }
}

void Feed::SetConnected(int status) {
    ReportConnected(status);
    if (m_connected) return;
    m_wire.Close();
    OnClosed();
    TryLater(kRetryAfterRefusal);
}

void Feed::Hangup() {
    m_wire.Close();
    m_deadline = 0;
    OnClosed();
    ReportLost();
    TryLater(kRetryTime);
}

// Whoever adds up the totals takes them anew when the time of the connection changes, so both change together.
void Feed::ReportConnected(int status) {
    Log(2, status ? Format("%s refuses the connection: %d", m_options.server, status) : "Connected to " + m_options.server);
    m_connected = status == 0;
    if (m_connected) {
        m_connectTime = std::max(int32_t(Now()), m_connectTime + 1);
        m_mailbox->Count([this](Statistics& s) { s = {s.server, m_connectTime}; });
    }
    m_mailbox->Post({kConnected, status, "", {}});
}

void Feed::ReportLost() {
    m_delayed.clear();
    if (!std::exchange(m_connected, false)) return;
    Log(2, "Lost the connection to " + m_options.server);
    m_mailbox->Count([](Statistics& s) { s = {s.server}; });
    m_mailbox->Post({kLost, 0, "", {}});
}

void Feed::ReportRetrying() { m_mailbox->Post({kRetrying, 0, "", {}}); }

void Feed::ListenForSigns() {
    m_deadline = 0;
    m_askTime = TickCount64() + kQuietMs;
}

void Feed::Serve() {
    if (m_inDoubt && m_deadline && m_mailbox->IsFull()) ListenForSigns(); // nothing is read meanwhile
    m_wire.Serve(!m_mailbox->IsFull());
    const uint64_t now = TickCount64();
    while (!m_delayed.empty() && m_delayed.front().first <= now) {
        m_mailbox->Post(std::move(m_delayed.front().second));
        m_delayed.pop_front();
    }
    if (std::exchange(m_cut, false) || (m_deadline && now >= m_deadline)) Hangup();
    if (m_retryTime && now >= m_retryTime) {
        ReportRetrying();
        Dial();
    }
    if (!m_askTime || now < m_askTime) return;
    m_askTime = 0;
    if (!m_wire.IsOpen()) return;
    m_inDoubt = true;
    m_deadline = now + kSignPatienceMs;
    AskForSign();
}

uint64_t Feed::NextTime() const {
    if (m_cut) return TickCount64();
    return Earliest({m_retryTime, m_deadline, m_askTime, m_delayed.empty() ? 0 : m_delayed.front().first});
}

void Feed::Post(Message answer) {
    if (m_disturbances.delay)
        m_delayed.emplace_back(TickCount64() + uint64_t(m_disturbances.delay), std::move(answer));
    else
        m_mailbox->Post(std::move(answer));
    m_cut = m_cut || (m_disturbances.drop && ++m_answers % m_disturbances.drop == 0);
}

void Feed::CountAnswer(bool good) {
    m_mailbox->Count([&](Statistics& s) { ++(good ? s.goodAnswers : s.badAnswers); });
}

void LineFeed::OnOpened() {
    m_mailbox->Count([](Statistics& s) { s.server = "Market"; });
    ListenForSigns();
    if (m_inDoubt) // a frozen market's system still takes connections
        m_line.Ask(kProbe, [this](Answer&) { SetConnected(); });
    else
        SetConnected();
}

void LineFeed::OnClosed() {
    m_line.Reset();
    m_later.clear();
}

void LineFeed::Serve() {
    Feed::Serve();
    while (!m_later.empty() && m_later.begin()->first <= TickCount64()) m_later.extract(m_later.begin()).mapped()();
}

uint64_t LineFeed::NextTime() const { return Earliest({Feed::NextTime(), m_later.empty() ? 0 : m_later.begin()->first}); }

bool LineFeed::TriesAgain(const Answer& answer, int failures, std::function<void()> ask) {
    constexpr int kMostFailures = 5; // half a minute
    if (answer.status != kNotUnderstood || failures >= kMostFailures) return false;
    m_later.emplace(TickCount64() + (uint64_t(kRetryTime) << failures), std::move(ask));
    return true;
}

void LineFeed::OnData(std::span<const uint8_t> bytes) {
    ListenForSigns();
    m_line.Receive(bytes);
}

void LineFeed::AskForSign() {
    m_line.Ask(kProbe, [](Answer&) {});
}

void LineFeed::WithInstrument(const std::string& symbol, std::function<void(const Instrument&)> use) {
    const auto known = m_instruments.find(symbol);
    if (known != m_instruments.end()) return use(known->second);
    m_line.Ask("INFO\t" + symbol, [this, symbol, use = std::move(use)](Answer& answer) {
        RowReader row(answer.rows);
        row.Text(); // class
        row.Text(); // name
        const double unit = ParseDouble(row.Text());
        Instrument instrument;
        instrument.known = answer.status == kDone && unit > 0;
        if (instrument.known) {
            instrument.unit = unit;
            const std::string_view code = row.Text();
            if (!code.empty()) instrument.unitCode = code[0];
            m_instruments[symbol] = instrument;
        }
        use(instrument);
    });
}

} // namespace tolbrin
