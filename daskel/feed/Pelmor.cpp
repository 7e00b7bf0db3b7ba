// The receiver's port, its commands and the feed's state. What clients want is turned into commands in PelmorRequests.cpp.
#include "daskel/feed/Pelmor.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kFatalBit = 0x10;
constexpr int kMostResets = 99;
constexpr int kLeastOutputRoom = 1000;
constexpr DWORD kCharacterPause = 5;

char SpeedLetter(int baud) {
    switch (baud) {
    case 19200: return 'F';
    case 38400: return 'G';
    case 57600: return 'I';
    case 115200: return 'K';
    default: return 'E';
    }
}

} // namespace

CPelmor::CPelmor(FeedHost& host, CCmdLine& options, FeedState& state, CVesk& subscriptions, CND& db, CRecDiag& totals)
    : setup(options), m_host(host), m_options(options), m_state(state), m_subscriptions(subscriptions), m_db(db), m_parser(totals) {
    ReadSettings();
}

CPelmor::~CPelmor() { KillThreadTimer(m_paceTimer); }

void CPelmor::ReadSettings() {
    const CCmdLine& options = Options();
    portSetup.ParsePort(options.port);
    portSetup.ParseBaud(options.sportsOnly ? "19200" : options.baud);
    setup.ParseFeed(options.feed);
    setup.channel = options.channel;
    m_startCommandsSent = false; // they tell the receiver its speed
}

// The port

bool CPelmor::ReopenPort() {
    if (Options().IsInternetInput()) return false;
    if (IsOpen()) ClosePort(portSetup.port != portSetup.openedPort);
    portSetup.flowControl = false; // the records are binary, and hold the two flow characters like any other
    if (!OpenPort(portSetup)) return false;
    m_parser.DropUnfinished();
    WriteLog(Format("%s: %d-%d", "COMMPORT", portSetup.port + 1, portSetup.baud));
    return true;
}

void CPelmor::ClosePort(bool release) {
    if (IsOpen() && !Options().shuttingDown) SetFeedStatus(kFeedDown);
    CComm::ClosePort(release);
}

bool CPelmor::HasOutputRoom() const { return GetOutputRoom() > kLeastOutputRoom && m_paced.empty(); }

std::span<const uint8_t> CPelmor::TakeRecordBlock() {
    while (IsOpen()) {
        if (const auto block = m_parser.TakeRecordBlock(); !block.empty()) return block;
        const int count = m_port.Read(m_readArea.data(), int(m_readArea.size()));
        if (count == 0) break;
        if (count > 0) {
            m_parser.AddData(std::span(m_readArea).first(size_t(count)));
            continue;
        }
        WriteLog("COMMPORT: read error");
        ClosePort(true);
        SetStatusCode(FeedCode::Interrupted);
    }
    return {};
}

// Slow commands

void CPelmor::Pace(std::function<void()> run, DWORD pause) {
    m_paced.push_back({std::move(run), pause});
    if (!m_paceTimer) m_paceTimer = SetThreadTimer(1, [this] { RunPacedSteps(); });
}

void CPelmor::RunPacedSteps() {
    DWORD pause = 0;
    while (!pause && !m_paced.empty()) {
        const PacedStep step = std::move(m_paced.front());
        m_paced.pop_front();
        step.run();
        pause = step.pause;
    }
    KillThreadTimer(std::exchange(m_paceTimer, 0));
    if (!m_paced.empty()) m_paceTimer = SetThreadTimer(pause, [this] { RunPacedSteps(); });
}

void CPelmor::FinishPaced() {
    for (const PacedStep& step : std::exchange(m_paced, {})) {
        step.run();
        Sleep(std::min(step.pause, kCharacterPause));
    }
}

void CPelmor::SendPaced(std::string_view text) {
    for (const char byte : std::string(text) + "\r\n") Pace([this, byte] { m_port.SendImmediate(byte); }, kCharacterPause);
}

void CPelmor::PurgePaced() {
    Pace([this] { m_port.Purge(true, true); });
}

void CPelmor::ResetReceiver() {
    PurgePaced();
    for (const char* text : {"/@", "@@@@@", "/R"}) SendPaced(text);
}

void CPelmor::ResetReceiverSpeed() {
    PurgePaced();
    for (const char* text : {"/@", "@@@@@@", "/ZA", "@@@@@@", "/@", "@@@@@@"}) SendPaced(text);
    PurgePaced();
    std::string command = GetSpeedCommand();
    if (Options().dataFeed == 1)
        command = "S38400";
    else
        command[2] = SpeedLetter(9600);
    SendPaced(command);
    Pace([this] {
        SetStatusCode(FeedCode::Disconnected);
        ClosePort(true);
    });
}

// Commands

std::string CPelmor::GetSpeedCommand() const {
    const int baud = portSetup.baud;
    if (Options().dataFeed == 1) return Format("S%d", baud < 9600 ? 19200 : baud);
    char band = setup.band == FeedBand::Satellite ? 'E' : 'C';
    if (baud >= 57600) band = Options().fastFeed ? 'K' : 'I';
    return Format("/+%c,%c", SpeedLetter(baud), band);
}

int CPelmor::SendReceiverCommand(std::string_view text) {
    if (!IsOpen()) return 0;
    if (m_paced.empty()) return WriteLine(text);
    Pace([this, line = std::string(text)] { WriteLine(line); });
    return int(text.size());
}

int CPelmor::SendIfReceiverFeed(std::string_view text) { return Options().dataFeed == 0 ? SendReceiverCommand(text) : 0; }

int CPelmor::SendCommand(std::string_view text) {
    const int written = text.starts_with('S') ? SendReceiverCommand(text) : SendIfReceiverFeed(text);
    MirrorOnLink(text);
    return written;
}

// The feed's state

int CPelmor::SetFeedStatus(int status, int source) {
    if (Options().IsInternetTcpInput()) status &= ~kFeedAdjustBit;
    const bool repeated = status == kFeedDataBit && source == kFeedSource && m_state.source == kFeedSource;
    const bool changed = status != m_state.status;
    m_state.status = status;
    m_state.source = source;

    int result = (status & kFatalBit) && OnFatalError() ? 3 : 0;
    if (!(source & kFeedDataBit)) result = 2;
    if (changed || repeated) m_host.OnFeedStatus();
    return result;
}

bool CPelmor::OnFatalError() {
    if (++m_fatalErrors > kMostResets) {
        m_host.PostNotice(texts::ReceiverIsBroken);
        SetStatusCode(FeedCode::Error);
        return false;
    }
    ResetReceiver();
    WriteLog("ERROR: Fatal Error in Receiver.");
    Pace([this] {
        if (!m_host.IsClosing()) m_host.ReconnectFeed();
    });
    m_host.PostNotice(texts::ReceiverWasReset);
    return true;
}

void CPelmor::SetStatusCode(FeedCode code) {
    if (code == std::exchange(m_state.code, code)) return;
    WriteLog(FeedCodeText(code));
    m_host.OnStatusCode();
}
