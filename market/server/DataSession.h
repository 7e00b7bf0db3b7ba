// The data server's side of the record protocol on one connection: the header exchange, requests, and the way of the records.
#pragma once
#include "market/server/BlockCoder.h"
#include "market/server/DataService.h"
#include "market/server/Peer.h"

class DataSession {
public:
    DataSession(Peer& peer, Market& market);
    void Run(); // until the connection is over

private:
    bool ExchangeHeaders();
    bool TakeRequests(); // false when the input makes no sense
    void StartBroadcast(const std::string& request);
    bool SendUpdates(); // false when too many have been missed
    void Gather(std::vector<uint8_t> flatBlock);
    void Flush();

    Peer& m_peer;
    Market& m_market;
    DataService m_service;
    BlockCoder m_stream, m_packets{BlockCoding::Packed};
    CUdpSocket m_broadcast;
    int m_broadcastPort = 0;     // the client's; 0: updates go by the connection too
    bool m_broadcasting = false; // what is gathered now
    uint64_t m_lastSent = 0;     // tick count
};
