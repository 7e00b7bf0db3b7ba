#include "daskel/feed/DkSock.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/feed/DkApi.h"
#include "daskel/feed/Pelmor.h"
#include "daskel/feed/UDPFlow.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr uint32_t kRawFlag = 0x80000000, kOwnPortFlag = 0x08000000, kReceiveBufferFlag = 0x00200000;
constexpr int kFirstNewerBuild = 96;
constexpr int kUsualHeartbeat = 60, kShortestHeartbeat = 5, kLongestHeartbeat = 120, kUsualFactor = 3, kHighestFactor = 5;
constexpr size_t kLongestText = 179;
constexpr int kRequestsPerCall = 10;
constexpr int kKeepStatus = -1;

// The program answers these itself.
constexpr std::string_view kOwnNames[] = {"VESKCOMMAND_OP", "VESKCOMMAND_TP", "VESKCOMMAND_NP", "$DKSYMCNT", "$DKCONCNT"};

// A refusal has one number in the library's result and another in a header of the stream.
// clang-format off
constexpr struct { int status, otherStatus; UINT notice; int feedStatus; } kRefusals[] = {
    {tolbrin::kRawProxyRefuses,     tolbrin::kRawProxyRefuses, texts::ProxyError,          kFeedDown},
    {tolbrin::kRawWrongUser,        kWrongUser,                texts::WrongAccount,        kFeedRefused},
    {kRefusedProgram,               kRefusedProgram,           texts::WrongAccount,        kFeedRefused},
    {tolbrin::kRawAlreadyConnected, kAlreadyConnected,         texts::AlreadyConnected,    kFeedDown},
    {tolbrin::kRawOldBuild,         kOldBuild,                 texts::Upgrade,             kKeepStatus},
    {tolbrin::kRawNoRights,         kNoRights,                 texts::NoFurtherConnection, kFeedDown},
};
// clang-format on

// The forms in which the server may send its records.
uint32_t ClientOptions() {
    constexpr uint32_t kAlways = 0x2A11E, kShortRecords = 0xCC0, kOptionRegionals = 0x1000, kRecordIds = 0x10000, kBarIds = 0x40000;
    const CCmdLine& options = Options();
    return kAlways | (options.noShort ? 0 : kShortRecords) | (options.optRegionals ? kOptionRegionals : 0)
           | (!options.noCid && options.cid ? kRecordIds : 0) | (options.cbar ? kBarIds : 0);
}

template <size_t N> void ReadNumbers(std::span<const std::string> items, std::array<int32_t, N>& numbers) {
    std::ranges::transform(items.first(N), numbers.begin(), StringToLong);
}

} // namespace

CDkSock::CDkSock(FeedHost& host, CPelmor& receiver, FeedState& state, CRecDiag& totals, CUDPFlow& broadcast)
    : m_host(host), m_receiver(receiver), m_feedState(state), m_broadcast(broadcast),
      m_stream(totals, [this](const ConnectionHeader& header) { OnHeaderInStream(header); }), m_packets(totals) {
    m_feedState.authorized.emplace();
    m_feedState.onlyOwnServices = m_broadcast.State() != BroadcastState::Enabled;
}

CDkSock::~CDkSock() {
    CloseConnection();
    WriteLog("INTERNET:deleting socket");
    m_broadcast.FreeAll();
    m_feedState.authorized.reset();
    m_feedState.onlyOwnServices = false;
}

// The connection

bool CDkSock::Dial(const std::string& address, const std::string& user, const std::string& password, tolbrin::RawConnection& answer,
                   HWND window, UINT message) {
    uint32_t flags = kRawFlag | PassProxyToLibrary();
    if (const int size = Options().recvBuf8Kx; size > 0) flags |= kReceiveBufferFlag | uint32_t(size) << 8;
    const int port = ParseInt(After(address, ':'));
    if (port > 0) flags |= kOwnPortFlag;

    const std::string host(Before(address, ':'));
    return tolbrin::OpenRaw(host.c_str(), user.c_str(), password.c_str(), port > 0 ? port : tolbrin::kUsualPort,
                            ParseInt(LoadString(texts::BuildNumber)), &answer, window, message, flags)
           == tolbrin::kOk;
}

bool CDkSock::OpenConnection(const std::string& address, const std::string& user, const std::string& password) {
    WriteLog(Format("RECONNECT: Calling OpenRawConnection: %s : %d", address, m_host.GetFailoverState()));
    if (!Dial(address, user, password, m_raw, m_host.LibraryWindow(), FeedHost::kRawConnect)) {
        WriteLog("API INTERNET: OpenRawConnect failed");
        Fail(texts::CannotConnect);
        return false;
    }
    m_state = LinkState::Connecting;
    m_host.PostLinkState(m_state);
    return true;
}

void CDkSock::DoRawConnect() {
    if (m_state != LinkState::Connecting || (!m_raw.status && !m_raw.socket)) return; // the message of an aborted attempt
    WriteLog(Format("RECONNECT: DoRawConnection message received: %d:%d", m_raw.status, m_raw.socket));
    if (m_raw.status) return OnRefused(m_raw.status);

    if (!Attach(m_raw.socket)) {
        WriteLog("API Attach failed");
        return Fail(texts::CannotConnect);
    }
    const int socket = std::exchange(m_raw.socket, 0);
    WriteLog("API INTERNET: OnConnect Passed");
    ConnectionHeader header;
    header.Read(m_raw.header);
    m_newerServer = header.build >= kFirstNewerBuild;
    TakeServerHeader(header);
    if (header.redirect) return OnHeaderInStream(header);
    OnAccepted();
    ChooseBroadcast(socket);
}

void CDkSock::OnHeaderInStream(const ConnectionHeader& header) {
    if (!header.brief) m_newerServer = ParseInt(After(header.protocol, 'v')) > 1;
    TakeServerHeader(header);
    if (header.status != kAccepted) return OnRefused(header.status);
    if (!header.redirect) return OnAccepted();
    m_state = LinkState::Failed;
    m_host.Redirect(std::string(Before(After(header.program, '['), ']')));
}

void CDkSock::TakeServerHeader(const ConnectionHeader& header) {
    m_banner = header.program;
    m_vedo = m_banner.find("09/08/03", 1) != std::string::npos || Contains(m_banner, "VEDO") || Contains(m_banner, "MtDaskel 3 ");
    if (header.brief) return;
    m_heartbeat = header.heartbeat < kShortestHeartbeat || header.heartbeat > kLongestHeartbeat ? kUsualHeartbeat : header.heartbeat;
    m_heartbeatFactor = header.heartbeatFactor == 1 || header.heartbeatFactor > kHighestFactor ? kUsualFactor : header.heartbeatFactor;
    WriteLog(Format("HEARTBEAT->SetInterval--%d", m_heartbeat));
    WriteLog(Format("HEARTBEAT->SetTimeoutMultiplier--%d", m_heartbeatFactor));
}

void CDkSock::OnAccepted() {
    m_state = LinkState::Connected;
    m_lastHeard = m_lastHeartbeat = TickCount64();
    m_host.PostLinkState(m_state);
    m_host.SetLinkDown(false);
    m_host.PostNotice(texts::CloseNotice);
    m_receiver.SetFeedStatus(kFeedUp);
}

void CDkSock::OnRefused(int status) {
    if (const int reason = StopReasonOf(status)) {
        WriteLog("StopNewsConnection called due to EndOfDay or AddressChange from dmServer connection");
        m_host.StopNewsConnection(reason);
        return Fail(0);
    }
    for (const auto& row : kRefusals) {
        if (status != row.status && status != row.otherStatus) continue;
        if (row.feedStatus != kKeepStatus) m_receiver.SetFeedStatus(row.feedStatus);
        return Fail(row.notice);
    }
    m_receiver.SetFeedStatus(kFeedDown);
    Fail(texts::CannotConnect);
}

void CDkSock::Fail(UINT notice) {
    if (std::exchange(m_state, LinkState::Failed) == LinkState::Failed) return;
    if (notice) m_host.TellLinkDown(notice);
    m_host.PostReconnect();
}

void CDkSock::MarkReady() {
    if (m_state == LinkState::Connected) m_state = LinkState::Ready;
}

void CDkSock::CloseConnection() {
    if (std::exchange(m_state, LinkState::Closed) == LinkState::Closed) return;
    WriteLog("CDkSock->CloseConnection called");
    tolbrin::AbortRaw(&m_raw);
    Close();
}

std::string CDkSock::PeerAddress() const {
    std::string address;
    int port = 0;
    return GetPeerName(address, port) ? address : "";
}

void CDkSock::KeepAlive() {
    const uint64_t now = TickCount64(), interval = uint64_t(m_heartbeat) * 1000;
    if (m_heartbeatFactor && now - m_lastHeard > interval * uint64_t(m_heartbeatFactor)) {
        WriteLog("INTERNET: The server has been silent for too long");
        return Fail(texts::CannotConnect);
    }
    if (now - m_lastHeartbeat < interval) return;
    m_lastHeartbeat = now;
    QueueControl(kSignOfLife);
    m_host.ClearFailoverCount(); // not when it is accepted: a sick server accepts and hangs up
}

void CDkSock::OnClose(int) {
    WriteLog("INTERNET: OnClose");
    Fail(0);
}

// The broadcast

void CDkSock::ChooseBroadcast(int socket) {
    const FailoverState failover = m_host.GetFailoverState();
    const bool away = failover == FailoverState::Leaving || failover == FailoverState::Away;
    const bool offered = Contains(m_banner, "VUVE") || Contains(m_banner, "RXDM");
    if (!offered || !Options().directedBroadcast) {
        m_broadcast.Disable(!offered && away ? BroadcastState::NotOffered : BroadcastState::Off);
    } else if (away && m_broadcast.State() != BroadcastState::Off) {
        WriteLog("FAILOVER: Broadcast Enable not called, nor Broadcast init command sent");
        m_broadcast.Disable(BroadcastState::Refused);
    } else if (m_broadcast.Enable(socket)) {
        RequestSymbol(m_broadcast.EnableMessage());
    }
    m_feedState.onlyOwnServices = m_broadcast.State() != BroadcastState::Enabled;
}

// Requests

void CDkSock::RequestSymbol(std::string_view text) {
    if (std::ranges::find(kOwnNames, text) == std::end(kOwnNames)) m_requests.push_back({kSubscribe, std::string(text)});
}

void CDkSock::QueueCancel(std::string_view text) { m_requests.push_back({kUnsubscribe, std::string(text)}); }
void CDkSock::QueueRelayed(std::string_view text) { m_requests.push_back({kAskOnce, std::string(text)}); }
void CDkSock::QueueControl(RequestKind kind) { m_requests.push_back({kind, ""}); }

void CDkSock::SendStartupRequests() {
    constexpr std::string_view kAskPing = "101,59,VESKCOMMAND_INFO,448,PING_SYMBOL";
    // Servers take the options from a one-time request only.
    QueueRelayed(Format("101,59,VESKCOMMAND_DEFAULT,60,%u", ClientOptions()));
    RequestSymbol("$DKCIDR_");
    RequestSymbol(kAskPing);
    WriteLog(Format("PING: %s", kAskPing));
}

void CDkSock::SendQueued() {
    if (m_state == LinkState::Connected) return; // it is ready in a moment
    if (m_state != LinkState::Ready) return m_requests.clear();
    if (!SendData()) return;
    for (int left = kRequestsPerCall * std::max(Options().speedFactor, 1); left > 0 && !m_requests.empty(); --left) {
        const Request& request = m_requests.front();
        if (request.text.size() > kLongestText) {
            WriteLog(Format("INTERNET: A request of %u characters is too long to be sent", request.text.size()));
        } else {
            const std::vector<uint8_t> block = MakeRequest(request.kind, request.text, uint32_t(Now()));
            m_unsent.insert(m_unsent.end(), block.begin(), block.end());
        }
        m_requests.pop_front();
    }
    SendData();
}

// True when nothing is left over.
bool CDkSock::SendData() {
    if (m_unsent.empty()) return true;
    const int sent = Send(m_unsent.data(), int(m_unsent.size()));
    if (sent > 0) {
        m_unsent.erase(m_unsent.begin(), m_unsent.begin() + sent);
    } else if (const int error = GetLastSocketError(); error != kSocketWouldBlock) {
        WriteLog(Format("SendData SOCKET_ERROR %s", GetSocketErrorText(error)));
        Fail(0);
    }
    return m_unsent.empty();
}

void CDkSock::OnSend(int error) {
    if (!error) return;
    WriteLog("INTERNET: OnSend failed");
    Fail(0);
}

// Receiving. The socket is read only when all that came before has been loaded, so a fast server is held back by the connection and
// nothing is dropped here.

void CDkSock::OnReceive(int) {
    m_receivePending = true;
    m_host.PumpFeed();
}

std::span<const uint8_t> CDkSock::TakeRecordBlock() {
    while (m_state == LinkState::Connected || m_state == LinkState::Ready) {
        if (const auto block = m_stream.TakeRecordBlock(); !block.empty()) {
            if (!std::exchange(m_firstRecordSeen, true)) QueueControl(kFirstRecordSeen);
            return block;
        }
        if (const auto block = m_packets.TakeRecordBlock(); !block.empty()) return block;
        const bool read = ProcessReceive();
        if (!TakePacket() && !read) break;
    }
    return {};
}

bool CDkSock::ProcessReceive() {
    if (!std::exchange(m_receivePending, false)) return false;
    const int count = Receive(m_readArea.data(), int(m_readArea.size()));
    if (count > 0) {
        m_lastHeard = TickCount64();
        m_receivePending = size_t(count) == m_readArea.size();
        m_stream.AddData(std::span(m_readArea).first(size_t(count)));
    } else if (count == 0 || GetLastSocketError() != kSocketWouldBlock) {
        WriteLog(count == 0 ? "INTERNET: OnReceiver socket is empty" : "INTERNET: OnReceiver SOCKET_ERROR");
        Fail(0);
    }
    return count > 0;
}

bool CDkSock::TakePacket() {
    const int length = m_broadcast.Take(m_readArea);
    if (length < 0) WriteLog("BCAST->Error in UDP Que");
    if (length > 0) {
        m_lastHeard = TickCount64();
        m_packets.AddPacket(std::span(m_readArea).first(size_t(length)));
    }
    return length != 0;
}

// What the server's records tell

bool CDkSock::LoadStatusRecord(const std::vector<std::string>& items) {
    enum Kind { Identity = 51, Globals = 52, Performance = 53 };
    constexpr size_t kMostGlobals = 29, kLongestListName = 50;
    if (items.empty()) return false;
    const int kind = StringToInt(items[0]);
    const auto values = std::span(items).subspan(1);

    if (kind == Identity && values.size() >= facts.texts.size() + facts.identityNumbers.size()) {
        std::ranges::copy(values.first(facts.texts.size()), facts.texts.begin());
        ReadNumbers(values.subspan(facts.texts.size()), facts.identityNumbers);
    } else if (kind == Globals && values.size() > facts.globalNumbers.size() && values.size() <= kMostGlobals) {
        ReadNumbers(values, facts.globalNumbers);
        const auto lists = values.subspan(facts.globalNumbers.size());
        facts.lists.assign(lists.begin(),
                           std::ranges::find_if(lists, [](auto& name) { return name.empty() || name.size() > kLongestListName; }));
    } else if (kind == Performance && values.size() >= facts.performance.size()) {
        ReadNumbers(values, facts.performance);
    } else {
        return false;
    }
    return true;
}

void CDkSock::SetAuthorizedCodes(std::span<const int> codes) { m_feedState.authorized.emplace(codes.begin(), codes.end()); }

void CDkSock::ResetStatistics() {
    m_stream.ResetStatistics();
    m_packets.ResetStatistics();
    m_broadcast.ResetCounters();
    m_snapshots = 0;
}
