#include "market/server/MarketServer.h"

#include "market/server/DataSession.h"
#include "market/server/LineSession.h"
#include "market/server/WebServices.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

#include <tuple>

static constexpr size_t kMostConnections = 256;
static constexpr uint64_t kFirstWait = 60000, kLastWait = 10000; // ms without any connection: at first, and after the last one
static constexpr uint64_t kNoteCheck = 1000;                     // ms
static constexpr char kKeyFile[] = "market.key", kCertificateFile[] = "market.crt";

std::string MarketServer::Start(int dataPort, bool orAnother) {
    if (!m_data.Listen(dataPort) && !(orAnother && m_data.Listen(0)))
        return Format("The port %d cannot be had: %s", dataPort, SocketErrorText(GetLastSocketError()));
    if (!m_line.Listen(0) || !m_web.Listen(0)) return "No port is free: " + SocketErrorText(GetLastSocketError());
    if (!m_identity.LoadOrCreate(SuiteFolder() + kKeyFile, SuiteFolder() + kCertificateFile, "Sample market"))
        return "Cannot write " + SuiteFolder() + kKeyFile;
    m_market.webPort = m_web.Port();
    m_market.dataPort = m_data.Port();
    m_market.linePort = m_line.Port();
    m_place = RunFolder() + "market";
    return WriteNote() ? "" : "Cannot write " + m_place;
}

bool MarketServer::WriteNote() const {
    return WriteWholeFile(m_place, Format("[market]\nprocess=%u\nline=%d\ndata=%d\nweb=%d\ncertificate=%s\n", CurrentProcessId(),
                                          m_market.linePort, m_market.dataPort, m_market.webPort, kCertificateFile));
}

bool MarketServer::NoteStands() const {
    const auto noted = uint32_t(GetPrivateProfileInt("market", "process", 0, m_place));
    ProcessMemory memory;
    return noted == CurrentProcessId() || (noted && GetProcessMemory(noted, memory));
}

MarketServer::~MarketServer() {
    m_market.end.Set();
    m_connections.clear(); // waits for the threads
    if (!m_place.empty() && uint32_t(GetPrivateProfileInt("market", "process", 0, m_place)) == CurrentProcessId()) DeleteFile(m_place);
}

void MarketServer::Run(const std::function<bool()>& stop) {
    uint64_t needed = TickCount64(), patience = kFirstWait, looked = needed;
    CStreamListener* const listeners[] = {&m_line, &m_data, &m_web};
    CWaitable* const any[] = {&m_line.Readable(), &m_data.Readable(), &m_web.Readable()};
    while (!stop()) {
        if (const int ready = WaitAny(any, DWORD(kNoteCheck)); ready != kWaitTimeout) Accept(*listeners[ready]);
        Reap();
        // A second market may have written its own note, and have taken it along when it ended.
        if (TickCount64() - looked > kNoteCheck) {
            looked = TickCount64();
            if (!NoteStands()) std::ignore = WriteNote(); // it is tried again
        }
        if (!m_connections.empty() || m_market.lasting) {
            needed = TickCount64();
            patience = kLastWait;
        } else if (TickCount64() - needed > patience) {
            return;
        }
    }
}

void MarketServer::Accept(CStreamListener& listener) {
    Connection& connection = m_connections.emplace_back();
    // Another user of this computer could use up the connections and fill the disk with reports.
    if (!listener.Accept(connection.socket, 0) || m_connections.size() > kMostConnections || !connection.socket.IsPeerOfSameUser()) {
        m_connections.pop_back();
        return;
    }
    connection.thread.Start([this, &connection, &listener] {
        Serve(connection.socket, listener);
        connection.socket.Close();
        return 0;
    });
}

void MarketServer::Serve(CStreamSocket& socket, const CStreamListener& listener) {
    Peer peer(socket, m_market);
    if (&listener == &m_line) return LineSession(peer, m_market).Run();
    if (&listener == &m_data) return DataSession(peer, m_market).Run();
    peer.Secure(m_identity);
    ServeWebService(peer, m_market);
}

void MarketServer::Reap() {
    m_connections.remove_if([](Connection& connection) { return !connection.thread.IsRunning(); });
}
