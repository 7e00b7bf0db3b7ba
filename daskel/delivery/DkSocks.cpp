#include "daskel/delivery/DkSocks.h"

#include "daskel/base/CmdLine.h"
#include "daskel/base/Strings.h"
#include "daskel/base/Texts.h"
#include "daskel/delivery/Delivery.h"
#include "daskel/delivery/DkAuths.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/Text.h"

namespace {

constexpr int kSecondServer = 2;              // the option MIDLDM
constexpr int kBacklog = 128;                 // many programs connect at once when the data manager comes back
constexpr size_t kMostAwaitedGreetings = 256; // strangers must not use up the program's file descriptors
constexpr int kLoggedListenFailures = 10;
constexpr size_t kSymbolsDroppedPerPass = 1000;
constexpr int kLastBuildWithoutHeartbeat = 57;
constexpr int64_t kClockJump = 3600; // a longer silence means that the clock was set or the computer slept

bool IsWorkSet(std::string_view name) { return name == kListClients || name == kRequestClients || name == kRetryClients; }

} // namespace

class ClientListener : public CAsyncSocket {
public:
    explicit ClientListener(CDkSocks& server) : m_server(server) {}

    enum Result { Listening = 0, NotCreated = -1, NotListening = -2 };
    Result Start(int port, const char* address) {
        if (!Create(port, Stream, FD_READ | FD_WRITE | FD_ACCEPT | FD_CLOSE, address)) return NotCreated;
        return Listen(kBacklog) ? Listening : NotListening;
    }

    int Port() const {
        std::string address;
        int port = 0;
        return GetSockName(address, port) ? port : 0;
    }

private:
    void OnAccept(int) override {
        auto client = std::make_unique<CDkSockSv>(m_server);
        if (!Accept(*client)) return WriteLog("SOCKET_SVR: OnAccept failed");
        client->OnAccepted();
        m_server.AddClient(std::move(client));
    }

    CDkSocks& m_server;
};

CDkSocks::CDkSocks(Delivery& home) : CDkSocks(home, Options().midLdm == kSecondServer ? kRelayPort : kServerPort) {}

CDkSocks::CDkSocks(Delivery& home, int port) : m_home(home), m_wantedPort(port) {
    m_home.sockets = this;
    m_home.subscriptions.SetSockets(this);
    m_home.users.SetServer(this);
    OpenListen();
}

CDkSocks::~CDkSocks() {
    WriteLog("SOCKET_SVR: deleting socket");
    m_connectedPrograms.clear();
    for (const auto& [name, client] : m_clients)
        if (m_home.users.GetUserConnected(client->User()) == name) m_home.users.SetUserConnected(client->User(), "");
    m_clients.clear();
    m_home.sockets = nullptr;
    m_home.subscriptions.SetSockets(nullptr);
    m_home.users.SetServer(nullptr);
}

bool CDkSocks::OpenListen() {
    const bool openToOthers = m_wantedPort && m_home.users.Count() > 0;
    if (m_listener && openToOthers == m_openToOthers) return true;
    m_listener.reset();
    m_openToOthers = openToOthers;
    auto listener = std::make_unique<ClientListener>(*this);
    const ClientListener::Result result = listener->Start(m_wantedPort, openToOthers ? nullptr : "127.0.0.1");
    if (result == ClientListener::Listening) {
        m_listener = std::move(listener);
        m_listenFailures = 0;
        return true;
    }

    const std::string reason = GetSocketErrorText(GetLastSocketError());
    if (++m_listenFailures <= kLoggedListenFailures) {
        WriteToLogFile((result == ClientListener::NotCreated ? "CreateSocketLastError = " : "SOCKET_SVR: failed listen ") + reason);
        WriteToLogFile(Format("OpenListen failed : %d", result));
    }
    if (!m_spareListener && listener->Start(0, "127.0.0.1") == ClientListener::Listening) m_spareListener = std::move(listener);
    return false;
}

int CDkSocks::Port() const { return m_listener ? m_listener->Port() : m_spareListener ? m_spareListener->Port() : 0; }

// Clients

void CDkSocks::AddClient(std::unique_ptr<CDkSockSv> client) {
    const std::string name = client->Name();
    m_clients.emplace(name, std::move(client));
    m_greetingsDue.emplace_back(TickCount64() + greetingWait, name);
    CloseSilentClients();
}

CDkSockSv* CDkSocks::FindClient(std::string_view name) const {
    const auto client = m_clients.find(name);
    return client == m_clients.end() ? nullptr : client->second.get();
}

bool CDkSocks::MarkClientForDelete(std::string_view name) {
    CDkSockSv* client = FindClient(name);
    if (!client || client->GetState() == CDkSockSv::State::Deleting) return false;
    client->EndService();
    m_pendingDeletes.emplace_back(name);
    return true;
}

int CDkSocks::ProcessPendingDeletes(int most) {
    CloseSilentClients();
    int deleted = 0;
    for (size_t turns = std::min(size_t(most), m_pendingDeletes.size()); turns > 0; --turns) {
        std::string name = std::move(m_pendingDeletes.front());
        m_pendingDeletes.pop_front();
        if (DeleteClient(name))
            ++deleted;
        else
            m_pendingDeletes.push_back(std::move(name));
    }
    return deleted;
}

// A client with very many symbols goes over several passes, so that no tick is long.
bool CDkSocks::DeleteClient(const std::string& name) {
    CDkSockSv& client = *FindClient(name);
    client.Close();
    if (m_home.users.GetUserConnected(client.User()) == name) m_home.users.SetUserConnected(client.User(), "");
    if (!client.DropSubscriptions(kSymbolsDroppedPerPass)) return false;
    for (std::string_view work : {kListClients, kRequestClients, kRetryClients}) RemoveSymbolClient(client, work);
    WriteLog("SOCKET_SVR: Deleting Client " + name);
    m_clients.erase(name);
    return true;
}

void CDkSocks::CloseSilentClients() {
    const auto firstIsDue = [this] {
        return m_greetingsDue.size() > kMostAwaitedGreetings || m_greetingsDue.front().first <= TickCount64();
    };
    for (; !m_greetingsDue.empty() && firstIsDue(); m_greetingsDue.pop_front()) {
        CDkSockSv* client = FindClient(m_greetingsDue.front().second);
        if (!client || client->GetState() != CDkSockSv::State::New) continue;
        WriteLog("SOCKS: Closing without a connection header: " + client->Name());
        MarkClientForDelete(client->Name());
        client->Close();
    }
}

int CDkSocks::DeleteAllLocal() {
    int marked = 0;
    for (const auto& [name, client] : m_clients) {
        if (!IsLocalAddress(name)) continue;
        WriteLog("DeletingAllLocal-> deleting " + name);
        marked += MarkClientForDelete(name);
    }
    return marked;
}

int CDkSocks::RefuseProgram(std::string_view text, bool firstOnly) {
    if (text.empty()) return 0;
    int marked = 0;
    for (const auto& [name, client] : m_clients) {
        if (!Contains(client->Program(), text)) continue;
        MarkClientForDelete(name);
        ++marked;
        if (firstOnly) break;
    }
    if (marked && std::ranges::find(m_refusedPrograms, text) == m_refusedPrograms.end()) m_refusedPrograms.emplace_back(text);
    return marked;
}

bool CDkSocks::IsRefusedProgram(std::string_view program) const {
    return std::ranges::any_of(m_refusedPrograms, [&](const std::string& text) { return program.starts_with(text); });
}

void CDkSocks::CheckTimeouts(int64_t now, int timeout) {
    const auto next = m_clients.upper_bound(m_timeoutCursor);
    m_timeoutCursor = next == m_clients.end() ? "" : next->first;
    if (next == m_clients.end()) return;
    const CDkSockSv& client = *next->second;
    const int64_t idle = now - client.LastRequestTime();
    if (client.GetState() != CDkSockSv::State::Accepted || client.Build() <= kLastBuildWithoutHeartbeat) return;
    if (idle <= 0 || idle < timeout || idle >= kClockJump) return;
    WriteLog(Format("SOCKS: Closing due to timeout: %s:%s in seconds->%d", client.Name(), client.User(), idle));
    MarkClientForDelete(client.Name());
}

void CDkSocks::ReportProgram(CommandAction action, const std::string& program) const {
    m_home.host.RequestSymbol(Format("101,59,VESKCOMMAND_ACTION,7,%d,118,%s", action, program));
}

void CDkSocks::AddConnectedProgram(const std::string& program) {
    m_connectedPrograms.push_back(program);
    ReportProgram(kProgramConnected, program);
}

void CDkSocks::RemoveConnectedProgram(const std::string& program) {
    const auto found = std::ranges::find(m_connectedPrograms, program);
    if (found == m_connectedPrograms.end()) return;
    m_connectedPrograms.erase(found);
    ReportProgram(kProgramLeft, program);
}

void CDkSocks::ReportConnectedPrograms() const {
    for (const std::string& program : m_connectedPrograms) ReportProgram(kProgramConnected, program);
}

// Client sets

bool CDkSocks::AddSymbolClient(CDkSockSv& client, std::string_view symbol) {
    auto set = m_sets.find(symbol);
    if (set == m_sets.end()) {
        set = m_sets.try_emplace(std::string(symbol)).first;
        if (!IsWorkSet(symbol)) m_home.subscriptions.InterestChanged();
    }
    if (std::ranges::find(set->second, &client) != set->second.end()) return false;
    set->second.push_back(&client);
    return true;
}

bool CDkSocks::RemoveSymbolClient(CDkSockSv& client, std::string_view symbol) {
    const auto set = m_sets.find(symbol);
    if (set == m_sets.end() || !std::erase(set->second, &client)) return false;
    if (!set->second.empty()) return true;
    if (!IsWorkSet(symbol)) m_home.subscriptions.InterestChanged();
    m_sets.erase(set);
    return true;
}

const CDkSocks::ClientSet* CDkSocks::FindSet(std::string_view symbol) const {
    const auto set = m_sets.find(symbol);
    return set == m_sets.end() ? nullptr : &set->second;
}

CDkSocks::ClientSet CDkSocks::CopyOfSet(std::string_view symbol) const {
    const ClientSet* set = FindSet(symbol);
    ClientSet copy = set ? *set : ClientSet();
    std::erase_if(copy, [](const CDkSockSv* client) { return client->GetState() == CDkSockSv::State::Deleting; });
    return copy;
}

// Counters

void CDkSocks::AddBytesSent(int64_t bytes) {
    totals.bytes += bytes;
    interval.bytes += bytes;
}

void CDkSocks::AddBytesLost(int64_t bytes) {
    totals.bytesLost += bytes;
    interval.bytesLost += bytes;
}

void CDkSocks::ResetStatistics() {
    totals = {};
    for (const auto& [name, client] : m_clients) client->counters = {};
}
