// The data server's side of the record protocol on one connection: the header exchange, requests, and records as their seconds come.
#pragma once
#include "formats/records/FlatBlock.h"
#include "market/server/Peer.h"
#include "market/server/QuoteFeed.h"

#include <map>

class DataSession {
public:
    DataSession(Peer& peer, Market& market) : m_peer(peer), m_market(market) {}
    void Run(); // until the connection is over

private:
    bool ExchangeHeaders();
    int32_t Judge(const std::string& user, const std::string& password) const; // a ConnectionStatus
    bool TakeRequests();                                                       // false when the input makes no sense
    void Answer(uint32_t kind, std::string text);
    void AnswerCommand(const std::string& word, const std::vector<std::string>& words);
    void AnswerList(const std::string& list);
    void AskSymbol(uint32_t kind, const std::string& symbol);
    void Advance(int64_t now);

    void SendRecord(const CLastRecType& record);
    void SendMessage(std::string_view name, uint16_t kind, const char* text, int32_t value);
    void SendHeadline(const Headline& headline);
    void SendBlock(const std::vector<uint8_t>& flatBlock) { m_blocks.push_back(flatBlock); }
    void Flush(); // codes what has gathered and sends it

    Peer& m_peer;
    Market& m_market;
    std::map<std::string, std::unique_ptr<QuoteFeed>, std::less<>> m_feeds;
    std::vector<std::vector<uint8_t>> m_blocks; // flat blocks that wait to be sent
    uint32_t m_sequence = 0;                    // of records
    uint16_t m_packet = 0;                      // of units of several records
    unsigned m_batches = 0;
    int64_t m_time = 0;      // the feeds are sent up to it
    int64_t m_news = 0;      // headlines are sent up to it; 0: not wanted
    int64_t m_ping = 0;      // when the next ping is due; 0: not wanted
    uint64_t m_lastSent = 0; // tick count
};
