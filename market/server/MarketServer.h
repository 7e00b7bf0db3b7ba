// The market as a server: three ports on this computer, a thread for each connection, and the file that tells where it is.
#pragma once
#include "market/server/Market.h"
#include "platform/core/include/Sockets.h"
#include "platform/core/include/Tls.h"

#include <functional>
#include <list>

class MarketServer {
public:
    explicit MarketServer(Market& market) : m_market(market) {}
    ~MarketServer();

    // Port 0: a free one. Answers what is wrong, "" when it serves.
    std::string Start(int dataPort, bool orAnother = false);
    void Run(const std::function<bool()>& stop); // until `stop` says so, or nobody has needed the market for a while

private:
    struct Connection {
        CStreamSocket socket;
        CThread thread;
    };
    [[nodiscard]] bool WriteNote() const; // tells where this market is
    bool NoteStands() const;              // names a program that lives
    void Accept(CStreamListener& listener);
    void Serve(CStreamSocket& socket, const CStreamListener& listener);
    void Reap(); // connections that are over

    Market& m_market;
    CStreamListener m_line, m_data, m_web;
    CTlsIdentity m_identity;
    std::list<Connection> m_connections;
    std::string m_place; // the file with the ports
};
