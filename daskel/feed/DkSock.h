// The internet link: the one connection to a data server, opened through the data-access library. The main window makes one for each
// attempt and deletes it when the connection has ended.
#pragma once
#include "daskel/base/ServerFacts.h"
#include "daskel/feed/FeedHost.h"
#include "daskel/feed/FeedParser.h"
#include "formats/records/RecordProtocol.h"
#include "outside/tolbrin/tolbrin.h"
#include "platform/core/include/Sockets.h"

#include <array>
#include <deque>

class CPelmor;
class CUDPFlow;
struct FeedState;

class CDkSock : public CAsyncSocket {
public:
    CDkSock(FeedHost& host, CPelmor& receiver, FeedState& state, CRecDiag& totals, CUDPFlow& broadcast);
    ~CDkSock() override;

    // Asks the server for a connection; its answer is told by the message.
    static bool Dial(const std::string& address, const std::string& user, const std::string& password, tolbrin::RawConnection& answer,
                     HWND window, UINT message);

    // The connection
    bool OpenConnection(const std::string& address, const std::string& user, const std::string& password);
    void DoRawConnect(); // when the library has posted its result
    void MarkReady();
    void CloseConnection();
    LinkState GetState() const { return m_state; }
    const std::string& Banner() const { return m_banner; }
    std::string PeerAddress() const;
    bool IsNewerServer() const { return m_newerServer; }
    bool IsVedoServer() const { return m_vedo; }
    void KeepAlive(); // once a second: sends signs of life, and gives up a server that sends none

    // Requests. Only a ready link sends them; what is taken from the queue before that is lost.
    void RequestSymbol(std::string_view text);
    void QueueCancel(std::string_view text);
    void QueueRelayed(std::string_view text); // a client's one-time request
    void QueueControl(RequestKind kind);
    void SendStartupRequests();
    void SendQueued();
    size_t QueuedRequests() const { return m_requests.size(); }

    // The next block of the socket or the broadcast, good until the following call; empty when none has arrived.
    std::span<const uint8_t> TakeRecordBlock();
    uint32_t RecordTime() const { return std::max(m_stream.RecordTime(), m_packets.RecordTime()); }

    // What the server's records tell
    ServerFacts facts;
    bool LoadStatusRecord(const std::vector<std::string>& items);
    void SetAuthorizedCodes(std::span<const int> codes);

    const FeedCounters& StreamCounters() const { return m_stream.Counters(); }
    const FeedCounters& PacketCounters() const { return m_packets.Counters(); }
    const CUDPFlow& Broadcast() const { return m_broadcast; }
    void CountBlock() { ++m_snapshots; } // a client has asked for a snapshot
    uint64_t Snapshots() const { return m_snapshots; }
    void ResetStatistics();

private:
    struct Request {
        RequestKind kind;
        std::string text;
    };

    void OnReceive(int error) override;
    void OnSend(int error) override;
    void OnClose(int error) override;

    void TakeServerHeader(const ConnectionHeader& header);
    void OnHeaderInStream(const ConnectionHeader& header);
    void OnAccepted();
    void OnRefused(int status);
    void Fail(UINT notice);
    void ChooseBroadcast(int socket);
    bool SendData();
    bool ProcessReceive();
    bool TakePacket();

    FeedHost& m_host;
    CPelmor& m_receiver; // keeps the feed's status
    FeedState& m_feedState;
    CUDPFlow& m_broadcast;
    LinkState m_state = LinkState::Closed;
    tolbrin::RawConnection m_raw;
    std::string m_banner;
    bool m_newerServer = false, m_vedo = false;
    int m_heartbeat = 60, m_heartbeatFactor = 3;
    uint64_t m_lastHeard = 0, m_lastHeartbeat = 0;

    std::deque<Request> m_requests;
    std::vector<uint8_t> m_unsent;

    FeedParser m_stream, m_packets;
    std::array<uint8_t, 32768> m_readArea;
    bool m_receivePending = false, m_firstRecordSeen = false;

    uint64_t m_snapshots = 0;
};
