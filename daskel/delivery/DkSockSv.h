// One client of the socket server: its logon, its requests, and what is sent to it. Owned by the server.
#pragma once
#include "daskel/delivery/ClientHost.h"
#include "daskel/delivery/SendBuffer.h"
#include "daskel/delivery/ServiceRights.h"
#include "daskel/subscriptions/ChainFilters.h"
#include "formats/records/RecordCodec.h"
#include "formats/records/RecordProtocol.h"
#include "platform/core/include/Sockets.h"

#include <deque>
#include <set>

class CDkList;
class CDkSocks;
class Delivery;
struct ClientRequest;

// The names of the askers behind a relaying client. With two or more, an answer is wrapped together with them.
using ItemList = std::vector<std::string>;
std::vector<uint8_t> WrapForRecipients(Bytes data, const ItemList& items); // a flat block

// The server files clients with waiting work under these names.
constexpr std::string_view kListClients = "LIST_", kRequestClients = "REQUEST_", kRetryClients = "RETRY_";

// A one-time request that found no room, or with `data` a block that did not.
struct CReqRec {
    std::string text;
    ItemList items;
    std::vector<uint8_t> data;
};

struct ClientCounters {
    int64_t blocksSent = 0, blockedSends = 0, droppedBlocks = 0, bytesSent = 0, bytesReceived = 0, mostBuffered = 0;
    int64_t subscriptions = 0, requests = 0;
};

class CDkSockSv : public CAsyncSocket {
public:
    enum class State { New, Accepted, Deleting };

    explicit CDkSockSv(CDkSocks& server);
    ~CDkSockSv() override;
    void OnAccepted(); // takes its name and sets the socket up

    Delivery& Home() const { return m_home; }
    State GetState() const { return m_state; }
    void EndService() { m_state = State::Deleting; }
    bool DropSubscriptions(size_t most); // true when none is left

    const std::string& Name() const { return m_name; } // the peer's address and a number of its own
    const std::string& PeerAddress() const { return m_peerAddress; }
    const std::string& User() const { return m_user; }
    const std::string& Program() const { return m_program; }
    int Build() const { return m_build; } // 0 for all but other data managers
    int Level() const { return m_level; }
    const ServiceRights& Rights() const { return m_rights; }
    bool IsLocal() const { return m_rights.IsLocal(); }
    bool IsNewsServer() const { return m_newsServer; }
    uint32_t ClientOptions() const;
    uint32_t AnswerFlags() const; // the options, and whether it wants the extended output
    bool TakesExtras() const;
    RecordCoding Coding() const { return m_coding; }
    int64_t LastRequestTime() const { return m_lastRequestTime; }
    size_t SymbolCount() const { return m_symbols.size(); }
    const ChainFilters& Filters() const { return m_filters; }

    // While its account is on trial nothing is read from it, and one that is refused hears of nothing else.
    void SetAccountState(AccountState state) { m_account = state; }
    void EndTrial(AccountState state);
    void SendStatus(Bytes data); // the feed's

    // Sending. All answer false when the send buffer has no room.
    // An update is a coded block, which gets its number here, or a short record. One that is dropped uses up a number, so that the
    // client sees the gap.
    bool SendUpdate(std::span<uint8_t> block, size_t plainLength);
    bool SendShortUpdate(Bytes record);
    // An answer is a flat block or a short record. It can be asked for again, so it leaves most of the buffer to the updates.
    bool SendAnswer(Bytes data, const ItemList& items = {});
    void SendOptionRecord(std::string_view symbol, const ItemList& items);
    bool IsWaitingForSend() const { return !m_sendBuffer.IsEmpty(); }

    // Work that waits for room.
    void RequestImage(std::string text, const ItemList& items = {}); // answers at once when it can
    void QueueRequest(CReqRec request);
    const CReqRec* FirstRequest() const { return m_requests.empty() ? nullptr : &m_requests.front(); }
    size_t RequestCount() const { return m_requests.size(); }
    void PopRequest();
    void AddRetry(std::string_view symbol);
    const std::string* FirstRetry() const { return m_retries.empty() ? nullptr : &*m_retries.begin(); }
    void PopRetry();
    void ResumeInput(); // reads on when nothing holds the client back any more

    CDkList& Lists() { return *m_lists; }
    void FinishList(); // the first of them

    ClientCounters counters;
    uint64_t lastUpdate = 0; // the number of the last update that it got

private:
    struct Verdict {
        ConnectionStatus status;
        bool admitted = false;
        int checkResult = 0; // of the user's table, for the log
    };

    void OnReceive(int error) override;
    void OnSend(int error) override;
    void OnClose(int error) override;

    bool IsHeldBack();
    void ParseAll();
    size_t ParseInput(Bytes input); // how many of the bytes are done with
    size_t Stray(Bytes input, std::string_view reason);
    size_t SendLimit() const;
    bool MakeRoomForUpdate(size_t length);
    bool IsTooLongForBuild(size_t length) const;
    bool Drop(size_t length);
    void SendData(Bytes bytes);
    size_t Write(Bytes bytes);
    void TellRefusal();
    bool ReserveQueueRoom(size_t bytes);

    // ClientLogon.cpp
    void AnswerHeader(ConnectionHeader header);
    bool IsLocalPeer() const;
    Verdict LogOnLocal();
    Verdict LogOnUser(ConnectionHeader& header);
    void Admit();

    // ClientRequests.cpp
    void TakeRequest(uint32_t kind, std::string_view text);
    bool TakeProgramCommand(std::string_view text);
    void Subscribe(const ClientRequest& request);
    void AskOnce(const ClientRequest& request);
    void Refresh(const ClientRequest& request);
    void Cancel(std::string symbol);
    void RequestStory(const ClientRequest& request);
    void SetClientOptions(uint32_t word);
    void AskFeed(std::string_view symbol, const ItemList& items);
    bool AddSymbol(const std::string& symbol);
    void AddList(const ClientRequest& request);

    CDkSocks& m_server;
    Delivery& m_home; // of the server
    State m_state = State::New;
    std::string m_name, m_peerAddress, m_user, m_program;
    bool m_sameUser = false; // of this computer who runs the data manager
    int m_build = 0, m_capability = 0;
    int m_level = 1;
    ServiceRights m_rights;
    AccountState m_account = AccountState::Served;
    RecordCoding m_coding = kRunLength;
    bool m_pulse = false, m_newsServer = false, m_programReported = false;
    uint32_t m_options = 0;
    bool m_extended = false;

    std::vector<uint8_t> m_input;
    bool m_inputWaits = false;
    int64_t m_lastRequestTime = 0;
    size_t m_feedRequests = 0; // that it has caused since the feed last kept up

    SendBuffer m_sendBuffer;
    const size_t m_leastSendLimit;
    uint32_t m_sequence = 0;
    bool m_hidesGap = false; // nothing with a number has been sent behind it

    std::set<std::string, std::less<>> m_symbols;
    size_t m_mostSymbolsHeld = 0, m_symbolsLeftBehind = 0;
    ChainFilters m_filters;
    std::unique_ptr<CDkList> m_lists;
    std::deque<CReqRec> m_requests;
    std::set<std::string, std::less<>> m_retries;
    size_t m_queuedBytes = 0;
    bool m_overflowLogged = false;
};
