#include "market/server/MarketServer.h"

#include "market/server/DataSession.h"
#include "market/server/LineSession.h"
#include "platform/core/include/Clock.h"
#include "platform/core/include/File.h"
#include "platform/core/include/IniFile.h"
#include "platform/core/include/Process.h"
#include "platform/core/include/SuiteFolder.h"
#include "platform/core/include/Text.h"

static constexpr size_t kMostConnections = 256;
static constexpr uint64_t kFirstWait = 60000, kLastWait = 10000; // ms without any connection: at first, and after the last one

std::string MarketServer::Start(int dataPort) {
    if (!m_data.Listen(dataPort)) return Format("The port %d cannot be had: %s", dataPort, SocketErrorText(GetLastSocketError()));
    if (!m_line.Listen(0)) return "No port is free: " + SocketErrorText(GetLastSocketError());
    m_market.dataPort = m_data.Port();
    m_market.linePort = m_line.Port();
    const std::string place = RunFolder() + "market";
    if (!WriteWholeFile(place,
                        Format("[market]\nprocess=%u\nline=%d\ndata=%d\n", CurrentProcessId(), m_market.linePort, m_market.dataPort)))
        return "Cannot write " + place;
    m_place = place;
    return {};
}

MarketServer::~MarketServer() {
    m_market.end.Set();
    m_connections.clear(); // waits for the threads
    if (!m_place.empty() && uint32_t(GetPrivateProfileInt("market", "process", 0, m_place)) == CurrentProcessId()) DeleteFile(m_place);
}

void MarketServer::Run(const std::function<bool()>& stop) {
    uint64_t needed = TickCount64(), patience = kFirstWait;
    CWaitable* const either[] = {&m_line.Readable(), &m_data.Readable()};
    while (!stop()) {
        const int ready = WaitAny(either, 250);
        if (ready == 0) Accept(m_line);
        if (ready == 1) Accept(m_data);
        Reap();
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
    if (!listener.Accept(connection.socket, 0) || m_connections.size() > kMostConnections) {
        m_connections.pop_back();
        return;
    }
    const bool lines = &listener == &m_line;
    connection.thread.Start([this, &connection, lines] {
        Peer peer(connection.socket, m_market);
        if (lines)
            LineSession(peer, m_market).Run();
        else
            DataSession(peer, m_market).Run();
        connection.socket.Close();
        return 0;
    });
}

void MarketServer::Reap() {
    m_connections.remove_if([](Connection& connection) { return !connection.thread.IsRunning(); });
}
