// The receiver's port, its commands and the feed's state. What clients want is turned into commands in PelmorRequests.cpp.
#include "daskel/feed/Pelmor.h"

#include "daskel/Daskel.h"
#include "daskel/app/MainWindow.h"
#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/subscriptions/Interest.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kDataBit = 0x01, kAdjustBit = 0x02, kFatalBit = 0x10;
constexpr uint32_t kNoDisplayBit = 1u << 27;
constexpr int kMostResets = 99;
constexpr int kLeastOutputRoom = 1000;
constexpr DWORD kCharacterPause = 5, kResetPause = 7000;

// clang-format off
constexpr struct { FeedCode code; UINT text; } kCodeTexts[] = {
    {FeedCode::Connected, 1515},         {FeedCode::LookingForReceiver, 1512}, {FeedCode::MemoryTest, 1513},
    {FeedCode::Loading, 1514},           {FeedCode::NoReceiver, 1516},         {FeedCode::Error, 1517},
    {FeedCode::ScanningBaudRates, 1518}, {FeedCode::Suspended, 1519},          {FeedCode::FineTune, 1520},
    {FeedCode::CannotFindReceiver, 1521}, {FeedCode::BadDownload, 1522},       {FeedCode::ScanningPorts, 1523},
    {FeedCode::Disconnected, 1524},      {FeedCode::Reconnecting, 1525},       {FeedCode::WaitingAfterDownload, 1526},
    {FeedCode::Activating, 1527},        {FeedCode::Interrupted, 1530},        {FeedCode::AutoScan, 1531}};
// clang-format on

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

std::string FeedCodeText(FeedCode code) {
    const auto row = std::ranges::find_if(kCodeTexts, [&](const auto& each) { return each.code == code; });
    return LoadString(row == std::end(kCodeTexts) ? UINT(texts::UnknownStatus) : row->text);
}

CPelmor::CPelmor() {
    g_receiver = this;
    ReadSettings();
}

CPelmor::~CPelmor() {
    KillThreadTimer(m_paceTimer);
    g_receiver = nullptr;
}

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
    if (setup.IsNewerReceiver()) Pace([] {}, kResetPause);
}

void CPelmor::ResetReceiverSpeed() {
    PurgePaced();
    for (const char* text : {"/@", "@@@@@@", "/ZA", "@@@@@@", "/@", "@@@@@@"}) SendPaced(text);
    PurgePaced();
    std::string command = GetSpeedCommand();
    if (Options().dataFeed == 1)
        command = "S38400";
    else
        command[2] = SpeedLetter(setup.kind == CPelmorSetup::kFastKind ? 57600 : 9600);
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
    if (setup.kind == CPelmorSetup::kFastKind || baud >= 57600) band = Options().fastFeed ? 'K' : 'I';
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
    if (Options().IsInternetTcpInput()) status &= ~kAdjustBit;
    const bool repeated = status == kDataBit && source == kFeedSource && m_source == kFeedSource;
    const bool changed = status != m_status;
    m_status = status;
    m_source = source;

    int result = (status & kFatalBit) && OnFatalError() ? 3 : 0;
    if (!(source & kDataBit)) {
        if (setup.IsNewerReceiver()) SendCommand("/B");
        result = 2;
    }
    if (g_main && (changed || repeated)) {
        g_main->InvalidateStatusArea();
        g_main->PublishFeedStatus();
    }
    return result;
}

bool CPelmor::OnFatalError() {
    if (++m_fatalErrors > kMostResets) {
        if (g_main) g_main->PostNotice(texts::ReceiverIsBroken);
        SetStatusCode(FeedCode::Error);
        return false;
    }
    ResetReceiver();
    WriteLog("ERROR: Fatal Error in Receiver.");
    Pace([this] {
        if (g_main && !g_main->IsClosing()) g_main->ReconnectFeed();
        if (setup.IsNewerReceiver()) SendCommand("/B");
    });
    if (g_main) g_main->PostNotice(texts::ReceiverWasReset);
    return true;
}

void CPelmor::SetStatusCode(FeedCode code) {
    if (code == std::exchange(m_code, code)) return;
    WriteLog(FeedCodeText(code));
    if (g_main) g_main->InvalidateStatusArea();
}

uint32_t CPelmor::GetStatusWord() const {
    const bool linked = GetSymbolInterest("MESSAGE_STATUS", 0, 0, InterestMode::All) & interest::SymbolDde;
    return uint32_t(uint8_t(m_status)) << 8 | uint8_t(m_source) | (linked ? kNoDisplayBit : 0);
}

UINT CPelmor::GetPaneText() const {
    if (m_status & kAdjustBit) return texts::Adjust;
    return m_status & kDataBit ? texts::DataOk : texts::NoDataPane;
}

bool CPelmor::IsPastDailyCutoff(int64_t time) const {
    const int64_t now = Now();
    return IsValidTimeValue(time) && IsValidTimeValue(now) && now >= setup.dailyReset.NextFrom(time);
}
