#include "daskel/delivery/DkSockSv.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Symbols.h"
#include "daskel/db/ND.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkList.h"
#include "daskel/delivery/DkSocks.h"
#include "daskel/delivery/HeadlineCount.h"
#include "daskel/subscriptions/Vesk.h"
#include "daskel/tables/DkTables.h"
#include "formats/records/FieldIds.h"
#include "formats/records/FlatBlock.h"
#include "platform/core/include/Bytes.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

#include <sys/socket.h>

namespace {

constexpr size_t kReadSize = 1200; // little, so that a client that talks without end leaves the others their turn
constexpr int kLeastSendLimit = 131071, kMostSendLimit = 16777215;
constexpr size_t kSendRoomPerSymbol = 2048; // its image, and some seconds of updates
constexpr size_t kMostRequests = 20000;
constexpr size_t kSequenceAt = 12;

// Segments on this computer hold 64 KB. A socket buffer without room for several waits for delayed acknowledgements, and then carries
// less than a large quote sheet needs.
constexpr int kLeastLoopbackBuffer = 128 * 1024;

// A client that has caused so many requests to the feed is not read until the feed has caught up. Others wait behind no more than these.
constexpr size_t kMostFeedRequests = 500;
constexpr size_t kMostWaitingLists = 200; // likewise

// Older data managers read blocks into smaller buffers.
constexpr struct {
    int fromBuild;
    size_t longestBlock;
} kBlockLimits[] = {{160, 32748}, {123, 4980}, {2, 980}};

constexpr int kFirstBuildWithImplodedAnswers = 80;
constexpr size_t kShortestImplodedAnswer = 100;

constexpr char kStatusName[] = "MESSAGE_STATUS";
constexpr char kDeliveryLetter = '5';

bool IsFlatBlock(Bytes data) { return ByteReader(data).U16() == kBlockTag; }

size_t BytesHeld(const CReqRec& request) {
    size_t bytes = sizeof request + request.text.size() + request.data.size();
    for (const std::string& item : request.items) bytes += sizeof item + item.size();
    return bytes;
}
size_t BytesHeld(std::string_view retry) { return sizeof(std::string) + retry.size(); }

} // namespace

std::vector<uint8_t> WrapForRecipients(Bytes data, const ItemList& items) {
    CLastRecType record;
    record.AddByteField(fields::Letter, kDeliveryLetter);
    record.AddStringArrayField(fields::Recipients, items);
    record.AddRawField(fields::Enclosed, kFieldBytes, data);
    return record.ToBlock();
}

CDkSockSv::CDkSockSv(CDkSocks& server)
    : m_server(server), m_home(server.Home()),
      m_leastSendLimit(size_t(std::clamp(Options().socketMaxBuffer, kLeastSendLimit, kMostSendLimit))),
      m_lists(std::make_unique<CDkList>()) {}

CDkSockSv::~CDkSockSv() {
    if (m_programReported) m_server.RemoveConnectedProgram(m_program);
}

void CDkSockSv::OnAccepted() {
    static uint32_t s_accepted = 0;
    int port = 0;
    if (!GetPeerName(m_peerAddress, port)) m_peerAddress.assign(1, '?');
    m_sameUser = IsPeerOfSameUser();
    m_name = Format("%s(%x)", m_peerAddress, ++s_accepted);

    const int size = std::max(Options().socketSendBuffer, m_peerAddress.starts_with("127.") ? kLeastLoopbackBuffer : 0);
    if (SetSockOpt(SO_SNDBUF, &size, sizeof size)) WriteLog(Format("SendBuffer = %d", size));
    if (Options().socketNoDelay && !SetNoDelay()) WriteLog("SOCKET_SVR: Could not switch off the send delay of " + m_name);
}

// Receiving

void CDkSockSv::OnReceive(int) {
    m_home.host.Wake();
    if (m_state == State::Deleting) return;
    m_inputWaits = IsHeldBack();
    if (m_inputWaits) {
        m_server.AddSymbolClient(*this, kRequestClients);
        return;
    }

    std::array<uint8_t, kReadSize> bytes;
    const int count = Receive(bytes.data(), int(bytes.size()));
    if (count < 0 && GetLastSocketError() != kSocketWouldBlock) {
        WriteLog(Format("SOCKET_SVR: OnReceive SOCKET_ERROR->%s for %s", GetSocketErrorText(GetLastSocketError()), m_name));
        m_server.MarkClientForDelete(m_name);
    }
    if (count <= 0) return;
    counters.bytesReceived += count;
    m_server.AddBytesSent(count);

    m_input.insert(m_input.end(), bytes.begin(), bytes.begin() + count);
    ParseAll();
}

void CDkSockSv::ParseAll() {
    Bytes left = m_input;
    const auto parse = [&] { return m_state == State::Deleting || m_account == AccountState::OnTrial ? 0 : ParseInput(left); };
    while (const size_t used = parse()) left = left.subspan(used);
    m_input.erase(m_input.begin(), m_input.end() - std::ssize(left));
}

bool CDkSockSv::IsHeldBack() {
    if (m_state == State::New) return !IsLocalPeer() && m_server.logonPauses.Holds(m_peerAddress);
    if (m_account == AccountState::OnTrial) return true;
    if (!m_home.subscriptions.IsFeedBehind()) m_feedRequests = 0;
    return !m_requests.empty() || m_feedRequests >= kMostFeedRequests || m_lists->PendingCount() >= kMostWaitingLists;
}

void CDkSockSv::ResumeInput() {
    if (IsHeldBack()) return;
    m_server.RemoveSymbolClient(*this, kRequestClients);
    if (m_inputWaits) OnReceive(0);
}

// A web page can make any browser send here. What it sends holds a line of the browser's own before the rest, so nothing is read over:
// one wrong byte ends the connection.
size_t CDkSockSv::ParseInput(Bytes input) {
    if (m_state == State::New) {
        ConnectionHeader header;
        const int size = header.Read(input);
        if (size < 0) return Stray(input, "No connection header from ");
        if (size > 0) AnswerHeader(std::move(header));
        return size_t(size);
    }

    if (input.size() < kRecordHeadSize) return 0;
    RecordHead head;
    if (!ReadRecordHead(input, head)) return Stray(input, "No request from ");
    if (head.length < kRecordHeadSize || head.length > kRecordHeadSize + kLongestRequest) {
        WriteLog("SOCKET_SRV: ParseVeskRecord Error");
        return input.size();
    }
    if (input.size() < head.length) return 0;
    const size_t textSize = head.length - kRecordHeadSize;
    m_lastRequestTime = Now();
    TakeRequest(head.flags, textSize > 1 ? ByteReader(input.subspan(kRecordHeadSize)).Text(textSize) : "");
    return head.length;
}

size_t CDkSockSv::Stray(Bytes input, std::string_view reason) {
    WriteLog(Format("SOCKET_SVR: %s%s", reason, m_name));
    m_server.MarkClientForDelete(m_name);
    return input.size();
}

void CDkSockSv::OnClose(int) { m_server.MarkClientForDelete(m_name); }

// Sending

bool CDkSockSv::IsTooLongForBuild(size_t length) const {
    for (const auto& limit : kBlockLimits)
        if (m_build >= limit.fromBuild) return length > limit.longestBlock;
    return false;
}

// It never shrinks: what waits for symbols that were just cancelled must not cost the remaining ones their updates.
size_t CDkSockSv::SendLimit() const { return std::min(m_leastSendLimit + m_mostSymbolsHeld * kSendRoomPerSymbol, size_t(kMostSendLimit)); }

// Inside a burst from the feed nobody tells us that the socket has room again, so it is tried before an update is given up.
bool CDkSockSv::MakeRoomForUpdate(size_t length) {
    const auto fits = [&] { return m_sendBuffer.Size() + length < SendLimit(); };
    if (!fits()) OnSend(0);
    return fits();
}

bool CDkSockSv::SendUpdate(std::span<uint8_t> block, size_t plainLength) {
    if (IsTooLongForBuild(plainLength)) return true;
    if (!MakeRoomForUpdate(block.size())) return Drop(block.size());
    Put32le(&block[kSequenceAt], ++m_sequence);
    m_hidesGap = false;
    SendData(block);
    return true;
}

// Short records have no number. Behind a gap an empty block tells of it first: a client that learned of it after the next trade would look
// for what it has missed behind that trade.
bool CDkSockSv::SendShortUpdate(Bytes record) {
    if (!MakeRoomForUpdate(record.size())) return Drop(record.size());
    if (m_hidesGap) {
        std::vector<uint8_t> notice = CodeBlock(MakeRecord(FlatBlockWriter().Block(), 0, uint32_t(Now())), m_coding);
        if (!SendUpdate(notice, notice.size())) return Drop(record.size());
    }
    SendData(record);
    return true;
}

bool CDkSockSv::Drop(size_t length) {
    ++m_sequence;
    m_hidesGap = true;
    ++counters.droppedBlocks;
    m_server.AddBytesLost(int64_t(length));
    return false;
}

bool CDkSockSv::SendAnswer(Bytes data, const ItemList& items) {
    if (IsWaitingForSend() && m_sendBuffer.Size() + data.size() >= m_leastSendLimit / 2) return false;
    const bool wrapped = items.size() > 1 && Options().UseDelivery(items.size());
    if (!wrapped && !IsFlatBlock(data)) {
        SendData(data);
        return true;
    }

    std::vector<uint8_t> body(data.begin(), data.end());
    UpdateHeadlineCount(body, *this);
    if (wrapped) body = WrapForRecipients(body, items);
    const std::vector<uint8_t> block = MakeRecord(body, m_sequence + 1, uint32_t(Now()));
    if (IsTooLongForBuild(block.size())) return true;
    const bool implode =
        Options().socketRequestCompress && m_build >= kFirstBuildWithImplodedAnswers && block.size() >= kShortestImplodedAnswer;
    ++m_sequence;
    m_hidesGap = false;
    SendData(CodeBlock(block, implode ? kImploded : m_coding));
    return true;
}

void CDkSockSv::SendOptionRecord(std::string_view symbol, const ItemList& items) {
    const COptDb* options = m_home.db.tables.GetOptDb();
    CLastRecType record;
    if (!options || GetSymbolKind(symbol) != kStockOption || !options->FillOptionRecord(symbol, record)) return;
    std::vector<uint8_t> block = record.ToBlock();
    if (!SendAnswer(block, items)) QueueRequest({std::string(symbol), items, std::move(block)});
}

void CDkSockSv::SendData(Bytes bytes) {
    if (m_sendBuffer.IsEmpty()) bytes = bytes.subspan(Write(bytes));
    if (bytes.empty()) return;
    m_sendBuffer.Append(bytes);
    counters.mostBuffered = std::max(counters.mostBuffered, int64_t(m_sendBuffer.Size()));
}

// The bytes that need not be kept: those that were sent, and all when the client is gone.
size_t CDkSockSv::Write(Bytes bytes) {
    const int sent = Send(bytes.data(), int(bytes.size()));
    if (const int error = sent < 0 ? GetLastSocketError() : 0; error && error != kSocketWouldBlock) {
        if (m_server.MarkClientForDelete(m_name))
            WriteLog(Format("SOCKET_SVR: SendError tried to send %dbytes %s:%d wasn't WouldBlock so Deleting %s", bytes.size(),
                            GetSocketErrorText(error), error, m_name));
        return bytes.size();
    }
    const size_t taken = size_t(std::max(sent, 0));
    ++(taken == bytes.size() ? counters.blocksSent : counters.blockedSends);
    counters.bytesSent += int64_t(taken);
    m_server.AddBytesSent(int64_t(taken));
    return taken;
}

void CDkSockSv::OnSend(int) {
    if (!m_sendBuffer.IsEmpty()) m_sendBuffer.Remove(Write(m_sendBuffer.Waiting()));
}

// The account

void CDkSockSv::EndTrial(AccountState state) {
    m_account = state;
    if (state == AccountState::Refused) {
        DropSubscriptions(m_symbols.size());
        TellRefusal();
    }
    ParseAll();
}

void CDkSockSv::SendStatus(Bytes data) {
    if (m_account == AccountState::Refused) return TellRefusal();
    if (m_account == AccountState::Served && !SendAnswer(data)) AddRetry(kStatusName);
}

void CDkSockSv::TellRefusal() {
    MessageRecord status = m_home.db.FeedStatus();
    status.value = (status.value & ~0xFF00) | kFeedRefused << 8;
    FlatBlockWriter block;
    block.AddMessage(kStatusName, status);
    SendAnswer(block.Block()); // the next sign of life tells it again
}

// Work that waits for room

void CDkSockSv::RequestImage(std::string text, const ItemList& items) {
    if (!m_server.ServeRequest(text, *this, items)) QueueRequest({std::move(text), items});
}

bool CDkSockSv::ReserveQueueRoom(size_t bytes) {
    if (m_queuedBytes == 0) m_overflowLogged = false;
    if (m_queuedBytes + bytes <= SendLimit() && m_requests.size() < kMostRequests) {
        m_queuedBytes += bytes;
        return true;
    }
    if (!std::exchange(m_overflowLogged, true)) WriteLog(Format("REQUESTS->array %d %s", m_requests.size() + m_retries.size(), m_name));
    return false;
}

void CDkSockSv::QueueRequest(CReqRec request) {
    if (!ReserveQueueRoom(BytesHeld(request))) return;
    ++m_server.interval.queuedRequests;
    m_requests.push_back(std::move(request));
    m_server.AddSymbolClient(*this, kRequestClients);
}

void CDkSockSv::PopRequest() {
    m_queuedBytes -= BytesHeld(m_requests.front());
    m_requests.pop_front();
}

void CDkSockSv::AddRetry(std::string_view symbol) {
    if (m_retries.contains(symbol) || !ReserveQueueRoom(BytesHeld(symbol))) return;
    m_retries.emplace(symbol);
    m_server.AddSymbolClient(*this, kRetryClients);
}

void CDkSockSv::PopRetry() {
    m_queuedBytes -= BytesHeld(*m_retries.begin());
    m_retries.erase(m_retries.begin());
    if (m_retries.empty()) m_server.RemoveSymbolClient(*this, kRetryClients);
}
