// The socket server: the listener, the connected clients, and for every subscribed name the clients that get its updates. One object,
// owned by the main window. It deletes connections only in its delete pass, never inside a notification or a walk.
#pragma once
#include "daskel/delivery/DkSockSv.h"
#include "daskel/delivery/LocalCommands.h"
#include "daskel/delivery/LogonPauses.h"
#include "daskel/subscriptions/Vesk.h"

#include <unordered_map>
#include <utility>

class ClientListener;

constexpr int kServerPort = 2189, kRelayPort = 2188;
constexpr size_t kLongestAnswer = 32748;

struct ServerCounters {
    int64_t bytes = 0, bytesLost = 0; // bytes counts both directions
    int64_t subscriptions = 0, cancellations = 0, requests = 0, accepted = 0, refused = 0, recordsSent = 0;
};
// Whoever reads one of these sets it to 0.
struct IntervalCounters {
    int64_t bytes = 0, bytesLost = 0, connections = 0, lists = 0, queuedRequests = 0;
};

class CDkSocks : private ClientNames {
public:
    using Clients = std::map<std::string, std::unique_ptr<CDkSockSv>, std::less<>>;

    explicit CDkSocks(Delivery& home);  // on the usual port
    CDkSocks(Delivery& home, int port); // 0: a free one of 127.0.0.1
    ~CDkSocks();
    Delivery& Home() const { return m_home; }

    // Other computers find the port open only while there is a user for them, so this is called again and again. While the port is taken,
    // a free one of 127.0.0.1 serves; it stays open for those who were told of it.
    bool OpenListen();
    int ListenFailures() const { return m_listenFailures; }
    int WantedPort() const { return m_wantedPort; }
    int Port() const; // where local programs find the server; 0 when nothing listens

    // Clients.
    void AddClient(std::unique_ptr<CDkSockSv> client);
    CDkSockSv* FindClient(std::string_view name) const;
    const Clients& AllClients() const { return m_clients; }
    int GetConnectionCount() const { return int(m_clients.size()); }
    bool MarkClientForDelete(std::string_view name); // from now on it is served no more
    int ProcessPendingDeletes(int most);             // also closes those who never greeted
    int DeleteAllLocal();
    int RefuseProgram(std::string_view text, bool firstOnly);
    bool IsRefusedProgram(std::string_view program) const;
    void CheckTimeouts(int64_t now, int timeout); // one client a call

    // The data server is told which programs are connected.
    void AddConnectedProgram(const std::string& program);
    void RemoveConnectedProgram(const std::string& program);
    void ReportConnectedPrograms() const;

    // Who gets the updates of a name.
    bool AddSymbolClient(CDkSockSv& client, std::string_view symbol);
    bool RemoveSymbolClient(CDkSockSv& client, std::string_view symbol);
    bool IsSymbolWanted(std::string_view symbol) const { return m_sets.contains(symbol); }
    int GetSymbolCount() const { return int(m_sets.size()); }

    // Fan-out. All calls for one update stand before one CountRecordSent; within them a client gets the update once.
    void Output(std::string_view name, OutputForms& forms);
    void OutputBlock(std::string_view name, Bytes block, const RecordRights& rights = {.open = true}); // a flat block as the only form
    void CountRecordSent();

    // What the data server has answered for one client, and the feed's state for all.
    int SendDelivery(std::string_view clientName, Bytes data, const ItemList& items); // 1 sent, 0 no such client, -1 queued
    int SendStatusToAll(Bytes data);

    // The passes at the end of a tick, and the answer to one request; false when the client has no room for it.
    void OutputRetrys(int leastBudget);
    void OutputRequests(int leastBudget);
    void OutputLists();
    bool ServeRequest(std::string_view text, CDkSockSv& client, const ItemList& items = {});
    void SendCommandToSubscribers(std::string_view symbol, std::string_view command);

    void AddBytesSent(int64_t bytes);
    void AddBytesLost(int64_t bytes);
    void ResetStatistics();
    ServerCounters totals;
    IntervalCounters interval;
    uint64_t greetingWait = 10000; // ms that a new client has for its connection header
    LogonPauses logonPauses;

private:
    using ClientSet = std::vector<CDkSockSv*>; // in the order of subscription
    struct NameHash : std::hash<std::string_view> {
        using is_transparent = void;
    };

    const ClientSet* FindSet(std::string_view symbol) const;
    bool HasName(std::string_view name) const override { return IsSymbolWanted(name); }
    ClientSet CopyOfSet(std::string_view symbol) const;
    bool DeleteClient(const std::string& name);
    void CloseSilentClients();
    void ServeList(CDkSockSv& client, int budget);

    int Pace() const;
    void ReportProgram(CommandAction action, const std::string& program) const;

    Delivery& m_home;
    const int m_wantedPort;
    int m_listenFailures = 0;
    bool m_openToOthers = false;
    std::unique_ptr<ClientListener> m_listener, m_spareListener;
    std::unordered_map<std::string, ClientSet, NameHash, std::equal_to<>> m_sets;
    Clients m_clients;
    std::deque<std::string> m_pendingDeletes;
    std::deque<std::pair<uint64_t, std::string>> m_greetingsDue; // tick count and client name, the earliest first
    std::vector<std::string> m_connectedPrograms, m_refusedPrograms;
    std::string m_timeoutCursor;
    std::vector<uint8_t> m_answer = std::vector<uint8_t>(kLongestAnswer); // where answers are built
    uint64_t m_updateNumber = 1;
};
